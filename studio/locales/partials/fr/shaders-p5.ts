/**
 * Holds French text for shader option labels and for importing a shader, from the check through to
 * the credit shown afterwards.
 */
export const shaderEditor = { field: { optionLabel: 'Libellé de {{value}}' } }

/**
 * The refused pair follows the count: 1 gives "Refusé : 1 problème", 2 gives "Refusé : 2
 * problèmes".
 */
export const shaderImport = {
  tile: 'Importer un shader…',
  status: {
    checking: 'Vérification…',
    ready: 'Prêt à l’emploi',
    refused_one: 'Refusé : {{count}} problème',
    refused_other: 'Refusé : {{count}} problèmes',
    error: 'Il a passé la vérification, mais n’affiche rien.',
  },
  imported: {
    claim: 'Importé depuis {{site}}',
    body: 'Sa licence : {{license}}.',
    unknownLicense: 'inconnue',
    again: 'Importer à nouveau…',
  },
  byAuthor: 'Par {{author}}.',
}

export default { shaderEditor, shaderImport }
