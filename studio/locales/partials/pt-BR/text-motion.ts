/**
 * Brazilian Portuguese texts for animating text at the start, at the end or in a loop between
 * them. hint repeats the slot names Entrada, Saída and Loop, so rename them together. The unit
 * labels complete "Move-se por", and 'whole-clip' is quoted because of its hyphen.
 */
export default {
  textMotion: {
    sectionTitle: 'Animação de texto',
    hint: 'O texto se move por caractere, palavra ou linha. Entrada e Saída são reproduzidas nas pontas do clipe; Loop, entre elas.',
    slots: {
      in: 'Entrada',
      out: 'Saída',
      loop: 'Loop',
    },
    duration: 'Duração',
    stagger: 'Atraso',
    intensity: 'Intensidade',
    order: 'Ordem',
    orders: {
      forward: 'Do primeiro ao último',
      backward: 'Do último ao primeiro',
      center: 'A partir do meio',
      random: 'Aleatória',
    },
    removePreset: 'Remover {{name}}',
    unit: 'Move-se por',
    units: {
      character: 'Caractere',
      word: 'Palavra',
      line: 'Linha',
      'whole-clip': 'Texto inteiro',
    },
  },
}
