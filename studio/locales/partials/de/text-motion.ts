/**
 * Labels the German settings for animating text by character, word or line. The hint explains how
 * the slots share a clip: in and out run at its edges, loop between them. The key whole-clip needs
 * its quotes because of the hyphen, and a lookup has to spell it that way.
 */
export default {
  textMotion: {
    sectionTitle: 'Textanimation',
    hint: 'Text bewegt sich nach Zeichen, Wörtern oder Zeilen. Eingang und Ausgang laufen an den Rändern des Clips, die Schleife dazwischen.',
    slots: {
      in: 'Eingang',
      out: 'Ausgang',
      loop: 'Schleife',
    },
    duration: 'Dauer',
    stagger: 'Verzögerung',
    intensity: 'Stärke',
    order: 'Reihenfolge',
    orders: {
      forward: 'Von vorn nach hinten',
      backward: 'Von hinten nach vorn',
      center: 'Von der Mitte aus',
      random: 'Zufällig',
    },
    removePreset: '{{name}} entfernen',
    unit: 'Bewegt sich nach',
    units: {
      character: 'Zeichen',
      word: 'Wort',
      line: 'Zeile',
      'whole-clip': 'Ganzer Text',
    },
  },
}
