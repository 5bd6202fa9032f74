/**
 * Brazilian Portuguese messages for undo and redo when another timeline's change affects this one.
 * The Refused pair says the step is blocked until that change is undone there; the Over pair says
 * the step went through. mainTimeline and anotherTimeline are lower-case feminine fragments that
 * fit the parentheses: "outra linha do tempo (a principal)".
 */
export default {
  timelineHistory: {
    undoRefused:
      'Não dá para desfazer mais. Depois deste passo, uma alteração feita em outra linha do tempo ({{timeline}}) chegou a esta. Desfaça-a primeiro lá.',
    redoRefused:
      'Não dá para refazer mais. Depois que este passo foi desfeito, uma alteração feita em outra linha do tempo ({{timeline}}) chegou a esta. Desfaça-a primeiro lá.',
    undoOver:
      'Desfeito. Uma alteração posterior feita em outra linha do tempo ({{timeline}}) já não pode ser desfeita lá, então foi desfeita aqui também.',
    redoOver:
      'Refeito. Uma alteração feita em outra linha do tempo ({{timeline}}) depois que este passo foi desfeito já não pode ser desfeita lá; este passo a substitui.',
    mainTimeline: 'a principal',
    anotherTimeline: 'uma excluída',
  },
}
