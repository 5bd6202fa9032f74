/**
 * French wording for color grading: wheels, curves, looks and scopes. Units are written in the
 * text, so values arrive already in degrees or percent: hue 210 and amount 35 give "Teinte 210°,
 * intensité 35 %". A fraction such as 0.35 would be shown as it is.
 */
const colorPanel = {
  nothingSelected: 'Sélectionnez un clip pour l’étalonner',
  clips: 'Clips',
  panes: {
    wheels: 'Roues',
    curves: 'Courbes',
    looks: 'Looks',
  },
  wheelValue: 'Teinte {{hue}}°, intensité {{amount}} %',
  level: 'Niveau : {{label}}',
  channel: 'Canal',
  channels: {
    master: 'Général',
    red: 'Rouge',
    green: 'Vert',
    blue: 'Bleu',
  },
  curvePoint: 'Entrée {{input}} %, sortie {{output}} %',
  suggestedLooks: 'Pour cette image',
  otherLooks: 'Autres looks',
  balance: 'Équilibrer automatiquement',
  importLut: 'Importer une LUT…',
  importLutFailed: 'Impossible de lire « {{name}} »',
  clear: 'Retirer l’étalonnage',
  scopes: {
    waveform: 'Forme d’onde',
    parade: 'Parade',
    vectorscope: 'Vectorscope',
    histogram: 'Histogramme',
    skin: 'peau',
  },
}

/**
 * Nested under editor, a key that create-tools.ts and editor-shell.ts also export, so combining
 * them must merge inside editor.
 */
export default { editor: { colorPanel } }
