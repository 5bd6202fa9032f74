/** Characters; a syllable or sign that stands for more sound takes more time. */
const LONGEST_CHUNK = 300
const LONGEST_CHUNKS: Readonly<Record<string, number>> = { ko: 120, ja: 120 }

const PARAGRAPH_BREAK = /\n\s*\n+/
/** White space behind a full stop, unless that belongs to an abbreviation or an initial. */
const SENTENCE_BREAK =
  /(?<!Mr\.|Mrs\.|Ms\.|Dr\.|Prof\.|Sr\.|Jr\.|Ph\.D\.|etc\.|e\.g\.|i\.e\.|vs\.|Inc\.|Ltd\.|Co\.|Corp\.|St\.|Ave\.|Blvd\.|\b[A-Z]\.)(?<=[.!?])\s+/
/** Where a reader would breathe within a sentence. */
const CLAUSE_END = /[,;:、،](?=\s|\P{ASCII})/gu

/** Pieces that the model speaks in one go: whole sentences where they fit, never across a paragraph. */
export function chunkSpeechText(text: string, language: string): string[] {
  const longest = LONGEST_CHUNKS[language] ?? LONGEST_CHUNK
  const trimmed = text.trim()
  const chunks: string[] = []
  for (const paragraph of partsOf(trimmed, PARAGRAPH_BREAK)) {
    let chunk = ''
    for (const sentence of partsOf(paragraph, SENTENCE_BREAK)) {
      const longer = chunk === '' ? sentence : `${chunk} ${sentence}`
      if (longer.length <= longest) {
        chunk = longer
        continue
      }
      chunks.push(chunk)
      const isTooLong = sentence.length > longest
      if (isTooLong) chunks.push(...cutSentence(sentence, longest))
      chunk = isTooLong ? '' : sentence
    }
    chunks.push(chunk)
  }
  const spoken = chunks.filter(Boolean)
  return spoken.length > 0 ? spoken : [trimmed]
}

/** At a clause, else between words, else anywhere but within a character. */
function cutSentence(sentence: string, longest: number): string[] {
  const pieces: string[] = []
  let rest = sentence
  while (rest.length > longest) {
    const room = rest.slice(0, longest)
    const clause = [...room.matchAll(CLAUSE_END)].at(-1)
    const word = rest.slice(0, longest + 1).search(/\s\S*$/)
    const isPair = /[\ud800-\udbff]$/.test(room)
    const cut = clause ? clause.index + 1 : word > 0 ? word : longest - (isPair ? 1 : 0)
    pieces.push(rest.slice(0, cut).trim())
    rest = rest.slice(cut).trim()
  }
  return [...pieces, rest]
}

function partsOf(text: string, separator: RegExp): string[] {
  return text
    .split(separator)
    .map((part) => part.trim())
    .filter(Boolean)
}
