/**
 * Brazilian Portuguese texts for moving from the assistant to an editor that is ready to open.
 */
export default {
  launch: {
    editorReady: 'O editor está pronto',
    open: 'Abrir',
    openTitle: 'Abrir o editor agora',
    foldAssistant: 'Recolher o assistente',
  },
}
