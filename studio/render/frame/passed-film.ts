import type { Rect } from '@/base/geometry'
import { changeBt709Part } from '@/media/export/bt709-frame'
import { filmPlanes, frameOfPlanes } from '@/media/frames/film-planes'
import type { FilmTaker } from '@/media/records'
import { buildItemDrawRequest } from '../layers/draw-request'
import { resolveLayerRenderRequest } from '../layers/layer-task'
import { lendVideoFrame, placementOf } from '../layers/source-picture'
import type { LayerStack } from '../records'
import type { FrameToCompose } from './compose-frame'
import { isPlainLayer, type LayerTask } from './layer-tasks'
import { mixLight } from './light-mixing'
import { isMixable, withLayerAlone } from './memory-frame'
import { isFullyOccludingItem } from './occlusion'
import { touchedPart } from './touched-part'

/** Of a pixel, by which a box may miss the edge that it lies on. */
const SLACK = 0.01
/** Far less than a pixel. */
const SAME = 1e-5
const WHOLE: Rect = { x: 0, y: 0, width: 1, height: 1 }

/** The picture of a film below all else. */
interface Cover {
  film: VideoFrame
  /** What shows of it, in shares of its sides; all of it when left out. */
  part?: Rect
}

/**
 * Hands over the picture of a film that fills the frame: as its file has it where all of it shows, else scaled here. Layers
 * above it change only the pixels that they lie on. False for any other frame.
 */
export async function passFilm({ stack, tasks }: FrameToCompose, taker: FilmTaker): Promise<boolean> {
  const [lowest, ...others] = tasks
  const above = others.flatMap((task) => {
    const part = isMixable(task, stack) ? touchedPart([task], stack) : null
    return part ? { task, part } : []
  })
  const { colorBlending, width, height } = stack.rctx.canvasSettings
  const hasEvenSides = width % 2 === 0 && height % 2 === 0
  const canMix = colorBlending === 'linear' && hasEvenSides
  if (!lowest || above.length < others.length || (above.length > 0 && !canMix)) return false
  const cover = await lendCover(lowest, stack)
  if (!cover) return false
  const { film, part } = cover
  if (!taker.fits(film) || (part && !hasEvenSides)) {
    film.close()
    return false
  }
  taker.take(!part && above.length === 0 ? film : await drawPlanes(cover, above, stack))
  return true
}

/** Of a layer whose picture is only moved, scaled and cropped. */
async function lendCover(task: LayerTask, stack: LayerStack): Promise<Cover | null> {
  if (task.type !== 'item' || task.item.type !== 'video' || !isPlainLayer(task, stack)) return null
  if (!(await isFullyOccludingItem(task.item, task.trackOrder, stack))) return null
  const { rctx } = stack
  const { width, height } = rctx.canvasSettings
  const { item, transform, renderFrame } = resolveLayerRenderRequest(task.item, task.trackOrder, stack)
  const request = buildItemDrawRequest(item, transform, renderFrame, rctx)
  const size = rctx.videoExtractors.get(item.id)?.getDimensions()
  if (!size) return null
  const place = placementOf(request, { ...size, fit: 'contain' }, { x: 0, y: 0, width, height })
  if (!place?.sourceRect || place.rotationRad !== 0 || place.flipX || place.flipY) return null
  const { sourceRect: from, destRect: to } = place
  const [right, bottom] = [to.x + to.width, to.y + to.height]
  if (Math.max(to.x, to.y, width - right, height - bottom) > SLACK) return null
  const film = await lendVideoFrame(request, true)
  const [unitX, unitY] = [from.width / to.width / size.width, from.height / to.height / size.height]
  const part = {
    x: from.x / size.width - to.x * unitX,
    y: from.y / size.height - to.y * unitY,
    width: width * unitX,
    height: height * unitY,
  }
  return film && (isSame(part, WHOLE) ? { film } : { film, part })
}

function isSame(one: Rect, other: Rect): boolean {
  return (['x', 'y', 'width', 'height'] as const).every((side) => Math.abs(one[side] - other[side]) < SAME)
}

async function drawPlanes(
  { film, part: shown }: Cover,
  above: readonly { task: LayerTask; part: Rect }[],
  stack: LayerStack,
): Promise<VideoFrame> {
  const { rctx } = stack
  const { width, height, colorSpace } = rctx.canvasSettings
  const inMemory = { ...stack, rctx: { ...rctx, canvasPool: rctx.uploadPool } }
  try {
    const planes = await filmPlanes(film, { width, height }, shown)
    for (const { task, part } of above) {
      await withLayerAlone(task, inMemory, (layer, opacity) => {
        const pixels = layer.getImageData(part.x, part.y, part.width, part.height, { colorSpace })
        changeBt709Part({ planes, width, height }, part, pixels, (below) => mixLight(below, pixels, opacity))
      })
    }
    return frameOfPlanes(planes, { width, height }, film)
  } finally {
    film.close()
  }
}
