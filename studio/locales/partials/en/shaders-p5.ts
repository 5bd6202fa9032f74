/**
 * English texts for naming an option's value and for importing a shader, from the check to the
 * result.
 */
export const shaderEditor = { field: { optionLabel: 'Label of {{value}}' } }

/**
 * A count of 1 gives "Refused: 1 issue", 2 gives "Refused: 2 issues". unknownLicense is lower case
 * because it fits inside "Its license: unknown."
 */
export const shaderImport = {
  tile: 'Import shader…',
  status: {
    checking: 'Checking…',
    ready: 'Ready to use',
    refused_one: 'Refused: {{count}} issue',
    refused_other: 'Refused: {{count}} issues',
    error: 'It passed the check but does not draw.',
  },
  imported: {
    claim: 'Imported from {{site}}',
    body: 'Its license: {{license}}.',
    unknownLicense: 'unknown',
    again: 'Import again…',
  },
  byAuthor: 'By {{author}}.',
}

export default { shaderEditor, shaderImport }
