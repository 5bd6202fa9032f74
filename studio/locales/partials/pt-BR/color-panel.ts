/**
 * Brazilian Portuguese text for correcting colour with wheels, curves and looks. wheelValue
 * supplies the units itself, so hue 30 and amount 50 read “Matiz 30°, intensidade 50%”; values
 * passed in must be bare numbers.
 */
const colorPanel = {
  nothingSelected: 'Selecione um clipe para corrigir a cor',
  clips: 'Clipes',
  panes: {
    wheels: 'Rodas',
    curves: 'Curvas',
    looks: 'Looks',
  },
  wheelValue: 'Matiz {{hue}}°, intensidade {{amount}}%',
  level: 'Nível de {{label}}',
  channel: 'Canal',
  channels: {
    master: 'Geral',
    red: 'Vermelho',
    green: 'Verde',
    blue: 'Azul',
  },
  curvePoint: 'Entrada {{input}}%, saída {{output}}%',
  suggestedLooks: 'Para esta imagem',
  otherLooks: 'Mais looks',
  balance: 'Equilibrar automaticamente',
  importLut: 'Importar uma LUT…',
  importLutFailed: 'Não foi possível ler “{{name}}”',
  clear: 'Remover a correção de cor',
  scopes: {
    waveform: 'Forma de onda',
    parade: 'Parade',
    vectorscope: 'Vetorscópio',
    histogram: 'Histograma',
    skin: 'pele',
  },
}

/**
 * The extra level makes the path editor.colorPanel, not colorPanel.
 */
export default { editor: { colorPanel } }
