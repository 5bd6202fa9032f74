/**
 * English texts for moving from the assistant to a finished editor.
 */
export default {
  launch: {
    editorReady: 'The editor is ready',
    open: 'Open',
    openTitle: 'Open the editor now',
    foldAssistant: 'Fold the assistant away',
  },
}
