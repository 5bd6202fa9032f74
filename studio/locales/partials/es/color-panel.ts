/**
 * Spanish texts for correcting a clip's color with wheels, curves, looks and scopes. A hue of 30
 * and an amount of 40 read "Tono 30°, intensidad 40 %", with the space before the percent sign
 * that Spanish uses.
 */
const colorPanel = {
  nothingSelected: 'Selecciona un clip para corregir su color',
  clips: 'Clips',
  panes: {
    wheels: 'Ruedas',
    curves: 'Curvas',
    looks: 'Looks',
  },
  wheelValue: 'Tono {{hue}}°, intensidad {{amount}} %',
  level: 'Nivel de {{label}}',
  channel: 'Canal',
  channels: {
    master: 'General',
    red: 'Rojo',
    green: 'Verde',
    blue: 'Azul',
  },
  curvePoint: 'Entrada {{input}} %, salida {{output}} %',
  suggestedLooks: 'Para esta imagen',
  otherLooks: 'Más looks',
  balance: 'Equilibrar automáticamente',
  importLut: 'Importar una LUT…',
  importLutFailed: 'No se pudo leer «{{name}}»',
  clear: 'Quitar la corrección de color',
  scopes: {
    waveform: 'Forma de onda',
    parade: 'Parade',
    vectorscope: 'Vectorscopio',
    histogram: 'Histograma',
    skin: 'piel',
  },
}

/**
 * The panel is nested under editor here, so its texts are reached as editor.colorPanel and not as
 * colorPanel.
 */
export default { editor: { colorPanel } }
