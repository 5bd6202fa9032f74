const SENTENCE_END_PUNCTUATION = new Set('.!?。！？；;')
const CLAUSE_SPLIT_PUNCTUATION = new Set(',，、；;：:')
const CLOSING_PUNCTUATION = new Set('"\'”’)]}）】》」』')

const CJK = /[\u3400-\u4dbf\u4e00-\u9fff\u3040-\u30ff\uac00-\ud7af]/

/** How far before the end of a piece a mark or a space may lie to end it there. */
const BOUNDARY_REACH = 24

type CountTokens = (text: string) => Promise<number>

/** Text chunks of at most so many tokens: whole sentences if possible, else clauses, else words. */
export async function splitVoiceCloneText(
  text: string,
  countTokens: CountTokens,
  maxTokens: number | string = 75,
): Promise<string[]> {
  const whole = text.trim()
  if (whole === '') return []
  const budget = Math.max(1, Number.parseInt(String(maxTokens), 10) || 75)
  const chunks: string[] = []
  let chunk = ''
  let chunkTokens = 0
  for (const { text: slice, tokens } of await sliceText(whole, budget, countTokens)) {
    if (chunk !== '' && chunkTokens + tokens <= budget) {
      chunk = joinSentenceParts(chunk, slice)
      chunkTokens = await countTokens(chunk)
    } else {
      if (chunk !== '') chunks.push(chunk.trim())
      chunk = slice
      chunkTokens = tokens
    }
  }
  if (chunk !== '') chunks.push(chunk.trim())
  return chunks.length > 1 ? chunks : [whole]
}

/** Cuts by length, at a mark or a space where one is near. */
async function splitTextByTokenBudget(
  text: string,
  maxTokens: number,
  countTokens: CountTokens,
): Promise<string[]> {
  const pieces: string[] = []
  let rest = text.trim()
  while (rest !== '') {
    if ((await countTokens(rest)) <= maxTokens) return [...pieces, rest]
    const cut = boundaryBefore(rest, await longestPrefix(rest, maxTokens, countTokens))
    pieces.push(rest.slice(0, cut).trim())
    rest = rest.slice(cut).trim()
  }
  return pieces
}

/** A text that is ready to be split into sentences. */
function prepareTextForSentenceChunking(text: string): string {
  const line = text
    .trim()
    .replace(/[\r\n]/g, ' ')
    .replace(/ {2,}/g, ' ')
  if (line === '') throw new Error('Text prompt cannot be empty.')
  if (containsCjk(line)) return SENTENCE_END_PUNCTUATION.has(line.slice(-1)) ? line : `${line}。`
  const sentence = line.replace(/^[a-z]/, (letter) => letter.toUpperCase())
  return /[A-Za-z0-9]$/.test(sentence) ? `${sentence}.` : sentence
}

/** Closing quotes and brackets stay with the mark before them. */
function splitTextByPunctuation(text: string, punctuation: ReadonlySet<string>): string[] {
  const sentences: string[] = []
  let start = 0
  for (let at = 0; at < text.length; at++) {
    if (!punctuation.has(text[at]!)) continue
    while (CLOSING_PUNCTUATION.has(text[at + 1]!)) at++
    sentences.push(text.slice(start, at + 1))
    start = at + 1
  }
  return [...sentences, text.slice(start)].map((sentence) => sentence.trim()).filter((one) => one !== '')
}

function joinSentenceParts(left: string, right: string): string {
  if (left === '' || right === '') return left || right
  return containsCjk(left) || containsCjk(right) ? left + right : `${left} ${right}`
}

function containsCjk(text: string): boolean {
  return CJK.test(text)
}

/** Sentences, or parts of those that are over the budget. */
async function sliceText(text: string, budget: number, countTokens: CountTokens) {
  const slices: { text: string; tokens: number }[] = []
  /** False when the text is too long for one slice. */
  const add = async (slice: string): Promise<boolean> => {
    const tokens = await countTokens(slice)
    if (tokens <= budget) slices.push({ text: slice, tokens })
    return tokens <= budget
  }
  const sentences = splitTextByPunctuation(prepareTextForSentenceChunking(text), SENTENCE_END_PUNCTUATION)
  for (const sentence of sentences) {
    if (await add(sentence)) continue
    for (const clause of splitTextByPunctuation(sentence, CLAUSE_SPLIT_PUNCTUATION)) {
      if (await add(clause)) continue
      for (const piece of await splitTextByTokenBudget(clause, budget, countTokens)) {
        slices.push({ text: piece, tokens: await countTokens(piece) })
      }
    }
  }
  return slices
}

/** At least one character, and no half of one. */
async function longestPrefix(text: string, maxTokens: number, countTokens: CountTokens): Promise<number> {
  let longest = 1
  let low = 1
  let high = text.length
  while (low <= high) {
    const middle = Math.floor((low + high) / 2)
    if ((await countTokens(text.slice(0, middle).trim())) <= maxTokens) {
      longest = middle
      low = middle + 1
    } else high = middle - 1
  }
  const isInsideCharacter = text.codePointAt(longest - 1)! > 0xffff
  return isInsideCharacter ? longest - 1 || 2 : longest
}

function boundaryBefore(text: string, end: number): number {
  for (let at = end; at > Math.max(0, end - BOUNDARY_REACH); at--) {
    const mark = text[at - 1]!
    if (mark === ' ' || CLAUSE_SPLIT_PUNCTUATION.has(mark) || SENTENCE_END_PUNCTUATION.has(mark)) return at
  }
  return end
}
