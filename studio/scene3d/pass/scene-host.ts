import {
  OrthographicCamera,
  PerspectiveCamera,
  type RenderTarget,
  Scene,
  type WebGPURenderer,
} from 'three/webgpu'
import { degrees } from '@/animation/values/box-matrix'
import type { Vector3 } from '@/base/matrix4'
import type { CameraRecord } from '../records'
import { advanceSceneClock, createSceneTarget, engineTextureOf } from './engine'
import { LightRig } from './light-rig'
import { PlaneGroup } from './plane-group'
import { type PlaneFragmentMesh, planeMeshes } from './plane-meshes'
import type { Scene3DRenderRequest, SceneSnapshot } from './records'
import { SceneOutput } from './scene-output'
import { castShadows } from './shadows'
import { surfaceLook } from './surface-look'
import { SurfaceTextures } from './surface-textures'

/** Of the zoom. */
const NEAR = 0.001
const FAR = 100

/** One scene of the engine, filled anew for each frame from what earlier frames made. */
export class SceneHost {
  private readonly scene = new Scene()
  private readonly planes: PlaneGroup
  private readonly lights: LightRig
  private readonly surfaces: SurfaceTextures
  private readonly output: SceneOutput
  private target: RenderTarget | null = null

  constructor(
    device: GPUDevice,
    private readonly engine: WebGPURenderer,
  ) {
    this.surfaces = new SurfaceTextures(device)
    this.output = new SceneOutput(device)
    this.lights = new LightRig(engine, (lightId) => this.planes.forgetLight(lightId))
    this.planes = new PlaneGroup((id) => this.lights.of(id))
    this.scene.add(this.planes.group)
  }

  async render(request: Scene3DRenderRequest): Promise<{ texture?: GPUTexture }> {
    try {
      this.stage(request, request)
      const texture = this.draw(request)
      if (!texture) return {}
      if (!request.output) return { texture: this.output.copyLinear(texture, request) }
      request.output.drawImage(this.output.encode(texture, request, 'run'), 0, 0)
      return {}
    } finally {
      this.surfaces.releaseFrame()
    }
  }

  private stage({ camera, planes, lights }: SceneSnapshot, request: Scene3DRenderRequest): void {
    const { colorSpace, hdrPeak } = request
    this.lights.place(lights, camera, colorSpace)
    const lit = planes.map((plane) => ({
      plane,
      look: surfaceLook(plane.material, plane.trackOrder, lights),
      texture: this.surfaces.of(plane.surface, colorSpace, hdrPeak),
    }))
    const fragments = planeMeshes(planes, camera)
    this.planes.place(fragments, lit, false)
    const points = lights.some((light) => light.castsShadows) ? fragments.flatMap(pointsOf) : []
    castShadows(this.engine, lights, (id) => this.lights.of(id), points, request.shadows)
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

function pointsOf({ positions }: PlaneFragmentMesh): Vector3[] {
  return Array.from({ length: positions.length / 3 }, (_, at) => [
    positions[at * 3]!,
    positions[at * 3 + 1]!,
    positions[at * 3 + 2]!,
  ])
}

/** The scene is placed in the camera's own space, so the camera itself never moves. */
function engineCamera({ zoom, orthographic }: CameraRecord, width: number, height: number) {
  const [near, far] = [NEAR * zoom, FAR * zoom]
  if (orthographic) {
    const [x, y] = [width / 2 / orthographic.scale, height / 2 / orthographic.scale]
    return new OrthographicCamera(-x, x, y, -y, near, far)
  }
  return new PerspectiveCamera(2 * degrees(Math.atan(height / 2 / zoom)), width / height, near, far)
}
