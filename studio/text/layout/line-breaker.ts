import type { LineRange } from '../records'
import { splitLetters } from './letters'

const words = new Intl.Segmenter(undefined, { granularity: 'word' })

/** Scripts that write no spaces between words. */
const WITHOUT_SPACES = /[\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u
/** Scripts that break between any two letters. Korean keeps its words whole. */
const IDEOGRAPHIC =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Bopomofo}\u3000-\u303F\uFF00-\uFF60ー]/u
const NEVER_FIRST =
  /^[\p{Pe}\p{Pf}、。，．・：；！？!?,.:;%‰％ヽヾゝゞ々〻ー〜…‥ぁぃぅぇぉっゃゅょゎゕゖァィゥェォッャュョヮヵヶㇰ-ㇿ]/u
const NEVER_LAST = /[\p{Ps}\p{Pi}$£¥€＄￥#＃@]$/u
const SPACE = /^[\s\u200B]/u
const KEEPS_TOGETHER = /[\u00A0\u202F\u2060\uFEFF]/u
const HYPHEN = /[-\u2010\u2013\u2014]$/u
const LETTER_OR_DIGIT = /^[\p{L}\p{N}]/u

/** px by which sums of widths may be off: a box made for its text holds it. */
const ROUNDING = 0.01

type Measure = (start: number, end: number) => number

/** Where a line of the text may begin, its end included, in order. */
function findBreakOpportunities(text: string): number[] {
  const breaks: number[] = []
  const seaBreaks = WITHOUT_SPACES.test(text) ? wordStarts(text) : null
  const letters = splitLetters(text)
  for (let at = 1; at < letters.length; at++) {
    const before = letters[at - 1]!.text
    const { text: after, index } = letters[at]!
    if (mayBreak(before, after, letters[at - 2]?.text) || seaBreaks?.has(index)) breaks.push(index)
  }
  if (text.length > 0) breaks.push(text.length)
  return breaks
}

/**
 * Fills lines in turn, and breaks inside a word only where the word alone is too wide. White space at a
 * line's end takes no room.
 */
export function breakLines(
  text: string,
  measure: Measure,
  firstWidth: number,
  width: number,
  opportunities = findBreakOpportunities(text),
): LineRange[] {
  if (text.length === 0) return [{ start: 0, end: 0, brokenWord: false }]
  const lines: LineRange[] = []
  let start = 0
  let next = 0
  while (start < text.length) {
    const available = lines.length === 0 ? firstWidth : width
    const fits = (end: number) => measure(start, trimmedEnd(text, start, end)) <= available + ROUNDING
    const last = lastFitting(opportunities, next, fits)
    const isWordBroken = last < next
    const end = isWordBroken ? breakWord(text, start, opportunities[next]!, fits) : opportunities[last]!
    lines.push({ start, end, brokenWord: isWordBroken && end < text.length })
    while (next < opportunities.length && opportunities[next]! <= end) next++
    start = end
  }
  return lines
}

const BALANCE_STEPS = 10

/** The same number of lines at the smallest width that still holds them, so that none stays nearly empty. */
export function balanceLines(text: string, measure: Measure, firstWidth: number, width: number): LineRange[] {
  const opportunities = findBreakOpportunities(text)
  let best = breakLines(text, measure, firstWidth, width, opportunities)
  if (best.length < 2 || best.some((line) => line.brokenWord)) return best
  let narrow = width / best.length / 2
  let wide = width
  for (let step = 0; step < BALANCE_STEPS; step++) {
    const middle = (narrow + wide) / 2
    const lines = breakLines(text, measure, Math.max(1, firstWidth - (width - middle)), middle, opportunities)
    if (lines.length <= best.length && !lines.some((line) => line.brokenWord)) {
      best = lines
      wide = middle
    } else narrow = middle
  }
  return best
}

/** The end of a stretch without the white space before it. */
export function trimmedEnd(text: string, start: number, end: number): number {
  let trimmed = end
  while (trimmed > start && SPACE.test(text[trimmed - 1]!) && !KEEPS_TOGETHER.test(text[trimmed - 1]!))
    trimmed--
  return trimmed
}

function mayBreak(before: string, after: string, twoBefore: string | undefined): boolean {
  if (SPACE.test(after) || KEEPS_TOGETHER.test(before) || KEEPS_TOGETHER.test(after)) return false
  if (SPACE.test(before)) return true
  if (NEVER_FIRST.test(after) || NEVER_LAST.test(before)) return false
  if (IDEOGRAPHIC.test(before) || IDEOGRAPHIC.test(after)) return true
  // A hyphen joins two words; before a number it may be a minus.
  return HYPHEN.test(before) && LETTER_OR_DIGIT.test(after) && LETTER_OR_DIGIT.test(twoBefore ?? '')
}

function wordStarts(text: string): Set<number> {
  const starts = new Set<number>()
  let wasWord = false
  for (const { index, segment, isWordLike = false } of words.segment(text)) {
    if (isWordLike && wasWord && WITHOUT_SPACES.test(segment)) starts.add(index)
    wasWord = isWordLike
  }
  return starts
}

/** The last opportunity from `first` on that fits, below `first` when none does. */
function lastFitting(
  opportunities: readonly number[],
  first: number,
  fits: (end: number) => boolean,
): number {
  let low = first - 1
  let high = first
  let step = 1
  while (high < opportunities.length && fits(opportunities[high]!)) {
    low = high
    high += step
    step *= 2
  }
  high = Math.min(high, opportunities.length)
  while (high - low > 1) {
    const middle = (low + high) >> 1
    if (fits(opportunities[middle]!)) low = middle
    else high = middle
  }
  return low
}

/** Where a word that is too wide breaks: after its last letter that fits, at the least its first. */
function breakWord(text: string, start: number, wordEnd: number, fits: (end: number) => boolean): number {
  const ends = splitLetters(text.slice(start, wordEnd)).map(
    (letter) => start + letter.index + letter.text.length,
  )
  const last = lastFitting(ends, 0, fits)
  return ends[Math.max(0, last)]!
}
