import type { CanvasPool } from '@/base/canvas-pool'
import { boundsOfPoints, type Rect, type Size } from '@/base/geometry'
import type { EffectEntry, Scene3DSettings, TimelineItem } from '@/document/records'
import { isBody, isExtrudedSolid } from '../extrusion/solid-notices'
import { projectPoint } from '../math/projection'
import { bodyCorners } from '../pass/body-corners'
import type { Scene3DPass } from '../pass/load-pass'
import type {
  ModelMember,
  Scene3DRenderRequest,
  SceneLight,
  SceneModel,
  ScenePlane,
  SceneSolid,
  SolidMember,
  SurfaceMaterial,
} from '../pass/records'
import type { DepthOrder } from '../placement/depth-order'
import type { Scene3DResolver } from '../placement/scene-resolver'
import type { CameraRecord, CapturedPlane } from '../records'
import { drawClassicRun } from './classic-run'
import { finishingSettings } from './finishing-settings'
import { sceneMotionSamples } from './motion-samples'
import type { SceneMotionAccess } from './scene-capture'
import type { SceneRun } from './scene-runs'

export { buildModelSceneMember } from './model-member'
export { captureLayerForScene, makeSceneMotionAccess } from './scene-capture'
export { buildSolidSceneMember } from './solid-member'

/** The caller gives the pooled canvases back. */
export interface SceneRunPicture {
  source: OffscreenCanvas
  /** Added to the picture as light. */
  glow?: OffscreenCanvas
  /** In linear light, the caller's to destroy; the source is then empty. */
  linearTexture?: GPUTexture
  poolCanvases: OffscreenCanvas[]
}

export interface SceneRunOptions {
  /** At the frame. */
  scene: Scene3DResolver
  settings: Scene3DSettings
  /** Without it the planes are drawn on a 2D canvas. */
  pass: Scene3DPass | null
  canvasPool: CanvasPool
  size: Size
  frame: number
  fps: number
  renderScale: number
  renderMode: 'preview' | 'export'
  /** Present while the playhead is dragged: the picture may be rough, and it is told when it is. */
  noteDraft?(): void
  colorSpace: PredefinedColorSpace
  colorBlending: 'linear' | 'srgb'
  hdrPeak?: number
  linearOutput?: boolean
  /** Of the picture, when that stays on the GPU: all that is wanted. */
  part?: Rect
  /** A missing file fails the render. */
  strict?: boolean
  /** Looks through this one instead of the scene's camera. */
  view?: CameraRecord
  motion?: SceneMotionAccess
  renderLayer(
    member: TimelineItem,
    trackOrder: number,
  ): Promise<Pick<SceneRunPicture, 'source' | 'poolCanvases'> | null>
  captureLayer(member: TimelineItem, trackOrder: number): Promise<CapturedPlane[]>
  captureModel(member: TimelineItem, trackOrder: number): Promise<ModelMember | null>
  captureSolid(member: TimelineItem, trackOrder: number): Promise<SolidMember | null>
  materialOf(item: TimelineItem): SurfaceMaterial
  lightsOf(scene: Scene3DResolver): readonly SceneLight[]
  orderOf(run: SceneRun): DepthOrder
  /** Of the adjustment layers above the run. */
  placedEffects: readonly EffectEntry[]
  applyPlacedEffects(
    picture: OffscreenCanvas,
    effects: readonly EffectEntry[],
  ): Promise<Pick<SceneRunPicture, 'source' | 'poolCanvases'>>
}

export interface CapturedMembers {
  planes: ScenePlane[]
  models: SceneModel[]
  solids: SceneSolid[]
  /** The planes of each flat member. */
  byMember: Map<string, CapturedPlane[]>
}

/** Draws neighbouring 3D layers as one scene; null when nothing of them shows. */
export async function renderScene3dRunPass(
  run: SceneRun,
  options: SceneRunOptions,
): Promise<SceneRunPicture | null> {
  if (!options.pass) return applyEffects(await drawClassicRun(run, options), options)
  const captured = await captureSceneMembers(run, options)
  if (captured.planes.length + captured.models.length + captured.solids.length === 0) return null
  const samples = await sceneMotionSamples(run, captured, options)
  const request = { ...sceneRequest(captured, options), ...(samples && { samples }) }
  return applyEffects(await renderThroughPass(options.pass, request, options), options)
}

/** How a run of solid bodies looks and where. */
export interface SceneRunView {
  /** Equal for runs that look the same. */
  look: string
  /** Null where it may cover all of the picture. */
  bounds: Rect | null
}

/** Null for a run that blurs with its motion, throws light on what lies below, or has other layers than solid bodies. */
export async function viewOfSceneRun(run: SceneRun, options: SceneRunOptions): Promise<SceneRunView | null> {
  const isSolid = (item: TimelineItem) => !item.motionBlur && isBody(item)
  if (!options.pass || options.placedEffects.length > 0 || !run.members.every(isSolid)) return null
  const captured = await captureSceneMembers(run, options)
  const hasScreens = captured.models.some(({ surface, materials = {} }) =>
    [surface, ...Object.values(materials)].some((look) => look?.screen),
  )
  if (captured.planes.length > 0 || hasScreens) return null
  const request = sceneRequest(captured, options)
  if (request.finishing?.bloom) return null
  // Meshes have keys.
  const look = JSON.stringify({ ...request, frame: 0 }, (key, value) => (key === 'mesh' ? undefined : value))
  return { look, bounds: sceneBounds(request) }
}

function sceneBounds(request: Scene3DRenderRequest): Rect | null {
  const { camera, lights, finishing } = request
  const showsSky = lights.some(({ environment }) => (environment?.background ?? 'hidden') !== 'hidden')
  if (showsSky || finishing?.dof || finishing?.ambientOcclusion) return null
  const points = bodyCorners(request).flatMap((corners) =>
    corners.map((corner) => projectPoint(camera, corner)),
  )
  const seen = points.filter((point) => point !== null)
  if (seen.length < points.length) return null
  return boundsOfPoints(seen.map(([x, y]) => ({ x, y })))
}

async function captureSceneMembers(
  { members, trackOrders }: SceneRun,
  options: SceneRunOptions,
): Promise<CapturedMembers> {
  const captured: CapturedMembers = { planes: [], models: [], solids: [], byMember: new Map() }
  for (const [at, member] of members.entries()) {
    const trackOrder = trackOrders[at]!
    const lit = (item: TimelineItem) => ({ material: options.materialOf(item), trackOrder })
    if (member.type === 'model') {
      const model = await options.captureModel(member, trackOrder)
      if (model) captured.models.push({ ...model, ...lit(member) })
      continue
    }
    const solid = isExtrudedSolid(member) ? await options.captureSolid(member, trackOrder) : null
    if (solid) {
      captured.solids.push({ ...solid, ...lit(member) })
      continue
    }
    const planes = await options.captureLayer(member, trackOrder)
    captured.byMember.set(member.id, planes)
    captured.planes.push(...planes.map((plane) => ({ ...plane, ...lit(plane.item) })))
  }
  return captured
}

function sceneRequest(
  { planes, models, solids }: CapturedMembers,
  options: SceneRunOptions,
): Scene3DRenderRequest {
  const { scene, settings, size, frame, fps, colorSpace, hdrPeak, strict, renderMode, view, noteDraft } =
    options
  const { shadowQuality = 'medium', shadowFilter = 'pcf' } = settings
  return {
    ...size,
    frame,
    fps,
    colorSpace,
    hdrPeak,
    planes,
    models,
    solids,
    camera: view ?? scene.camera,
    lights: options.lightsOf(scene),
    ...(strict && { strict }),
    quality: noteDraft ? 'draft' : renderMode,
    ...(options.part && { part: options.part }),
    shadows: { quality: shadowQuality, filter: shadowFilter },
    finishing: finishingSettings(options),
  }
}

async function renderThroughPass(
  pass: Scene3DPass,
  request: Scene3DRenderRequest,
  { canvasPool, size, linearOutput, placedEffects, noteDraft }: SceneRunOptions,
): Promise<SceneRunPicture> {
  const picture = canvasPool.acquire(size)
  const glow = request.finishing?.bloom ? canvasPool.acquire(size) : null
  const poolCanvases = [picture.canvas, ...(glow ? [glow.canvas] : [])]
  try {
    const { texture, isDraft } = await pass.render({
      ...request,
      // Light stays in its texture unless effects follow, which read a canvas.
      ...(!(linearOutput && placedEffects.length === 0) && { output: picture.ctx }),
      ...(glow && { glowOutput: glow.ctx }),
    })
    if (isDraft) noteDraft?.()
    return {
      source: picture.canvas,
      ...(glow && { glow: glow.canvas }),
      ...(texture && { linearTexture: texture }),
      poolCanvases,
    }
  } catch (error) {
    for (const canvas of poolCanvases) canvasPool.release(canvas)
    throw error
  }
}

async function applyEffects(
  picture: SceneRunPicture,
  { placedEffects, applyPlacedEffects, canvasPool }: SceneRunOptions,
): Promise<SceneRunPicture> {
  if (placedEffects.length === 0) return picture
  const poolCanvases = [...picture.poolCanvases]
  try {
    const source = await applyPlacedEffects(picture.source, placedEffects)
    poolCanvases.push(...source.poolCanvases)
    const glow = picture.glow && (await applyPlacedEffects(picture.glow, placedEffects))
    poolCanvases.push(...(glow?.poolCanvases ?? []))
    return { source: source.source, ...(glow && { glow: glow.source }), poolCanvases }
  } catch (error) {
    for (const canvas of poolCanvases) canvasPool.release(canvas)
    throw error
  }
}
