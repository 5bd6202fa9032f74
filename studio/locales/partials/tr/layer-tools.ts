/**
 * Turkish texts for layer tools: protecting a layer from the agent and resetting manual changes,
 * the controls of a composition, and the equalizer. In reset, the name stands before the word
 * "ayarını", which carries the case ending, so any setting name fits without a suffix of its own.
 * The filter types with a hyphen in their key need quotes, and the two shelf types keep their
 * English terms.
 */
export const editor = {
  agentSection: {
    title: 'Ajan',
    protect: 'Ajandan koru',
    changed: 'Elle değiştirildi',
    reset: '{{name}} ayarını ajanın yaptığı hâle getir',
    resetAll: 'Her şeyi ajanın yaptığı hâle getir',
  },
  canvasPanel: {
    addControl: 'Denetim ekle',
    controlsHint: 'Buradaki metinler ve renkler, bu kompozisyonu oynatan her klipte farklı olabilir.',
  },
  addLayer: { Composition: 'Kompozisyon', existingComposition: 'Var olan kompozisyon' },
  audioEq: {
    title: 'Ekolayzer',
    enabled: 'Açık',
    curve: 'Frekans yanıtı',
    band: 'Bant',
    type: 'Filtre',
    frequency: 'Frekans',
    slope: 'Eğim',
    gain: 'Kazanç',
    q: 'Q faktörü',
    mid: 'Orta kazanç',
    output: 'Çıkış kazancı',
    bands: {
      band1: 'En alçak bant',
      low: 'Alçak bant',
      lowMid: 'Alt orta bant',
      highMid: 'Üst orta bant',
      high: 'Yüksek bant',
      band6: 'En yüksek bant',
    },
    types: {
      'high-pass': 'Yüksek geçiren',
      'low-pass': 'Alçak geçiren',
      peaking: 'Tepe',
      notch: 'Çentik',
      'low-shelf': 'Low-shelf',
      'high-shelf': 'High-shelf',
    },
  },
}

export default { editor }
