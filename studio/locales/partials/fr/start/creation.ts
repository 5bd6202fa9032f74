/**
 * Holds the French question that heads the creation screen.
 */
export default {
  creation: {
    title: 'Que voulez-vous créer aujourd’hui ?',
  },
}
