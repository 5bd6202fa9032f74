/** What the voices speak. */
export const SPEECH_LANGUAGES = [
  ...['en', 'ar', 'bg', 'cs', 'da', 'de', 'el', 'es', 'et', 'fi', 'fr', 'hi', 'hr', 'hu', 'id', 'it'],
  ...['ja', 'ko', 'lt', 'lv', 'nl', 'pl', 'pt', 'ro', 'ru', 'sk', 'sl', 'sv', 'tr', 'uk', 'vi'],
] as const

/** Letters that give a language away; the first that occur decide. */
const TELLING_LETTERS: readonly (readonly [language: string, letters: RegExp])[] = [
  ['ko', /[\uac00-\ud7af\u1100-\u11ff\u3130-\u318f]/],
  ['ja', /[\u3040-\u30ff]/],
  ['ar', /[\u0600-\u06ff\ufb50-\ufdff\ufe70-\ufeff]/],
  ['hi', /[\u0900-\u097f]/],
  ['el', /[\u0370-\u03ff]/],
  ['uk', /[іїєґ]/],
  ['bg', /ъ/],
  ['ru', /[\u0400-\u04ff]/],
  ['es', /[ñ¿¡]/],
  ['pt', /[ãõ]/],
  ['fr', /[œùûèêëàâîïô]/],
  ['de', /[ßäöü]/],
  ['pl', /[ąćęłńśźż]/],
  // The capital of i becomes two characters in lower case.
  ['tr', /[ğşı]|i\u0307/],
  ['vi', /[ơưăđạảãàáấầẩẫậắằẳẵặẹẻẽèéếềểễệịỉĩìíọỏõòóốồổỗộợởỡờớụủũùúứừửữựỳỵỷỹý]/],
]

/** Only letters tell: a text without any that stand out gives nothing. */
export function detectSpeechLanguage(text: string): string | undefined {
  const lower = text.normalize('NFC').toLowerCase()
  return TELLING_LETTERS.find(([, letters]) => letters.test(lower))?.[0]
}
