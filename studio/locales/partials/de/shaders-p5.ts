/**
 * Covers labelling a shader option and importing a shader from elsewhere.
 */
export const shaderEditor = { field: { optionLabel: 'Beschriftung von {{value}}' } }

/**
 * The two failures differ: refused counts problems found by the check (3 gives "Abgelehnt: 3
 * Probleme"), error means the check passed but nothing is drawn.
 */
export const shaderImport = {
  tile: 'Importieren …',
  status: {
    checking: 'Wird geprüft …',
    ready: 'Kann verwendet werden',
    refused_one: 'Abgelehnt: {{count}} Problem',
    refused_other: 'Abgelehnt: {{count}} Probleme',
    error: 'Er hat die Prüfung bestanden, zeichnet aber nicht.',
  },
  imported: {
    claim: 'Importiert von {{site}}',
    body: 'Lizenz: {{license}}.',
    unknownLicense: 'unbekannt',
    again: 'Erneut importieren …',
  },
  byAuthor: 'Von {{author}}.',
}

export default { shaderEditor, shaderImport }
