/**
 * French heading that asks what the user wants to create.
 */
export const creation = { title: 'Que voulez-vous créer aujourd’hui ?' }

/**
 * Makes creation the top-level key of the heading.
 */
export default { creation }
