/**
 * Spanish wording for undo and redo when a change made in one timeline has reached another. The
 * last two entries are lowercase phrases with an article so that they can fill {{timeline}}
 * mid-sentence: "un cambio hecho en la línea de tiempo principal llegó a esta línea de tiempo".
 */
export default {
  timelineHistory: {
    undoRefused:
      'No se puede deshacer más. Después de este paso, un cambio hecho en {{timeline}} llegó a esta línea de tiempo. Deshazlo primero en {{timeline}}.',
    redoRefused:
      'No se puede rehacer más. Después de deshacer este paso, un cambio hecho en {{timeline}} llegó a esta línea de tiempo. Deshazlo primero en {{timeline}}.',
    undoOver:
      'Deshecho. Un cambio posterior hecho en {{timeline}} ya no se puede deshacer allí, así que se deshizo también aquí.',
    redoOver:
      'Rehecho. Un cambio hecho en {{timeline}} después de deshacer este paso ya no se puede deshacer allí; este paso lo sustituye.',
    mainTimeline: 'la línea de tiempo principal',
    anotherTimeline: 'una línea de tiempo eliminada',
  },
}
