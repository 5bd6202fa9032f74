/**
 * Turkish texts for the moment the editor is ready to open; start/launch.ts holds the same four
 * strings, so edit both together.
 */
export const launch = {
  editorReady: 'Düzenleyici hazır',
  open: 'Aç',
  openTitle: 'Düzenleyiciyi şimdi aç',
  foldAssistant: 'Asistanı daralt',
}

export default { launch }
