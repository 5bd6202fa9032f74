/**
 * Supplies the German heading that asks what to create today.
 */
export const creation = { title: 'Was möchtest du heute erschaffen?' }

export default { creation }
