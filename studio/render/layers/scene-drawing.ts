/*
 * Joins flat layer drawing to the 3D scene. A stack gets a set of callbacks through which the
 * scene resolves and draws its layers, and a single 3D layer gets the same set with its raster and
 * warp callbacks replaced, so that its picture is made only when the scene asks. That picture is
 * drawn without depth at a stepped scale, then either kept in planeSurfaces for later frames or
 * lent through borrowedSurfaces until the scene is done. The rasterOf map links a kept canvas to
 * its scale and place, which later lookups need to put it back into the scene.
 */
import { type Canvas2D, createRenderCanvasContext } from '@/base/canvas-pool'
import type { Point, Quad } from '@/base/geometry'
import { getGpuEffect } from '@/document/core/effect-registry'
import { patchItem } from '@/document/core/item-patch'
import type { EffectEntry, TimelineItem } from '@/document/records'
import { outputScale } from '@/document/values/output-scale'
import { drawLayer3DPlane, resolveLayer3DPlacement } from '@/scene3d/placement/layer-placement'
import { placementScale } from '@/scene3d/placement/scene-at-frame'
import type {
  ItemDrawRequest,
  Layer3DPlacement,
  PlaneRaster,
  PlaneWarp,
  SceneLayerDrawing,
} from '@/scene3d/records'
import type { LayerDrawRequest, LayerStack, RenderContext } from '../records'
import { shapeOutlinePaths } from '../shapes/operated-outline'
import { buildItemDrawRequest } from './draw-request'
import { longestEffectLength } from './effect-reach'
import { drawsAsOne } from './group-box'
import { renderItemContent } from './item-content'
import { layerMaskPlan } from './item-masks'
import { applyMasksAndEffects } from './layer-effects'
import { type LayerRaster, rasterMatrix, renderLayerRaster } from './layer-raster'
import { resolveLayerRenderRequest } from './layer-task'
import { drawIntoQuad } from './quad-warp'
import { renderScene3dRun } from './scene-run'
import { drawStyledItem } from './styled-item'
import { itemSurfaceKey } from './surface-cache'

/** Pictures of planes that come near get no sharper. */
const MOST_MAGNIFIED = 4
const LEAST_MAGNIFIED = 1 / 8
const LARGEST_EFFECT_MARGIN = 400

/** How the scene of a stack gets its layers drawn. */
export function sceneLayerDrawing(stack: LayerStack): SceneLayerDrawing {
  const { rctx } = stack
  const at = (item: TimelineItem, trackOrder: number, time: number) =>
    resolveLayerRenderRequest(item, trackOrder, { ...stack, frame: time })
  // Takes the depth off as sceneRequestOf does, so a held surface is looked up by the same kind of
  // request that it was stored under.
  const flatRequest = (item: TimelineItem, trackOrder: number, time: number) => {
    const { item: shown, transform, renderFrame, renderSpan, layerEffects } = at(item, trackOrder, time)
    return withoutDepth(
      buildItemDrawRequest(shown, transform, renderFrame, rctx, { renderSpan, options: { layerEffects } }),
    )
  }
  return {
    requestAt: at,
    drawLayer: (target, item, request, inner) =>
      rctx.renderItem(
        target,
        item,
        request.transform,
        request.renderFrame,
        { ...rctx, ...inner } as RenderContext,
        0,
        request.renderSpan,
        [],
        { layerEffects: request.layerEffects },
      ),
    async drawBody(target, item) {
      // False means that the pass isn't available and nothing was drawn. True also covers a run
      // that came out empty.
      if (rctx.scene3d?.route !== 'pass' || !(await rctx.gpu.ensureScene3D())) return false
      // A run of one member. With hasRunBelow set, its lights don't show their surroundings, so
      // the body comes without a backdrop.
      const run = { members: [item], trackOrders: [stack.getTrackOrder(item.id)], hasRunBelow: true }
      // What lies above acts on the layer once it is drawn.
      const drawn = await renderScene3dRun(run, { ...stack, activeMasks: [], adjustmentLayers: [] }, false)
      if (drawn?.source) target.drawImage(drawn.source, 0, 0)
      // Only after the copy above, since the source may be one of these canvases.
      for (const canvas of drawn?.poolCanvases ?? []) rctx.canvasPool.release(canvas)
      return true
    },
    // Each layer tells these by itself once it is drawn.
    needsOwnRaster: () => false,
    // Like its two neighbours a default, which sceneRequestOf replaces for the layer that it hands
    // to the scene.
    rasterForPlane: () => Promise.resolve(null),
    drawIntoQuad: () => {},
    // Only looks and doesn't draw: null without a placement, or when no picture is held for the
    // scale needed at that time.
    surfaceHeldAt(item, trackOrder, time) {
      const request = flatRequest(item, trackOrder, time)
      const placement = placementOf(item, trackOrder, time)
      return (placement && heldRaster(request, scaleFor(placement))?.canvas) ?? null
    },
    // Place and opacity come from the time asked for, the corners from the raster itself, so one
    // held picture can be placed at several times. A surface that rasterOf doesn't know gives an
    // empty list.
    placeHeldSurface(item, trackOrder, surface, time) {
      const placement = placementOf(item, trackOrder, time)
      const raster = rasterOf.get(surface)
      if (!placement || !raster) return []
      const { opacity } = at(item, trackOrder, time).transform
      return [{ item, surface, placement: placement.placement, corners: cornersOf(raster), opacity }]
    },
    shutterMagnification: () => 0,
    shapePath: (item, size, seconds) => (item.type === 'shape' ? shapeOutlinePaths(item, size, seconds) : []),
  }

  function placementOf(item: TimelineItem, trackOrder: number, time: number): Layer3DPlacement | null {
    const { transform, renderFrame, renderSpan } = at(item, trackOrder, time)
    // The empty capture replaces one that may be set in rctx, so that asking for a placement hands
    // nothing to a scene.
    const capturing = { ...rctx, scene3dCapture() {} }
    return resolveLayer3DPlacement({ item, transform, frame: renderFrame, rctx: capturing, renderSpan })
  }
}

/** Draws a 3D layer where the camera sees it, or hands it to the scene that is being captured. */
export async function drawInScene(
  target: Canvas2D,
  request: LayerDrawRequest,
  placement: Layer3DPlacement,
): Promise<void> {
  const { rctx } = request
  const borrowedSurfaces = rctx.borrowedSurfaces ?? []
  // The scene calls drawIntoQuad without waiting for it, so the warps that it starts are collected
  // here.
  const drawn: Promise<void>[] = []
  try {
    const inner = { ...request, rctx: { ...rctx, borrowedSurfaces } }
    await drawLayer3DPlane(target, sceneRequestOf(inner, placement, drawn), placement)
    // Without this wait the surfaces could go back to the pool while a warp still reads them.
    await Promise.all(drawn)
  } finally {
    // A run gives them back itself, once the whole scene is drawn.
    if (!rctx.borrowedSurfaces) for (const canvas of borrowedSurfaces) rctx.canvasPool.release(canvas)
  }
}

/** The layer as the scene takes it, which asks for its picture once it knows that it needs one. */
function sceneRequestOf(
  request: LayerDrawRequest,
  placement: Layer3DPlacement,
  drawn: Promise<void>[],
): ItemDrawRequest {
  const { item, rctx, options } = request
  const { layerDrawing } = rctx
  const flat = withoutDepth(request)
  // The raster passes through drawStyledItem and the layer effects, while renderContent below
  // draws the bare content. A layer with any of these therefore has to ask for the raster.
  const needsOwnRaster =
    (options.layerEffects?.length ?? 0) > 0 ||
    item.layerStyles !== undefined ||
    item.puppet !== undefined ||
    drawsAsOne(item)
  const drawing = layerDrawing && {
    ...layerDrawing,
    needsOwnRaster: () => needsOwnRaster,
    async rasterForPlane(): Promise<PlaneRaster | null> {
      const raster = await renderPlane(flat, scaleFor(placement))
      return raster && { source: raster.canvas, corners: cornersOf(raster), warp: 'projective' as const }
    },
    drawIntoQuad(
      target: Canvas2D,
      picture: OffscreenCanvas,
      quad: readonly Point[],
      _: PlaneWarp,
      opacity: number,
    ) {
      drawn.push(drawIntoQuad(target, picture, quad as Quad, opacity, rctx))
    },
  }
  return {
    ...request,
    isMasked: layerMaskPlan(item.masks) !== null,
    renderContent: (target) => renderItemContent(target, flat),
    rctx: { ...rctx, layerDrawing: drawing },
  }
}

/**
 * The scene does the placing, so the picture for its plane is drawn as a flat layer.
 */
function withoutDepth(request: LayerDrawRequest): LayerDrawRequest {
  return { ...request, item: patchItem(request.item, { threeD: undefined, motionBlur: undefined }) }
}

/** A little larger than it shows, in steps, so that a slow camera doesn't draw the layer anew for each frame. */
function scaleFor(placement: Layer3DPlacement): number {
  // Two steps for each doubling, rounded up: a placement scale of 1.2 gives 1 step and draws at
  // about 1.41, while 1.5 gives 2 steps and draws at 2. The lower bound also keeps a scale of 0
  // away from the logarithm.
  const steps = Math.ceil(Math.log2(Math.max(placementScale(placement), LEAST_MAGNIFIED)) * 2)
  return Math.min(MOST_MAGNIFIED, 2 ** (steps / 2))
}

/** Of the pictures that are kept for the next frames. */
const rasterOf = new WeakMap<OffscreenCanvas, LayerRaster>()

/**
 * The cache decides whether a picture is still held; rasterOf only adds what is known about its
 * canvas.
 */
function heldRaster(request: LayerDrawRequest, scale: number): LayerRaster | undefined {
  const key = surfaceKeyOf(request, scale)
  const surface = key === null ? undefined : request.rctx.planeSurfaces?.get(key)
  return surface && rasterOf.get(surface)
}

function surfaceKeyOf(request: LayerDrawRequest, scale: number): string | null {
  // Layers with effects get no key, so they are drawn anew each time and aren't kept.
  const key = request.options.layerEffects?.length ? null : itemSurfaceKey(request)
  return key && `${key}@${scale}`
}

async function renderPlane(request: LayerDrawRequest, scale: number): Promise<LayerRaster | null> {
  const held = heldRaster(request, scale)
  if (held) return held
  const { item, options, frame, rctx } = request
  const { planeSurfaces, borrowedSurfaces, canvasPool, canvasSettings: canvas } = rctx
  const { layerEffects = [] } = options
  const margin = effectMargin(layerEffects) * outputScale(canvas).uniform
  const raster = await renderLayerRaster(request, scale, drawStyledItem, Math.ceil(margin))
  if (!raster) return null
  const key = surfaceKeyOf(request, scale)
  // The picture is copied into a canvas of its own, so the pooled one can go back at once and the
  // cache owns what it keeps. The entry in rasterOf is needed too: without it heldRaster would
  // miss the stored canvas.
  if (key && planeSurfaces) {
    const { width, height } = raster.canvas
    const own = createRenderCanvasContext(new OffscreenCanvas(width, height), canvas)
    own.drawImage(raster.canvas, 0, 0)
    canvasPool.release(raster.canvas)
    const kept = { ...raster, canvas: own.canvas }
    rasterOf.set(own.canvas, kept)
    planeSurfaces.put(key, own.canvas, item.id)
    return kept
  }
  // Lent before the effects run, so the owner of the list releases it even if they fail.
  borrowedSurfaces?.push(raster.canvas)
  if (layerEffects.length === 0) return raster
  const finished = await applyMasksAndEffects(raster.canvas, [], layerEffects, frame, onSurface(raster, rctx))
  // These stay lent as well, since the finished source may be one of them.
  borrowedSurfaces?.push(...finished.poolCanvases)
  return { ...raster, canvas: finished.source }
}

/** Effects take their lengths from the size that the layer is drawn at. */
function onSurface({ canvas: { width, height }, scale }: LayerRaster, rctx: RenderContext): RenderContext {
  // Surface px for one logical px. A surface 800 wide, drawn at scale 2 with an output scale of 1,
  // counts as 400 logical px.
  const drawn = scale * outputScale(rctx.canvasSettings).uniform
  const logical = { logicalWidth: width / drawn, logicalHeight: height / drawn }
  return { ...rctx, canvasSettings: { ...rctx.canvasSettings, width, height, ...logical } }
}

/** Px by which effects may reach past the layer. */
function effectMargin(effects: readonly EffectEntry[]): number {
  // Reaches add up, because each effect works on what the one before it has spread. Lengths of 30
  // and 50 give 160; a single one of 300 gives 600 and is capped at 400. Pointwise effects add
  // nothing.
  const reach = effects.reduce((sum, entry) => {
    const isPointwise = getGpuEffect(entry.effect.gpuEffectType)?.pointwise
    return isPointwise ? sum : sum + 2 * (longestEffectLength(entry) ?? 0)
  }, 0)
  return Math.min(LARGEST_EFFECT_MARGIN, reach)
}

/** Px of the plane, clockwise from the top left. */
function cornersOf(raster: LayerRaster): Point[] {
  // Reads only scale and offset from the matrix, so the raster must lie upright on its plane. A
  // canvas 200 wide with a = 0.5 and e = -10 spans -10 to 90.
  const { a, d, e: left, f: top } = rasterMatrix(raster)
  const right = left + raster.canvas.width * a
  const bottom = top + raster.canvas.height * d
  return [
    { x: left, y: top },
    { x: right, y: top },
    { x: right, y: bottom },
    { x: left, y: bottom },
  ]
}
