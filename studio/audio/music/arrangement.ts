import type { MusicStyle } from '../records'

/** `break` is a quiet stretch in the middle of a long piece, played like the intro. */
export type SectionName = 'intro' | 'a' | 'b' | 'break' | 'build'

export interface Section {
  name: SectionName
  /** Its first bar. */
  from: number
}

const PHRASE_BARS = 4
/** The four-bar phrases before the build, from the last one back. */
const PHRASES_FROM_END: readonly SectionName[] = ['b', 'b', 'a', 'a', 'break']
/** Lengths that the intro and the build may have, in bars. */
const EDGE_BARS = [1, 2, 3, 4]

/** An intro, phrases of four bars and a build up to the final hit, as far as the bars go round. */
export function arrangeSections(style: MusicStyle, bars: number): Section[] {
  if (bars < PHRASE_BARS) return [{ name: 'a', from: 0 }]
  const { intro, build } = findEdges(bars, style === 'ambient')
  const phrases = (bars - intro - build) / PHRASE_BARS
  const names = Array.from({ length: phrases }, (_, index) => phraseName(index, phrases))
  const starts = [
    { name: 'intro' as const, from: 0, length: intro },
    ...names.map((name, index) => ({ name, from: intro + index * PHRASE_BARS, length: PHRASE_BARS })),
    { name: 'build' as const, from: bars - build, length: build },
  ]
  return starts
    .filter(({ length, name }, index, all) => length > 0 && name !== all[index - 1]?.name)
    .map(({ name, from }) => ({ name, from }))
}

/** The opening and the build take the bars that fill no phrase; short ones are best. */
function findEdges(bars: number, isCalm: boolean): { intro: number; build: number } {
  const wanted = bars >= 24 ? 4 : bars >= 8 ? 2 : 1
  let best = { intro: bars % PHRASE_BARS, build: 0 }
  let lowestCost = Number.POSITIVE_INFINITY
  for (const intro of isCalm ? [0, ...EDGE_BARS] : EDGE_BARS) {
    for (const build of isCalm ? [0] : EDGE_BARS) {
      const rest = bars - intro - build
      if (rest < 0 || rest % PHRASE_BARS !== 0) continue
      const cost = Math.abs(intro - wanted) * 1.5 + Math.abs(build - wanted) + (intro % 2) + (build % 2)
      if (cost >= lowestCost) continue
      lowestCost = cost
      best = { intro, build }
    }
  }
  return best
}

function phraseName(index: number, count: number): SectionName {
  if (index === 0) return 'a'
  if (count === 2) return 'b'
  return PHRASES_FROM_END[(count - 1 - index) % PHRASES_FROM_END.length]!
}
