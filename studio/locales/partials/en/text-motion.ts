/**
 * English texts for animating text by character, word, line or as a whole. Some labels differ from
 * their keys: stagger shows as "Delay" and intensity as "Strength". The key whole-clip needs its
 * quotes because of the hyphen.
 */
export default {
  textMotion: {
    sectionTitle: 'Text animation',
    hint: 'Text moves by character, word or line. In and Out play at the clip’s edges, Loop runs between them.',
    slots: {
      in: 'In',
      out: 'Out',
      loop: 'Loop',
    },
    duration: 'Duration',
    stagger: 'Delay',
    intensity: 'Strength',
    order: 'Order',
    orders: {
      forward: 'First to last',
      backward: 'Last to first',
      center: 'From the middle',
      random: 'Random',
    },
    removePreset: 'Remove {{name}}',
    unit: 'Moves by',
    units: {
      character: 'Character',
      word: 'Word',
      line: 'Line',
      'whole-clip': 'Whole text',
    },
  },
}
