import {
  type Camera,
  LightProbe,
  OrthographicCamera,
  PerspectiveCamera,
  type RenderTarget,
  Scene,
  type WebGPURenderer,
} from 'three/webgpu'
import { degrees } from '@/animation/values/box-matrix'
import { IDENTITY4, placePoint4, type Vector3 } from '@/base/matrix4'
import type { CameraRecord } from '../records'
import { advanceSceneClock, createSceneTarget, engineTextureOf } from './engine'
import { cameraPlacement, engineMotion, toEngine } from './engine-space'
import { EnvironmentStore, setProbe } from './environments'
import { LightRig } from './light-rig'
import { ModelStore } from './model-store'
import { PlaneGroup } from './plane-group'
import { type PlaneFragmentMesh, planeMeshes } from './plane-meshes'
import type { Scene3DRenderRequest, SceneLight, SceneModel, SceneSnapshot, SceneSolid } from './records'
import { SceneOutput } from './scene-output'
import { castShadows } from './shadows'
import { SolidGroup } from './solid-group'
import { type SurfaceLook, surfaceLook } from './surface-look'
import { SurfaceTextures } from './surface-textures'

/** Of the zoom. */
const NEAR = 0.001
const FAR = 100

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
  private target: RenderTarget | null = null

  constructor(
    device: GPUDevice,
    private readonly engine: WebGPURenderer,
  ) {
    const lightOf = (id: string) => this.lights.of(id)
    this.surfaces = new SurfaceTextures(device)
    this.output = new SceneOutput(device)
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
      await this.stage(request, request)
      const texture = this.draw(request)
      if (!texture) return {}
      if (!request.output) return { texture: this.output.copyLinear(texture, request) }
      request.output.drawImage(this.output.encode(texture, request, 'run'), 0, 0)
      return {}
    } finally {
      this.surfaces.releaseFrame()
    }
  }

  dropModel(key: string): void {
    this.models.drop(key)
  }

  private async stage(snapshot: SceneSnapshot, request: Scene3DRenderRequest): Promise<void> {
    const { camera, planes, lights, models, solids } = snapshot
    const { colorSpace, hdrPeak, strict = false, finishing } = request
    const hasBodies = models.length + solids.length > 0
    const hasStudio = hasBodies && finishing?.defaultLighting !== 'none'
    await this.models.prepare(models, strict)
    const placed = hasStudio && lights.length === 0 ? [STUDIO_LIGHT] : lights
    this.lights.place(placed, colorSpace)
    await this.lightAround(placed, hasStudio, strict)

    const lookOf = ({ material, trackOrder }: SceneModel | SceneSolid): SurfaceLook =>
      surfaceLook(material, trackOrder, placed)
    this.models.place(models, lookOf, (id) => this.lights.of(id))
    this.solids.place(solids, lookOf)
    const lit = planes.map((plane) => ({
      plane,
      look: surfaceLook(plane.material, plane.trackOrder, lights),
      texture: this.surfaces.of(plane.surface, colorSpace, hdrPeak),
    }))
    const fragments = planeMeshes(planes, camera)
    this.planes.place(fragments, lit, hasBodies)
    this.planes.group.matrix.fromArray([...engineMotion(cameraPlacement(camera))])
    this.planes.group.matrixWorldNeedsUpdate = true
    const points = lights.some((light) => light.castsShadows) ? scenePoints(snapshot, fragments) : []
    castShadows(this.engine, lights, (id) => this.lights.of(id), points, request.shadows)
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

  private draw(request: Scene3DRenderRequest): GPUTexture | null {
    const { width, height, camera, frame, fps } = request
    const samples = request.finishing?.antialiasing === 'off' ? 0 : 4
    const target = this.targetFor(width, height, samples)
    const { engine } = this
    engine.setRenderTarget(target)
    try {
      advanceSceneClock(engine, frame, fps)
      engine.render(this.scene, engineCamera(camera, width, height))
    } finally {
      engine.setRenderTarget(null)
    }
    return engineTextureOf(engine, target.texture)
  }

  private targetFor(width: number, height: number, samples: number): RenderTarget {
    const held = this.target
    if (held?.width === width && held.height === height && held.samples === samples) return held
    held?.dispose()
    this.target = createSceneTarget(width, height, samples)
    return this.target
  }
}

/** What shadows have to reach, in the engine's scene. */
function scenePoints(
  { camera, models, solids }: SceneSnapshot,
  fragments: readonly PlaneFragmentMesh[],
): Vector3[] {
  const toScene = engineMotion(cameraPlacement(camera))
  const flat = fragments.flatMap(({ positions }) =>
    Array.from({ length: positions.length / 3 }, (_, at) =>
      placePoint4(toScene, [positions[at * 3]!, positions[at * 3 + 1]!, positions[at * 3 + 2]!]),
    ),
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
  return [...flat, ...[...boxes, ...letters].map(toEngine)]
}

function engineCamera(record: CameraRecord, width: number, height: number): Camera {
  const { zoom, orthographic } = record
  const [near, far] = [NEAR * zoom, FAR * zoom]
  const camera = orthographic
    ? orthographicCamera(width / orthographic.scale, height / orthographic.scale, near, far)
    : new PerspectiveCamera(2 * degrees(Math.atan(height / 2 / zoom)), width / height, near, far)
  camera.matrixAutoUpdate = false
  camera.matrix.fromArray([...engineMotion(cameraPlacement(record))])
  camera.updateMatrixWorld(true)
  return camera
}

function orthographicCamera(width: number, height: number, near: number, far: number): OrthographicCamera {
  return new OrthographicCamera(-width / 2, width / 2, height / 2, -height / 2, near, far)
}
