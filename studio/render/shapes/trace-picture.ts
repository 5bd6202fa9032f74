/*
 * Splits a still picture into a composition of shape, text and image layers. Preparing reads and
 * plans without touching the project, importing stores the generated images in the media library,
 * and landing adds the composition and swaps the clip in one history command. A preparation object
 * passes from step to step and carries the notes on what was left out. Importing happens outside
 * the history command, so its pictures have to be discarded when landing fails.
 */
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { context2D } from '@/base/canvas-pool'
import { hasVisionFramework } from '@/base/desktop-bridge'
import type { Rect, Size } from '@/base/geometry'
import { createLogger, newOperationId } from '@/base/logger'
import { newReason, TextError } from '@/base/text-error'
import { CompositionsStore } from '@/document/core/compositions-store'
import { runHistoryCommand } from '@/document/core/history'
import { patchItem } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { CompositionItem, TimelineItem } from '@/document/records'
import { normalizeCrop } from '@/document/values/crop'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { getMediaFileById, getMediaMetadataById } from '@/storage/library/media-lookup'
import { MOVING_PICTURES } from '@/storage/library/media-types'
import { discardUnplacedMedia } from '@/storage/library/unplaced-media'
import { readVisionFile } from '@/storage/workspace/vision-files'
import type { VisionReading } from '@/storage/workspace/vision-format'
import type { FoundLine } from './trace/letters'
import type { PicturePixels } from './trace/palette'
import { type PictureReader, stillPictureJob } from './trace/picture-reading'
import { type FittedLine, fitTextLines } from './trace/text-fit'
import { openWorkingPicture, PLATE_SIDE, runTrace, workingSide } from './trace/trace-client'
import type { TracedPlan } from './trace/trace-plan'
import { buildTracedComposition } from './trace/traced-composition'

/** An image clip, or a picture of the library. */
export interface TraceTarget {
  /**
   * Takes precedence: with an `itemId`, the picture of that clip is traced and `mediaId` is not
   * consulted.
   */
  itemId?: string
  mediaId?: string
}

export interface TraceOptions {
  /** 1 to 16. */
  colors?: number
  /** 0 to 100. */
  detail?: number
  /**
   * Text and cut-outs are both wanted unless switched off; with both off no reading is asked for.
   */
  text?: boolean
  cutouts?: boolean
  /** Without it, the colours decide. */
  as?: 'shapes' | 'picture'
  /**
   * Left out, the trace still runs, with a note in place of text and cut-outs.
   */
  read?: PictureReader
  signal?: AbortSignal
}

/**
 * Its own width and height are those of the source picture, which can differ from the working
 * picture that the plan is measured in.
 */
export interface TracePreparation extends Size {
  target: TraceTarget
  mediaId: string
  name: string
  /** Of the picture that was traced, in whose pixels the plan counts. */
  tracedWidth: number
  /**
   * `colors` is the number of shapes that came out, not the number asked for.
   */
  plan: Omit<TracedPlan, 'texts' | 'plate'> & { colors: number; texts: FittedLine[] }
  /** The picture without its letters. */
  plate?: Blob
  /**
   * Empty unless the plan is of kind `picture`.
   */
  cutouts: NonNullable<VisionReading['cutouts']>
  /** What was left out. */
  notes: Reason[]
}

export interface TracedPicture extends Size {
  name: string
  left: number
  top: number
  mediaId: string
}

export interface TraceResult {
  compositionId: string
  itemId?: string
  kind: TracedPlan['kind']
  layers: { shapes: number; texts: number; pictures: number }
  notes: Reason[]
}

export class TraceRefusal extends TextError {
  override name = 'TraceRefusal'
}

const USUAL_DETAIL = 60
/**
 * Length of a composition that replaces no clip: 90 frames at 30 fps.
 */
const PICTURE_SECONDS = 3

const log = createLogger('TracePicture')

/** Reads the picture and plans its layers; nothing changes. */
export async function prepareTrace(target: TraceTarget, options: TraceOptions): Promise<TracePreparation> {
  const { colors, as, text = true, cutouts = true, signal } = options
  // Values out of range are clamped, not refused: 130 becomes 100.
  const detail = Math.min(100, Math.max(0, options.detail ?? USUAL_DETAIL))
  const { mediaId, fileName } = pictureOf(target)
  // A read that throws and a file that is missing end in the same refusal.
  const file = await getMediaFileById(mediaId).catch(() => null)
  if (!file) throw new TraceRefusal(newReason('errors.pictureLost'))
  const { pixels, source } = await openWorkingPicture(file, workingSide(detail))
  const tracedWidth = pixels.width
  const notes: Reason[] = []
  const reading = text || cutouts ? await readWithVision(mediaId, options, notes) : null
  signal?.throwIfAborted()
  // A reading made for the cut-outs alone may bring text as well, which is dropped here.
  const found = (text && reading?.text) || []
  const lines = linesIn(pixels, found)
  const { texts, ...plan } = await runTrace({ pixels, detail, colors, as, lines })
  const isPicture = plan.kind === 'picture'
  const fitted = await fitTextLines(texts)
  // The plate is drawn only for a picture that has fitted text. It gets `found` and not `lines`,
  // because it is made at another size and the boxes must be converted anew. Only the last
  // extension is cut from the name: `a.b.png` becomes `a.b`.
  return {
    target,
    mediaId,
    name: fileName.replace(/\.[a-z0-9]+$/i, ''),
    ...source,
    tracedWidth,
    notes,
    plan: { ...plan, colors: plan.shapes.length, texts: fitted },
    ...(isPicture && fitted.length > 0 && { plate: await drawPlate(file, found) }),
    cutouts: (isPicture && cutouts && reading?.cutouts) || [],
  }
}

/** Puts the pictures of a trace into the media library, the one at the bottom first. */
export async function importTracePictures(preparation: TracePreparation): Promise<TracedPicture[]> {
  const { plan, plate, mediaId, name, width, height, cutouts } = preparation
  // Plans made of shapes need no images, so nothing is imported and no open project is required.
  if (plan.kind !== 'picture') return []
  const { currentProjectId } = MediaLibraryStore.getState()
  if (!currentProjectId) throw new TraceRefusal(newReason('errors.projectNotOpen'))
  const store = async (picture: Blob, fileName: string) => {
    const { mediaLibraryService } = await import('@/storage/library/media-library-service')
    const file = new File([picture], fileName, { type: 'image/png' })
    const media = await mediaLibraryService.importGeneratedImage(file, currentProjectId)
    MediaLibraryStore.getState().prependMediaItem(media)
    return media.id
  }
  const whole = { left: 0, top: 0, width, height }
  // Without a plate the traced picture itself serves as the ground and nothing new is stored. A
  // failure here comes before any picture is listed, so there is nothing to discard yet.
  const ground = plate ? await store(plate, `${name} – without text.png`) : mediaId
  const pictures: TracedPicture[] = [{ name, ...whole, mediaId: ground }]
  const { key } = stillPictureJob(mediaId)
  try {
    for (const [at, { file: fileName, box }] of cutouts.entries()) {
      const file = await readVisionFile(mediaId, key, fileName).catch(() => null)
      // An unreadable cut-out is skipped without a note. Numbers follow the position in the
      // reading, so if the second of three is lost, the labels end in 1 and 3.
      if (!file) continue
      const label = `${name} – cut-out ${at + 1}`
      const { x, y, ...size } = pixelBox(box, { width, height })
      pictures.push({ name: label, left: x, top: y, ...size, mediaId: await store(file, `${label}.png`) })
    }
  } catch (error) {
    // Takes back what was stored before the failure, then passes the error on.
    await discardTracePictures(preparation, pictures, currentProjectId)
    throw error
  }
  return pictures
}

/** For a trace that did not land. The traced picture itself stays. */
export function discardTracePictures(
  { mediaId: traced }: TracePreparation,
  pictures: readonly TracedPicture[],
  projectId: string,
): Promise<void> {
  // The ground may be the traced picture itself; its id is filtered out so that only generated
  // media is discarded.
  const made = pictures.flatMap(({ mediaId }) => (mediaId === traced ? [] : mediaId))
  return discardUnplacedMedia(projectId, made)
}

/** The one change of the project: a composition of the layers, in the clip's place or beside the picture. */
export function landTrace(preparation: TracePreparation, pictures: readonly TracedPicture[]): TraceResult {
  const { target, mediaId, plan, cutouts, width, height, notes } = preparation
  const { kind, texts } = plan
  const event = log.startEvent('trace-into-layers', newOperationId())
  event.merge({ mediaId, itemId: target.itemId, kind, colors: plan.colors, texts: texts.length })
  event.merge({ cutouts: cutouts.length, width, height })
  try {
    // Looked up again, since the clip may have been removed, locked or given another picture while
    // the earlier steps were awaited. Inside the try, a refusal is logged as a failure of the
    // event.
    const clip = target.itemId === undefined ? undefined : imageClip(target.itemId, mediaId)
    const { fps } = useTimelineStore.getState()
    const length = clip?.durationInFrames ?? Math.round(fps * PICTURE_SECONDS)
    // Built before the history command starts, so an error in building leaves the project
    // unchanged.
    const composition = buildTracedComposition(preparation, pictures, fps, length)
    const count = (type: TimelineItem['type']) =>
      composition.items.filter((item) => item.type === type).length
    const layers = { shapes: count('shape'), texts: count('text'), pictures: count('image') }
    runHistoryCommand(
      'TRACE_INTO_LAYERS',
      () => {
        // The composition goes in first, so that the new clip never refers to one that is not
        // there.
        CompositionsStore.getState().addComposition(composition)
        if (!clip) return
        const { _removeItems, _addItem } = ItemsStore.getState()
        // Removal has to precede adding: the new clip keeps the id of the old one, and both would
        // otherwise be in the store at once.
        _removeItems([clip.id])
        _addItem(compositionClip(clip, composition.id, { width, height }, fps))
      },
      { itemId: clip?.id, layers: composition.items.length },
    )
    event.success({ compositionId: composition.id, ...layers })
    return { compositionId: composition.id, ...(clip && { itemId: clip.id }), kind, layers, notes }
  } catch (error) {
    event.failure(error)
    throw error
  }
}

/** All steps in turn. */
export async function traceIntoLayers({
  itemId,
  mediaId,
  ...options
}: TraceTarget & TraceOptions): Promise<TraceResult> {
  const preparation = await prepareTrace({ itemId, mediaId }, options)
  // Read with no await before importTracePictures reads it too, so both mean the same project. By
  // the time landing fails, another one might be open.
  const projectId = MediaLibraryStore.getState().currentProjectId ?? ''
  const pictures = await importTracePictures(preparation)
  // Covers landing only: preparing stores nothing, and importing cleans up after itself.
  try {
    return landTrace(preparation, pictures)
  } catch (error) {
    await discardTracePictures(preparation, pictures, projectId)
    throw error
  }
}

function pictureOf({ itemId, mediaId }: TraceTarget): { mediaId: string; fileName: string } {
  const item = itemId === undefined ? undefined : ItemsStore.getState().itemById.get(itemId)
  if (itemId !== undefined) {
    // An id without an item also ends here, since its type is undefined.
    if (item?.type !== 'image' || !item.mediaId) {
      throw new TraceRefusal(newReason('errors.traceKind'))
    }
    const { top, right, bottom, left } = normalizeCrop(item.crop)
    // Tracing works on the whole file and the new clip has no crop, so a cropped clip would
    // suddenly show its hidden parts.
    if (top + right + bottom + left > 0) {
      throw new TraceRefusal(newReason('errors.traceCrop'))
    }
  }
  const id = item?.mediaId ?? mediaId
  if (id === undefined) throw new TraceRefusal(newReason('errors.traceKind'))
  const media = getMediaMetadataById(id)
  if (!media) throw new TraceRefusal(newReason('errors.traceGone'))
  const { mimeType, fileName } = media
  // Needs its own check, because this type begins with `image/` and would pass the prefix test
  // below.
  if (mimeType === 'image/svg+xml') {
    throw new TraceRefusal(newReason('errors.traceSvg'))
  }
  if (!mimeType.startsWith('image/') || MOVING_PICTURES.has(mimeType)) {
    throw new TraceRefusal(newReason('errors.traceStill'))
  }
  return { mediaId: id, fileName }
}

/** Without a reading the picture is traced all the same, and a note tells of it. */
async function readWithVision(
  mediaId: string,
  { read, signal }: TraceOptions,
  notes: Reason[],
): Promise<VisionReading | null> {
  if (!read || !hasVisionFramework()) {
    notes.push(newReason('errors.traceWithoutMac'))
    return null
  }
  try {
    // The await keeps a rejection inside this try; a bare return would hand it to the caller past
    // the catch.
    return await read(mediaId, signal)
  } catch (error) {
    // A cancelled trace must stop here and not go on with a note as if the reading had failed.
    signal?.throwIfAborted()
    const reason = (error as Error).message.replace(/\.$/, '')
    notes.push(newReason('errors.traceWithoutVision', { reason }))
    return null
  }
}

async function drawPlate(file: Blob, found: NonNullable<VisionReading['text']>): Promise<Blob> {
  // Opened again at the plate's own size, so positions from the first working picture do not
  // apply.
  const { pixels } = await openWorkingPicture(file, PLATE_SIDE)
  const lines = linesIn(pixels, found)
  // Only the plate of this run is used, so the shapes are traced at the lowest detail.
  const { plate } = await runTrace({ pixels, detail: 0, lines, wantsPlate: true })
  const { data, width, height } = plate!
  const surface = new OffscreenCanvas(width, height)
  const context = context2D(surface)
  context.putImageData(new ImageData(data, width, height), 0, 0)
  return surface.convertToBlob({ type: 'image/png' })
}

function linesIn(
  { width, height }: Pick<PicturePixels, 'width' | 'height'>,
  found: NonNullable<VisionReading['text']>,
): FoundLine[] {
  // Lines of nothing but spaces are left out, and the others lose the spaces at their ends.
  return found
    .filter(({ text }) => text.trim())
    .map(({ text, box }) => ({ text: text.trim(), box: pixelBox(box, { width, height }) }))
}

function pixelBox(
  [x, y, wide, high]: readonly [number, number, number, number],
  { width, height }: Size,
): Rect {
  // In a picture of 640 × 360, the box 0.5, 0.25, 0.1, 0.2 becomes x 320, y 90, width 64 and
  // height 72.
  return { x: x * width, y: y * height, width: wide * width, height: high * height }
}

function imageClip(itemId: string, mediaId: string): TimelineItem {
  const item = ItemsStore.getState().itemById.get(itemId)
  // All three must still hold: an image, the same picture as was traced, and a track that is not
  // locked.
  if (item?.type === 'image' && item.mediaId === mediaId && !isTrackLocked(item.trackId)) return item
  throw new TraceRefusal(newReason('errors.traceChanged'))
}

/** Everything but the picture itself stays as it was. */
function compositionClip(
  clip: TimelineItem,
  compositionId: string,
  { width, height }: Size,
  fps: number,
): TimelineItem {
  // Fields that point to the image are taken out; the rest, the id among them, carries over.
  const { mediaId: _media, src: _src, thumbnailUrl: _thumbnail, ...kept } = clip
  const { durationInFrames: length } = clip
  // Source and clip have the same length at speed 1, so a clip of 90 frames plays frames 0 to 90
  // of the composition one for one.
  const played = { sourceStart: 0, sourceEnd: length, sourceDuration: length, sourceFps: fps, speed: 1 }
  const composed = {
    ...kept,
    type: 'composition',
    compositionId,
    compositionWidth: width,
    compositionHeight: height,
    ...played,
  } as CompositionItem
  return patchItem(composed, { sourceWidth: undefined, sourceHeight: undefined, crop: undefined })
}
