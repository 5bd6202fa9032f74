/**
 * Texts for shader fields, compile status and refused undo steps. The status wording separates a
 * shader that is merely heavy from one too slow to run well or stopped for hanging the graphics
 * card; the first two show the cost in milliseconds per frame.
 */
export const shaderEditor = {
  newShader: 'Novo shader',
  editShader: 'Editar shader',
  library: { duplicate: 'Copiar para este projeto' },
  field: {
    name: 'Nome no código',
    label: 'Rótulo',
    labelPlaceholder: 'Como no código',
    description: 'Descrição',
    options: 'Opções',
  },
  issues: 'Problemas',
  status: {
    compiling: 'Compilando…',
    errors_one: '{{count}} erro',
    errors_other: '{{count}} erros',
    quarantined: 'Interrompido: travava a placa de vídeo',
    off: 'Desativado',
    tooSlow: 'Lento demais: cerca de {{ms}} ms por quadro',
    heavy: 'Pesado: cerca de {{ms}} ms por quadro',
    ready: 'Pronto',
  },
  uses: { inComposition: 'Em outra linha do tempo' },
}

/**
 * An undo or redo can be blocked by a change that came from another timeline. The refused texts
 * send the user there first; the over texts report that the step went ahead because that change
 * can no longer be undone there. mainTimeline and anotherTimeline are lower-case and feminine to
 * fit inside the parentheses, giving "outra linha do tempo (a principal)".
 */
export const timelineHistory = {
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
}

export default { shaderEditor, timelineHistory }
