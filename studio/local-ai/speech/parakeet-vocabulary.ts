export interface ParakeetVocabulary {
  idToToken: ReadonlyMap<number, string>
  vocabSize: number
  /** Stands for "nothing new is said here". */
  blankIdx: number
}

const BLANK = '<blk>'

/** One token and its id a line; a word begins with a space. */
export function readParakeetVocabulary(text: string): ParakeetVocabulary {
  const idToToken = new Map<number, string>()
  let blankIdx: number | undefined
  for (const line of text.split('\n')) {
    const entry = line.replace(/\r$/, '')
    const space = entry.lastIndexOf(' ')
    const id = Number(entry.slice(space + 1) || Number.NaN)
    if (space < 0 || !Number.isFinite(id)) continue
    const token = entry.slice(0, space)
    idToToken.set(id, token.replaceAll('▁', ' '))
    if (token === BLANK) blankIdx = id
  }
  if (blankIdx === undefined) throw new Error('Parakeet vocab is missing the <blk> token')
  return { idToToken, vocabSize: idToToken.size, blankIdx }
}
