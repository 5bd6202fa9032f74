/**
 * Brazilian Portuguese heading that asks what the user wants to create today.
 */
export default {
  creation: {
    title: 'O que você quer criar hoje?',
  },
}
