/*
 * Stretches a laid out line to a wanted width by cutting its runs into units and sharing the
 * missing width among the gaps between them. Units are measured with the font of their run, put in
 * order from left to right and then moved by the widths added so far. The line passed in is not
 * changed.
 */
import type { TextLine, TextMeasurer, TextRun } from '../records'
import { isBlank, splitLetters } from './letters'
import { measurePiece } from './pieces'

interface Unit {
  kind: 'space' | 'letter' | 'word'
  run: TextRun
}

/** Scripts without spaces are spread between their letters. */
const SPREAD_BY_LETTER =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Bopomofo}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u

/** Widens the gaps of a line until it is as long as wanted; white space at its end is left out first. */
export function justifyLine(line: TextLine, targetWidth: number, measurer: TextMeasurer): TextLine {
  // Units of a run from right to left come in reading order, but the shift below adds up from left
  // to right.
  const units = withoutOuterSpace(
    line.runs.flatMap((run) => unitsOf(run, measurer)).sort((a, b) => a.run.offsetX - b.run.offsetX),
    line.rtl,
  )
  const first = units[0]
  const last = units.at(-1)
  if (!first || !last) return line
  const left = first.run.offsetX
  const width = last.run.offsetX + last.run.width - left
  const stretches = units.map((unit, at) => takesExtraSpace(unit, units[at + 1]))
  const gaps = stretches.filter(Boolean).length
  // A line without gaps, or already long enough, comes back untouched, its outer white space
  // included.
  if (gaps === 0 || width >= targetWidth) return line
  // Words of 10 with spaces of 4 in "a b c" take 38. For 58 each of the two spaces gets 10 more,
  // which moves "b" from 14 to 24 and "c" from 28 to 48.
  const extra = (targetWidth - width) / gaps
  // Brings the first unit to 0, also where white space was dropped on the left.
  let shift = -left
  const runs = units.map(({ run }, at): TextRun => {
    const share = stretches[at] ? extra : 0
    const placed = { ...run, offsetX: run.offsetX + shift, width: run.width + share }
    shift += share
    return placed
  })
  return { ...line, runs, width: targetWidth }
}

/**
 * Two words side by side come from different runs and get no gap, so a word styled in parts stays
 * whole. Before a space, the space alone takes the share.
 */
function takesExtraSpace(unit: Unit, next: Unit | undefined): boolean {
  if (!next) return false
  return (
    unit.kind === 'space' || ((unit.kind === 'letter' || next.kind === 'letter') && next.kind !== 'space')
  )
}

/**
 * Cuts only the end in reading direction, which is the left side for text from right to left.
 */
function withoutOuterSpace(units: Unit[], rtl: boolean): Unit[] {
  const words = units.findIndex((unit) => unit.kind !== 'space')
  if (words < 0) return []
  return rtl ? units.slice(words) : units.slice(0, units.findLastIndex((unit) => unit.kind !== 'space') + 1)
}

function unitsOf(run: TextRun, measurer: TextMeasurer): Unit[] {
  const stretches: { kind: Unit['kind']; start: number; end: number }[] = []
  for (const { text, index } of run.vertical?.clusters ?? splitLetters(run.text)) {
    const kind = isBlank(text) ? 'space' : SPREAD_BY_LETTER.test(text) ? 'letter' : 'word'
    const last = stretches.at(-1)
    if (last?.kind === 'word' && kind === 'word') last.end = index + text.length
    else stretches.push({ kind, start: index, end: index + text.length })
  }
  const font = { ...run, upright: run.vertical?.upright === true }
  // Measures from the start of the run, so neighbouring units share an edge and their widths add
  // up to that of the run.
  const positionOf = (offset: number) =>
    offset >= run.text.length ? run.width : measurePiece(run.text.slice(0, offset), font, measurer)
  return stretches.map(({ kind, start, end }) => {
    const startX = positionOf(start)
    const endX = positionOf(end)
    // Places of clusters count from the start of the new unit: 5 becomes 2 in a unit that starts
    // at 3.
    const clusters = run.vertical?.clusters
      ?.filter(({ index }) => index >= start && index < end)
      .map((cluster) => ({ ...cluster, index: cluster.index - start }))
    return {
      kind,
      run: {
        ...run,
        text: run.text.slice(start, end),
        start: run.start + start,
        offsetX: run.offsetX + (run.rtl ? run.width - endX : startX),
        width: endX - startX,
        ...(run.vertical && { vertical: { ...run.vertical, ...(clusters && { clusters }) } }),
      },
    }
  })
}
