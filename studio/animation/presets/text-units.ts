/*
 * Splits text into lines and numbered units, and works out when each unit of a staggered text
 * animation starts. `staggerTiming` counts the units, ranks them by the chosen order and turns
 * ranks into frames, squeezing them where a share of the time is set. Random orders come from a
 * seed and are kept in a small shared cache, so the same count and seed give the same order again.
 */
import { LruCache } from '@/base/lru-cache'
import { seededRandom } from '@/base/seeded-random'
import type { TextItem, TextMotionSlot, TextSelector, TextUnit, UnitOrder } from '@/document/records'

export type StaggerSelector = Extract<TextSelector, { type: 'stagger' }>

export interface TextUnits {
  /** By line and code point; null belongs to no unit. */
  unitOf: (number | null)[][]
  unitCount: number
}

export interface StaggerTiming {
  /** The frame of the clip at which each unit starts. */
  starts: number[]
  /** Frames that one unit moves. */
  duration: number
}

/** The lines as they were typed. */
export function textLines(text: string): string[] {
  return text.split(/\r?\n/)
}

/** Units are numbered in reading order, on from line to line. */
export function textUnits(lines: readonly string[], basedOn: TextUnit): TextUnits {
  if (basedOn === 'lines') {
    // Spreading a string walks code points, so an emoji outside the basic plane takes one place
    // and not two. An empty line still counts as a unit here.
    return { unitOf: lines.map((line, at) => [...line].map(() => at)), unitCount: lines.length }
  }
  let unitCount = 0
  const nextUnit = () => unitCount++
  const unitOf = lines.map((line) =>
    basedOn === 'words'
      ? wordsOfLine(line, nextUnit)
      : [...line].map((letter) => (basedOn === 'characters' || letter.trim() ? nextUnit() : null)),
  )
  return { unitOf, unitCount }
}

/** The place of every unit in the order; units that start together share one. */
export function unitRanks(order: UnitOrder, count: number, seed = 0): number[] {
  switch (order) {
    case 'forward':
      return Array.from({ length: count }, (_, unit) => unit)
    case 'backward':
      return Array.from({ length: count }, (_, unit) => count - 1 - unit)
    case 'center':
      // With an even count the two middle units share rank 0: four units give 1, 0, 0, 1.
      return Array.from({ length: count }, (_, unit) => Math.floor(Math.abs(unit - (count - 1) / 2)))
    case 'edges':
      return Array.from({ length: count }, (_, unit) => Math.min(unit, count - 1 - unit))
    case 'random':
      // Copied, because the cached array is shared by later calls.
      return [...shuffledRanks(count, seed)]
  }
}

export function staggerTiming(
  selector: StaggerSelector,
  lines: readonly string[],
  durationInFrames: number,
): StaggerTiming {
  const { order, randomSeed, startFrame, anchor, fitWithin, beforeFrames = 0, behindFrames = 0 } = selector
  // The stretch that the timing may use, with the extra frames on both sides of the clip.
  const whole = beforeFrames + durationInFrames + behindFrames
  const ranks = unitRanks(order, textUnits(lines, selector.basedOn).unitCount, randomSeed)
  // Starting at 0 keeps text without units at rank 0, where `reduce` without a start value would
  // throw.
  const lastRank = ranks.reduce((last, rank) => Math.max(last, rank), 0)
  const natural = selector.durationFrames + lastRank * selector.delayFrames
  const room = fitWithin === undefined ? natural : fitWithin * whole
  // Only ever shortens: 40 natural frames in a room of 20 give 0.5, and a larger room leaves the
  // pace at 1.
  const pace = natural > room ? room / natural : 1
  const total = natural * pace
  // The gap gives way before the movement does, so the start stays within the stretch as long as
  // the total fits. With 100 frames, a total of 40 and a gap of 80, the gap becomes 60.
  const gapAtEnd = Math.min(Math.max(0, startFrame), Math.max(0, whole - total))
  // Counted from the start of the stretch, then shifted so that 0 is the first frame of the clip.
  // Starts may therefore be negative.
  const start = (anchor === 'end' ? whole - gapAtEnd - total : startFrame) - beforeFrames
  return {
    starts: ranks.map((rank) => start + rank * selector.delayFrames * pace),
    duration: selector.durationFrames * pace,
  }
}

export function setTextMotionSlot(
  item: TextItem,
  slot: 'in' | 'loop' | 'out',
  effect: TextMotionSlot,
): TextItem {
  return { ...item, textMotion: { ...item.textMotion, [slot]: effect } }
}

const words = new Intl.Segmenter(undefined, { granularity: 'word' })

/** Signs join the word before them, those at the start of a line the word after. */
function wordsOfLine(line: string, nextUnit: () => number): (number | null)[] {
  const units: (number | null)[] = []
  // Places of leading signs, kept until the line's first word has a number.
  const waiting: number[] = []
  let word: number | null = null
  for (const { segment, isWordLike } of words.segment(line)) {
    if (isWordLike) {
      word = nextUnit()
      // `splice` empties the list as it is read, so later words cannot claim the same signs.
      for (const at of waiting.splice(0)) units[at] = word
    }
    for (const letter of segment) {
      // Blanks stay null even when the segmenter puts them next to a word.
      const isBlank = letter.trim() === ''
      if (!isBlank && word === null) waiting.push(units.length)
      units.push(isBlank ? null : word)
    }
  }
  // Still waiting means that the line has no word at all; its signs then form one unit together.
  if (waiting.length > 0) {
    const signs = nextUnit()
    for (const at of waiting) units[at] = signs
  }
  return units
}

const shuffles = new LruCache<string, readonly number[]>({ maxEntries: 32 })

function shuffledRanks(count: number, seed: number): readonly number[] {
  const key = `${count}:${seed}`
  const known = shuffles.get(key)
  if (known) return known
  const order = Array.from({ length: count }, (_, unit) => unit)
  const random = seededRandom(seed)
  // Fisher–Yates from the back; `place + 1` lets a unit also stay where it is.
  for (let place = count - 1; place > 0; place--) {
    const other = Math.floor(random() * (place + 1))
    const unit = order[place]!
    order[place] = order[other]!
    order[other] = unit
  }
  const ranks = new Array<number>(count)
  // Turns the order round, from place to unit into unit to place: order 2, 0, 1 gives ranks 1, 2,
  // 0.
  for (const [place, unit] of order.entries()) ranks[unit] = place
  shuffles.set(key, ranks)
  return ranks
}
