/*
 * Draws a 3D scene for a request and hands it back as a linear texture or paints it on a canvas.
 * For each moment of the shutter it places bodies and lights, cuts the planes for the camera and
 * draws, in one go or in slabs of depth for lens blur; the moments are then gathered and finished.
 * Scenes, materials, cameras and the render target live on between frames. The steps share the
 * current `scene` and `target`, so their order matters: lights have to be placed before surfaces
 * ask for them, and the scene entered before it is drawn.
 */
import {
  type Camera,
  DoubleSide,
  LightProbe,
  type Material,
  OrthographicCamera,
  PerspectiveCamera,
  type RenderTarget,
  Scene,
  type Texture,
  type WebGPURenderer,
} from 'three/webgpu'
import { degrees } from '@/animation/values/box-matrix'
import type { Rect, Size } from '@/base/geometry'
import { LruCache } from '@/base/lru-cache'
import { mapTuple } from '@/base/map-tuple'
import type { Vector3 } from '@/base/matrix4'
import { drawsOnProcessor } from '@/gpu/device'
import { type DepthRange, depthSlabs } from '../finishing/depth-slabs'
import { Finisher, type OcclusionSettings } from '../finishing/finisher'
import { blursPicture } from '../finishing/lens-blur'
import { toCameraSpace } from '../math/projection'
import { add3, scale3 } from '../math/vectors'
import { surroundingLight } from '../placement/surrounding-light'
import type { CameraRecord } from '../records'
import { bodyCorners } from './body-corners'
import { advanceSceneClock, createSceneTarget, engineTextureOf } from './engine'
import { cameraPlacement, engineMotion, toEngine } from './engine-space'
import { EnvironmentStore, setProbe } from './environments'
import { LightRig } from './light-rig'
import type { SceneRender } from './load-pass'
import { materialsOf, meshesIn } from './model-resource'
import { ModelStore } from './model-store'
import { PlaneGroup } from './plane-group'
import { planeMeshes } from './plane-meshes'
import type { Scene3DRenderRequest, SceneLight, SceneModel, SceneSnapshot, SceneSolid } from './records'
import { SceneOutput } from './scene-output'
import { castShadows } from './shadows'
import { SolidGroup } from './solid-group'
import { createSurfaceOutputs, SURFACE_TEXTURES } from './surface-outputs'
import { type SurfaceShading, surfaceShading } from './surface-shading'
import { SurfaceTextures } from './surface-textures'

const MOST_SCENES = 16
const MOST_WARMED = 64
/** Of the zoom. */
const NEAR = 0.001
const FAR = 100
/** More of them are merged where their blurs differ least. */
const MOST_SLABS = 4

const EVERYTHING: DepthRange = { nearest: 0, farthest: Number.POSITIVE_INFINITY }
/**
 * Both ends are infinite, so the sky lies behind any surface.
 */
const SKY: DepthRange = { nearest: Number.POSITIVE_INFINITY, farthest: Number.POSITIVE_INFINITY }

/** Lights solids while the scene has no light of its own. */
const STUDIO_LIGHT = surroundingLight('studio', { preset: 'studio' })
/** Of the studio sky beside lights of the scene, so that metals still mirror something. */
const STUDIO_FILL = 0.35

/**
 * The two required fields are written even when null, so that a reused scene loses the sky or
 * background of an earlier frame.
 */
type Sky = Pick<Scene, 'environment' | 'background'> &
  Partial<Pick<Scene, 'environmentIntensity' | 'backgroundIntensity' | 'backgroundBlurriness'>>

/** One scene of the engine, filled anew for each frame from what earlier frames made. */
export class SceneHost {
  /** The engine compiles everything anew when the sky of its scene changes: each sky has a scene of its own. */
  private readonly scenes = new LruCache<Texture | null, Scene>({ maxEntries: MOST_SCENES })
  /**
   * The scene of the current sky, replaced by `enterScene` at each staging.
   */
  private scene = new Scene()
  private readonly planes: PlaneGroup
  private readonly models: ModelStore
  private readonly solids: SolidGroup
  private readonly lights: LightRig
  private readonly environments = new EnvironmentStore()
  private readonly surfaces: SurfaceTextures
  private readonly output: SceneOutput
  private readonly finisher: Finisher
  /** The same ones for all frames: shadows are drawn once a frame and camera. */
  private readonly perspective = new PerspectiveCamera()
  private readonly orthographic = new OrthographicCamera()
  private readonly surfaceOutputs = createSurfaceOutputs()
  private target: RenderTarget | null = null
  private readonly warmed = new LruCache<string, true>({ maxEntries: MOST_WARMED })

  constructor(
    private readonly device: GPUDevice,
    private readonly engine: WebGPURenderer,
  ) {
    // Looks the rig up at the time of the call, because the planes and solids receive this
    // function before `this.lights` is set.
    const lightOf = (id: string) => this.lights.of(id)
    this.surfaces = new SurfaceTextures(device)
    this.output = new SceneOutput(device)
    this.finisher = new Finisher(device)
    // `aimCamera` writes the matrices directly; with automatic updates the engine would overwrite
    // them from position and rotation.
    for (const camera of [this.perspective, this.orthographic]) camera.matrixAutoUpdate = false
    this.planes = new PlaneGroup(lightOf)
    this.models = new ModelStore(engine)
    this.solids = new SolidGroup(lightOf)
    // When the rig reports a light, each holder of materials drops those built with it.
    this.lights = new LightRig(engine, (lightId) => {
      for (const user of [this.planes, this.models, this.solids]) user.forgetLight(lightId)
    })
  }

  /**
   * Draws the samples, brings a smaller drawing back to the size of the part, then applies the
   * finishing. An empty result means that nothing was drawn. With `output` the picture goes to the
   * canvas and no texture is returned.
   */
  async render(request: Scene3DRenderRequest): Promise<SceneRender> {
    try {
      const drawn = await this.drawSamples(request)
      if (!drawn) return {}
      const isSmaller = this.scaleOf(request) < 1
      // A smaller drawing counts as a draft only if preview quality would have been drawn at full
      // size. Where previews are halved too, waiting for one would gain nothing.
      const isDraft = isSmaller && this.scaleOf({ ...request, quality: 'preview' }) === 1
      const light = isSmaller ? this.finisher.enlarge(drawn, partOf(request)) : drawn
      const { finishing, output, glowOutput } = request
      const { color, glow } = finishing
        ? this.finisher.finish(light, finishing)
        : { color: light, glow: null }
      // Without a glow canvas the optional call also skips the encoding.
      if (glow) glowOutput?.drawImage(this.output.encode(glow, request, 'glow'), 0, 0)
      if (!output) return { texture: this.output.copyLinear(color, partOf(request)), isDraft }
      output.drawImage(this.output.encode(color, request, 'run'), 0, 0)
      return { isDraft }
    } finally {
      // Runs after a failure too, so an aborted render does not leave its textures to the next
      // one.
      this.finisher.endRender()
      this.surfaces.releaseExcept(new Set())
    }
  }

  /** What is as large as the picture; the next render makes it anew. */
  freePictures(): void {
    this.target?.dispose()
    // Has to be cleared along with the disposal, or `targetFor` could hand out the disposed
    // target.
    this.target = null
    this.finisher.freeUnused(0)
    this.output.freeCanvases()
    this.lights.dropGone([])
  }

  dropModel(key: string): void {
    this.models.drop(key)
  }

  /** Previews that take several drawings are drawn smaller where those are slow. */
  private scaleOf({ quality, finishing, samples }: Scene3DRenderRequest): number {
    // Lens blur, ambient occlusion and shutter samples are what makes a drawing costly; without
    // them the scale stays 1. With one of them a draft is halved, and a preview only where drawing
    // runs on the processor. A request without a quality stays at full size.
    const isBlurred = finishing?.dof && blursPicture(finishing.dof)
    if (!isBlurred && !finishing?.ambientOcclusion && !samples) return 1
    return quality === 'draft' || (quality === 'preview' && drawsOnProcessor(this.device)) ? 0.5 : 1
  }

  /** The moments of the open shutter. */
  private async drawSamples(request: Scene3DRenderRequest): Promise<GPUTexture | null> {
    const { samples } = request
    const count = samples?.count ?? 1
    // Surfaces of the request itself are kept through all samples, while those brought by a single
    // moment are let go once the next snapshot is there. A long shutter thus does not pile up
    // textures.
    const ownSurfaces = new Set(request.planes.map(({ surface }) => surface))
    let light: GPUTexture | null = null
    for (let index = 0; index < count; index++) {
      const snapshot: SceneSnapshot = samples ? await samples.at(index) : request
      this.surfaces.releaseExcept(ownSurfaces)
      // Staging comes before the planes, whose new materials ask the rig for their lights.
      await this.stage(snapshot, request)
      advanceSceneClock(this.engine, snapshot.frame, request.fps)
      this.placePlanes(snapshot, request)
      const sample = await this.drawThroughLens(request, snapshot)
      // One moment without a drawing gives up the whole picture, since the others alone would not
      // make up the full exposure.
      if (!sample) return null
      light = count === 1 ? sample : this.finisher.accumulate(sample, index, count)
    }
    return light
  }

  private async stage(snapshot: SceneSnapshot, request: Scene3DRenderRequest): Promise<void> {
    const { lights, models, solids } = snapshot
    const { colorSpace, strict = false, finishing } = request
    const hasBodies = models.length + solids.length > 0
    const hasStudio = hasBodies && finishing?.defaultLighting !== 'none'
    await this.models.prepare(models, strict)
    // The studio light stands in only when there are bodies and no lights at all. Planes are
    // shaded in `placePlanes` from the snapshot's own lights, so it does not reach them.
    const placed = hasStudio && lights.length === 0 ? [STUDIO_LIGHT] : lights
    this.lights.place(placed, colorSpace)
    // Needs the rig to be filled, as it looks up the probe of each environment light there.
    await this.lightAround(placed, hasStudio, strict)

    const lookOf = ({ material, trackOrder }: SceneModel | SceneSolid): SurfaceShading =>
      surfaceShading(material, trackOrder, placed)
    // Models already take the light of the sky that they mirror.
    const mirrored = placed.find(({ lightType }) => lightType === 'environment')
    // Filters by identity, so it relies on `surfaceShading` passing on the very light objects of
    // `placed`. Further environment lights stay in the list.
    const modelLookOf = (model: SceneModel): SurfaceShading => {
      const look = lookOf(model)
      return { ...look, lights: look.lights.filter((light) => light !== mirrored) }
    }
    this.models.place(models, modelLookOf, (id) => this.lights.of(id))
    this.solids.place(solids, lookOf)
    // Asks the scene's own lights, not the studio light, so corners are gathered only if one of
    // those casts shadows.
    const points = lights.some((light) => light.castsShadows) ? scenePoints(snapshot) : []
    castShadows(this.engine, lights, (id) => this.lights.of(id), points, request.shadows)
  }

  /** How planes cut and cover each other depends on where they are seen from. */
  private placePlanes(snapshot: SceneSnapshot, { colorSpace, hdrPeak }: Scene3DRenderRequest): void {
    const { planes, lights, models, camera } = snapshot
    const lit = planes.map((plane) => ({
      plane,
      look: surfaceShading(plane.material, plane.trackOrder, lights),
      texture: this.surfaces.of(plane.surface, colorSpace, hdrPeak),
    }))
    const { group } = this.planes
    // The corners come as planes, then models, then solids; the slice leaves the bodies.
    // `bodyOrders` below keeps that sequence: with two models and three solids, entries 0 and 1
    // belong to the models and 2 to 4 to the solids.
    const bodies = bodyCorners(snapshot).slice(planes.length)
    const centres = bodies.map((corners) => scale3(corners.reduce(add3), 1 / corners.length))
    const { meshes, bodyOrders } = planeMeshes(planes, centres, camera)
    // Planes alone are already cut and sorted, so drawing order is enough. Depth is tested only
    // when bodies can stand between the pieces.
    this.planes.place(meshes, lit, centres.length > 0)
    this.models.setOrders(models, bodyOrders)
    this.solids.setOrders(bodyOrders.slice(models.length))
    // The pieces were computed in camera space, so the group has to follow the camera to put them
    // back where the planes stand. With automatic updates off, the flag below makes the engine
    // take the new matrix.
    group.matrix.fromArray([...engineMotion(cameraPlacement(camera))])
    group.matrixWorldNeedsUpdate = true
  }

  /** The sky that models mirror, and the light that it throws on all surfaces. */
  private async lightAround(
    lights: readonly SceneLight[],
    hasStudio: boolean,
    strict: boolean,
  ): Promise<void> {
    const surrounding = lights.filter(({ lightType }) => lightType === 'environment')
    const sky: Sky = { environment: null, background: null }
    // Goes backwards so that the first environment light writes last and its sky wins. The others
    // still fill their probes on the way.
    for (const light of [...surrounding].reverse()) {
      const environment = await this.environments.of(light, strict)
      const probe = this.lights.of(light.id)
      if (!environment || !(probe instanceof LightProbe)) continue
      const turn = engineMotion(light.rotation)
      // Intensity is a percentage: 50 becomes 0.5, and a missing value counts as 100.
      const intensity = (light.intensity ?? 100) / 100
      setProbe(probe, environment, turn, intensity)
      const { background = 'hidden', backgroundBlur = 0.5 } = light.environment ?? {}
      sky.environment = environment.texture
      sky.environmentIntensity = intensity
      // A hidden background still lights and mirrors; it is just not drawn behind the scene.
      sky.background = background === 'hidden' ? null : environment.texture
      sky.backgroundIntensity = intensity
      sky.backgroundBlurriness = background === 'blurred' ? backgroundBlur : 0
    }
    // Reached when no environment light supplied a sky. It gives the bodies something to mirror,
    // also beside lights of other types, but sets no background.
    if (!sky.environment && hasStudio) {
      sky.environment = (await this.environments.sky('studio'))?.texture ?? null
      sky.environmentIntensity = STUDIO_FILL
    }
    this.enterScene(sky)
  }

  private enterScene(sky: Sky): void {
    // Scenes are keyed by the environment texture, with null as a key of its own for scenes
    // without a sky.
    const { environment } = sky
    this.scene = this.scenes.get(environment) ?? new Scene()
    this.scenes.set(environment, this.scene)
    Object.assign(this.scene, sky)
    // An object has one parent in the engine, so adding the groups here takes them out of the
    // scene they were in before.
    this.scene.add(this.planes.group, this.models.group, this.solids.group)
  }

  private async drawThroughLens(
    request: Scene3DRenderRequest,
    snapshot: SceneSnapshot,
  ): Promise<GPUTexture | null> {
    const { camera } = snapshot
    const { dof, ambientOcclusion } = request.finishing ?? {}
    const { scene } = this
    const { background } = scene
    // An orthographic camera gets no lens blur. The empty list leads to the plain single drawing
    // below, as it does when the scene holds nothing.
    const surfaces = dof && blursPicture(dof) && !camera.orthographic ? depthRanges(snapshot) : []
    if (!dof || surfaces.length === 0) return (await this.draw(request, camera))?.color ?? null
    if (background) surfaces.push(SKY)
    // Blur is measured in drawn pixels, so the aperture shrinks with the picture: at scale 0.5 it
    // is halved.
    const lens = { ...dof, aperture: dof.aperture * this.scaleOf(request) }
    let light: GPUTexture | undefined
    // Only surfaces that are drawn together shade each other.
    for (const slab of depthSlabs(surfaces, lens, ambientOcclusion ? 1 : MOST_SLABS)) {
      const drawn = await this.draw(request, camera, slab)
      // The last argument is true until a slab has been laid, which marks the start of a new
      // picture.
      if (drawn?.aux) light = this.finisher.layThroughLens(drawn.color, drawn.aux, lens, slab, !light)
      // The background belongs to the first slab only. Drawn again, it would fill the clear parts
      // of later slabs and hide what was laid before.
      scene.background = null
    }
    // Back in place for further drawings of this scene.
    scene.background = background
    return light ?? null
  }

  private async draw(
    request: Scene3DRenderRequest,
    record: CameraRecord,
    slab?: DepthRange,
  ): Promise<{ color: GPUTexture; aux?: GPUTexture } | null> {
    // Draws the current scene once, for the whole depth or for one slab. The second texture,
    // `aux`, exists only when occlusion or a slab asks for surface data; occlusion then replaces
    // the colour and leaves `aux` for the lens.
    const { finishing } = request
    const part = partOf(request)
    const scale = this.scaleOf(request)
    const { zoom, centre, orthographic } = record
    const occlusion = orthographic ? null : finishing?.ambientOcclusion
    const hasSurfaces = Boolean(occlusion || slab)
    // At least one pixel each way, so that a tiny part still gives a valid target: a side of 1 at
    // scale 0.5 stays 1.
    const drawnSize = mapTuple([part.width, part.height], (side) => Math.max(1, Math.round(side * scale)))
    // Multisampling is left out of reduced drawings as well as when it is turned off.
    const samples = scale < 1 || finishing?.antialiasing === 'off' ? 0 : 4
    const target = this.targetFor(...drawnSize, samples, hasSurfaces)
    const camera = orthographic ? this.orthographic : this.perspective
    // Without a slab the range is everything. A slab from 1000 to 2000 gives the camera a reach
    // from 990 to 2020, so its clipping does not bite into the edges of the slab.
    const { nearest, farthest } = slab ?? EVERYTHING
    // The cut itself is made where the surfaces are drawn.
    const reach = { nearest: nearest * 0.99, farthest: farthest * 1.01 }
    aimCamera(camera, record, request, part, reach)
    const { engine, surfaceOutputs } = this
    surfaceOutputs.zoom.value = zoom
    surfaceOutputs.nearest.value = nearest
    // Keeps the uniform finite when the range has no far end.
    surfaceOutputs.farthest.value = Math.min(farthest, Number.MAX_SAFE_INTEGER)
    engine.setRenderTarget(target)
    // Set before `warm`, so that the materials are compiled for the same outputs that `render`
    // will use.
    if (hasSurfaces) engine.setMRT(surfaceOutputs.outputs)
    try {
      // Nobody works in the page while it waits for a film.
      if (request.quality !== 'export') await this.warm(camera, `${samples} ${hasSurfaces}`)
      engine.render(this.scene, camera)
    } finally {
      // The engine outlives this drawing, so target and outputs are reset even if compiling or
      // drawing throws.
      engine.setMRT(null)
      engine.setRenderTarget(null)
    }
    const [color, aux] = target.textures.map((texture) => engineTextureOf(engine, texture))
    if (!color) return null
    if (!aux) return { color }
    if (!occlusion) return { color, aux }
    // Lengths in px are scaled like the drawing: at scale 0.5 a radius of 20 becomes 10. Without a
    // lens the focus lies at the zoom.
    const settings: OcclusionSettings = {
      intensity: occlusion.intensity,
      radius: occlusion.radius * scale,
      focusDistance: (finishing?.dof?.focusDistance ?? zoom) * scale,
      zoom: zoom * scale,
      centre: { x: centre.x * scale, y: centre.y * scale },
    }
    return { color: this.finisher.occlude(color, aux, settings), aux }
  }

  /** Compiles what was never drawn like this bit by bit: the engine would hold up the page until all is done. */
  private async warm(camera: Camera, target: string): Promise<void> {
    const { scene, engine } = this
    // The key names what the compiled result depends on here: the target's kind, the scene,
    // whether a sky is drawn, and each material with its version and whether its mesh receives
    // shadows. The set drops repeats, so many meshes with one material add a single entry.
    const parts = new Set([target, scene.uuid, scene.background ? 'sky' : ''])
    const meshes = meshesIn(scene)
    for (const mesh of meshes) {
      for (const { uuid, version } of materialsOf(mesh)) parts.add(`${uuid} ${version} ${mesh.receiveShadow}`)
    }
    const key = [...parts].join()
    // Of surfaces that are drawn back first, then front, it would compile the same side twice.
    const canWarm = !meshes.flatMap(materialsOf).some(isDrawnTwice)
    // A known key skips the wait. With materials that are drawn twice, compiling is left to
    // `render`.
    if (canWarm && !this.warmed.get(key)) await engine.compileAsync(scene, camera)
    this.warmed.set(key, true)
  }

  private targetFor(width: number, height: number, samples: number, hasSurfaces: boolean): RenderTarget {
    const held = this.target
    // The colour texture comes first in the list, so the slice keeps just that one. The number of
    // textures is then enough to tell both kinds of target apart.
    const names = hasSurfaces ? SURFACE_TEXTURES : SURFACE_TEXTURES.slice(0, 1)
    const hasSize = held?.width === width && held.height === height
    if (held && hasSize && held.samples === samples && held.textures.length === names.length) return held
    // Targets are as large as the picture, so the old one is freed before the new one is made.
    held?.dispose()
    this.target = createSceneTarget(width, height, samples, names)
    return this.target
  }
}

/** Of the picture that is drawn. */
function partOf({ part, width, height }: Scene3DRenderRequest): Rect {
  return part ?? { x: 0, y: 0, width, height }
}

function isDrawnTwice({ transparent, side, forceSinglePass }: Material): boolean {
  return transparent && side === DoubleSide && !forceSinglePass
}

/** What shadows have to reach, in the engine's scene. */
function scenePoints(snapshot: SceneSnapshot): Vector3[] {
  return bodyCorners(snapshot).flat().map(toEngine)
}

function depthRanges(snapshot: SceneSnapshot): DepthRange[] {
  return bodyCorners(snapshot).map((corners) => {
    // The third coordinate in camera space is the depth. Corners are enough because the extremes
    // of a box lie on them.
    const depths = corners.map((corner) => toCameraSpace(snapshot.camera, corner)[2])
    return { nearest: Math.min(...depths), farthest: Math.max(...depths) }
  })
}

function aimCamera(
  camera: PerspectiveCamera | OrthographicCamera,
  record: CameraRecord,
  { width, height }: Size,
  part: Rect,
  { nearest, farthest }: DepthRange,
): void {
  const { zoom, centre, orthographic } = record
  // At zoom 1000 an open range becomes 1 to 100000. The far end is kept just beyond the near one,
  // even for a body without depth.
  camera.near = Math.max(nearest, NEAR * zoom)
  camera.far = Math.max(Math.min(farthest, FAR * zoom), camera.near * 1.001)
  if (camera instanceof PerspectiveCamera) {
    // The zoom is the distance at which the picture's height fills the view: a height of 1000 at
    // zoom 500 gives 90°.
    camera.fov = 2 * degrees(Math.atan(height / 2 / zoom))
    camera.aspect = width / height
    // The picture may lie aside of the middle that the camera looks at.
    const [left, top] = [part.x + width / 2 - centre.x, part.y + height / 2 - centre.y]
    // For a picture 1920 wide with its centre at 900, the window starts 60 px further right, which
    // puts the camera's axis at 900. The call also rebuilds the projection, so near, far and angle
    // have to be set before it.
    camera.setViewOffset(width, height, left, top, part.width, part.height)
  } else {
    // A larger scale narrows the view: a width of 1000 at scale 2 shows 250 to either side.
    const [x, y] = mapTuple([width / 2, height / 2], (half) => half / (orthographic?.scale ?? 1))
    Object.assign(camera, { left: -x, right: x, top: y, bottom: -y })
    camera.setViewOffset(width, height, part.x, part.y, part.width, part.height)
  }
  camera.matrix.fromArray([...engineMotion(cameraPlacement(record))])
  // The matrix was written by hand, so the update is forced; otherwise the camera could keep the
  // world matrix of an earlier drawing.
  camera.updateMatrixWorld(true)
}
