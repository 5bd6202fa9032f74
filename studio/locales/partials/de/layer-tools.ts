export const editor = {
  agentSection: {
    title: 'Agent',
    protect: 'Vor dem Agenten schützen',
    changed: 'Von Hand geändert',
    reset: '{{name}} auf die Fassung des Agenten zurücksetzen',
    resetAll: 'Alles auf die Fassung des Agenten zurücksetzen',
  },
  canvasPanel: {
    addControl: 'Regler hinzufügen',
    controlsHint:
      'Texte und Farben in dieser Liste können in jedem Clip, der diese Komposition abspielt, anders sein.',
  },
  addLayer: { Composition: 'Komposition', existingComposition: 'Vorhandene Komposition' },
  audioEq: {
    title: 'Equalizer',
    enabled: 'Ein',
    curve: 'Frequenzgang',
    band: 'Band',
    type: 'Filter',
    frequency: 'Frequenz',
    slope: 'Steilheit',
    gain: 'Verstärkung',
    q: 'Gütefaktor Q',
    mid: 'Mitten',
    output: 'Ausgangs\u00adpegel',
    bands: {
      band1: 'Tiefstes Band',
      low: 'Tiefes Band',
      lowMid: 'Tiefmittleres Band',
      highMid: 'Hochmittleres Band',
      high: 'Hohes Band',
      band6: 'Höchstes Band',
    },
    types: {
      'high-pass': 'Hochpass',
      'low-pass': 'Tiefpass',
      peaking: 'Glocke',
      notch: 'Kerbe',
      'low-shelf': 'Low-Shelf',
      'high-shelf': 'High-Shelf',
    },
  },
}

export default { editor }
