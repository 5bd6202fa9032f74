/**
 * Supplies the German texts for colour correction: wheels, curves, looks, LUT import and scopes.
 * The degree and percent signs belong to the texts, so callers pass bare numbers: hue 30 and
 * amount 50 read "Farbton 30°, Stärke 50 %".
 */
const colorPanel = {
  nothingSelected: 'Wähle einen Clip für die Farbkorrektur aus',
  clips: 'Clips',
  panes: {
    wheels: 'Farbräder',
    curves: 'Kurven',
    looks: 'Looks',
  },
  wheelValue: 'Farbton {{hue}}°, Stärke {{amount}} %',
  level: 'Pegel: {{label}}',
  channel: 'Kanal',
  channels: {
    master: 'Gesamt',
    red: 'Rot',
    green: 'Grün',
    blue: 'Blau',
  },
  curvePoint: 'Eingang {{input}} %, Ausgang {{output}} %',
  suggestedLooks: 'Für dieses Bild',
  otherLooks: 'Weitere Looks',
  balance: 'Automatisch abgleichen',
  importLut: 'LUT importieren …',
  importLutFailed: '„{{name}}“ konnte nicht gelesen werden',
  clear: 'Farbkorrektur entfernen',
  scopes: {
    waveform: 'Waveform',
    parade: 'Parade',
    vectorscope: 'Vektorskop',
    histogram: 'Histogramm',
    skin: 'Haut',
  },
}

/**
 * create-tools.ts fills the editor namespace too; merging keeps both, so these keys begin with
 * editor.colorPanel.
 */
export default { editor: { colorPanel } }
