/**
 * Labels the French launch step that leads into the editor.
 */
export default {
  launch: {
    editorReady: 'L’éditeur est prêt',
    open: 'Ouvrir',
    openTitle: 'Ouvrir l’éditeur maintenant',
    foldAssistant: 'Replier l’assistant',
  },
}
