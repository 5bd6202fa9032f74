/**
 * Spanish wording for shader option labels and for importing a shader. It adds a field branch to
 * shaderEditor, the same key that shaders-p4.ts fills with passes, so joining the two needs a
 * merge below that key. Otherwise one branch replaces the other.
 */
export const shaderEditor = { field: { optionLabel: 'Etiqueta de {{value}}' } }

/**
 * The endings _one and _other are plural forms picked by count: 1 gives "Rechazado: 1 problema", 3
 * gives "Rechazado: 3 problemas". The word in unknownLicense is lowercase and feminine because it
 * completes "Su licencia: desconocida."
 */
export const shaderImport = {
  tile: 'Importar shader…',
  status: {
    checking: 'Comprobando…',
    ready: 'Listo para usar',
    refused_one: 'Rechazado: {{count}} problema',
    refused_other: 'Rechazado: {{count}} problemas',
    error: 'Superó la comprobación, pero no dibuja nada.',
  },
  imported: {
    claim: 'Importado de {{site}}',
    body: 'Su licencia: {{license}}.',
    unknownLicense: 'desconocida',
    again: 'Volver a importar…',
  },
  byAuthor: 'De {{author}}.',
}

export default { shaderEditor, shaderImport }
