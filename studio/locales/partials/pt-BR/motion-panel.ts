/**
 * Texts for the motion panel, covering keyframe editing, parenting and retiming a selected range.
 * The range counts are fragments: rangeLayers begins with a lower-case "em" so it can follow a
 * frame or key count, as in "3 quadros-chave em 2 camadas". In quadro-chave only the first noun
 * takes the plural, which is why the form is quadros-chave.
 */
const editor = {
  compose: {
    title: 'Movimento',
    rename: 'Renomear',
    duplicate: 'Duplicar',
    copy: 'Copiar',
    paste: 'Colar',
    parent: 'Pai',
    noParent: 'Nenhum',
    parentWhip: 'Arraste até a camada que esta deve seguir',
    unparentHint: 'Ctrl + clique remove o pai.',
    retimeStart: 'Ajustar o tempo a partir do primeiro quadro-chave',
    retimeEnd: 'Ajustar o tempo a partir do último quadro-chave',
    rangeFrames_one: '{{count}} quadro',
    rangeFrames_other: '{{count}} quadros',
    rangeKeys_one: '{{count}} quadro-chave',
    rangeKeys_other: '{{count}} quadros-chave',
    rangeLayers_one: 'em {{count}} camada',
    rangeLayers_other: 'em {{count}} camadas',
    showWhole: 'Mostrar toda a linha do tempo',
    linkAxes: 'Vincular os eixos de {{label}}',
    unlinkAxes: 'Desvincular os eixos de {{label}}',
    noKeys: 'Ainda não há quadros-chave.',
  },
}

export default { editor }
