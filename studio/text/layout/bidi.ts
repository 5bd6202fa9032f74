import bidiFactory from 'bidi-js'

const bidi = bidiFactory()

const RIGHT_TO_LEFT =
  /[\u0590-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFC\u200F\u202B\u202E\u2067]|[\uD802\uD803\uD83A\uD83B][\uDC00-\uDFFF]/

/** The direction of every unit of a paragraph: odd levels read from right to left. */
export interface BidiLevels {
  levels: Uint8Array
  isRtl: boolean
}

/** Null for a text that reads from left to right throughout, which needs no analysis. */
export function analyzeDirections(text: string, direction: 'ltr' | 'rtl' | undefined): BidiLevels | null {
  if (direction !== 'rtl' && !RIGHT_TO_LEFT.test(text)) return null
  const { levels, paragraphs } = bidi.getEmbeddingLevels(text, direction ?? 'auto')
  const base = paragraphs[0]?.level ?? (direction === 'rtl' ? 1 : 0)
  return { levels, isRtl: base % 2 === 1 }
}

export interface LevelRun {
  start: number
  end: number
  level: number
}

/** The stretches of one direction on a line, from left to right. */
export function levelRunsOf(
  text: string,
  bidiLevels: BidiLevels | null,
  start: number,
  end: number,
): LevelRun[] {
  if (start >= end) return []
  if (!bidiLevels) return [{ start, end, level: 0 }]
  const base = bidiLevels.isRtl ? 1 : 0
  // White space at the end of a line stands at its end, whatever stretch it belonged to.
  const wordsEnd = start + text.slice(start, end).trimEnd().length
  const runs: LevelRun[] = []
  for (let at = start; at < end; at++) {
    const level = at < wordsEnd ? bidiLevels.levels[at]! : base
    const last = runs.at(-1)
    if (last?.level === level) last.end = at + 1
    else runs.push({ start: at, end: at + 1, level })
  }
  return visualOrderFromLevels(runs.map(({ level }) => level)).map((index) => runs[index]!)
}

/** Which item stands where from left to right: rule L2 of UAX #9. */
export function visualOrderFromLevels(levels: readonly number[]): number[] {
  const order = levels.map((_, index) => index)
  const odd = levels.filter((level) => level % 2 === 1)
  if (odd.length === 0) return order
  for (let level = Math.max(...levels); level >= Math.min(...odd); level--) {
    for (let start = 0; start < order.length; start++) {
      if (levels[order[start]!]! < level) continue
      let end = start
      while (end < order.length && levels[order[end]!]! >= level) end++
      order.splice(start, end - start, ...order.slice(start, end).reverse())
      start = end
    }
  }
  return order
}
