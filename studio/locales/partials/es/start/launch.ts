/**
 * Spanish wording for opening the editor and folding the assistant away.
 */
export default {
  launch: {
    editorReady: 'El editor está listo',
    open: 'Abrir',
    openTitle: 'Abrir el editor ahora',
    foldAssistant: 'Plegar el asistente',
  },
}
