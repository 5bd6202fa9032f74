/**
 * Texts for option labels and for checking and crediting imported shaders.
 */
export const shaderEditor = { field: { optionLabel: 'Rótulo de {{value}}' } }

/**
 * unknownLicense is lower-case and feminine because it fills {{license}}, giving "Licença:
 * desconhecida." The error status covers code that passes the check yet draws nothing.
 */
export const shaderImport = {
  tile: 'Importar shader…',
  status: {
    checking: 'Verificando…',
    ready: 'Pronto para usar',
    refused_one: 'Recusado: {{count}} problema',
    refused_other: 'Recusado: {{count}} problemas',
    error: 'Passou na verificação, mas não desenha nada.',
  },
  imported: {
    claim: 'Importado de {{site}}',
    body: 'Licença: {{license}}.',
    unknownLicense: 'desconhecida',
    again: 'Importar de novo…',
  },
  byAuthor: 'De {{author}}.',
}

export default { shaderEditor, shaderImport }
