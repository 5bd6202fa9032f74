/**
 * The English question that heads the screen for creating something.
 */
export default {
  creation: {
    title: 'What do you want to create today?',
  },
}
