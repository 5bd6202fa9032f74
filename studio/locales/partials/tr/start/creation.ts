/**
 * Turkish heading that asks what the user wants to create today.
 */
export default {
  creation: {
    title: 'Bugün ne oluşturmak istersiniz?',
  },
}
