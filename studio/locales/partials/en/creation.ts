/**
 * Holds the English question that heads the creation screen.
 */
export const creation = { title: 'What do you want to create today?' }

export default { creation }
