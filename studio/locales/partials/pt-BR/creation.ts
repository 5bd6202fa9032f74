/**
 * Brazilian Portuguese heading that asks what to create today.
 */
export const creation = { title: 'O que você quer criar hoje?' }

export default { creation }
