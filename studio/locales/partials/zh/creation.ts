/**
 * Simplified Chinese heading asking what to create today.
 */
export const creation = { title: '今天想创作什么？' }

export default { creation }
