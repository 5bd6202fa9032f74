import type { ResolvedSpan } from '../records'

/** Makes a letter at the edge of a text take the form that it has next to others. */
export const ZERO_WIDTH_JOINER = '\u200D'

const letters = new Intl.Segmenter(undefined, { granularity: 'grapheme' })

/** Below U+0300 every unit is a letter of its own. */
const ONLY_SINGLE_UNITS = /^[\u0000-\u000C\u000E-\u02FF\u2010-\u2027\u3040-\u3096\u30A0-\u30FF\u4E00-\u9FFF]*$/

/** The letters of a text as a reader counts them, with their places in UTF-16 units. */
export function splitLetters(text: string): { text: string; index: number }[] {
  if (ONLY_SINGLE_UNITS.test(text)) return Array.from(text, (letter, index) => ({ text: letter, index }))
  return Array.from(letters.segment(text), ({ segment, index }) => ({ text: segment, index }))
}

export function isBlank(text: string): boolean {
  return text.trim() === ''
}

/** Letters whose shape depends on their neighbours. */
const JOINING = /[\p{Script=Arabic}\p{Script=Syriac}\p{Script=Mongolian}\p{Script=Nko}\p{Script=Mandaic}]/u

export function isJoiningScript(text: string): boolean {
  return JOINING.test(text)
}

export function hasCaps(span: { caps?: ResolvedSpan['caps'] }): boolean {
  return span.caps === 'all-caps' || span.caps === 'small-caps'
}

export function isLowerCaseStart(text: string): boolean {
  const [first = ''] = text
  return first !== first.toUpperCase()
}

/** The letters that a font must have. */
export function capsAsDrawn(text: string, caps: ResolvedSpan['caps']): string {
  return hasCaps({ caps }) ? text.toUpperCase() : text
}
