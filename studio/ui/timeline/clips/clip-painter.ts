/*
 * Paints the clips of one track row on a canvas. readRenderInputs takes a snapshot of the stores;
 * with it, paintClips skips what lies outside the window, paints wide clips one by one and
 * collects narrow ones for a strip that it draws last. A wide clip is built up in layers, from its
 * box over picture, link icon, badges and label to fades and ring. Later layers rely on the path,
 * alpha and fill colour that earlier ones leave in the context, so their order matters. The strip,
 * the icon path, the tile list and measured text widths are kept between paintings.
 */
import { context2D, IN_MEMORY } from '@/base/canvas-pool'
import { LruCache } from '@/base/lru-cache'
import { StudioSettingsStore } from '@/base/settings'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { SelectionStore } from '@/document/core/selection-store'
import type { CaptionItem, ItemKeyframes, TimelineItem } from '@/document/records'
import { type FilmstripTile, layoutFilmstripTiles } from '@/media/filmstrip/tiles'
import type { FilmstripFrame } from '@/media/records'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { CaptionSelectionStore } from '@/ui/panels/captions/caption-selection'
import { mediaFault } from '@/ui/panels/media/media-fault'
import { MarqueeStore } from '../marquee/marquee-store'
import {
  paintFilmstripTiles,
  paintWaveform,
  playedSourceOf,
  tileWidthFor,
} from '../media-visuals/clip-painting'
import type { CanvasWindow } from '../media-visuals/windowed-canvas'
import type { ClipRowState } from '../records'
import type { TimelineCanvasTheme } from './canvas-theme'
import { captionChipText } from './caption-moments'
import { hasAnyKeyframes, speedText } from './clip-badges'
import { CLIP_DETAILS, clipDetails } from './clip-details'
import { EditSessionStore } from './edit-session'
import { fadeEndsOf, fadeOutline } from './fade-shapes'
import { linkedSyncOffset } from './linked-sync'
import type { RowMedia } from './row-media'

/** The stores as they are at one painting. */
export interface ClipRenderInputs {
  /**
   * True just when both the display of filmstrips and their extraction are switched on.
   */
  showFilmstrips: boolean
  selected: ReadonlySet<string>
  marquee: ReadonlySet<string>
  /**
   * Clips being moved away, which are painted faint. It is empty while copies are dragged, since
   * the originals then stay where they are.
   */
  lifted: ReadonlySet<string>
  library: ReturnType<typeof MediaLibraryStore.getState>
  keyframesByItemId: ReadonlyMap<string, ItemKeyframes>
  selectedCueId: string | undefined
}

/** A row of clips on its canvas; pixels count from the start of the timeline. */
interface PaintedRow extends ClipRowState {
  window: CanvasWindow
  fps: number
  theme: TimelineCanvasTheme
  inputs: ClipRenderInputs
  media: RowMedia
  pictureOf(frame: FilmstripFrame): ImageBitmap | null
}

/** The same as in the style sheet of the clip components; px. */
export const CLIP_INSET = 3
const CLIP_RADIUS = 4
export const LABEL_ROW = 16
const LABEL_INSET = 6
/**
 * The vertical middle of the label row: 3 + 8 + 0.5 = 11.5 px. Text is drawn with a middle
 * baseline, so badges, label and icon all align on it.
 */
const LABEL_MIDDLE = CLIP_INSET + LABEL_ROW / 2 + 0.5
/**
 * Room kept free for the ellipsis when a label is cut.
 */
const ELLIPSIS_PX = 9
const RING_WIDTH = 1.5
const LIFTED_OPACITY = 0.3
const MARQUEE_LIGHT = 'rgb(255 255 255 / 20%)'
/** A narrower clip is a plain bar without a label. */
const BAR_BELOW = 12
/**
 * A picture area lower than this is left empty; px.
 */
const LOWEST_TILE = 10

/**
 * The path is drawn in a box of 24 units and scaled down to size; gap is the space before the
 * label.
 */
const LINK_ICON = { size: 11, gap: 4, path: 'M9 17H7A5 5 0 0 1 7 7h2M15 7h2a5 5 0 1 1 0 10h-2M8 12h8' }
let linkIcon: Path2D | undefined
let barStrip: OffscreenCanvasRenderingContext2D | undefined
const OUT_OF_SYNC = '#ff8f86'
/**
 * Size is the width of the diamond, room what it takes up including the space beside it, and least
 * the space that must be exceeded for it to be drawn at all.
 */
const KEYFRAME_MARK = { size: 7, room: 12, least: 8 }
const BADGE_GAP = 6
const CHIP_GAP = 2
const NARROWEST_CHIP = 2
const CHIP_RING = 2
/** Sets a chip off from its clip, which has the same fill. */
const CHIP_LIGHT = 'rgb(255 255 255 / 14%)'

/**
 * One list for all clips: it is handed to the layout and painted straight afterwards, so nothing
 * may rely on it beyond that.
 */
const tiles: FilmstripTile[] = []
/** px of the labels painted so far. */
const textWidths = new LruCache<string, number>({ maxEntries: 5000 })

export function readRenderInputs(): ClipRenderInputs {
  const { showFilmstrips, enableFilmstripExtraction } = StudioSettingsStore.getState()
  const { lifted } = EditSessionStore.getState()
  return {
    showFilmstrips: showFilmstrips && enableFilmstripExtraction,
    selected: SelectionStore.getState().selectedItemIdSet,
    marquee: MarqueeStore.getState().itemIds,
    lifted: lifted && !lifted.isCopy ? lifted.itemIds : new Set(),
    library: MediaLibraryStore.getState(),
    keyframesByItemId: KeyframesStore.getState().keyframesByItemId,
    selectedCueId: CaptionSelectionStore.getState().selected?.cueId,
  }
}

/** Nothing beside the canvas. */
export function paintClips(
  context: CanvasRenderingContext2D,
  row: PaintedRow,
  items: readonly TimelineItem[],
): void {
  const { window, fps } = row
  // Set once for the whole row. Label widths are cached by text alone, so code that changes the
  // font for a clip has to restore it.
  context.font = `500 11px ${row.theme.fontFamily}`
  context.textBaseline = 'middle'
  const bars: TimelineItem[] = []
  for (const item of items) {
    // Frames become seconds, then px: at 30 fps and 100 px a second, frame 60 lies at 200.
    const x = (item.from / fps) * window.pixelsPerSecond
    const width = (item.durationInFrames / fps) * window.pixelsPerSecond
    // A clip that merely touches an edge of the view is skipped too.
    if (x + width <= window.visibleStartPx || x >= window.visibleEndPx) continue
    if (width < BAR_BELOW) bars.push(item)
    else paintClip(context, row, item, x, width)
  }
  if (bars.length > 0) paintBars(context, row, bars)
}

/**
 * Those that look the same from top to bottom are drawn one pixel high, and stretched as one picture: a graphics process
 * takes as long for each of thousands of rectangles as for that.
 */
function paintBars(context: CanvasRenderingContext2D, row: PaintedRow, bars: readonly TimelineItem[]): void {
  const { window, fps, inputs } = row
  // Counts the canvas's own pixels, not CSS px, so the strip has one pixel for each column of the
  // canvas.
  const { width } = context.canvas
  barStrip ??= context2D(new OffscreenCanvas(width, 1), IN_MEMORY)
  // The strip must be empty before each use. A new width clears a canvas by itself; with the same
  // width reset() does it.
  if (barStrip.canvas.width === width) barStrip.reset()
  else barStrip.canvas.width = width
  // Takes over the horizontal scale and shift of the row's canvas, so a bar lands in the same
  // pixel column on both. Vertically the strip stays unscaled, as it is just one pixel high.
  const { a: ratio, e: start } = context.getTransform()
  barStrip.setTransform(ratio, 0, 0, 1, start, 0)
  for (const item of bars) {
    const x = (item.from / fps) * window.pixelsPerSecond
    const length = (item.durationInFrames / fps) * window.pixelsPerSecond
    // A selected bar has a ring at top and bottom, so it cannot come from a stretched line of
    // pixels. It goes straight onto the canvas, under the strip drawn at the end.
    if (inputs.selected.has(item.id)) paintSelectedBar(context, row, item, x, length)
    else {
      barStrip.globalAlpha = clipOpacity(row, item)
      barStrip.fillStyle = fillOf(row, item)
      barStrip.fillRect(x, 0, length - gapAfter(length), 1)
      if (!inputs.marquee.has(item.id)) continue
      barStrip.fillStyle = MARQUEE_LIGHT
      barStrip.fillRect(x, 0, length - gapAfter(length), 1)
    }
  }
  // The strip is already in canvas pixels and has each clip's opacity in it. Without resetting
  // transform and alpha, both would be applied a second time.
  context.save()
  context.resetTransform()
  context.globalAlpha = 1
  context.imageSmoothingEnabled = false
  // Scaled by hand because the transform is reset: a row of 40 px at a ratio of 2 gives (40 - 6) *
  // 2 = 68 pixels, starting at 6.
  const height = (window.height - 2 * CLIP_INSET) * ratio
  context.drawImage(barStrip.canvas, 0, 0, width, 1, 0, CLIP_INSET * ratio, width, height)
  context.restore()
}

/** Its ring is a rectangle under the other, as paths take a hundred times as long. */
function paintSelectedBar(
  context: CanvasRenderingContext2D,
  row: PaintedRow,
  item: TimelineItem,
  x: number,
  width: number,
): void {
  const { window, theme, inputs } = row
  const height = window.height - 2 * CLIP_INSET
  const drawnWidth = width - gapAfter(width)
  context.globalAlpha = clipOpacity(row, item)
  context.fillStyle = theme.ring
  context.fillRect(x, CLIP_INSET, drawnWidth, height)
  // At a width of 11 px, 10 are drawn and 7 remain inside the ring. At 3 px nothing remains, and
  // the whole bar shows the colour of the ring.
  const inner = drawnWidth - 2 * RING_WIDTH
  if (inner > 0) {
    context.fillStyle = fillOf(row, item)
    context.fillRect(x + RING_WIDTH, CLIP_INSET + RING_WIDTH, inner, height - 2 * RING_WIDTH)
  }
  if (inputs.marquee.has(item.id)) {
    context.fillStyle = MARQUEE_LIGHT
    context.fillRect(x, CLIP_INSET, drawnWidth, height)
  }
}

function paintClip(
  context: CanvasRenderingContext2D,
  row: PaintedRow,
  item: TimelineItem,
  x: number,
  width: number,
): void {
  const { window, fps, theme, inputs } = row
  const height = window.height - 2 * CLIP_INSET
  const drawnWidth = width - gapAfter(width)
  // Set anew for each clip and not restored here; the layers below multiply it, so a faint row
  // stays faint throughout.
  context.globalAlpha = clipOpacity(row, item)
  context.fillStyle = fillOf(row, item)
  paintBox(context, x, CLIP_INSET, width, height)
  // Fills the path that paintBox left behind, and the clipping below uses the same path. No step
  // in between may begin another one.
  if (inputs.marquee.has(item.id)) {
    context.fillStyle = MARQUEE_LIGHT
    context.fill()
  }
  // Null means that the clip is not linked, 0 that it is in step with its partner, and other
  // values that it is out of sync.
  const syncOffset = linkedSyncOffset(item, fps)
  const isLinked = syncOffset !== null
  const details = clipDetails({ width, type: item.type, isLinked, syncBadgeWidth: null })
  if (details & CLIP_DETAILS.picture && hasPicture(row, item)) {
    context.save()
    context.clip()
    // From here on the picture counts from the clip's left edge and from below the label row. The
    // restore also undoes the clipping and the font and alpha that paintPicture may have changed.
    context.translate(x, CLIP_INSET + LABEL_ROW)
    paintPicture(context, row, item, x, drawnWidth, height - LABEL_ROW)
    context.restore()
  }
  // This colour serves the label and badges, and paintLinkIcon takes it over for its stroke.
  context.fillStyle = isBroken(row, item) ? theme.failedText : theme.texts[item.type]
  let left = x + LABEL_INSET
  if (details & CLIP_DETAILS.linkIcon) {
    paintLinkIcon(context, left, syncOffset !== 0)
    // Moves the label 11 + 4 = 15 px to the right.
    left += LINK_ICON.size + LINK_ICON.gap
  }
  if (details & CLIP_DETAILS.label) paintLabel(context, row, item, left, x + drawnWidth - LABEL_INSET)
  paintFades(context, item, fps, x, drawnWidth, height)
  // Comes last, so that neither picture nor fades cover the ring.
  if (inputs.selected.has(item.id)) paintRing(context, theme, x, width, height)
}

/** Leaves the outline of a wide one as the path. */
export function paintBox(
  context: CanvasRenderingContext2D,
  x: number,
  y: number,
  width: number,
  height: number,
): void {
  const drawnWidth = width - gapAfter(width)
  if (width < BAR_BELOW) {
    context.fillRect(x, y, drawnWidth, height)
    return
  }
  context.beginPath()
  // The radius shrinks with the clip: 12 px drawn give 3, and from 16 px on it is the full 4.
  context.roundRect(x, y, drawnWidth, height, Math.min(CLIP_RADIUS, drawnWidth / 4))
  context.fill()
}

/** A line of the panel parts clips that meet. */
function gapAfter(width: number): number {
  // One px from a width of 5 px on, and a fifth of anything narrower. A clip of 2 px thus keeps
  // 1.6 px instead of losing half of itself.
  return Math.min(1, width * 0.2)
}

function fillOf(row: PaintedRow, item: TimelineItem): string {
  return isBroken(row, item) ? row.theme.failedFill : row.theme.fills[item.type]
}

function isBroken({ inputs }: PaintedRow, { mediaId, type }: TimelineItem): boolean {
  return mediaFault(inputs.library, mediaId, type === 'audio') !== null
}

function clipOpacity({ trackHidden, trackLocked, inputs }: PaintedRow, { id }: TimelineItem): number {
  // Hidden outranks locked when a track is both. Being lifted multiplies on top: 0.5 * 0.3 = 0.15
  // on a hidden track.
  const rowOpacity = trackHidden ? 0.5 : trackLocked ? 0.6 : 1
  return inputs.lifted.has(id) ? rowOpacity * LIFTED_OPACITY : rowOpacity
}

function paintRing(
  context: CanvasRenderingContext2D,
  { ring, edge }: TimelineCanvasTheme,
  x: number,
  width: number,
  height: number,
): void {
  context.lineWidth = RING_WIDTH
  // Two strokes side by side: the ring covers 0 to 1.5 px from the edge, and the other colour 1.5
  // to 3 px.
  for (const [color, inset] of [
    [edge, 1.5 * RING_WIDTH],
    [ring, RING_WIDTH / 2],
  ] as const) {
    context.strokeStyle = color
    context.beginPath()
    const inner = Math.max(1, width - 2 * inset)
    context.roundRect(x + inset, CLIP_INSET + inset, inner, height - 2 * inset, CLIP_RADIUS)
    context.stroke()
  }
}

function paintLabel(
  context: CanvasRenderingContext2D,
  { inputs }: PaintedRow,
  item: TimelineItem,
  left: number,
  right: number,
): void {
  const isKeyed = hasAnyKeyframes(inputs.keyframesByItemId.get(item.id))
  // Badges go first, because they decide where the label has to end.
  const end = paintBadges(context, item, isKeyed, left, right)
  context.fillText(shortenText(context, item.label, end - left), left, LABEL_MIDDLE)
}

/** As long as there is room; cutting a text costs less than clipping the canvas. */
function shortenText(context: CanvasRenderingContext2D, text: string, room: number): string {
  // Measuring happens once per text. The key is the text alone, so the cached width holds for the
  // label font set in paintClips.
  let width = textWidths.get(text)
  if (width === undefined) {
    width = context.measureText(text).width
    textWidths.set(text, width)
  }
  if (width <= room) return text
  // Estimates by the average width of a character: 20 characters of 120 px in a room of 69 px keep
  // 20 * 60 / 120 = 10, followed by the ellipsis. Where not even one character fits, the label is
  // empty.
  const kept = Math.floor((text.length * (room - ELLIPSIS_PX)) / width)
  return kept > 0 ? `${text.slice(0, kept)}…` : ''
}

function paintLinkIcon(context: CanvasRenderingContext2D, x: number, isOutOfSync: boolean): void {
  context.save()
  context.translate(x, LABEL_MIDDLE - LINK_ICON.size / 2)
  context.scale(LINK_ICON.size / 24, LINK_ICON.size / 24)
  // Multiplied rather than set, so the opacity of the row still counts.
  context.globalAlpha *= isOutOfSync ? 1 : 0.75
  context.strokeStyle = isOutOfSync ? OUT_OF_SYNC : context.fillStyle
  context.lineWidth = 1.75
  // The path is parsed at the first icon and reused afterwards.
  linkIcon ??= new Path2D(LINK_ICON.path)
  context.stroke(linkIcon)
  context.restore()
}

function paintFades(
  context: CanvasRenderingContext2D,
  item: TimelineItem,
  fps: number,
  x: number,
  width: number,
  height: number,
): void {
  const ends = fadeEndsOf(item, fps)
  const outline = fadeOutline(item, fps, ends)
  if (!outline) return
  // How many frames this clip starts after the first piece that the fades are worked out over.
  const offset = item.from - ends.first.from
  const top = item.type === 'audio' ? LABEL_ROW : 0
  context.save()
  context.translate(x, CLIP_INSET + top)
  // Turns the units into frames across and hundredths of the height down, which the outline is
  // drawn in.
  context.scale(width / item.durationInFrames, (height - top) / 100)
  context.beginPath()
  // Cuts off what the outline covers outside this clip. It has to be set before the shift below,
  // while 0 is still the clip's own start.
  context.rect(0, 0, item.durationInFrames, 100)
  context.clip()
  context.translate(-offset, 0)
  context.fillStyle = 'rgb(0 0 0 / 45%)'
  context.fill(new Path2D(outline))
  context.restore()
}

/** From the right end leftwards, as far as there is room. Answers where they end, for the label to stop there. */
export function paintBadges(
  context: CanvasRenderingContext2D,
  item: TimelineItem,
  isKeyed: boolean,
  left: number,
  right: number,
): number {
  // Kept to be put back at the end, as the label is drawn next at the full opacity of the clip.
  const { globalAlpha } = context
  let end = right
  context.globalAlpha = globalAlpha * 0.7
  if (isKeyed && end - left > KEYFRAME_MARK.least) {
    const half = KEYFRAME_MARK.size / 2
    context.beginPath()
    context.moveTo(end - half, LABEL_MIDDLE - half)
    context.lineTo(end, LABEL_MIDDLE)
    context.lineTo(end - half, LABEL_MIDDLE + half)
    context.lineTo(end - 2 * half, LABEL_MIDDLE)
    context.fill()
    end -= KEYFRAME_MARK.room
  }
  // Speed comes first and so stands further right. If it does not fit, the loop ends and REV is
  // left out too, even if it were short enough.
  for (const text of [speedText(item), item.isReversed ? 'REV' : null]) {
    if (!text) continue
    const start = end - context.measureText(text).width
    if (start <= left) break
    context.fillText(text, start, LABEL_MIDDLE)
    // The gap is part of the answer, so the label keeps its distance from the leftmost text. With
    // no badges the answer is right itself.
    end = start - BADGE_GAP
  }
  context.globalAlpha = globalAlpha
  return end
}

/** Clipping the canvas for nothing costs more than the rest of the clip. */
function hasPicture({ inputs, media }: PaintedRow, { type, mediaId }: TimelineItem): boolean {
  // Chips are painted from the clip's own cues, so no media is needed.
  if (type === 'subtitle') return true
  if (!mediaId) return false
  if (type === 'video') return inputs.showFilmstrips && media.framesOf(mediaId).length > 0
  return type === 'audio' ? media.waveformOf(mediaId) !== undefined : type === 'image'
}

function paintPicture(
  context: CanvasRenderingContext2D,
  row: PaintedRow,
  item: TimelineItem,
  x: number,
  width: number,
  height: number,
): void {
  const { window, fps, theme, inputs, media, pictureOf } = row
  if (height < LOWEST_TILE) return
  // The view in the clip's own px, cut to the clip: for one at 500 px that is 300 wide, a view
  // from 600 to 1000 becomes 100 to 300. The painters below use it to draw just what can be seen.
  const inClip: CanvasWindow = {
    ...window,
    renderWidth: width,
    visibleStartPx: Math.max(0, Math.floor(window.visibleStartPx - x)),
    visibleEndPx: Math.min(Math.ceil(width), Math.ceil(window.visibleEndPx - x)),
    height,
  }
  if (item.type === 'video' && item.mediaId && inputs.showFilmstrips) {
    const frames = media.framesOf(item.mediaId)
    layoutFilmstripTiles(
      { ...inClip, ...playedSourceOf(item, fps), frames, tileWidth: tileWidthFor(height) },
      tiles,
    )
    paintFilmstripTiles(context, tiles, height, pictureOf)
  } else if (item.type === 'audio' && item.mediaId) {
    const waveform = media.waveformOf(item.mediaId)
    context.fillStyle = theme.texts.audio
    context.globalAlpha *= 0.7
    if (waveform)
      paintWaveform(context, waveform, playedSourceOf(item, fps), { ...inClip, height: height - 3 })
  } else if (item.type === 'image' && item.mediaId) {
    // A thumbnail that is not there yet leaves the plain fill of the clip.
    const picture = media.thumbnailOf(item.mediaId)
    if (picture) paintPictureTiles(context, picture, inClip)
  } else if (item.type === 'subtitle') {
    paintCaptionChips(context, row, item, width, inClip)
  }
}

/** The picture again and again, where the clip is in view. */
function paintPictureTiles(
  context: CanvasRenderingContext2D,
  picture: HTMLImageElement,
  { visibleStartPx, visibleEndPx, height }: CanvasWindow,
): void {
  // Keeps the proportions: a picture of 1600 by 800 at a height of 40 px is 80 px wide. At least 1
  // px, so that the loop moves on.
  const tile = Math.max(1, (height * picture.naturalWidth) / picture.naturalHeight)
  // Starts at the last multiple of the tile before the view, for instance at 160 for a view from
  // 200 with tiles of 80. Tiles therefore stay put while the timeline scrolls.
  for (let x = Math.floor(visibleStartPx / tile) * tile; x < visibleEndPx; x += tile) {
    context.drawImage(picture, x, 0, tile, height)
  }
}

function paintCaptionChips(
  context: CanvasRenderingContext2D,
  { theme, fps, inputs }: PaintedRow,
  item: CaptionItem,
  width: number,
  { visibleStartPx, visibleEndPx, height }: CanvasWindow,
): void {
  // Derived from the drawn width, so the cues spread over exactly what is visible of the clip's
  // box.
  const pixelsPerSecond = width / (item.durationInFrames / fps)
  // Replaces the label font; the restore in paintClip brings that back before the label is drawn.
  context.font = `10px ${theme.fontFamily}`
  context.textBaseline = 'middle'
  for (const cue of item.cues) {
    const { id, startSeconds, endSeconds, hidden } = cue
    // Cue times count from the start of the clip. Parts before it or behind its end are cut off,
    // and a cue wholly outside ends up too narrow and is skipped.
    const left = Math.max(0, startSeconds * pixelsPerSecond)
    const chip = Math.min(width, endSeconds * pixelsPerSecond) - left - CHIP_GAP
    if (chip < NARROWEST_CHIP || left >= visibleEndPx || left + chip <= visibleStartPx) continue
    context.save()
    if (hidden) context.globalAlpha *= 0.45
    context.beginPath()
    context.roundRect(left, 0, chip, height - 3, 3)
    context.fillStyle = theme.captionFill
    context.fill()
    context.fillStyle = CHIP_LIGHT
    context.fill()
    // Keeps the text inside its chip, as it is neither measured nor shortened here.
    context.clip()
    if (id === inputs.selectedCueId) {
      // Half of the stroke is clipped away.
      context.strokeStyle = theme.ring
      context.lineWidth = 2 * CHIP_RING
      context.stroke()
    }
    context.fillStyle = theme.captionText
    context.fillText(captionChipText(cue), left + 4, (height - 3) / 2)
    context.restore()
  }
}
