/**
 * Provides the French wording for the agent's changes to a layer, composition controls, adding
 * layers and the audio equaliser. The keys under `bands` and `types` are identifiers for values
 * such as band1 or high-pass, so translating means changing the right-hand side alone. Renaming
 * one breaks the lookup for that band or filter.
 */
export const editor = {
  agentSection: {
    title: 'Agent',
    protect: 'Protéger de l’agent',
    changed: 'Modifié à la main',
    reset: 'Rétablir {{name}} comme l’agent l’avait fait',
    resetAll: 'Tout rétablir comme l’agent l’avait fait',
  },
  canvasPanel: {
    addControl: 'Ajouter un réglage',
    controlsHint:
      'Les textes et couleurs de cette liste peuvent différer dans chaque clip qui joue cette composition.',
  },
  addLayer: { Composition: 'Composition', existingComposition: 'Composition existante' },
  audioEq: {
    title: 'Égaliseur',
    enabled: 'Activé',
    curve: 'Réponse en fréquence',
    band: 'Bande',
    type: 'Filtre',
    frequency: 'Fréquence',
    slope: 'Pente',
    gain: 'Gain',
    q: 'Facteur Q',
    mid: 'Gain des médiums',
    output: 'Gain de sortie',
    bands: {
      band1: 'Bande la plus grave',
      low: 'Bande grave',
      lowMid: 'Bande bas-médium',
      highMid: 'Bande haut-médium',
      high: 'Bande aiguë',
      band6: 'Bande la plus aiguë',
    },
    types: {
      'high-pass': 'Passe-haut',
      'low-pass': 'Passe-bas',
      peaking: 'Cloche',
      notch: 'Coupe-bande',
      'low-shelf': 'Plateau grave',
      'high-shelf': 'Plateau aigu',
    },
  },
}

/**
 * Other locale objects here also have an `editor` key with different branches, so combining them
 * needs a nested merge; a plain spread would keep just the last `editor`.
 */
export default { editor }
