import { multiply, placePoint } from '@/animation/values/box-matrix'
import { adaptiveSampleCount, screenTravel, shutterSampleTimes } from '@/animation/values/shutter'
import { type Canvas2D, CanvasPool } from '@/base/canvas-pool'
import type { Matrix2D, Size } from '@/base/geometry'
import { firstOf } from '@/base/known-entries'
import { patchItem } from '@/document/core/item-patch'
import type { ItemTransform } from '@/document/records'
import type { MotionBlurQuad, MotionBlurRenderer } from '@/gpu/compositing/motion-blur'
import { awaitDrawing, awaitUploadTurn } from '@/gpu/device'
import { planeMovedBeyondTolerance } from '@/scene3d/placement/layer-placement'
import { layerQuad } from '../frame/layer-bounds'
import type { LayerDrawRequest, RenderContext } from '../records'
import { applyMatrix } from './layer-placement'
import { type LayerRaster, renderLayerRaster } from './layer-raster'
import { resolveRenderTransform } from './layer-values'
import { posedMeshAt } from './puppet-warp'
import { drawStyledItem } from './styled-item'
import { boxMatrix, largestScaleOf } from './warped-item'

/** A moment of the open shutter. */
interface Moment {
  /** Of the timeline. */
  time: number
  transform: ItemTransform
}

const DEFAULT_SAMPLES = 16
/** Of a layer whose picture itself changes: each then has a picture of its own. */
const MOST_PICTURES = 24

/** Pictures of a moving layer, and where they lie at the moments of the open shutter. */
export interface BlurSamples {
  /** Of each moment, or one for them all. */
  rasters: readonly LayerRaster[]
  quads: readonly MotionBlurQuad[]
}

/** The layer as its way blurs it over the open shutter; false when it stands still, and is to be drawn plainly. */
export async function drawWithMotionBlur(target: Canvas2D, request: LayerDrawRequest): Promise<boolean> {
  const { canvasSettings: canvas, gpu } = request.rctx
  const renderer = canvas.colorBlending === 'linear' ? await gpu.ensureMotionBlur() : null
  return withBlurSamples(request, target.getTransform(), (samples) =>
    drawMotionBlurSamples(target, samples, request.rctx, renderer),
  )
}

/** False for a layer that stands still. Without a picture there is nothing to use. */
export async function withBlurSamples(
  request: LayerDrawRequest,
  matrix: Matrix2D,
  use: (samples: BlurSamples) => void | Promise<void>,
): Promise<boolean> {
  const moments = motionBlurPlan(request)
  if (!moments) return false
  const still = { ...request, item: patchItem(request.item, { motionBlur: undefined }) }
  const scale = largestScaleOf(matrix)
  const rasters: LayerRaster[] = []
  try {
    for (const { time } of bendsOverTime(request, moments) ? moments : moments.slice(0, 1)) {
      const raster = await renderLayerRaster(
        { ...still, frame: rasterFrame(request, time) },
        scale,
        drawStyledItem,
      )
      if (!raster) return true
      rasters.push(raster)
    }
    const quads = moments.map(({ transform }, index) =>
      quadAt(matrix, request, transform, rasters[Math.min(index, rasters.length - 1)]!),
    )
    await use({ rasters, quads })
    return true
  } finally {
    for (const raster of rasters) request.rctx.canvasPool.release(raster.canvas)
  }
}

/** Null when nothing moves, or the shutter is closed. */
function motionBlurPlan(request: LayerDrawRequest): Moment[] | null {
  const { item, frame, rctx, renderSpan } = request
  const { canvasSettings: canvas } = rctx
  const { motionBlur: settings } = canvas
  if (settings?.shutterAngle !== undefined && settings.shutterAngle <= 0) return null
  const keyframes = rctx.getCurrentKeyframes(item.id)
  const momentsOf = (count: number) =>
    shutterSampleTimes(frame, count, settings).map((time) => ({
      time,
      transform: resolveRenderTransform(item, keyframes, time, canvas, renderSpan, frame),
    }))
  const probes = momentsOf(settings?.samplesPerFrame ?? DEFAULT_SAMPLES)
  const contentChanges = bendsOverTime(request, probes)
  const [first] = probes
  if (!first) return null
  if (
    !contentChanges &&
    !probes.some((probe) => planeMovedBeyondTolerance(first.transform, probe.transform))
  ) {
    return null
  }
  const quads = probes.map(({ transform }) => layerQuad(item, transform, canvas))
  const travel = screenTravel([0, 1, 2, 3].map((corner) => quads.map((quad) => quad[corner]!)))
  const count = adaptiveSampleCount({ travel, contentChanges: true }, settings, rctx.renderMode)
  const wanted = contentChanges ? Math.min(MOST_PICTURES, count) : count
  return wanted === probes.length ? probes : momentsOf(wanted)
}

function bendsOverTime(request: LayerDrawRequest, moments: readonly Moment[]): boolean {
  if (!request.item.puppet) return false
  const poses = [moments[0], moments.at(-1)].map(
    (moment) => moment && posedMeshAt({ ...request, frame: moment.time })?.posed,
  )
  return JSON.stringify(poses[0]) !== JSON.stringify(poses[1])
}

/** A still layer is drawn as at the frame. */
function rasterFrame(request: LayerDrawRequest, time: number): number {
  return request.item.puppet ? time : request.frame
}

/** One raster serves all moments, or each has its own. */
async function drawMotionBlurSamples(
  target: Canvas2D,
  { rasters, quads }: BlurSamples,
  { gpu, canvasSettings: { colorSpace } }: RenderContext,
  renderer: MotionBlurRenderer | null,
): Promise<void> {
  const { width, height } = target.canvas
  const device = renderer && gpu.made('effects').getDevice()
  if (device) await awaitUploadTurn(device, firstOf(rasters).canvas)
  const rasterAt = (index: number) => rasters[Math.min(index, rasters.length - 1)]!
  const blurred =
    rasters.length === 1
      ? renderer?.render(firstOf(rasters).canvas, width, height, quads, colorSpace)
      : renderer?.renderEach(
          quads.length,
          width,
          height,
          (index) => ({ source: rasterAt(index).canvas, quad: quads[index]! }),
          colorSpace,
        )
  const picture = blurred?.transferToImageBitmap()
  if (picture) await awaitDrawing(device!)
  const pool = accumulators(colorSpace)
  const sum = picture ? null : pool.acquire({ width, height })
  if (sum) {
    sum.ctx.globalCompositeOperation = 'lighter'
    sum.ctx.imageSmoothingQuality = 'high'
    const alphas = sampleAlphas(quads)
    for (const [index, quad] of quads.entries()) {
      const { canvas } = rasterAt(index)
      sum.ctx.save()
      sum.ctx.globalAlpha = alphas[index]!
      applyMatrix(sum.ctx, quadMatrix(quad, canvas))
      sum.ctx.drawImage(canvas, 0, 0)
      sum.ctx.restore()
    }
  }
  target.save()
  target.resetTransform()
  target.drawImage(picture ?? sum!.canvas, 0, 0)
  target.restore()
  picture?.close()
  if (sum) pool.release(sum.canvas)
}

/** Px of a picture onto its place. */
export function quadMatrix({ p0, p1, p3 }: MotionBlurQuad, { width, height }: Size): Matrix2D {
  return {
    a: (p1.x - p0.x) / width,
    b: (p1.y - p0.y) / width,
    c: (p3.x - p0.x) / height,
    d: (p3.y - p0.y) / height,
    e: p0.x,
    f: p0.y,
  }
}

/** Canvases round each alpha to 8 bits: what one moment loses the next one makes good, so that all come to the whole. */
function sampleAlphas(quads: readonly MotionBlurQuad[]): number[] {
  let exact = 0
  let given = 0
  return quads.map(({ opacity }) => {
    exact += (opacity * 255) / quads.length
    const alpha = Math.round(exact - given)
    given += alpha
    return alpha / 255
  })
}

/** Where the raster lies on the target's canvas at a moment, which may also size it. */
function quadAt(
  onTarget: Matrix2D,
  request: LayerDrawRequest,
  transform: ItemTransform,
  { canvas, scale, pad: [left, top] }: LayerRaster,
): MotionBlurQuad {
  const matrix = multiply(onTarget, boxMatrix({ ...request, transform }))
  const stretchX = transform.width / request.transform.width
  const stretchY = transform.height / request.transform.height
  const corner = (x: number, y: number) =>
    placePoint(matrix, {
      x: ((x * canvas.width) / scale - left) * stretchX,
      y: ((y * canvas.height) / scale - top) * stretchY,
    })
  return {
    p0: corner(0, 0),
    p1: corner(1, 0),
    p2: corner(1, 1),
    p3: corner(0, 1),
    opacity: transform.opacity,
  }
}

const pools = new Map<PredefinedColorSpace, CanvasPool>()

/** Half floats keep the faint samples apart where the picture itself has 8 bits. */
function accumulators(colorSpace: PredefinedColorSpace): CanvasPool {
  const known = pools.get(colorSpace)
  if (known) return known
  const pool = new CanvasPool(1, 1, { initial: 0, max: 4, context: { colorSpace, colorType: 'float16' } })
  pools.set(colorSpace, pool)
  return pool
}
