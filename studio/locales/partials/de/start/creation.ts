/**
 * Holds the German question that heads the creation screen.
 */
export default {
  creation: {
    title: 'Was möchtest du heute erschaffen?',
  },
}
