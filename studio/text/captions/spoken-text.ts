/** These scripts write no blanks between words. */
const UNSPACED = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Thai}\p{sc=Lao}\p{sc=Khmer}\p{sc=Myanmar}]/u
const ENDS_UNSPACED = new RegExp(`(?:${UNSPACED.source}|[\\u3000-\\u303f\\uff00-\\uffef])$`, 'u')
const STARTS_UNSPACED = new RegExp(`^(?:${UNSPACED.source}|[\\u3000-\\u303f\\uff00-\\uffef])`, 'u')

const LETTER = String.raw`[\p{L}\p{M}\p{N}]`

/** Words as they are written in one line. */
export function joinSpokenWords(words: readonly string[]): string {
  let text = ''
  for (const word of words.map((entry) => entry.trim()).filter(Boolean)) {
    // The last letter may take two units.
    const isClose = STARTS_UNSPACED.test(word) && ENDS_UNSPACED.test(text.slice(-2))
    text += text === '' || isClose ? word : ` ${word}`
  }
  return text
}

/** A word without case and marks, by which it is known again. */
export function plainWord(text: string): string {
  return text.toLowerCase().replace(/[^\p{L}\p{N}']/gu, '')
}

/** Finds a text in any case, not inside other words or tags; in scripts without blanks it may stand anywhere. */
export function wholeWords(text: string): RegExp {
  const escaped = text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
  const before = STARTS_UNSPACED.test(text) ? '' : `(?<!${LETTER}|${LETTER}['’-]|</?)`
  const after = ENDS_UNSPACED.test(text) ? '' : `(?!${LETTER}|['’-]${LETTER})`
  return new RegExp(before + escaped + after, 'giu')
}

/** The words of a line, each with the marks that stand at it. */
export function splitSpokenText(text: string): string[] {
  return text
    .split(/\s+/)
    .filter(Boolean)
    .flatMap((part) => (UNSPACED.test(part) ? splitUnspaced(part) : [part]))
}

function splitUnspaced(text: string): string[] {
  const words: string[] = []
  for (const { segment, isWordLike } of new Intl.Segmenter(undefined, { granularity: 'word' }).segment(
    text,
  )) {
    if (isWordLike || words.length === 0) words.push(segment)
    else words[words.length - 1] += segment
  }
  return words
}
