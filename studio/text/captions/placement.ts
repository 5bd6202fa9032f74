/*
 * Turns the stored position of captions into pixels and looks for heights where they cover nothing
 * else. Stored percents are relative to the default position, so they are not heights of the
 * frame; `centerToStoredY` converts from one to the other. `captionsOverContent` drives the
 * search: it measures what each caption page overlaps, then words its advice from the whole
 * percents that are free and from the free stretches of the safe band. Bounds are px of the
 * canvas, with y growing downwards.
 */
import type { Point, Size } from '@/base/geometry'
import type { CaptionPresentation, CuePresentation, ItemTransform } from '@/document/records'
import { captionSafeBand } from '@/document/values/caption-box'
import type { CaptionPlacement } from '../records'

type Bounds = CaptionPlacement['bounds']

/** Where the captions' own box puts the lines; each point moves them by 1 % of the frame. */
export const DEFAULT_CAPTION_POSITION = { xPercent: 50, yPercent: 75 }

export function captionCanvasTransform(
  presentation: CaptionPresentation | undefined,
  cue?: CuePresentation,
): { scale: number; rotation: number } {
  // A cue's value stands in for that of the whole captions; the two are not multiplied. The result
  // is held between 0.1 and 10.
  const scale = cue?.canvasScale ?? presentation?.canvasScale ?? 1
  return {
    scale: Math.min(10, Math.max(0.1, scale)),
    rotation: cue?.canvasRotation ?? presentation?.canvasRotation ?? 0,
  }
}

export function captionPositionPercent(
  presentation: CaptionPresentation | undefined,
  cue?: CuePresentation,
): { xPercent: number; yPercent: number } {
  // Each axis falls back by itself: a cue that sets just its height keeps the horizontal place of
  // the captions.
  const { xPercent, yPercent } = { ...DEFAULT_CAPTION_POSITION, ...presentation?.position }
  return { xPercent: cue?.positionXPercent ?? xPercent, yPercent: cue?.positionYPercent ?? yPercent }
}

/** px from where the captions' own box would put the lines. */
export function captionOffset(
  presentation: CaptionPresentation | undefined,
  cue: CuePresentation | undefined,
  canvasWidth: number,
  canvasHeight: number,
): Point {
  const { xPercent, yPercent } = captionPositionPercent(presentation, cue)
  // At the default the offset is zero. A `yPercent` of 80 on a height of 1080 gives 5 % of it, 54
  // px down.
  return {
    x: ((xPercent - DEFAULT_CAPTION_POSITION.xPercent) / 100) * canvasWidth,
    y: ((yPercent - DEFAULT_CAPTION_POSITION.yPercent) / 100) * canvasHeight,
  }
}

export function cueHasOwnPlacement(cue?: CuePresentation): boolean {
  // Compares with `undefined` so that a position or rotation of 0 counts as set.
  return (
    cue?.positionXPercent !== undefined ||
    cue?.positionYPercent !== undefined ||
    cue?.canvasScale !== undefined ||
    cue?.canvasRotation !== undefined
  )
}

/** The stored percent that brings the middle of the lines to this percent of the frame's height. */
export function centerToStoredY(
  centerPercent: number,
  transform: Pick<ItemTransform, 'y'>,
  canvas: Size,
): number {
  // `transform.y` counts from the middle of the frame. With y 270 of 1080 the box's own centre is
  // at 75 %, and a wish for 50 stores 50; with y 0 the same wish stores 75.
  const own = 50 + (transform.y / canvas.height) * 100
  // The clamp means that a wish far from the box's own centre may not be reached in full.
  return Math.min(100, Math.max(0, centerPercent - own + DEFAULT_CAPTION_POSITION.yPercent))
}

/**
 * The whole percent of the frame's height, nearest to the box's own, at which the lines keep to the safe band and
 * touch nothing.
 */
export function findCaptionBandPosition(
  { bounds, boxCentreY }: CaptionPlacement,
  others: readonly { bounds: Bounds }[],
  { canvas }: { canvas: Size },
): number | null {
  const band = captionSafeBand(canvas.width, canvas.height)
  const current = (boxCentreY / canvas.height) * 100
  let nearest: number | null = null
  for (let percent = 1; percent <= 99; percent++) {
    // Keeps the distance between the top of the lines and the centre of the box. With a top of 760
    // and a centre of 810, 40 % of 1080 gives 432 - 50 = 382.
    const top = bounds.top + (percent / 100) * canvas.height - boxCentreY
    const moved = { ...bounds, top }
    const isFree =
      top >= band.top &&
      top + bounds.height <= band.bottom &&
      !others.some((other) => overlapArea(moved, other.bounds) > 0)
    // Strictly nearer, and the percents rise, so of two equally near places the higher on the
    // frame stays.
    if (isFree && (nearest === null || Math.abs(percent - current) < Math.abs(nearest - current))) {
      nearest = percent
    }
  }
  // Null when the lines are too tall for any gap, and also when a gap fits them only between two
  // whole percents.
  return nearest
}

/** The stretches of the safe band that nothing else takes within the captions' width, px from top to bottom. */
export function freeCaptionBands(
  { bounds }: CaptionPlacement,
  others: readonly { bounds: Bounds }[],
  { canvas }: { canvas: Size },
): { top: number; bottom: number }[] {
  const band = captionSafeBand(canvas.width, canvas.height)
  // Content that merely touches the captions' left or right edge is left out. The sort by top is
  // needed because the sweep below goes down once.
  const taken = others
    .map((other) => other.bounds)
    .filter(({ left, width }) => left < bounds.left + bounds.width && left + width > bounds.left)
    .sort((a, b) => a.top - b.top)
  const free: { top: number; bottom: number }[] = []
  let cursor = band.top
  // The empty block at the end of the band closes the last stretch, which would otherwise not be
  // pushed.
  for (const { top, height } of [...taken, { top: band.bottom, height: 0 }]) {
    // Content below the band must not stretch a free part past its bottom.
    const bottom = Math.min(top, band.bottom)
    if (bottom > cursor) free.push({ top: cursor, bottom })
    // The larger of the two, since a tall block may reach below a short one that starts later.
    // Blocks at 0–100 and 500–600 leave 100–500 and what lies under 600.
    cursor = Math.max(cursor, top + height)
  }
  return free
}

interface ContentLayer {
  itemId: string
  name: string
  bounds: Bounds
  /** Only layers with words have it. */
  text?: unknown
}

export interface CaptionFinding {
  code: 'captions_over_content'
  itemId: string
  otherItemId: string
  message: string
}

/** One finding a caption page, with the layer that it covers most and advice on where to go. */
export function captionsOverContent(
  captions: readonly CaptionPlacement[],
  layers: readonly ContentLayer[],
  canvas: Size,
): CaptionFinding[] {
  return captions.flatMap((caption): CaptionFinding[] => {
    // Layers that only touch have no area and drop out. The largest overlap comes first and gives
    // its name to the message; the rest are just counted.
    const [covered, ...more] = layers
      .map((layer) => ({ layer, area: overlapArea(caption.bounds, layer.bounds) }))
      .filter(({ area }) => area > 0)
      .sort((a, b) => b.area - a.area)
    if (!covered) return []
    const { itemId, name, text } = covered.layer
    const others = more.length > 0 ? ` and ${more.length} more of its words and graphics` : ''
    const advice = placementAdvice(caption, layers, canvas)
    // Tests for `undefined`, so a layer with an empty `text` still counts as text.
    const kind = text === undefined ? 'graphic' : 'text'
    const message = `the captions sit on the video's own ${kind} ${name}${others}, so neither reads; ${advice}`
    return [{ code: 'captions_over_content', itemId: caption.itemId, otherItemId: itemId, message }]
  })
}

function placementAdvice(caption: CaptionPlacement, layers: readonly ContentLayer[], canvas: Size): string {
  const percentOf = (y: number) => Math.round((y / canvas.height) * 100)
  // Both searches get all layers, not just the covered ones, so the advice does not move the
  // captions onto something else.
  const bands = freeCaptionBands(caption, layers, { canvas })
  const position = findCaptionBandPosition(caption, layers, { canvas })
  if (position !== null) {
    const y = (position / 100) * canvas.height
    // The position is the centre of the box, which need not lie within the lines; if no band holds
    // it, the message goes without the range.
    const band = bands.find(({ top, bottom }) => y >= top && y <= bottom)
    const around = band
      ? `; the free band there runs ${percentOf(band.top)}–${percentOf(band.bottom)} % of the height`
      : ''
    return `move them clear with set_caption_style centerYPercent ${position} (the middle of the lines, in % of the frame height${around}), or move that content`
  }
  const [first, ...rest] = bands
  // Something spans the whole safe band across the captions' width, so no height can be offered.
  if (!first) return 'make room for them (move or shrink that content, or the captions)'
  // Of equally tall bands the first, and so the highest, is kept.
  const tallest = rest.reduce((best, band) => (heightOf(band) > heightOf(best) ? band : best), first)
  // The middle of the band leaves smaller lines the same room above and below.
  const middle = percentOf((tallest.top + tallest.bottom) / 2)
  return (
    'no height is free for them as they are: the tallest free band across their width runs ' +
    `${percentOf(tallest.top)}–${percentOf(tallest.bottom)} % of the height (${Math.round(heightOf(tallest))} px) ` +
    `and their lines need ${Math.round(caption.bounds.height)} px; make them smaller or fewer lines ` +
    `(fontSizeMultiplier, a style with fewer lines) and set_caption_style centerYPercent ${middle}, or move that content`
  )
}

function heightOf({ top, bottom }: { top: number; bottom: number }): number {
  return bottom - top
}

function overlapArea(a: Bounds, b: Bounds): number {
  // Negative when the two lie apart. Both sides are tested before multiplying, as two negative
  // lengths would give a positive area.
  const width = Math.min(a.left + a.width, b.left + b.width) - Math.max(a.left, b.left)
  const height = Math.min(a.top + a.height, b.top + b.height) - Math.max(a.top, b.top)
  return width > 0 && height > 0 ? width * height : 0
}
