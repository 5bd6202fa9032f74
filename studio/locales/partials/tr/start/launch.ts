/**
 * The same four strings as in the launch.ts one folder up; change both together.
 */
export default {
  launch: {
    editorReady: 'Düzenleyici hazır',
    open: 'Aç',
    openTitle: 'Düzenleyiciyi şimdi aç',
    foldAssistant: 'Asistanı daralt',
  },
}
