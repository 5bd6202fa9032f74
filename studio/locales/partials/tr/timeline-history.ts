/**
 * Turkish messages for undo and redo steps that touch a change made in another timeline. The
 * Refused pair tells the user to undo there first; the Over pair reports that the step went ahead.
 * Both fallback timeline names are lower case to fit mid-sentence.
 */
export default {
  timelineHistory: {
    undoRefused:
      'Geri alma burada durur. Bu adımdan sonra başka bir yerde yapılan değişiklik bu zaman çizelgesine ulaştı. Önce onu orada geri alın: {{timeline}}.',
    redoRefused:
      'Yineleme burada durur. Bu adım geri alındıktan sonra başka bir yerde yapılan değişiklik bu zaman çizelgesine ulaştı. Önce onu orada geri alın: {{timeline}}.',
    undoOver:
      'Geri alındı. Başka bir yerde ({{timeline}}) sonradan yapılan değişiklik artık orada geri alınamaz; bu yüzden burada da geri alındı.',
    redoOver:
      'Yinelendi. Bu adım geri alındıktan sonra başka bir yerde ({{timeline}}) yapılan değişiklik artık orada geri alınamaz; onun yerine bu adım geçer.',
    mainTimeline: 'ana zaman çizelgesi',
    anotherTimeline: 'silinmiş bir zaman çizelgesi',
  },
}
