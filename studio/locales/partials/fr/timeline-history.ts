/**
 * Explains in French what happens when undo or redo meets a change made in another timeline. The
 * Refused texts say that the step stopped and where to undo first; the Over texts say that it went
 * ahead. The last two entries start in lower case with an article so that they fit mid-sentence,
 * as in "dans la timeline principale".
 */
export default {
  timelineHistory: {
    undoRefused:
      'L’annulation s’arrête ici. Après cette étape, une modification faite dans {{timeline}} a touché cette timeline. Annulez-la d’abord dans {{timeline}}.',
    redoRefused:
      'Le rétablissement s’arrête ici. Après l’annulation de cette étape, une modification faite dans {{timeline}} a touché cette timeline. Annulez-la d’abord dans {{timeline}}.',
    undoOver:
      'Annulé. Une modification ultérieure faite dans {{timeline}} ne peut plus y être annulée : elle est donc annulée ici aussi.',
    redoOver:
      'Rétabli. Une modification faite dans {{timeline}} après l’annulation de cette étape ne peut plus y être annulée ; cette étape la remplace.',
    mainTimeline: 'la timeline principale',
    anotherTimeline: 'une timeline supprimée',
  },
}
