/**
 * Holds the German labels for the passes of a shader. The name in angle brackets inside hint is
 * literal text that shows how a pass function is called, not a value to fill in. Values to fill in
 * stand in double braces, like index in reorder.
 */
export const shaderEditor = {
  passes: {
    title: 'Durchgänge',
    hint: 'Jeder Durchgang ist eine Funktion im Code oben. Sie laufen der Reihe nach, und spätere lesen frühere mit pass_<name>(uv). Der letzte Durchgang ist die Ebene.',
    result: 'Ergebnis',
    kindLabel: 'Art',
    kind: { fragment: 'Fragment', compute: 'Compute' },
    scaleLabel: 'Größe',
    scaleFull: 'Voll',
    scaleHalf: 'Halb',
    scaleQuarter: 'Viertel',
    regionWidth: 'Breite des Bereichs',
    regionHeight: 'Höhe des Bereichs',
    showCode: 'Code zeigen',
    add: { fragment: 'Fragment-Durchgang hinzufügen', compute: 'Compute-Durchgang hinzufügen' },
    reorder: 'Durchgang {{index}} verschieben',
    remove: 'Durchgang {{index}} entfernen',
  },
}

export default { shaderEditor }
