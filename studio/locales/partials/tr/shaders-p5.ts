/**
 * Turkish texts for option labels and for the outcome of a shader import.
 */
export const shaderEditor = { field: { optionLabel: 'Etiket: {{value}}' } }

/**
 * The unknownLicense word is lower case, so it can fill body: "Lisansı: bilinmiyor." The error
 * text covers code that passed the check but draws nothing.
 */
export const shaderImport = {
  tile: 'Shader içe aktar…',
  status: {
    checking: 'Denetleniyor…',
    ready: 'Kullanıma hazır',
    refused_one: 'Reddedildi: {{count}} sorun',
    refused_other: 'Reddedildi: {{count}} sorun',
    error: 'Denetimi geçti, ancak görüntü çizmiyor.',
  },
  imported: {
    claim: 'Alındığı site: {{site}}',
    body: 'Lisansı: {{license}}.',
    unknownLicense: 'bilinmiyor',
    again: 'Yeniden içe aktar…',
  },
  byAuthor: 'Yapan: {{author}}.',
}

export default { shaderEditor, shaderImport }
