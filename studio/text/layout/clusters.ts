/*
 * Works out where each letter of a laid-out line sits, from its runs and a text measurer.
 * Positions are first found as distances from the start of a run in reading order, then turned
 * into places on the line, mirrored for runs that read from right to left. Upright columns step by
 * a fixed advance instead of measuring. The result is kept per line object, so callers share one
 * array and must not change it.
 */
import type { LetterCluster, PlacedCluster, TextLine, TextMeasurer, TextRun } from '../records'
import { cutAsJoined, isJoiningScript, splitLetters } from './letters'
import { columnAdvance } from './vertical'

/** Lam and alef make one glyph. */
const LAM_ALEF = /^\u0644\p{M}*$/u
const ALEF = /^[\u0622\u0623\u0625\u0627]/
const placedClusters = new WeakMap<TextLine, PlacedCluster[]>()

/** The letters of a laid-out line at their places, from left to right. Lines are never changed once laid out. */
export function lineClusters(line: TextLine, measurer: TextMeasurer): PlacedCluster[] {
  const known = placedClusters.get(line)
  if (known) return known
  const clusters = line.runs.flatMap((run) => runClusters(run, measurer))
  placedClusters.set(line, clusters)
  return clusters
}

function runClusters(run: TextRun, measurer: TextMeasurer): PlacedCluster[] {
  const joined = run.vertical?.upright !== true && isJoiningScript(run.text)
  const clusters: readonly LetterCluster[] =
    run.vertical?.clusters ?? (joined ? splitJoinedLetters(run.text) : splitLetters(run.text))
  const positionOf = run.vertical?.upright ? columnPositions(run, clusters) : textPositions(run, measurer)
  const placed = clusters.map((cluster, at): PlacedCluster => {
    // A cluster ends where the next one begins, and the last one at the end of the run.
    const end = positionOf(clusters[at + 1]?.index ?? run.text.length)
    const hasOwnWidth = !joined && !run.vertical?.upright
    // Kerning with the letter before stays in the gap between the two.
    const start = hasOwnWidth
      ? end - measurer.measure(cluster.text, run.cssFont, run.letterSpacing)
      : positionOf(cluster.index)
    const cellBaseline = run.vertical?.upright
      ? measurer.verticalGlyphMetrics?.(cluster.text, run.cssFont, run.fontSize)?.cellBaseline
      : undefined
    return {
      text: cluster.text,
      index: run.start + cluster.index,
      x: run.rtl ? run.offsetX + run.width - end : run.offsetX + start,
      width: end - start,
      run,
      joined,
      ...(cellBaseline !== undefined && { cellBaseline }),
      ...(cluster.combined && { combined: true }),
    }
  })
  return run.rtl ? placed.reverse() : placed
}

function textPositions(run: TextRun, measurer: TextMeasurer): (offset: number) => number {
  return (offset) => {
    if (offset <= 0) return 0
    // The laid-out width is used as it is, so the last letter ends exactly at the edge of its run.
    if (offset >= run.text.length) return run.width
    return measurer.measure(cutAsJoined(run.text.slice(0, offset)), run.cssFont, run.letterSpacing)
  }
}

function columnPositions(run: TextRun, clusters: readonly LetterCluster[]): (offset: number) => number {
  const advance = columnAdvance(run)
  return (offset) => clusters.filter((cluster) => cluster.index < offset).length * advance
}

function splitJoinedLetters(text: string): LetterCluster[] {
  const letters: LetterCluster[] = []
  for (const letter of splitLetters(text)) {
    const last = letters.at(-1)
    // Later letters keep their own index, so offsets stay right. The merged text ends in alef and
    // no longer matches, so a second alef starts a new cluster.
    if (last && LAM_ALEF.test(last.text) && ALEF.test(letter.text)) last.text += letter.text
    else letters.push(letter)
  }
  return letters
}
