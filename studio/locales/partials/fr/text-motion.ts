/**
 * Labels the French controls for animating text by character, word, line or as a whole. The hint
 * repeats the slot names Entrée, Sortie and Boucle, so renaming a slot means changing the hint
 * too. The whole-clip key is quoted because of its hyphen.
 */
export default {
  textMotion: {
    sectionTitle: 'Animation du texte',
    hint: 'Le texte s’anime par caractère, par mot ou par ligne. Entrée et Sortie jouent aux extrémités du clip, Boucle entre les deux.',
    slots: {
      in: 'Entrée',
      out: 'Sortie',
      loop: 'Boucle',
    },
    duration: 'Durée',
    stagger: 'Retard',
    intensity: 'Intensité',
    order: 'Ordre',
    orders: {
      forward: 'Du premier au dernier',
      backward: 'Du dernier au premier',
      center: 'À partir du milieu',
      random: 'Aléatoire',
    },
    removePreset: 'Retirer : {{name}}',
    unit: 'S’anime par',
    units: {
      character: 'Caractère',
      word: 'Mot',
      line: 'Ligne',
      'whole-clip': 'Texte entier',
    },
  },
}
