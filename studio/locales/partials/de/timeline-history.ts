/**
 * Explains in German why an undo or redo stopped, or what else it changed. The timeline gap sits
 * inside quotation marks, so pass a bare name; mainTimeline and anotherTimeline can fill it where
 * there is no name to show. The wording is repeated in shaders-p2.ts.
 */
export default {
  timelineHistory: {
    undoRefused:
      'Weiter zurück geht es hier nicht. Nach diesem Schritt hat eine Änderung aus „{{timeline}}“ diese Timeline erreicht. Mach sie erst dort rückgängig.',
    redoRefused:
      'Weiter vor geht es hier nicht. Seit dieser Schritt rückgängig gemacht wurde, hat eine Änderung aus „{{timeline}}“ diese Timeline erreicht. Mach sie erst dort rückgängig.',
    undoOver:
      'Rückgängig gemacht. Eine spätere Änderung aus „{{timeline}}“ lässt sich dort nicht mehr rückgängig machen und wurde darum auch hier zurückgenommen.',
    redoOver:
      'Wiederholt. Eine Änderung aus „{{timeline}}“, die seither gemacht wurde, lässt sich dort nicht mehr rückgängig machen; dieser Schritt ersetzt sie.',
    mainTimeline: 'Haupt-Timeline',
    anotherTimeline: 'Gelöschte Timeline',
  },
}
