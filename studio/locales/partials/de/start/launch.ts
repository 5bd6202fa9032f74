/**
 * Holds the German texts shown around opening the editor.
 */
export default {
  launch: {
    editorReady: 'Der Editor ist bereit',
    open: 'Öffnen',
    openTitle: 'Den Editor jetzt öffnen',
    foldAssistant: 'Assistenten einklappen',
  },
}
