/*
 * Turns masks into GPU textures whose alpha says how much of a layer shows. Sharp shapes are drawn
 * on a canvas and, where one radius serves the whole shape, softened on the GPU. Finished textures
 * are kept under a slot and a look, so a mask is drawn again when its look changes. A layer's own
 * masks are drawn together, those above it one by one and then joined in pairs.
 */
import { IDENTITY } from '@/animation/values/box-matrix'
import type { Rect, Size } from '@/base/geometry'
import { outputScale } from '@/document/values/output-scale'
import type { LayerDrawRequest, RenderContext, ShapeMaskRecord } from '../records'
import { drawnTexture, keptTexture } from './drawn-textures'
import { drawItemMasks, type MaskPlan } from './item-masks'
import { ownMaskGeometry } from './plain-item'
import { fillMask } from './shape-masks'
import { numberOf } from './surface-cache'

/** What a layer's own masks let through, in the alpha of a texture that covers this part of the frame. */
export function ownMaskTexture(draw: LayerDrawRequest, plan: MaskPlan, surface: Rect): Promise<GPUTexture> {
  const { item, rctx } = draw
  const { logicalWidth, logicalHeight } = rctx.canvasSettings
  // Has to hold whatever the drawing depends on, since an equal look brings back the kept texture.
  // The logical size is in it because the feather is scaled to the output.
  const look = JSON.stringify([
    ...[numberOf(item.masks!), ownMaskGeometry(draw, IDENTITY)],
    ...[surface, logicalWidth, logicalHeight],
  ])
  return keptTexture(rctx, { slot: `own masks ${item.id}`, look }, () => drawOwnMasks(draw, plan, surface))
}

function drawOwnMasks(draw: LayerDrawRequest, plan: MaskPlan, surface: Rect): Promise<GPUTexture> {
  const { rctx } = draw
  const { canvasSettings: canvas } = rctx
  const isSoft = plan.steps.some(({ feather, pointFeathers }) => feather > 0 || pointFeathers)
  const drawn = (masks: MaskPlan) => (context: OffscreenCanvasRenderingContext2D) => {
    // The context may already be shifted by the blur's margin. Both shifts are read into the
    // geometry and then reset, or they would apply twice.
    context.translate(-surface.x, -surface.y)
    const geometry = ownMaskGeometry(draw, context.getTransform())
    context.resetTransform()
    const canvasPool = isSoft ? rctx.canvasPool : rctx.uploadPool
    return drawItemMasks(context, masks, geometry, { ...rctx, canvasPool })
  }
  const [only, ...others] = plan.steps
  // Masks that soften one by one before they join need a canvas for it.
  if (!only || others.length > 0 || only.pointFeathers)
    return drawnTexture(rctx, surface, isSoft, drawn(plan))
  // As for point feathers, sigma is half the feather: 20 at an output scale of 1.5 gives 15. The
  // step itself goes on with a feather of 0, so it is not softened twice.
  const sigma = (only.feather * outputScale(canvas).uniform) / 2
  return softTexture(rctx, surface, sigma, drawn({ ...plan, steps: [{ ...only, feather: 0 }] }))
}

/** The same for the masks above a layer. */
export async function maskTextureOf(
  masks: readonly ShapeMaskRecord[],
  rctx: RenderContext,
): Promise<GPUTexture> {
  const { gpu, canvasSettings: canvas } = rctx
  const pool = gpu.ensureTexturePool()
  let joined: GPUTexture | undefined
  for (const mask of masks) {
    const texture = await keptTexture(rctx, { slot: `mask ${mask.itemId}`, look: mask.look }, () =>
      softTexture(rctx, canvas, mask.feather, (context) => fillMask(context, mask)),
    )
    if (!joined) {
      joined = texture
      continue
    }
    gpu.ensureMaskCombine()
    // The joined masks need a texture of their own, as both inputs are still being read.
    const both = pool.acquire(canvas.width, canvas.height, 'rgba16float')
    gpu.maskCombine?.combine(joined, texture, both)
    pool.release(joined)
    pool.release(texture)
    joined = both
  }
  // Callers must pass at least one mask; an empty list has no texture to give.
  return joined!
}

/** Only the sharp shape is drawn on a canvas. */
async function softTexture(
  rctx: RenderContext,
  { width, height }: Size,
  sigma: number,
  draw: (context: OffscreenCanvasRenderingContext2D) => Promise<void> | void,
): Promise<GPUTexture> {
  // The blur takes in what lies past the frame.
  const margin = sigma > 0 ? Math.ceil(3 * sigma) + 1 : 0
  // A sigma of 5 gives a margin of 16, so each side of the canvas grows by 32 in all.
  const padded = { width: width + 2 * margin, height: height + 2 * margin }
  const sharp = await drawnTexture(rctx, padded, false, (context) => {
    context.translate(margin, margin)
    return draw(context)
  })
  const renderer = margin > 0 ? await rctx.gpu.ensureLayerStyles() : null
  if (!renderer) return sharp
  const pool = rctx.gpu.ensureTexturePool()
  const soft = pool.acquire(width, height, 'rgba16float')
  const fields = renderer.openFields(sharp, pool)
  // The negative offset takes the margin off again, so the result lines up with the unpadded size.
  fields.shadeOnto(soft, fields.blur(fields.alpha(), sigma), { offset: { x: -margin, y: -margin } })
  fields.finish()
  fields.release()
  // Goes back only after the fields that read it are finished, as the pool may hand it out again.
  pool.release(sharp)
  return soft
}
