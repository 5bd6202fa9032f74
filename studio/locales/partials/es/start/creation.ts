/**
 * Spanish heading that asks what the user wants to create.
 */
export default {
  creation: {
    title: '¿Qué quieres crear hoy?',
  },
}
