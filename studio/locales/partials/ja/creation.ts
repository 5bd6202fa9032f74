/**
 * Holds the Japanese question that heads the creation screen.
 */
export const creation = { title: '今日は何を作りますか？' }

export default { creation }
