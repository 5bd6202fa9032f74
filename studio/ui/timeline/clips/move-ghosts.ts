/*
 * Shows where dragged clips would come to lie, without touching the clips themselves. Copies may
 * be drawn as boxes on a canvas over the window; otherwise pictures of the clips are hung into the
 * target lanes and shifted by a transform. The way is chosen once, when the drag begins. After
 * that show is called with each new plan, and clear has to be called at the end to take the ghosts
 * away.
 */
import { groupBy } from '@/base/group-by'
import { dataOf } from '@/base/known-elements'
import { itemEnd } from '@/document/core/item-rules'
import type { TimelineItem } from '@/document/records'
import {
  clearAltDragGhosts,
  drawAltDragGhosts,
  showAltDragGhosts,
} from '@/editing/interaction/alt-drag-ghosts'
import { TIMELINE_ITEM, TRACK_CONTENT_LAYER, TRACK_SECTIONS } from '@/editing/interaction/timeline-marks'
import type { FrameRange } from '@/editing/records'
import { frameToPixels, pixelsToFrame } from '../viewport/scale'
import { timelineView } from '../viewport/timeline-view'
import { canvasTheme } from './canvas-theme'
import { CLIP_INSET, paintBox } from './clip-painter'
import type { MovePlan } from './move-plan'

/**
 * Clips this far outside the view get ghosts too, so that they are there when the drag or a scroll
 * brings them in.
 */
const OVERSCAN_PX = 600

interface MoveGhosts {
  /** Answers the top of the pressed clip's lane on the screen. */
  show(plan: MovePlan): number
  clear(): void
}

export function createMoveGhosts(
  pressed: TimelineItem,
  moving: readonly TimelineItem[],
  isCopy: boolean,
): MoveGhosts {
  // Has to come before the query, which looks for the canvas that this may put up.
  if (isCopy) showAltDragGhosts(moving.map((item) => item.id))
  const isOnCanvas = document.querySelector('[data-large-alt-drag-canvas]') !== null
  return isOnCanvas ? canvasGhosts(pressed, moving) : laneGhosts(pressed, moving, isCopy)
}

/** Boxes over the whole window, for many copies. */
function canvasGhosts(pressed: TimelineItem, moving: readonly TimelineItem[]): MoveGhosts {
  const { scrollLeft } = timelineView()
  return {
    show({ trackOf, frames }) {
      // Offsets count from where the clips stood on the screen at the start. A move of 60 pixels,
      // with the view scrolled from 1000 to 1040 meanwhile, gives 60 - 1040 + 1000 = 20.
      const x = frameToPixels(frames) - timelineView().scrollLeft + scrollLeft
      const offsetOf = new Map(Array.from(trackOf, ([from, to]) => [from, topOf(to) - topOf(from)] as const))
      drawAltDragGhosts(new Map(moving.map(({ id, trackId }) => [id, { x, y: offsetOf.get(trackId) ?? 0 }])))
      return topOf(trackOf.get(pressed.trackId) ?? pressed.trackId)
    },
    clear: clearAltDragGhosts,
  }
}

/** Pictures of the clips, in the lanes where they would come to lie. */
function laneGhosts(pressed: TimelineItem, moving: readonly TimelineItem[], isCopy: boolean): MoveGhosts {
  const drawn = new Map(
    Array.from(document.querySelectorAll<HTMLElement>(TIMELINE_ITEM), (clip) => [
      dataOf(clip, 'itemId'),
      clip,
    ]),
  )
  const { scrollLeft, viewportWidth } = timelineView()
  const start = pixelsToFrame(scrollLeft - OVERSCAN_PX)
  const end = pixelsToFrame(scrollLeft + viewportWidth + OVERSCAN_PX)
  const inView = moving.filter((item) => item.from <= end && itemEnd(item) >= start)
  const lanes = new Map<string, HTMLElement>()
  const pictures: [picture: HTMLElement, clip: HTMLElement][] = []
  // One ghost lane for each source track, so that a single transform moves all its clips.
  for (const [trackId, items] of groupBy(inView, (item) => item.trackId)) {
    const lane = document.createElement('div')
    lane.className = 'quobrix-clip-ghosts'
    lane.toggleAttribute('data-copy', isCopy)
    const host = laneOf(trackId)
    // Clips without an element cannot be cloned and are painted as boxes. These go in first, so
    // the pictures lie over them.
    const others = items.filter(({ id }) => !drawn.has(id))
    if (host && others.length > 0) lane.append(boxesOf(others, host, { start, end }))
    for (const clip of items.flatMap(({ id }) => drawn.get(id) ?? [])) {
      const picture = pictureOf(clip)
      lane.append(picture)
      pictures.push([picture, clip])
    }
    lanes.set(trackId, lane)
  }
  return {
    show({ tracks, trackOf, frames }) {
      const hostOf = (trackId: string) => {
        const targetId = trackOf.get(trackId) ?? trackId
        const kind = tracks.find((track) => track.id === targetId)?.kind
        // A track that the plan adds has no lane yet, so its ghosts stand in the zone for new
        // tracks of its kind.
        return laneOf(targetId) ?? document.querySelector(`[data-new-track-zone="${kind}"]`)
      }
      // Measured before anything moves, so that the page is laid out once.
      const top = hostOf(pressed.trackId)?.getBoundingClientRect().top ?? 0
      for (const [trackId, lane] of lanes) {
        const host = hostOf(trackId)
        // Hung in again only when the target changes; the steps in between set just the transform.
        // The width comes from the source lane, as a zone for new tracks is no lane to take it
        // from.
        if (host && lane.parentElement !== host) {
          lane.style.width = laneOf(trackId)?.style.width ?? ''
          host.append(lane)
        }
        lane.style.transform = `translateX(${frameToPixels(frames)}px)`
      }
      // Once the clips tell how far out of step they would be.
      queueMicrotask(() => {
        for (const [picture, clip] of pictures) copyLabels(clip, picture)
      })
      return top
    },
    clear() {
      for (const lane of lanes.values()) lane.remove()
    },
  }
}

function copyLabels(clip: HTMLElement, picture: HTMLElement): void {
  const [labels, shown] = [clip, picture].map((element) => element.querySelector('.quobrix-clip-label-row'))
  // Replaced only when the text differs, and by a clone, because the original row has to stay in
  // its clip.
  if (labels && shown && labels.textContent !== shown.textContent) shown.replaceWith(labels.cloneNode(true))
}

function laneOf(trackId: string): HTMLElement | null {
  // Escaped, since an id may hold characters that would break the selector.
  const row = `${TRACK_SECTIONS} [data-track-id="${CSS.escape(trackId)}"]`
  return document.querySelector<HTMLElement>(`${row} ${TRACK_CONTENT_LAYER}`)
}

function topOf(trackId: string): number {
  return laneOf(trackId)?.getBoundingClientRect().top ?? 0
}

/** On one canvas: clips in a crowded lane have no elements, and may be thousands. */
function boxesOf(
  items: readonly TimelineItem[],
  host: HTMLElement,
  { start, end }: FrameRange,
): HTMLCanvasElement {
  // Cut to the range around the view, so a long lane does not ask for a canvas beyond what
  // browsers allow. Clips from 100 to 5000 in a range of 300 to 2000 give a start of 300 and 1700
  // frames.
  const from = Math.max(start, Math.min(...items.map((item) => item.from)))
  const frames = Math.min(end, Math.max(...items.map(itemEnd))) - from
  const height = host.clientHeight - 2 * CLIP_INSET
  const ratio = Math.max(1, devicePixelRatio)
  const canvas = document.createElement('canvas')
  // The bitmap is sized in device pixels; the scale set below lets the boxes be painted in CSS
  // pixels.
  canvas.width = Math.ceil(frameToPixels(frames) * ratio)
  canvas.height = Math.ceil(height * ratio)
  canvas.style.setProperty('--clip-from', String(from))
  canvas.style.setProperty('--clip-frames', String(frames))
  const context = canvas.getContext('2d')
  if (!context) return canvas
  const { fills } = canvasTheme(host)
  context.scale(ratio, ratio)
  for (const item of items) {
    context.fillStyle = fills[item.type]
    // A clip that began before the canvas gets a negative x, and the canvas cuts off what sticks
    // out.
    paintBox(context, frameToPixels(item.from - from), 0, frameToPixels(item.durationInFrames), height)
  }
  return canvas
}

function pictureOf(drawn: HTMLElement): HTMLElement {
  const copy = drawn.cloneNode(true) as HTMLElement
  // Without these marks gone, a search for timeline items would find the picture as a second clip
  // with the same id.
  for (const mark of ['data-timeline-item', 'data-item-id', 'data-lifted']) copy.removeAttribute(mark)
  const canvases = drawn.querySelectorAll('canvas')
  // Cloning a canvas does not copy what is painted on it, so each one is painted over from its
  // original, matched by position.
  for (const [at, canvas] of copy.querySelectorAll('canvas').entries()) {
    const source = canvases[at]!
    // Drawing from a canvas without width or height throws.
    if (source.width > 0 && source.height > 0) canvas.getContext('2d')?.drawImage(source, 0, 0)
  }
  return copy
}
