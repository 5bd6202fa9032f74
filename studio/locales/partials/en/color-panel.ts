/**
 * Labels the English colour grading panel. The value texts add the signs themselves, so pass plain
 * numbers already scaled to percent: hue 210 and amount 40 give "Hue 210°, strength 40 %". level
 * takes a finished label, as in "Red level".
 */
const colorPanel = {
  nothingSelected: 'Select a clip to grade it',
  clips: 'Clips',
  panes: {
    wheels: 'Wheels',
    curves: 'Curves',
    looks: 'Looks',
  },
  wheelValue: 'Hue {{hue}}°, strength {{amount}} %',
  level: '{{label}} level',
  channel: 'Channel',
  channels: {
    master: 'Master',
    red: 'Red',
    green: 'Green',
    blue: 'Blue',
  },
  curvePoint: 'Input {{input}} %, output {{output}} %',
  suggestedLooks: 'For this picture',
  otherLooks: 'More looks',
  balance: 'Balance automatically',
  importLut: 'Import a LUT…',
  importLutFailed: '“{{name}}” could not be read',
  clear: 'Remove the grade',
  scopes: {
    waveform: 'Waveform',
    parade: 'Parade',
    vectorscope: 'Vectorscope',
    histogram: 'Histogram',
    skin: 'skin',
  },
}

/**
 * The extra editor level makes the path editor.colorPanel.
 */
export default { editor: { colorPanel } }
