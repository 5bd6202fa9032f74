/*
 * Takes one layer from its source to a texture of the frame's size, with its masks, styles and
 * effects. The layer's own picture comes first, either placed straight from the source or drawn on
 * a canvas and uploaded; masks from layers above follow, and effects come last. Opacity travels
 * beside the texture until a step needs it in the pixels. Textures come from a shared pool, so
 * each step hands back what it no longer needs, even when something throws.
 */
import { IDENTITY } from '@/animation/values/box-matrix'
import type { Rect } from '@/base/geometry'
import { newReason } from '@/base/text-error'
import { hasAny } from '@/document/core/picture-traits'
import { activeLayerStyles } from '@/document/values/layer-styles'
import { outputScale } from '@/document/values/output-scale'
import { buildGpuEffectList } from '@/effects/effect-list'
import { frameSizedDraw } from '@/gpu/compositing/media-pipelines'
import { drawsOnProcessor } from '@/gpu/device'
import type { PooledFormat } from '@/gpu/texture-pool'
import { resolveLayer3DPlacement } from '@/scene3d/placement/layer-placement'
import { layerLook } from '../frame/frame-look'
import type { LayerDrawRequest, LayerRenderRequest, RenderOnGpu } from '../records'
import { withStylePaints } from '../styles/gpu-styles'
import { reportInk } from './draw-item'
import { buildItemDrawRequest } from './draw-request'
import { drawnTexture, keptTexture } from './drawn-textures'
import { partWithEffects } from './effect-reach'
import { clippingGroupsOf } from './group-box'
import { itemScreenBounds } from './item-bounds'
import { layerMaskPlan } from './item-masks'
import { runLayerEffects } from './layer-effects'
import { layerTraits } from './layer-traits'
import { maskTextureOf, ownMaskTexture } from './mask-textures'
import { masksWhileDrawing } from './pinned-quad'
import { drawsSoftly } from './soft-layers'
import { placementOf, sourcePictureOf } from './source-picture'
import { drawStyledItem, drawsAroundAlone, styleGpuOf, styleOptionsOf } from './styled-item'
import { drawWarpedItem } from './warped-item'

/** A layer on its way through the GPU. It may be kept over frames, so nothing draws on it. */
interface LayerPicture {
  /**
   * Once handed over, it is renderLayerOnGpu that releases it, unless it is also the result.
   */
  texture: GPUTexture
  /** Still to be applied. */
  opacity: number
  /**
   * Set when this pass drew the layer on a canvas instead of placing its source.
   */
  isRasterised: boolean
}

/**
 * A layer with all that is on it, from its source or from one drawing on a canvas to a texture of the frame's size, in
 * straight colour. Null where the GPU can't hold it.
 */
export const renderLayerOnGpu: RenderOnGpu = async (request, rctx, drawOptions, pictureOf) => {
  const { canvasSettings: canvas, gpu } = rctx
  const { item, transform, effects, layerEffects, masks, renderFrame, renderSpan } = request
  // Textures in straight colour hold no light above white.
  const engine = canvas.hdrPeak > 1 ? null : await rctx.effectsPipeline()
  // Without an engine the limit is 0 and the next line gives up. That happens before a texture is
  // taken, so there is nothing to hand back.
  const largest = engine?.getDevice().limits.maxTextureDimension2D ?? 0
  if (!engine || Math.max(canvas.width, canvas.height) > largest || !gpu.ensureMedia()) return null
  const options = { ...drawOptions, layerEffects }
  const draw = buildItemDrawRequest(item, transform, renderFrame, rctx, {
    renderSpan,
    masksAbove: masks,
    options,
  })
  // Effects run on the clock of the canvas where it has one, and otherwise on the frame: frame 45
  // at 30 fps is 1.5 s.
  const chain = buildGpuEffectList(
    effects,
    canvas.effectTimeSeconds ?? renderFrame / canvas.fps,
    outputScale(canvas).uniform,
    pictureOf,
  )
  await engine.prepare(chain)
  const pool = gpu.ensureTexturePool()
  // Holds the textures taken so far. What is still in it at the end is released, whether the work
  // succeeded or threw.
  const held = new Set<GPUTexture>()
  const next = (texture: GPUTexture) => {
    held.add(texture)
    return texture
  }
  try {
    const picture = await drawPicture(draw, request)
    let { texture, opacity } = picture
    next(texture)
    // Where masksWhileDrawing holds, the masks are left to the drawing, which got them as
    // masksAbove in its request. Cutting again here would thin soft edges twice.
    const above = masksWhileDrawing(draw.item) ? [] : masks
    // Effects have to see the layer already faded, so an opacity below 1 is worked in before them.
    // With neither masks nor effects this pass is spared and the opacity is handed on.
    if (above.length > 0 || (chain.length > 0 && opacity < 1)) {
      const maskTexture = above.length > 0 ? next(await maskTextureOf(above, rctx)) : undefined
      const { width, height } = canvas
      const cut = next(pool.acquire(width, height, finestFormat(texture, maskTexture)))
      gpu
        .made('media')
        .renderTextureToTexture(texture, cut, { ...frameSizedDraw(canvas), maskTexture, opacity })
      texture = cut
      // It is in the pixels now; a layer at 0.6 would otherwise end up at 0.36.
      opacity = 1
    }
    if (chain.length > 0) {
      const { width, height, colorSpace } = canvas
      const finished = next(pool.acquire(width, height))
      const part = partWithEffects(itemScreenBounds(draw), effects, rctx) ?? undefined
      const isDrawn = runLayerEffects(canvas, () =>
        engine.applyTextureEffectsToTexture(texture, chain, finished, width, height, colorSpace, part),
      )
      // If the effects can't be drawn, the layer is shown without them and reported; the unused
      // target goes back with the other held textures.
      if (isDrawn) texture = finished
      else rctx.reportLeftOut(item.id, newReason('errors.effectsUndrawn'))
    }
    // Taken out before the release below, as the texture now belongs to the caller.
    held.delete(texture)
    return { gpuTexture: texture, opacity, isRasterised: picture.isRasterised, poolCanvases: [] }
  } finally {
    for (const texture of held) pool.release(texture)
  }
}

async function drawPicture(draw: LayerDrawRequest, request: LayerRenderRequest): Promise<LayerPicture> {
  const { item, transform, rctx, options } = draw
  const isSoft = drawsSoftly(item)
  const placement = resolveLayer3DPlacement(draw)
  // These layers are drawn whole by renderItem, with the transform as it is. The fade is then in
  // the pixels, hence the opacity of 1.
  if (placement || item.motionBlur || clippingGroupsOf(item, rctx.canvasSettings).length > 0) {
    const texture = await drawnTexture(rctx, rctx.canvasSettings, isSoft, (context) =>
      rctx.renderItem(
        context,
        request.item,
        transform,
        draw.frame,
        rctx,
        0,
        draw.renderSpan,
        draw.masksAbove,
        options,
      ),
    )
    return { texture, opacity: 1, isRasterised: true }
  }
  await reportInk(draw)
  let isRasterised = false
  const look = await layerLook(draw)
  // Drawn at full strength, with the real opacity returned beside the texture, so that the fade
  // isn't applied twice.
  const opaque = { ...draw, transform: { ...transform, opacity: 1 } }
  // The function runs when a texture has to be made for this item and look.
  const texture = await keptTexture(rctx, { slot: item.id, look }, async () => {
    const styles = activeLayerStyles(item.layerStyles)
    const options = styles && styleOptionsOf(opaque, styles, IDENTITY, rctx.canvasSettings)
    const { width, height } = rctx.canvasSettings
    // Styles bring a surface that may differ from the frame in place and size; without them it is
    // the frame itself.
    const surface = options?.surface ?? { x: 0, y: 0, width, height }
    const placed = await placedTexture(opaque, surface)
    isRasterised = placed === null
    const onProcessor = drawsOnProcessor(rctx.gpu.made('effects').getDevice())
    // This way draws the layer and its styles together on a canvas, so the result is final and
    // skips the style pass below.
    if (!placed && styles && onProcessor && drawsAroundAlone(styles)) {
      const draw = (context: OffscreenCanvasRenderingContext2D) => drawStyledItem(context, opaque, 1)
      return drawnTexture(rctx, rctx.canvasSettings, true, draw, itemScreenBounds(opaque))
    }
    const layer =
      placed ??
      (await drawnTexture(
        rctx,
        surface,
        isSoft,
        (context) => {
          // Moves the corner of the surface to the canvas origin: for a surface at (-20, 10) the
          // layer shifts by (20, -10).
          context.translate(-surface.x, -surface.y)
          return drawWarpedItem(context, opaque, 1)
        },
        // Styles have a surface of their own that keeps to the layer.
        styles ? null : itemScreenBounds(opaque),
      ))
    if (!styles || !options) return layer
    const pool = rctx.gpu.ensureTexturePool()
    try {
      // Styles that are mixed in linear light get half floats, as eight bits are too coarse for
      // dark tones there.
      const styled = pool.acquire(width, height, options.linear ? 'rgba16float' : 'rgba8unorm')
      const gpu = (await styleGpuOf(rctx))!
      // The same shift as for the canvas, so that the styled result lies in pixels of the frame
      // again.
      const corner = { x: -surface.x, y: -surface.y }
      withStylePaints(layer, styles, options, gpu, (paints) =>
        gpu.renderer.draw(layer, { ...paints, corner }, styled),
      )
      return styled
    } finally {
      // The unstyled layer has served its purpose once the styles are drawn, or once they have
      // failed.
      pool.release(layer)
    }
  })
  return { texture, opacity: transform.opacity, isRasterised }
}

/** Straight from the source of the layer, cut by its own masks; null where that takes a canvas. */
async function placedTexture(draw: LayerDrawRequest, surface: Rect): Promise<GPUTexture | null> {
  const { item, transform, rctx } = draw
  const { gpu, canvasSettings: canvas } = rctx
  // A plain placement can't bend, recolour or skew, so such layers go by canvas.
  if (hasAny(layerTraits(item, rctx), ['bends', 'recolours']) || transform.skew) return null
  const plan = layerMaskPlan(item.masks)
  const pool = gpu.ensureTexturePool()
  const isMedium = item.type === 'image' || item.type === 'video' || item.type === 'composition'
  const maskTexture = isMedium && plan ? await ownMaskTexture(draw, plan, surface) : undefined
  const picture = isMedium ? await sourcePictureOf(draw) : null
  try {
    const place = picture && placementOf(draw, picture, surface)
    if (!place) return null
    const format = finestFormat(picture.texture, maskTexture)
    const target = pool.acquire(place.outputWidth, place.outputHeight, format)
    if (picture.place(gpu.made('media'), target, { ...place, maskTexture }, canvas.colorSpace)) return target
    // Nothing else knows of this target, so it must go back before the canvas takes over.
    pool.release(target)
    return null
  } finally {
    // Runs on each way out, including the early null, so neither the source picture nor the mask
    // stays taken.
    picture?.release()
    if (maskTexture) pool.release(maskTexture)
  }
}

/**
 * One half-float input is enough to ask for a half-float target, since eight bits would throw away
 * its finer steps. Missing textures don't count.
 */
function finestFormat(...textures: (GPUTexture | undefined)[]): PooledFormat {
  return textures.some((texture) => texture?.format === 'rgba16float') ? 'rgba16float' : 'rgba8unorm'
}
