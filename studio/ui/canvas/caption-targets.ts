import type { Rect, Size } from '@/base/geometry'
import { toThousandths } from '@/base/rounding'
import type { Canvas, CaptionCue, CaptionItem, ItemTransform, TimelineItem } from '@/document/records'
import { cueSecondsAt } from '@/document/values/cue-times'
import { captionInkBounds, captionPageAt, cuesAt, isCueShown, layoutCaptionPage } from '@/text/captions/pages'
import {
  captionCanvasTransform,
  captionOffset,
  captionPositionPercent,
  cueHasOwnPlacement,
} from '@/text/captions/placement'
import type { TextMeasurer } from '@/text/records'

/** A line of captions as it stands on the canvas, to be taken hold of. */
export interface CaptionTarget {
  key: string
  item: CaptionItem
  cueId: string
  /** Around its words. */
  transform: ItemTransform
  placement: CaptionCanvasPlacement
  /** Whether the line has a place of its own or that of all lines. */
  scope: 'cue' | 'project'
}

export interface CaptionCanvasPlacement {
  position: { xPercent: number; yPercent: number }
  canvasScale: number
  /** Degrees. */
  canvasRotation: number
}

const CANVAS_SCALE = { smallest: 0.1, largest: 10 }

/** Captions whose lines have a place of their own; the text of a subtitle file is moved like any other layer. */
export function hasPlacedLines(item: TimelineItem): item is CaptionItem {
  if (item.type !== 'subtitle') return false
  return item.captionPresentation !== undefined || item.cues.some(({ words }) => words)
}

/** The lines that captions show at a frame of the timeline; `boxes` holds where each item's own box stands. */
export function captionGizmoTargets(
  items: readonly CaptionItem[],
  boxes: ReadonlyMap<string, ItemTransform>,
  frame: number,
  canvas: Canvas,
  measurer: TextMeasurer,
): CaptionTarget[] {
  return items.flatMap((item) => {
    const box = boxes.get(item.id)
    if (!box) return []
    const seconds = cueSecondsAt(frame - item.from, canvas.fps)
    return cuesAt(item.cues, seconds)
      .filter(isCueShown)
      .flatMap((cue) => targetOf(item, cue, seconds, box, canvas, measurer) ?? [])
  })
}

/** Where a line goes whose box was dragged from one place to another. */
export function captionPlacementFromDrag(
  { transform: start, placement }: Pick<CaptionTarget, 'transform' | 'placement'>,
  next: ItemTransform,
  canvas: Size,
): CaptionCanvasPlacement {
  const across = next.width / Math.max(1, start.width)
  const down = next.height / Math.max(1, start.height)
  const factor = Math.abs(down - 1) > Math.abs(across - 1) ? down : across
  const { smallest, largest } = CANVAS_SCALE
  const { xPercent, yPercent } = placement.position
  return {
    position: {
      xPercent: toPercent(xPercent + ((next.x - start.x) / canvas.width) * 100),
      yPercent: toPercent(yPercent + ((next.y - start.y) / canvas.height) * 100),
    },
    canvasScale: toThousandths(Math.min(largest, Math.max(smallest, placement.canvasScale * factor))),
    canvasRotation: toThousandths(next.rotation),
  }
}

function targetOf(
  item: CaptionItem,
  cue: CaptionCue,
  seconds: number,
  box: ItemTransform,
  canvas: Canvas,
  measurer: TextMeasurer,
): CaptionTarget | null {
  const page = captionPageAt(item, cue, seconds, box, measurer)
  if (!page) return null
  const { presentation, textItem, words } = page
  const isInColumns = presentation.writingMode === 'vertical-rl'
  const layout = layoutCaptionPage(textItem, words, box.width, box.height, measurer)
  const ink = isInColumns
    ? { x: 0, y: 0, width: box.width, height: box.height }
    : captionInkBounds(layout, { ...textItem, textShadow: undefined })
  if (!ink || !(ink.width > 0 && ink.height > 0)) return null
  const own = cue.presentation
  const { scale, rotation } = captionCanvasTransform(presentation, own)
  return {
    key: `${item.id}:${cue.id}`,
    item,
    cueId: cue.id,
    transform: {
      ...centreOf(ink, box, captionOffset(presentation, own, canvas.width, canvas.height)),
      width: ink.width * scale,
      height: ink.height * scale,
      rotation,
      opacity: 1,
      aspectRatioLocked: true,
    },
    placement: {
      position: captionPositionPercent(presentation, own),
      canvasScale: scale,
      canvasRotation: rotation,
    },
    scope: cueHasOwnPlacement(own) ? 'cue' : 'project',
  }
}

/** The words keep their middle while they are scaled and turned. */
function centreOf(ink: Rect, box: ItemTransform, offset: { x: number; y: number }) {
  return {
    x: box.x - box.width / 2 + ink.x + ink.width / 2 + offset.x,
    y: box.y - box.height / 2 + ink.y + ink.height / 2 + offset.y,
  }
}

function toPercent(value: number): number {
  return toThousandths(Math.min(100, Math.max(0, value)))
}
