/*
 * Measures how well a hat and a caption keep to a tracked head, and how much a face blur leaves of
 * a film's detail. Each measurement opens a timeline, attaches the follow or the blur to it, and
 * then draws chosen layers of what the stores hold by then, first as export and then as preview.
 * The hat and the caption are drawn alone on black and found again by their colour; their places
 * are compared with the made-up path of the head, not with the film. Only the blur is judged on
 * the film's own pictures.
 */
import { attachTrackFollow, blurFaces, followCaptions } from '@/animation/follow/track-follow'
import { degrees, radians } from '@/animation/values/box-matrix'
import type { Point, Size } from '@/base/geometry'
import { firstOf, lastOf } from '@/base/known-entries'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { createTrack } from '@/document/core/tracks'
import type { ItemTransform, MotionTrack, MotionTrackSample, TimelineItem } from '@/document/records'
import { createCaptionItem } from '@/text/captions/caption-items'
import { createProject } from '../page/documents'
import { loadHarnessProject } from '../page/load-project'
import type { MediaEntry } from '../records'
import { renderFramePixels } from './render-probes'

type Mode = 'export' | 'preview'
type PerMode<Measures> = Record<Mode, Measures>

/** Of a list of errors. */
interface Summary {
  max: number
  mean: number
  p95: number
}

/** A film of at least 640 × 360 px, and where its one face is on each frame. */
export interface FaceFootage extends Size {
  mediaId: string
  url: string
  fps: number
  /**
   * One entry for each frame of the film, with x and y in the middle of the face. Their number
   * also gives the film's duration.
   */
  faces: readonly (Point & { size: number })[]
}

export interface TrackAttachResult {
  /** px. */
  objectFollow: PerMode<{ place: Summary }>
  /** px, degrees, and the share of its area. */
  headLock: PerMode<{ place: Summary; tilt: Summary; area: Summary }> & { followedFrames: number }
  /** px that the words drift from the face. */
  trackedCaption: PerMode<{ drift: Summary }>
  /** How much of the face's detail is left, and by how much the background changes, of 255. */
  blurFaces: PerMode<{ detailKept: Summary; backgroundChange: Summary }>
}

/**
 * The middle of the pixels that count as a layer's, and how many they are.
 */
interface Ink extends Point {
  pixels: number
  /** Degrees that its longer side leans. */
  lean: number
}

const FRAMES = 48
/**
 * `above` is the distance from the middle of the head to the middle of the hat.
 */
const HAT = { width: 60, height: 16, above: 60 }
const CAPTION = { width: 160, height: 40 }
const FACE_BLUR = 12
/** Far from the face. */
const BACKGROUND = { left: 560, top: 300, width: 60, height: 40 }
/**
 * Moves, grows and leans at once, so that each followed channel has something to get wrong. x and
 * y are the middle of the head. It starts upright and 80 px wide, and is 127 px wide on the last
 * frame.
 */
const HEAD: MotionTrack = {
  id: 'head',
  kind: 'face',
  label: 'Face',
  leans: true,
  samples: Array.from({ length: FRAMES }, (_, frame) => ({
    frame,
    x: 200 + 4 * frame,
    y: 170 + 25 * Math.sin(frame / 9),
    width: 80 + frame,
    height: 96 + 1.2 * frame,
    rotation: 18 * Math.sin(frame / 7),
  })),
}

/** How well layers keep to what was tracked, and what a blur leaves of a face. */
export async function trackAttachBench({ footage }: { footage: FaceFootage }): Promise<TrackAttachResult> {
  // Draws one layer alone, so that no pixel of the footage can pass for its ink.
  const drawInks = async (
    id: string,
    mode: Mode,
    isInk: (red: number, green: number, blue: number) => boolean,
  ) => {
    const pictures = await draw(footage, [id], mode)
    return pictures.map((picture) => inkOf(picture, footage, isInk))
  }
  const hat = layerOf('hat', {
    type: 'shape',
    shapeType: 'rectangle',
    fillColor: '#ff0000',
    transform: boxOf(HAT),
  })
  const follow = { clipId: 'clip', trackId: 'head', offset: { x: 0, y: -HAT.above } }

  // Following has to be attached after the timeline is opened, since it works on the items that
  // are loaded by then.
  await openTimeline(footage, [clipWith({ ...HEAD, kind: 'object' }, footage), hat])
  // With the position alone, the hat has to stay upright and at its own size, which is why `hatOn`
  // is asked for an unlocked one below.
  attachTrackFollow('hat', { ...follow, channels: ['position'] })
  const objectFollow = await inBothModes(async (mode) => {
    const inks = await drawInks('hat', mode, isRed)
    return { place: summarize(inks.map((ink, at) => distance(ink, hatOn(HEAD.samples[at]!, false)))) }
  })

  const clip = clipWith(HEAD, footage)
  // Opens the plain hat again, without the follow of the first measurement.
  await openTimeline(footage, [clip, hat])
  attachTrackFollow('hat', { ...follow, channels: ['position', 'scale', 'rotation'] })
  let followedFrames = 0
  const headLock = await inBothModes(async (mode) => {
    const inks = await drawInks('hat', mode, isRed)
    const places = HEAD.samples.map((sample) => hatOn(sample, true))
    // Set anew in each mode, so the count that is returned is that of the preview, which is drawn
    // last.
    followedFrames = inks.filter(({ pixels }) => pixels > 0).length
    return {
      place: summarize(inks.map((ink, at) => distance(ink, places[at]!))),
      tilt: summarize(inks.map(({ lean }, at) => Math.abs(lean - places[at]!.turn))),
      area: summarize(inks.map(({ pixels }, at) => Math.abs(pixels / places[at]!.area - 1))),
    }
  })

  await openTimeline(footage, [clip, captionOf(clip, footage)])
  followCaptions(['caption'], { trackId: 'head', place: 'below', smoothing: 0 })
  const trackedCaption = await inBothModes(async (mode) => {
    const inks = await drawInks('caption', mode, isBright)
    // From the middle of the head's lower edge to the middle of the words. Only changes against
    // the first frame count as drift, so the constant gap under the face doesn't matter.
    const gaps = inks.map((ink, at) => {
      const { x, y, height = 0 } = HEAD.samples[at]!
      return { x: ink.x - x, y: ink.y - y - height / 2 }
    })
    return { drift: summarize(gaps.map((gap) => distance(gap, firstOf(gaps)))) }
  })

  return {
    objectFollow,
    trackedCaption,
    headLock: { ...headLock, followedFrames },
    blurFaces: await measureFaceBlur(footage),
  }
}

/**
 * Here the track comes from the footage's known faces, so the clip is as long as the film and not
 * 48 frames.
 */
async function measureFaceBlur(footage: FaceFootage): Promise<TrackAttachResult['blurFaces']> {
  const { faces } = footage
  const samples = faces.map(({ x, y, size }, frame) => ({ frame, x, y, width: size, height: size }))
  await openTimeline(footage, [clipWith({ id: 'patchface', kind: 'face', label: 'Face', samples }, footage)])
  const blurs = blurFaces('clip', { size: FACE_BLUR })
  return inBothModes(async (mode) => {
    // The blur is already in the timeline; the sharp picture comes from leaving its layers out of
    // the drawing.
    const sharp = await draw(footage, ['clip'], mode)
    const blurred = await draw(footage, ['clip', ...blurs], mode)
    // A share of the sharp picture's detail: 1 is untouched, 0 is flat. The face needs some detail
    // of its own, or this divides by 0.
    const kept = faces.map(
      (face, at) => detailAt(blurred[at]!, footage, face) / detailAt(sharp[at]!, footage, face),
    )
    const changes = sharp.map((picture, at) => backgroundChange(picture, blurred[at]!, footage))
    return { detailKept: summarize(kept), backgroundChange: summarize(changes) }
  })
}

/**
 * The fields come last, so a clip can replace the usual duration with its own.
 */
function layerOf(id: string, fields: object): TimelineItem {
  return { id, trackId: id, label: id, from: 0, durationInFrames: FRAMES, ...fields } as TimelineItem
}

/** In the middle of the canvas. */
function boxOf({ width, height }: Size): ItemTransform {
  return { x: 0, y: 0, width, height, rotation: 0, opacity: 1 }
}

/** The footage, as long as the track. */
function clipWith(track: MotionTrack, { mediaId, url, fps, width, height }: FaceFootage): TimelineItem {
  const { length } = track.samples
  return layerOf('clip', {
    type: 'video',
    mediaId,
    src: url,
    motionTracks: [track],
    transform: boxOf({ width, height }),
    durationInFrames: length,
    sourceStart: 0,
    sourceEnd: length,
    sourceDuration: length,
    sourceFps: fps,
    sourceWidth: width,
    sourceHeight: height,
  })
}

/** One word, as long as the clip. */
function captionOf(clip: TimelineItem, { mediaId, fps, width, height }: FaceFootage): TimelineItem {
  const endSeconds = FRAMES / fps
  const word = { id: 'word', text: 'Hello', startSeconds: 0, endSeconds }
  const caption = createCaptionItem({
    clip,
    timelineFps: fps,
    canvasWidth: width,
    canvasHeight: height,
    trackId: 'caption',
    cues: [{ id: 'cue', startSeconds: 0, endSeconds, text: word.text, words: [word] }],
    source: { type: 'transcript', mediaId, clipId: clip.id },
  })
  // A wider one would keep to the middle of the frame.
  return { ...caption!, id: 'caption', transform: boxOf(CAPTION) }
}

async function openTimeline(footage: FaceFootage, items: TimelineItem[]): Promise<void> {
  // Each item lies on a track of its own. The id that the new track was made with gives way to the
  // item's `trackId`, by which `draw` finds the items of a track.
  const tracks = items.map(({ trackId }, order) => ({
    ...createTrack({ tracks: [], kind: 'video', order: -order }),
    id: trackId,
  }))
  const { width, height, fps } = footage
  const project = { ...createProject({ name: 'Attached layers', width, height, fps }) }
  await loadHarnessProject({ project: { ...project, timeline: { tracks, items } }, media: mediaOf(footage) })
}

function mediaOf({ mediaId, url, fps, faces, width, height }: FaceFootage): MediaEntry[] {
  const file = { id: mediaId, fileName: `${mediaId}.mp4`, mimeType: 'video/mp4', codec: 'avc1' }
  const metadata = { ...file, fps, width, height, duration: faces.length / fps }
  return [{ mediaId, url, metadata: metadata as MediaEntry['metadata'] }]
}

/** The pixels of each frame with these layers of the open timeline alone. */
function draw(
  footage: FaceFootage,
  ids: readonly string[],
  rendererMode: Mode,
): Promise<Uint8ClampedArray[]> {
  // Read at each call, because following and blurring change the timeline after it was opened.
  const { tracks, items } = ItemsStore.getState()
  const shown = items.filter(({ id }) => ids.includes(id))
  const { width, height, fps } = footage
  return renderFramePixels({
    width,
    height,
    fps,
    media: mediaOf(footage),
    backgroundColor: '#000000',
    rendererMode,
    tracks: tracks.map((track) => ({ ...track, items: shown.filter(({ trackId }) => trackId === track.id) })),
    keyframes: KeyframesStore.getState().keyframes,
  })
}

/**
 * One after the other, export first; the count of followed frames relies on this order.
 */
async function inBothModes<Measures>(measure: (mode: Mode) => Promise<Measures>): Promise<PerMode<Measures>> {
  return { export: await measure('export'), preview: await measure('preview') }
}

/** Infinitely far away where there is none. */
function inkOf(
  picture: Uint8ClampedArray,
  { width }: Size,
  isInk: (red: number, green: number, blue: number) => boolean,
): Ink {
  const places: Point[] = []
  for (let at = 0; at < picture.length; at += 4) {
    if (!isInk(picture[at]!, picture[at + 1]!, picture[at + 2]!)) continue
    // The middle of the pixel, hence the halves: in a picture 640 px wide, pixel 642 is the third
    // of the second row and lies at 2.5, 1.5.
    places.push({ x: ((at / 4) % width) + 0.5, y: Math.floor(at / 4 / width) + 0.5 })
  }
  const pixels = places.length
  // A layer that is missing on a frame thus makes the largest error infinite instead of dropping
  // out of the summary.
  if (pixels === 0) return { x: Number.POSITIVE_INFINITY, y: Number.POSITIVE_INFINITY, pixels, lean: 0 }
  const mean = (value: (place: Point) => number) =>
    places.reduce((sum, place) => sum + value(place), 0) / pixels
  const [x, y] = [mean((place) => place.x), mean((place) => place.y)]
  // The spread along x and y and the two together give the direction of the longer side. An
  // upright hat of 60 × 16 px spreads by about 300 across and 21 down, with 0 for both, and so
  // leans by 0°. The arctangent yields twice the angle, hence the half. With y pointing down, a
  // positive lean is clockwise, like `turn` in `hatOn`.
  const across = mean((place) => (place.x - x) ** 2)
  const down = mean((place) => (place.y - y) ** 2)
  const both = mean((place) => (place.x - x) * (place.y - y))
  return { x, y, pixels, lean: degrees(Math.atan2(2 * both, across - down) / 2) }
}

/**
 * Over black, an edge pixel counts only if it is more than about half red, so the number of pixels
 * comes close to the hat's area.
 */
function isRed(red: number, green: number, blue: number): boolean {
  return red > 128 && green < 128 && blue < 128
}

function isBright(red: number, green: number, blue: number): boolean {
  return Math.max(red, green, blue) > 128
}

/** Where the hat belongs; locked to the head, it grows and leans with it. */
function hatOn({ x, y, width = 0, rotation = 0 }: MotionTrackSample, isLocked: boolean) {
  // Size and lean count from the first sample, on which the follow was attached. On the last frame
  // the scale is 127 / 80 = 1.5875, so the hat belongs 95.25 px from the middle of the head and
  // covers about 2419 px instead of 960.
  const { width: usual = 1, rotation: upright = 0 } = firstOf(HEAD.samples)
  const scale = isLocked ? width / usual : 1
  const turn = isLocked ? rotation - upright : 0
  const above = HAT.above * scale
  return {
    x: x + above * Math.sin(radians(turn)),
    y: y - above * Math.cos(radians(turn)),
    turn,
    area: HAT.width * HAT.height * scale ** 2,
  }
}

/** The mean difference between neighbours in the middle of the face. */
function detailAt(picture: Uint8ClampedArray, { width }: Size, face: FaceFootage['faces'][number]): number {
  // Keeps to the inner two thirds, away from the soft edge of a blur: a face of 120 px is read
  // over 80 × 80 px. The place isn't clamped, so the face has to lie inside the picture.
  const half = Math.floor(face.size / 3)
  const [left, top] = [Math.round(face.x) - half, Math.round(face.y) - half]
  let sum = 0
  for (let y = top; y < top + 2 * half; y++) {
    for (let x = left; x < left + 2 * half; x++) {
      // Green alone stands for the brightness.
      const green = (column: number, row: number) => picture[(row * width + column) * 4 + 1]!
      sum += Math.abs(green(x + 1, y) - green(x, y)) + Math.abs(green(x, y + 1) - green(x, y))
    }
  }
  return sum / (2 * half) ** 2
}

function backgroundChange(sharp: Uint8ClampedArray, blurred: Uint8ClampedArray, { width }: Size): number {
  let sum = 0
  for (let row = 0; row < BACKGROUND.height; row++) {
    for (let column = 0; column < BACKGROUND.width; column++) {
      // The patch ends at column 620 and row 340, which is why the footage may not be smaller than
      // 640 × 360 px. The 1 picks green.
      const at = ((BACKGROUND.top + row) * width + BACKGROUND.left + column) * 4 + 1
      sum += Math.abs(sharp[at]! - blurred[at]!)
    }
  }
  return sum / (BACKGROUND.width * BACKGROUND.height)
}

function distance(a: Point, b: Point): number {
  return Math.hypot(a.x - b.x, a.y - b.y)
}

/**
 * Of 48 errors, `p95` is the one at index 45, the third largest; of only four it is the largest
 * itself. Values are rounded to hundredths before a caller compares them with its limits.
 */
function summarize(errors: readonly number[]): Summary {
  const sorted = errors.toSorted((a, b) => a - b)
  const { length } = sorted
  const rounded = (value: number) => Math.round(value * 100) / 100
  return {
    max: rounded(lastOf(sorted)),
    mean: rounded(errors.reduce((sum, error) => sum + error, 0) / length),
    p95: rounded(sorted[Math.min(length - 1, Math.floor(0.95 * length))]!),
  }
}
