import {
  LightProbe,
  OrthographicCamera,
  PerspectiveCamera,
  type RenderTarget,
  Scene,
  type WebGPURenderer,
} from 'three/webgpu'
import { degrees } from '@/animation/values/box-matrix'
import type { Size } from '@/base/geometry'
import { IDENTITY4, placePoint4, type Vector3 } from '@/base/matrix4'
import { Finisher } from '../finishing/finisher'
import { cameraAtLensPoint, lensSampleCount } from '../finishing/lens-samples'
import type { CameraRecord } from '../records'
import { advanceSceneClock, createSceneTarget, engineTextureOf } from './engine'
import { cameraPlacement, engineMotion, toEngine } from './engine-space'
import { EnvironmentStore, setProbe } from './environments'
import { LightRig } from './light-rig'
import { ModelStore } from './model-store'
import { PlaneGroup } from './plane-group'
import { planeMeshes } from './plane-meshes'
import type { Scene3DRenderRequest, SceneLight, SceneModel, SceneSnapshot, SceneSolid } from './records'
import { SceneOutput } from './scene-output'
import { castShadows } from './shadows'
import { SolidGroup } from './solid-group'
import { type SurfaceLook, surfaceLook } from './surface-look'
import { createSurfaceOutputs, SURFACE_TEXTURES } from './surface-outputs'
import { SurfaceTextures } from './surface-textures'

/** Of the zoom. */
const NEAR = 0.001
const FAR = 100
/** Mixes the points of the lens over the moments of the shutter. */
const LENS_STRIDE = 37

/** Lights solids while the scene has no light of its own. */
const STUDIO_LIGHT: SceneLight = {
  ...{ id: 'studio', trackOrder: 0, lightType: 'environment' },
  ...{ position: [0, 0, 0], direction: [0, 0, 1], rotation: IDENTITY4 },
}
/** Of the studio sky beside lights of the scene, so that metals still mirror something. */
const STUDIO_FILL = 0.35

/** One scene of the engine, filled anew for each frame from what earlier frames made. */
export class SceneHost {
  private readonly scene = new Scene()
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

  constructor(
    device: GPUDevice,
    private readonly engine: WebGPURenderer,
  ) {
    const lightOf = (id: string) => this.lights.of(id)
    this.surfaces = new SurfaceTextures(device)
    this.output = new SceneOutput(device)
    this.finisher = new Finisher(device)
    for (const camera of [this.perspective, this.orthographic]) camera.matrixAutoUpdate = false
    this.planes = new PlaneGroup(lightOf)
    this.models = new ModelStore(engine)
    this.solids = new SolidGroup(lightOf)
    this.lights = new LightRig(engine, (lightId) => {
      for (const user of [this.planes, this.models, this.solids]) user.forgetLight(lightId)
    })
    this.scene.add(this.planes.group, this.models.group, this.solids.group)
  }

  async render(request: Scene3DRenderRequest): Promise<{ texture?: GPUTexture }> {
    try {
      const light = await this.drawSamples(request)
      if (!light) return {}
      const { finishing, output, glowOutput } = request
      const { color, glow } = finishing
        ? this.finisher.finish(light, finishing)
        : { color: light, glow: null }
      if (glow) glowOutput?.drawImage(this.output.encode(glow, request, 'glow'), 0, 0)
      if (!output) return { texture: this.output.copyLinear(color, request) }
      output.drawImage(this.output.encode(color, request, 'run'), 0, 0)
      return {}
    } finally {
      this.finisher.endRender()
      this.surfaces.releaseExcept(new Set())
    }
  }

  /** What is as large as the picture; the next render makes it anew. */
  freePictures(): void {
    this.target?.dispose()
    this.target = null
    this.finisher.freeUnused(0)
    this.output.freeCanvases()
  }

  dropModel(key: string): void {
    this.models.drop(key)
  }

  /** The moments of the open shutter, each seen through other points of the lens. */
  private async drawSamples(request: Scene3DRenderRequest): Promise<GPUTexture | null> {
    const { samples, finishing, quality = 'export' } = request
    const dof = finishing?.dof ?? null
    const moments = samples?.count ?? 1
    const count = Math.max(moments, lensSampleCount(dof, quality))
    const ownSurfaces = new Set(request.planes.map(({ surface }) => surface))
    let staged = -1
    let snapshot: SceneSnapshot = request
    let light: GPUTexture | null = null
    for (let index = 0; index < count; index++) {
      const moment = Math.floor((index * moments) / count)
      if (moment !== staged) {
        snapshot = samples ? await samples.at(moment) : request
        this.surfaces.releaseExcept(ownSurfaces)
        await this.stage(snapshot, request)
        staged = moment
        advanceSceneClock(this.engine, snapshot.frame, request.fps)
      }
      const point = (index * LENS_STRIDE) % count
      const camera = dof ? cameraAtLensPoint(snapshot.camera, dof, point, count) : snapshot.camera
      this.placePlanes(snapshot, camera, request)
      const sample = this.draw(request, camera)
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
    const placed = hasStudio && lights.length === 0 ? [STUDIO_LIGHT] : lights
    this.lights.place(placed, colorSpace)
    await this.lightAround(placed, hasStudio, strict)

    const lookOf = ({ material, trackOrder }: SceneModel | SceneSolid): SurfaceLook =>
      surfaceLook(material, trackOrder, placed)
    // Models already take the light of the sky that they mirror.
    const mirrored = placed.find(({ lightType }) => lightType === 'environment')
    const modelLookOf = (model: SceneModel): SurfaceLook => {
      const look = lookOf(model)
      return { ...look, lights: look.lights.filter((light) => light !== mirrored) }
    }
    this.models.place(models, modelLookOf, (id) => this.lights.of(id))
    this.solids.place(solids, lookOf)
    const points = lights.some((light) => light.castsShadows) ? scenePoints(snapshot) : []
    castShadows(this.engine, lights, (id) => this.lights.of(id), points, request.shadows)
  }

  /** How planes cut and cover each other depends on where they are seen from. */
  private placePlanes(
    { planes, lights, models, solids }: SceneSnapshot,
    camera: CameraRecord,
    { colorSpace, hdrPeak }: Scene3DRenderRequest,
  ): void {
    const lit = planes.map((plane) => ({
      plane,
      look: surfaceLook(plane.material, plane.trackOrder, lights),
      texture: this.surfaces.of(plane.surface, colorSpace, hdrPeak),
    }))
    const { group } = this.planes
    this.planes.place(planeMeshes(planes, camera), lit, models.length + solids.length > 0)
    group.matrix.fromArray([...engineMotion(cameraPlacement(camera))])
    group.matrixWorldNeedsUpdate = true
  }

  /** The sky that models mirror, and the light that it throws on all surfaces. */
  private async lightAround(
    lights: readonly SceneLight[],
    hasStudio: boolean,
    strict: boolean,
  ): Promise<void> {
    const { scene } = this
    const surrounding = lights.filter(({ lightType }) => lightType === 'environment')
    scene.environment = null
    scene.background = null
    for (const light of [...surrounding].reverse()) {
      const environment = await this.environments.of(light, strict)
      const probe = this.lights.of(light.id)
      if (!environment || !(probe instanceof LightProbe)) continue
      const turn = engineMotion(light.rotation)
      const intensity = (light.intensity ?? 100) / 100
      setProbe(probe, environment, turn, intensity)
      const { background = 'hidden', backgroundBlur = 0.5 } = light.environment ?? {}
      scene.environment = environment.texture
      scene.environmentIntensity = intensity
      scene.background = background === 'hidden' ? null : environment.texture
      scene.backgroundIntensity = intensity
      scene.backgroundBlurriness = background === 'blurred' ? backgroundBlur : 0
    }
    if (scene.environment || !hasStudio) return
    scene.environment = (await this.environments.sky('studio'))?.texture ?? null
    scene.environmentIntensity = STUDIO_FILL
  }

  private draw({ width, height, finishing }: Scene3DRenderRequest, record: CameraRecord): GPUTexture | null {
    const { zoom, centre, orthographic } = record
    const occlusion = orthographic ? null : finishing?.ambientOcclusion
    const target = this.targetFor(
      width,
      height,
      finishing?.antialiasing === 'off' ? 0 : 4,
      Boolean(occlusion),
    )
    const camera = orthographic ? this.orthographic : this.perspective
    aimCamera(camera, record, { width, height })
    const { engine, surfaceOutputs } = this
    surfaceOutputs.zoom.value = zoom
    engine.setRenderTarget(target)
    if (occlusion) engine.setMRT(surfaceOutputs.outputs)
    try {
      engine.render(this.scene, camera)
    } finally {
      engine.setMRT(null)
      engine.setRenderTarget(null)
    }
    const [color, aux] = target.textures.map((texture) => engineTextureOf(engine, texture))
    if (!occlusion || !color || !aux) return color ?? null
    const focusDistance = finishing?.dof?.focusDistance ?? zoom
    return this.finisher.occlude(color, aux, { ...occlusion, zoom, centre, focusDistance })
  }

  private targetFor(width: number, height: number, samples: number, hasSurfaces: boolean): RenderTarget {
    const held = this.target
    const names = hasSurfaces ? SURFACE_TEXTURES : SURFACE_TEXTURES.slice(0, 1)
    const hasSize = held?.width === width && held.height === height
    if (held && hasSize && held.samples === samples && held.textures.length === names.length) return held
    held?.dispose()
    this.target = createSceneTarget(width, height, samples, names)
    return this.target
  }
}

/** What shadows have to reach, in the engine's scene. */
function scenePoints({ planes, models, solids }: SceneSnapshot): Vector3[] {
  const flat = planes.flatMap(({ placement, corners }) =>
    corners.map(({ x, y }) => placePoint4(placement, [x, y, 0])),
  )
  const boxes = models.flatMap(({ placement, size: { width, height, depth } }) =>
    [0, 1, 2, 3, 4, 5, 6, 7].map((corner) =>
      placePoint4(placement, [
        corner & 1 ? width : 0,
        corner & 2 ? height : 0,
        corner & 4 ? depth / 2 : -depth / 2,
      ]),
    ),
  )
  const letters = solids.flatMap(({ placement, parts }) =>
    parts.flatMap(({ matrix, mesh: { bounds } }) =>
      [bounds.min, bounds.max].map((corner) => placePoint4(placement, placePoint4(matrix, corner))),
    ),
  )
  return [...flat, ...boxes, ...letters].map(toEngine)
}

function aimCamera(
  camera: PerspectiveCamera | OrthographicCamera,
  record: CameraRecord,
  { width, height }: Size,
): void {
  const { zoom, centre, orthographic } = record
  camera.near = NEAR * zoom
  camera.far = FAR * zoom
  if (camera instanceof PerspectiveCamera) {
    camera.fov = 2 * degrees(Math.atan(height / 2 / zoom))
    camera.aspect = width / height
    // The picture may lie aside of the middle that the camera looks at.
    camera.setViewOffset(width, height, width / 2 - centre.x, height / 2 - centre.y, width, height)
  } else {
    const [x, y] = [width / 2, height / 2].map((half) => half / (orthographic?.scale ?? 1)) as [
      number,
      number,
    ]
    Object.assign(camera, { left: -x, right: x, top: y, bottom: -y })
    camera.updateProjectionMatrix()
  }
  camera.matrix.fromArray([...engineMotion(cameraPlacement(record))])
  camera.updateMatrixWorld(true)
}
