/*
 * Turns the clicks of a screen recording into scale and position keys for its clip. Tracking finds
 * the cursor and the clicks in source frames; these are mapped to frames of the clip, and each
 * click opens a window in which the picture is close. Windows that touch are joined. Inside a
 * window the position follows a smoothed path of the cursor, and outside it the clip has its usual
 * place and size. The calculation from cursorZoomKeys on needs no worker and can be called with a
 * track alone.
 */
import { resolveItemTransform } from '@/animation/values/item-transform'
import type { Point, Rect } from '@/base/geometry'
import { firstOf, lastOf } from '@/base/known-entries'
import { createLogger } from '@/base/logger'
import { toHundredths } from '@/base/rounding'
import { lengthInFrames, secondsToFrames } from '@/base/seconds-to-frames'
import { newReason, TextError } from '@/base/text-error'
import { computeCroppedPlacement } from '@/document/values/crop'
import type { CursorZoom, PositionKey, ScaleKey, ZoomOnCursorRequest } from '@/executor/core/ports'
import type { CursorTrack } from '@/executor/tracking/cursor-track'
import { requestTracking } from '@/executor/tracking/worker-client'
import { placeAt } from './reframe-framing'
import { deadZoneHold, gaussianSmoothPath, simplifyPath } from './reframe-paths'
import { shownRangeOf, shownSourceFrames } from './tracks-range'

export interface CursorZoomInput {
  track: CursorTrack
  /** The source frame that shows at each frame of the clip. */
  sourceFrames: readonly number[]
  fps: number
  /** The clip on the canvas: its middle, from that of the canvas, and its size. */
  box: Rect
  /** Where the source lies inside the box, as shares of it. */
  picture: Rect
  zoom?: number
  /** Seconds without a click before the picture goes back. */
  hold?: number
}

/** Frames of the clip, the last one not included. */
type ZoomWindow = [start: number, end: number]

const USUAL_ZOOM = 2
const USUAL_HOLD = 1.5
const EASE_SECONDS = 0.5
/**
 * As a share of the width and height of the box.
 */
const DEAD_ZONE = 0.1
const SMOOTH_SECONDS = 0.3
const PAN_TOLERANCE = 2
const SMOOTH = 'ease-in-out-cubic'
const NO_PAN = { x: 0, y: 0 }

const log = createLogger('CursorZoom')

/** Keys that bring what is clicked in a screen recording closer. */
export async function zoomOnCursor({
  clip,
  canvas,
  zoom,
  hold,
  signal = new AbortController().signal,
  onProgress,
}: ZoomOnCursorRequest): Promise<CursorZoom> {
  if (clip.type !== 'video') throw new TextError(newReason('errors.zoomVideo'))
  // The search in clipFrameOf needs source frames that rise along the clip.
  if (clip.isReversed) throw new TextError(newReason('errors.playForwards'))
  const range = shownRangeOf(clip, canvas.fps)
  const event = log.startEvent('cursor-zoom')
  event.merge({ clipId: clip.id, ...range })
  try {
    const { fromFrame, toFrame } = range
    // The 1 is added because a reported frame is finished: the last one, toFrame - 1, gives
    // exactly 1.
    const onFrame = (frame: number) => onProgress?.((frame - fromFrame + 1) / (toFrame - fromFrame))
    const found = await requestTracking({ type: 'cursor', ...range }, { signal, onFrame })
    // Taken at the first frame of the clip only; the keys are laid around this one place.
    const { x, y, width, height } = resolveItemTransform(clip, { canvas, frame: clip.from })
    const { mediaRect } = computeCroppedPlacement(
      found.sourceWidth,
      found.sourceHeight,
      width,
      height,
      clip.crop,
    )
    const { zooms, ...keys } = cursorZoomKeys({
      track: found.track,
      sourceFrames: shownSourceFrames(clip, canvas.fps),
      fps: canvas.fps,
      zoom,
      hold,
      box: { x, y, width, height },
      picture: {
        x: mediaRect.x / width,
        y: mediaRect.y / height,
        width: mediaRect.width / width,
        height: mediaRect.height / height,
      },
    })
    const counts = { clicks: found.track.clicks.length, zooms: zooms.length }
    event.success(counts)
    return { ...keys, ...counts }
  } catch (error) {
    event.failure(error)
    throw error
  }
}

export function cursorZoomKeys(input: CursorZoomInput): {
  scale: ScaleKey[]
  position: PositionKey[]
  zooms: ZoomWindow[]
} {
  const { track, sourceFrames, fps, box, hold = USUAL_HOLD } = input
  // Below 1 the limits in cursorPans would be negative, and the picture would no longer fill its
  // box.
  const zoom = Math.max(1, input.zoom ?? USUAL_ZOOM)
  const easeFrames = lengthInFrames(EASE_SECONDS, fps)
  const length = sourceFrames.length
  // Clicks in parts that were trimmed away give -1 and are dropped.
  const clicks = track.clicks.map((click) => clipFrameOf(sourceFrames, click)).filter((frame) => frame >= 0)
  const zooms = zoomWindows(clicks, easeFrames, secondsToFrames(hold, fps), length)
  const pans = cursorPans(input, zoom)
  // By frame, so that a second key on the same frame replaces the first.
  const scale = new Map<number, ScaleKey>()
  const position = new Map<number, PositionKey>()
  const keyScale = (frame: number, value: number, easing: ScaleKey['easing']) =>
    scale.set(frame, { frame, value, easing })
  const keyPan = (frame: number, pan: Point, easing: ScaleKey['easing']) =>
    position.set(frame, { frame, x: toHundredths(box.x + pan.x), y: toHundredths(box.y + pan.y), easing })
  const keyWhole = (frame: number) => {
    keyScale(frame, 1, SMOOTH)
    keyPan(frame, NO_PAN, SMOOTH)
  }
  // Holds the usual size until the first window. One that starts at 0 gets no such key, so its
  // first key is already the close one.
  if (zooms[0]?.[0] !== 0) keyWhole(0)
  for (const [start, end] of zooms) {
    // With 15 frames of easing and 45 of hold, a click at 100 has the window 85 to 160: close at
    // 100, on the way back from 145, whole again at 160. In a short window both limits keep near
    // inside it and back from coming before near.
    const near = Math.min(start + easeFrames, end - 1)
    const back = Math.max(near, end - easeFrames)
    if (start > 0) keyWhole(start)
    // The easing of a key shapes the way to the next one: level between these two, smooth from the
    // second back to the whole picture.
    keyScale(near, zoom, 'linear')
    keyScale(back, zoom, SMOOTH)
    const kept = simplifyPath(pans.slice(near, back + 1), PAN_TOLERANCE)
    // The kept indexes count from near. The last key is smooth, so that the position returns
    // together with the scale.
    for (const at of kept) keyPan(near + at, pans[near + at]!, at === kept.at(-1) ? SMOOTH : 'linear')
    // A window cut off by the end of the clip has no way back and stays close.
    if (end < length) keyWhole(end)
  }
  const inOrder = <Key extends { frame: number }>(keys: ReadonlyMap<number, Key>) =>
    [...keys.values()].sort((a, b) => a.frame - b.frame)
  return { scale: inOrder(scale), position: inOrder(position), zooms }
}

/** How the clip moves, on each of its frames, so that the cursor is in the middle and no edge shows. */
export function cursorPans(
  { track, sourceFrames, fps, box, picture }: CursorZoomInput,
  zoom: number,
): Point[] {
  // A box 1000 wide at zoom 2 is drawn 2000 wide and reaches 500 over each side, so it can move by
  // 500 before an edge shows.
  const limit = { x: (box.width * (zoom - 1)) / 2, y: (box.height * (zoom - 1)) / 2 }
  const pans = sourceFrames.map((frame) => {
    // Without a known place the cursor counts as being in the middle of the recording.
    const cursor = placeAt(track.samples, frame) ?? { x: track.width / 2, y: track.height / 2 }
    // Distance of the cursor from the middle of the box. In a box of 1000 that the picture fills,
    // a cursor at 0.7 of the width is 200 to the right, which at zoom 2 asks for a pan of -400; at
    // 0.9 it would be -800 and is held at -500.
    const x = (picture.x + (cursor.x / track.width) * picture.width - 0.5) * box.width
    const y = (picture.y + (cursor.y / track.height) * picture.height - 0.5) * box.height
    return {
      x: Math.max(-limit.x, Math.min(limit.x, -x * zoom)),
      y: Math.max(-limit.y, Math.min(limit.y, -y * zoom)),
    }
  })
  const zone = { x: DEAD_ZONE * box.width, y: DEAD_ZONE * box.height }
  // Smoothing comes second, so that it also rounds the jumps that holding leaves in the path.
  return gaussianSmoothPath(deadZoneHold(pans, zone, 1), SMOOTH_SECONDS * fps)
}

/** The picture is close when the click lands; clicks that follow before it is back belong together. */
function zoomWindows(
  clicks: readonly number[],
  easeFrames: number,
  holdFrames: number,
  length: number,
): ZoomWindow[] {
  const windows: ZoomWindow[] = []
  // Relies on clicks in rising order, since only the last window is compared. With 15 frames of
  // easing and 45 of hold, clicks at 100 and 170 give 85 to 160 and 155 to 230, which become one
  // window from 85 to 230. Windows that stay apart share no frame, so their keys do not replace
  // each other.
  for (const click of clicks) {
    const start = Math.max(0, click - easeFrames)
    const end = Math.min(length, click + holdFrames + easeFrames)
    const last = windows.at(-1)
    if (last && start <= last[1]) last[1] = end
    else windows.push([start, end])
  }
  return windows
}

/** −1 when the clip leaves the moment out; a fast clip shows the next frame instead. */
function clipFrameOf(sourceFrames: readonly number[], frame: number): number {
  if (frame < firstOf(sourceFrames) || frame > lastOf(sourceFrames)) return -1
  // Where the clip shows source frames 0, 2 and 4, a click in frame 3 is found at index 2.
  return sourceFrames.findIndex((shown) => shown >= frame)
}
