/*
 * Holds the methods that need the wired studio because they draw frames, decode media or measure
 * layers. openDrawingMethods does the wiring and then hands out the methods, some written here and
 * some imported. Those written here share one path: preparePicture gets the project ready,
 * chosenFrame or a list settles the frames, and the result is drawn, compared or measured.
 * Warnings gathered on the way go back with the pictures, the comparison and the layout.
 */
import { worldTransformOf } from '@/animation/values/parents'
import { coversFrame } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { visibleTracks } from '@/document/core/tracks'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { openTransformResolver } from '@/editing/structure/parents'
import { ToolCallError } from '@/executor/core/errors'
import { drawGrid, fitGrid, frameLabel, spreadFrames } from '@/executor/perception/contact-sheet'
import { snapshotBounds } from '@/executor/perception/layer-geometry'
import { timelineSnapshotText } from '@/executor/perception/timeline-snapshot'
import { compareFrame } from '@/executor/review/reference/compare-frame'
import { layerBounds } from '@/render/frame/layer-bounds'
import { wireStudio } from '@/wire'
import type { EngineRefusal, FrameChoice, HarnessApi, ProjectInput } from '../records'
import { cleanSpeech } from './clean-speech'
import { frameRenderer, framesRenderer, layoutReport } from './layout-report'
import { chosenFrame, drawFrames, filmFrame, pastEndWarnings, preparePicture } from './picture'
import { dataAddressOf } from './pixels'
import { renderProject } from './render-project'
import { reviewTimelineOf } from './review-timeline'
import { wireServedMedia } from './served-media'
import { soloRender } from './solo-render'
import { frameImage, grabFrame } from './stills'
import { verifyProject } from './verify-project'

/** What to move, resize or recolour, so that a frame comes nearer to a picture. */
const compareReference: HarnessApi['compareReference'] = async (input) => {
  const { itemIds, referenceUrl: url, referenceItemId: itemId } = input
  // The tests are against undefined, so an empty string still counts as a reference that was
  // given.
  const reference = url !== undefined ? { url } : itemId !== undefined ? { itemId } : undefined
  if (!reference || (url !== undefined && itemId !== undefined)) {
    return refuse('Name one reference: a picture or an image layer.')
  }
  // Comes after the reference check, so a request without a usable reference costs no preparation.
  const picture = await preparePicture(input)
  const frame = chosenFrame(input, picture.composition)
  const view = reviewTimelineOf(picture.view)
  try {
    const request = { frame, reference, itemIds }
    const { comparison, report } = await compareFrame(view, request, frameRenderer(framesRenderer(picture)))
    return { frame, report, ...comparison, warnings: picture.warnings }
  } catch (error) {
    // Only errors that speak about the request turn into an answer; a failure in drawing still
    // reaches the caller as an exception.
    if (error instanceof ToolCallError) return refuse(error.message)
    throw error
  }
}

/** Frames side by side, each drawn as small as it shows. */
const filmstrip: HarnessApi['filmstrip'] = async (input) => {
  const { range = {}, count = 12, cellSize = 240 } = input
  const picture = await preparePicture(input)
  const { composition, warnings } = picture
  const { width, height, fps, durationInFrames } = composition
  // An end of at least 1 keeps the range from being empty when the film has no frames.
  const { fromFrame = 0, toFrame = Math.max(1, durationInFrames) } = range
  // Frames named by the caller win; range and count matter only without them.
  const frames = input.frames ?? spreadFrames(fromFrame, toFrame, count)
  // Added to the picture's own array, which is also the one returned at the end.
  warnings.push(...pastEndWarnings(frames, composition))
  const grid = fitGrid(frames.length, width / height, cellSize)
  // The frames are rendered at the size of a cell's image and not at full size, which saves work
  // when there are many.
  const renderSize = { width: grid.imageWidth, height: grid.imageHeight }
  const sheet = await drawFrames(
    picture,
    async (orchestrator, canvas) => {
      const cells: { canvas: OffscreenCanvas; label: string }[] = []
      // The frames share one canvas, so they are drawn one after another, and each is taken over
      // by filmFrame before the next render paints over it.
      for (const [index, frame] of frames.entries()) {
        await orchestrator.renderFrame(frame)
        cells.push({ canvas: filmFrame(canvas, composition), label: frameLabel(index, frame, fps) })
      }
      return drawGrid(cells, grid).convertToBlob({ type: 'image/png' })
    },
    { renderSize, frames },
  )
  // The sheet leaves as a data address, as a Blob itself can't be written into a JSON answer.
  return { frames, columns: grid.columns, rows: grid.rows, png: await dataAddressOf(sheet), warnings }
}

/** One line a layer; the fonts are there, so that text has its real size. */
const projectSnapshot: HarnessApi['projectSnapshot'] = async (input) => {
  const { view, composition } = await preparePicture(input)
  const atFrame = chosenFrame(input, composition)
  const timeline = reviewTimelineOf(view)
  const { tracks, items, keyframes, fps, width, height } = timeline
  // The revision is a fixed 0, so it can't be used to tell two snapshots apart.
  return timelineSnapshotText({
    revision: 0,
    canvas: { width, height, fps },
    durationFrames: composition.durationInFrames,
    atFrame,
    tracks,
    items,
    keyframes,
    offset: input.offset,
    limit: input.limit,
    // Bounds are worked out for the chosen frame, as an animated layer may have another box at
    // another time.
    boundsOf: (item) => snapshotBounds(item, atFrame, timeline),
  })
}

/** The methods that draw or decode, with all of the studio behind them. */
export function openDrawingMethods() {
  // The wiring has to be done before any of the methods runs, so it happens here and not on the
  // first call.
  wireStudio()
  wireServedMedia()
  return {
    projectSnapshot,
    frameImage,
    soloRender,
    filmstrip,
    layoutReport,
    dumpLayout,
    compareReference,
    verifyProject,
    renderProject,
    cleanSpeech,
    grabFrame,
  }
}

function refuse(message: string): EngineRefusal {
  return { ok: false, code: 'invalid_input', message }
}

/** The upright rectangle around each layer on screen at a frame, in canvas px, the top-most first. */
async function dumpLayout(input: ProjectInput & FrameChoice): Promise<object> {
  // The project has to be prepared first, because the canvas, the parents and the items below are
  // taken from shared state and not from the input.
  const { composition, warnings } = await preparePicture(input)
  const frame = chosenFrame(input, composition)
  const canvas = openTimelineCanvas()
  const resolver = openTransformResolver(frame, canvas)
  const { tracks, itemsByTrackId } = ItemsStore.getState()
  // Tracks are sorted by rising order, so the lowest order comes first in the list. The sort works
  // on a copy and leaves the store alone. Layers that are hidden or not on screen at this frame
  // drop out, and so do sounds, cameras and lights.
  const layers = visibleTracks(tracks)
    .toSorted((a, b) => a.order - b.order)
    .flatMap((track) => itemsByTrackId.get(track.id) ?? [])
    .filter((item) => coversFrame(item, frame) && !item.hidden)
    .filter(({ type }) => type !== 'audio' && type !== 'camera' && type !== 'light')
    .map((item) => {
      // The world transform includes what the parents do, so a child of a moved layer is measured
      // where it shows and not where its own values put it.
      const transform = worldTransformOf(item, resolver)
      // The bounds are upright even for a turned layer, so they can be larger than the layer; its
      // rotation is told beside them.
      const { x: left, y: top, width, height } = layerBounds(item, transform, canvas).bounds
      const { id, type, label, trackId, from, durationInFrames } = item
      const { rotation, opacity } = transform
      const place = { bounds: { left, top, width, height }, rotation, opacity }
      return { id, type, name: label, ...place, trackId, from, durationInFrames }
    })
  // The size comes from the canvas the layers were measured on, so the boxes and the frame share
  // one scale.
  return { frame, width: canvas.width, height: canvas.height, layers, warnings }
}
