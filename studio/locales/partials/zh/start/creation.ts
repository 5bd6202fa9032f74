/**
 * Holds a single Chinese question, found as creation.title.
 */
export default {
  creation: {
    title: '今天想创作什么？',
  },
}
