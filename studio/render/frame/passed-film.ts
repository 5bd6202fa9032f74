import type { Rect } from '@/base/geometry'
import { changeBt709Part } from '@/media/export/bt709-frame'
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

/**
 * Hands over the picture of a film that fills the frame, pixel by pixel; layers above it change only the pixels that they
 * lie on. False for any other frame.
 */
export async function passFilm({ stack, tasks }: FrameToCompose, taker: FilmTaker): Promise<boolean> {
  const [lowest, ...others] = tasks
  const above = others.flatMap((task) => {
    const part = isMixable(task, stack) ? touchedPart([task], stack) : null
    return part ? { task, part } : []
  })
  const { colorBlending, width, height } = stack.rctx.canvasSettings
  const canMix = colorBlending === 'linear' && width % 2 === 0 && height % 2 === 0
  if (!lowest || above.length < others.length || (above.length > 0 && !canMix)) return false
  const film = await lendWhole(lowest, stack)
  if (!film || !taker.fits(film)) {
    film?.close()
    return false
  }
  taker.take(above.length === 0 ? film : await withLayers(film, above, stack))
  return true
}

/** The decoder's own picture, if it shows as it is. */
async function lendWhole(task: LayerTask, stack: LayerStack): Promise<VideoFrame | null> {
  if (task.type !== 'item' || task.item.type !== 'video' || !isPlainLayer(task, stack)) return null
  if (!(await isFullyOccludingItem(task.item, task.trackOrder, stack))) return null
  const { rctx } = stack
  const { width, height } = rctx.canvasSettings
  const { item, transform, renderFrame } = resolveLayerRenderRequest(task.item, task.trackOrder, stack)
  const request = buildItemDrawRequest(item, transform, renderFrame, rctx)
  const whole = { x: 0, y: 0, width, height }
  const size = rctx.videoExtractors.get(item.id)?.getDimensions()
  const place = placementOf(request, { width, height, fit: 'contain' }, whole)
  if (!place || size?.width !== width || size.height !== height) return null
  const { sourceRect, destRect, rotationRad, flipX, flipY } = place
  const isInPlace = sourceRect && isSame(sourceRect, whole) && isSame(destRect, whole)
  return isInPlace && rotationRad === 0 && !flipX && !flipY ? lendVideoFrame(request, true) : null
}

function isSame(one: Rect, other: Rect): boolean {
  return (['x', 'y', 'width', 'height'] as const).every((side) => Math.abs(one[side] - other[side]) < SLACK)
}

async function withLayers(
  film: VideoFrame,
  above: readonly { task: LayerTask; part: Rect }[],
  stack: LayerStack,
): Promise<VideoFrame> {
  const { rctx } = stack
  const { width, height, colorSpace } = rctx.canvasSettings
  const inMemory = { ...stack, rctx: { ...rctx, canvasPool: rctx.uploadPool } }
  try {
    const planes = new Uint8Array(film.allocationSize())
    const layout = await film.copyTo(planes)
    for (const { task, part } of above) {
      await withLayerAlone(task, inMemory, (layer, opacity) => {
        const pixels = layer.getImageData(part.x, part.y, part.width, part.height, { colorSpace })
        changeBt709Part({ planes, width, height }, part, pixels, (below) => mixLight(below, pixels, opacity))
      })
    }
    const init = {
      format: 'I420' as const,
      layout,
      codedWidth: width,
      codedHeight: height,
      colorSpace: film.colorSpace.toJSON(),
      timestamp: film.timestamp,
      transfer: [planes.buffer],
    }
    return new VideoFrame(planes, init)
  } finally {
    film.close()
  }
}
