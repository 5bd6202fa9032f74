/*
 * Renders neighbouring 3D layers as one picture and turns it into a layer result. A run first gets
 * a scratch canvas and a list for borrowed surfaces, then options whose callbacks draw, capture,
 * light and order its members; the pass works with these, and the canvases are released when it
 * ends. Masks, placed effects and adjustments above the run are kept away from the single members,
 * since they act on the whole picture. Without a scene or layer drawing in rctx the result is
 * null.
 */
import { lastOf } from '@/base/known-entries'
import type { TimelineItem } from '@/document/records'
import { outputScale } from '@/document/values/output-scale'
import { scene3dMediaIds } from '@/document/values/scene-3d-media'
import { cameraAtScale } from '@/scene3d/math/views'
import { orderLayersByDepth } from '@/scene3d/placement/layer-placement'
import type { Scene3DResolver } from '@/scene3d/placement/scene-resolver'
import { materialAt } from '@/scene3d/run/materials'
import type { MemberRequest } from '@/scene3d/run/model-member'
import {
  buildModelSceneMember,
  buildSolidSceneMember,
  captureLayerForScene,
  makeSceneMotionAccess,
  renderScene3dRunPass,
  type SceneRunOptions,
  type SceneRunPicture,
  type SceneRunView,
  viewOfSceneRun,
} from '@/scene3d/run/render-run'
import { sceneLights } from '@/scene3d/run/scene-lights'
import type { SceneRun } from '@/scene3d/run/scene-runs'
import { outlineTextGlyphs } from '@/text/drawing/outlines'
import type { LayerResult, LayerStack, ShapeMaskRecord } from '../records'
import { isTimeEffect } from './frame-effects'
import { applyMasksAndEffects } from './layer-effects'
import { adjustmentEffectsAbove } from './layer-task'
import { openScreens } from './scene-screens'
import { applyLayerMasks, masksAbove } from './shape-masks'
import { renderStackLayer } from './stack-layer'

/** px by which planes of a scene may cut into each other. */
const DEPTH_TOLERANCE = 0.01

/** Draws neighbouring 3D layers as one scene, cut by the masks above them; null when nothing of them shows. */
export async function renderScene3dRun(
  run: SceneRun,
  stack: LayerStack,
  /** The picture may stay on the GPU. */
  takesTextures: boolean,
): Promise<LayerResult | null> {
  const masks = masksAbove(stack.activeMasks, lastOf(run.trackOrders))
  // Masks are cut on a 2D canvas, so a run with masks above it may not stay on the GPU even if the
  // caller takes textures.
  return withRunOptions(run, stack, takesTextures && masks.length === 0, async (options) => {
    const picture = await renderScene3dRunPass(run, options)
    return picture && maskRunPicture(picture, masks, stack)
  })
}

/** What the run looks like and covers; null where more than its own bodies tells. */
export async function viewOfScene3dRun(run: SceneRun, stack: LayerStack): Promise<SceneRunView | null> {
  if (masksAbove(stack.activeMasks, lastOf(run.trackOrders)).length > 0) return null
  return withRunOptions(run, stack, true, (options) => viewOfSceneRun(run, options))
}

/** Null without a scene. */
async function withRunOptions<Result>(
  run: SceneRun,
  stack: LayerStack,
  takesTextures: boolean,
  use: (options: SceneRunOptions) => Promise<Result>,
): Promise<Result | null> {
  const { rctx } = stack
  const isLinear = rctx.canvasSettings.colorBlending === 'linear'
  // Passed down in rctx, where drawInScene sees it and leaves the release to this function. Planes
  // drawn early thus stay valid until the whole run is finished.
  const borrowedSurfaces: OffscreenCanvas[] = []
  const scratch = rctx.canvasPool.acquire()
  try {
    const inner = { ...stack, rctx: { ...rctx, borrowedSurfaces } }
    const options = await runOptions(run, inner, scratch.ctx, takesTextures && isLinear)
    // The await has to stand inside the try: if the bare promise were returned, the canvases would
    // be released while the pass still draws.
    return options && (await use(options))
  } finally {
    for (const canvas of [scratch.canvas, ...borrowedSurfaces]) rctx.canvasPool.release(canvas)
  }
}

async function runOptions(
  run: SceneRun,
  stack: LayerStack,
  scratch: OffscreenCanvasRenderingContext2D,
  linearOutput: boolean,
): Promise<SceneRunOptions | null> {
  const { frame, rctx } = stack
  const { canvasSettings: canvas, canvasPool, scene3d, layerDrawing: drawing } = rctx
  if (!scene3d || !drawing) return null
  const { width, height, colorSpace, colorBlending, hdrPeak } = canvas
  const scene = scene3d.at(frame)
  const state = { frame, rctx, drawing }
  const { settings } = scene3d
  const srcOf = (mediaId: string) => rctx.sceneAssets.get(mediaId)
  const sources = {
    srcOf,
    strict: rctx.strictMedia,
    screenOf: openScreens(frame, rctx),
    outlineText: outlineTextGlyphs,
  }
  const memberRequest = (item: TimelineItem, trackOrder: number): MemberRequest => {
    const { item: shown, transform, renderFrame, renderSpan } = drawing.requestAt(item, trackOrder, frame)
    return { item: shown, transform, frame: renderFrame, renderSpan, rctx }
  }
  // What lies above the run acts on all of it at once.
  const bare = { ...stack, activeMasks: [], adjustmentLayers: [] }
  // Surroundings show only in a run with no other run below it.
  const lightsOf = (at: Scene3DResolver) =>
    sceneLights(at, settings, { srcOf, showsSurroundings: !run.hasRunBelow })
  // Opened before the options go out, because srcOf only looks up what sceneAssets already holds.
  // Lights without an environment asset add nothing to the list.
  await rctx.openSceneAssets(lightsOf(scene).flatMap(({ environment }) => environment?.assetId ?? []))
  // An empty composition stack means that this isn't drawn inside a nested composition. Only then
  // do the options carry the view camera and the motion access.
  const isOutermost = rctx.compositionStack.size === 0
  const placedEffects = adjustmentEffectsAbove(lastOf(run.trackOrders), stack).filter(
    (entry) => !isTimeEffect(entry),
  )
  // Placed effects work on a canvas picture, so a single one is enough to withhold scenePart, even
  // when linear output is wanted.
  const staysOnGpu = linearOutput && placedEffects.length === 0
  return {
    scene,
    canvasPool,
    frame,
    colorSpace,
    colorBlending,
    hdrPeak,
    linearOutput,
    ...(staysOnGpu && { part: rctx.scenePart }),
    settings,
    pass: scene3d.route === 'pass' ? await rctx.gpu.ensureScene3D() : null,
    size: { width, height },
    fps: rctx.fps,
    renderScale: outputScale(canvas).uniform,
    renderMode: rctx.renderMode,
    ...(rctx.isHurried && { noteDraft: () => rctx.markActivePreviewFallbackUsed?.() }),
    strict: rctx.strictMedia,
    ...(isOutermost &&
      rctx.viewCamera && { view: cameraAtScale(rctx.viewCamera, outputScale(canvas).uniform) }),
    ...(isOutermost && {
      motion: makeSceneMotionAccess(state, scratch, scene3d, canvas.motionBlur, sources),
    }),
    // Uses the bare stack: with the full one, masks and adjustments above would act on this member
    // and then again on the finished run. A layer without a source counts as not drawn.
    async renderLayer(member, trackOrder) {
      const layer = await renderStackLayer(member, trackOrder, bare)
      return layer?.source ? { source: layer.source, poolCanvases: layer.poolCanvases } : null
    },
    captureLayer: (member, trackOrder) => captureLayerForScene(member, trackOrder, state, scratch),
    // The model's media must be open before the member is built, as its sources are read through
    // the same lookup.
    async captureModel(member, trackOrder) {
      await rctx.openSceneAssets(scene3dMediaIds([member]))
      return buildModelSceneMember(memberRequest(member, trackOrder), sources)
    },
    captureSolid: (member, trackOrder) => buildSolidSceneMember(memberRequest(member, trackOrder), sources),
    materialOf: (item) => materialAt(item, rctx.getCurrentKeyframes(item.id), frame, rctx.fps),
    lightsOf,
    // Sorts by the corners that the members have in the scene at this frame, seen from its camera.
    orderOf: ({ members }) =>
      orderLayersByDepth(
        members.map((member) => scene.corners(member)),
        DEPTH_TOLERANCE,
        scene.camera,
      ),
    placedEffects,
    // The mask list is empty because maskRunPicture cuts the picture afterwards.
    applyPlacedEffects: (picture, effects) => applyMasksAndEffects(picture, [], effects, frame, rctx),
  }
}

function maskRunPicture(
  { source, glow, linearTexture, poolCanvases }: SceneRunPicture,
  masks: readonly ShapeMaskRecord[],
  { rctx: { canvasPool: pool } }: LayerStack,
): LayerResult {
  // Nothing to cut, so the picture passes through with its linear texture, if it has one.
  if (masks.length === 0) return { source, glow, linearTexture, poolCanvases }
  // The uncut canvases stay on the list beside the new ones, so the caller gives back all of them.
  // With 2 pool canvases and a glow, 4 are held at the end.
  const held = [...poolCanvases]
  const cut = (picture: OffscreenCanvas) => {
    const { canvas, ctx } = pool.acquire({ width: picture.width, height: picture.height })
    held.push(canvas)
    applyLayerMasks(ctx, picture, masks, pool)
    return canvas
  }
  // No linear texture is passed on, since it would show the run without its masks.
  return { source: cut(source), glow: glow && cut(glow), poolCanvases: held }
}
