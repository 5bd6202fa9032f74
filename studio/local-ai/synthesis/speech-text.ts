/** The token of a character by its UTF-16 number, in decimals; -1 or nothing for one that the model does not know. */
export type UnicodeIndexer = Readonly<Record<string, number>>

const REWRITES: readonly (readonly [RegExp, string])[] = [
  [/[\u{1f600}-\u{1f64f}\u{1f300}-\u{1f5ff}\u{1f680}-\u{1f6ff}\u2600-\u27bf]+/gu, ''],
  [/[\u2011\u2013\u2014]/g, '-'],
  [/[_[\]|/#→←]/g, ' '],
  [/[\u201c\u201d]/g, '"'],
  [/[\u2018\u2019\u00b4`]/g, "'"],
  [/[♥☆♡©\\]/g, ''],
  [/@/g, ' at '],
  [/e\.g\.,/g, 'for example,'],
  [/i\.e\.,/g, 'that is,'],
  [/\s+/g, ' '],
  [/^ | $/g, ''],
  [/ (?=[,.!?;:])/g, ''],
]
const ENDING = /[.!?;:,)\]}…。」』】〉》›»'"]$/

/** A text as the model reads it, in the tag of its language. */
export function preprocessSpeechText(text: string, language: string): string {
  const plain = REWRITES.reduce(
    (rewritten, [pattern, by]) => rewritten.replace(pattern, by),
    text.normalize('NFKD'),
  )
  return `<${language}>${plain}${ENDING.test(plain) ? '' : '.'}</${language}>`
}

export class SupertonicTextProcessor {
  constructor(private readonly indexer: UnicodeIndexer) {}

  /** One row a text, all as long as the longest. */
  call(
    texts: readonly string[],
    language: string,
  ): { textIds: number[][]; textMask: number[][]; unsupportedChars: string[] } {
    const rows = texts.map((text) => [...preprocessSpeechText(text, language)])
    const length = Math.max(1, ...rows.map((row) => row.length))
    const positions = Array.from({ length }, (_, at) => at)
    const unsupported = new Set<string>()
    const idOf = (character: string | undefined) => {
      if (character === undefined) return 0
      const id = this.indexer[character.charCodeAt(0)] ?? -1
      if (id !== -1) return id
      unsupported.add(character)
      return 0
    }
    return {
      textIds: rows.map((row) => positions.map((at) => idOf(row[at]))),
      textMask: rows.map((row) => positions.map((at) => (at < row.length ? 1 : 0))),
      unsupportedChars: [...unsupported],
    }
  }
}
