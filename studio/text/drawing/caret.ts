import { staggerTiming } from '@/animation/presets/text-units'
import type { Rect } from '@/base/geometry'
import { firstOf } from '@/base/known-entries'
import type { TextCaretSettings, TextItem } from '@/document/records'
import { lineClusters } from '../layout/clusters'
import { codePointIndex, isBlank } from '../layout/letters'
import type { PlacedCluster, TextFrameInfo, TextLine, TextMeasurer, TextRun } from '../records'
import type { TextMotionState } from './glyph-motion'
import { resolveTextMotionSlot } from './motion-slots'

export interface CaretRect extends Rect {
  color: string
}

export interface ShownLine {
  line: TextLine
  /** The last letter in reading order that shows, with its code point in the line. */
  last: { cluster: PlacedCluster; codePoint: number } | null
}

const BLOCK_WIDTH_EM = 0.55

/** The caret beside the letter that it stands after; `rtl` has it grow to the left. */
export function caretRectangle(
  settings: TextCaretSettings,
  run: Pick<TextRun, 'fontSize' | 'color' | 'top' | 'lineHeightPx'>,
  baselineY: number,
  x: number,
  rtl: boolean,
): CaretRect {
  const { fontSize } = run
  const color = settings.color || run.color
  const width =
    settings.style === 'bar' ? Math.max(1, fontSize * settings.widthEm) : fontSize * BLOCK_WIDTH_EM
  const left = rtl ? x - width : x
  return settings.style === 'underscore'
    ? {
        x: left,
        y: baselineY + Math.max(1, 0.08 * fontSize),
        width,
        height: Math.max(1, 0.07 * fontSize),
        color,
      }
    : { x: left, y: run.top, width, height: run.lineHeightPx, color }
}

/** After the last letter that shows, else where reading begins; null for a text without any letters. */
export function placeTextCaret(
  shownLines: readonly ShownLine[],
  tracking: (line: number, codePoint: number) => number,
  settings: TextCaretSettings,
): CaretRect | null {
  const at = shownLines.findLastIndex(({ last }) => last)
  const shown = shownLines[at]
  if (shown?.last) {
    const { line, last } = shown
    const { run, x, width } = last.cluster
    const start = line.startX + x + tracking(at, last.codePoint)
    return caretRectangle(settings, run, line.baselineY, run.rtl ? start : start + width, run.rtl)
  }
  const first = shownLines.find(({ line }) => line.runs.length > 0)?.line
  if (!first) return null
  const start = first.startX + (first.rtl ? first.width : 0)
  return caretRectangle(settings, firstOf(first.runs), first.baselineY, start, first.rtl)
}

/** The last letter of every line that the motion shows at its frame. */
export function shownLinesOf(
  lines: readonly TextLine[],
  motion: TextMotionState,
  measurer: TextMeasurer,
): ShownLine[] {
  return lines.map((line, at) => {
    const units = motion.lineUnits(at)
    const codePointOf = codePointIndex(line.text)
    let last: ShownLine['last'] = null
    for (const cluster of lineClusters(line, measurer)) {
      if (isBlank(cluster.text) || (last && cluster.index < last.cluster.index)) continue
      const codePoint = codePointOf(cluster.index)
      const moved = motion.motionOf(at, codePoint, units?.[codePoint] ?? null, cluster.run.fontSize)
      if ((moved?.alpha ?? 1) > 0) last = { cluster, codePoint }
    }
    return { line, last }
  })
}

/** Solid while letters are typed, blinking before and for the hold time after them, then gone. */
export function isCaretShown(
  item: TextItem,
  settings: TextCaretSettings,
  lineTexts: readonly string[],
  { relativeFrame, fps, durationInFrames }: TextFrameInfo,
): boolean {
  const typing = typingSpan(item, lineTexts, durationInFrames)
  if (relativeFrame >= typing.start && relativeFrame < typing.end) return true
  const seconds = (relativeFrame < typing.start ? relativeFrame : relativeFrame - typing.end) / fps
  if (relativeFrame >= typing.end && seconds >= settings.holdSeconds) return false
  return seconds % settings.blinkSeconds < settings.blinkSeconds / 2
}

/** The frames of the clip in which letters come in one after the other; an empty span at its beginning without any. */
function typingSpan(
  item: TextItem,
  lineTexts: readonly string[],
  durationInFrames: number,
): { start: number; end: number } {
  const { in: look } = item.textMotion ?? {}
  // At a moment before all others, as it may be over when a cut piece begins.
  const entrance =
    look && resolveTextMotionSlot({ in: look }, Number.NEGATIVE_INFINITY, durationInFrames, lineTexts)
  if (entrance?.window) {
    return { start: entrance.startFrame, end: entrance.startFrame + entrance.window.totalWindow }
  }
  const spans = (item.textAnimators ?? []).flatMap(({ enabled, selectors, properties }) =>
    enabled && properties.opacity !== undefined
      ? selectors.flatMap((selector) => {
          if (selector.type !== 'stagger' || selector.direction !== 'in') return []
          const { starts, duration } = staggerTiming(selector, [...lineTexts], durationInFrames)
          return starts.length > 0
            ? [{ start: Math.min(...starts), end: Math.max(...starts) + duration }]
            : []
        })
      : [],
  )
  if (spans.length === 0) {
    const start = -(item.ageAtStart ?? 0)
    return { start, end: start }
  }
  return {
    start: Math.min(...spans.map((span) => span.start)),
    end: Math.max(...spans.map((span) => span.end)),
  }
}
