import {
  DirectionalLight,
  HalfFloatType,
  type Light,
  type LightShadow,
  type OrthographicCamera,
  PCFShadowMap,
  type PerspectiveCamera,
  PointLight,
  SpotLight,
  VSMShadowMap,
  type WebGPURenderer,
} from 'three/webgpu'
import type { Vector3 } from '@/base/matrix4'
import { add3 } from '../math/vectors'
import { aimAt } from './light-rig'
import type { SceneLight, ShadowSettings } from './records'
import { softShadowFilter } from './shadow-filter'
import { fitDirectionalShadow, shadowReach } from './shadow-fit'

/** px a side, of sun and spot lights; the six sides of a point light are half as large. */
const MAP_SIZES: Record<ShadowSettings['quality'], number> = { low: 1024, medium: 2048, high: 4096 }
const BLUR_SAMPLES = 8
/** Texels by which surfaces are moved towards the light, so that they don't shade themselves. */
const NORMAL_BIAS = 1.5
const SOFTEST = 24

/** Aims the shadow maps of all lights that cast shadows at what stands in the scene. */
export function castShadows(
  engine: WebGPURenderer,
  lights: readonly SceneLight[],
  lightOf: (id: string) => Light,
  points: readonly Vector3[],
  { quality, filter }: ShadowSettings,
): void {
  const casting = lights.filter(({ id }) => lightOf(id).castShadow)
  // Everything would be compiled anew each time this changed.
  engine.shadowMap.enabled = true
  engine.shadowMap.type = filter === 'vsm' ? VSMShadowMap : PCFShadowMap
  Object.assign(engine.shadowMap, { transmitted: true })
  for (const light of casting) {
    const placed = lightOf(light.id)
    const { shadow } = placed as Light & { shadow: LightShadow }
    const mapSize = MAP_SIZES[quality] / (placed instanceof PointLight ? 2 : 1)
    const texel = fitShadow(placed, shadow, points, mapSize)
    const isFlatMap = filter === 'pcf' && !(placed instanceof PointLight)
    Object.assign(shadow, { filterNode: isFlatMap ? softShadowFilter : null })
    const { shadowDarkness = 100, shadowDiffusion = 0 } = light
    shadow.mapSize.set(mapSize, mapSize)
    shadow.mapType = HalfFloatType
    shadow.intensity = shadowDarkness / 100
    const radius = Math.min(SOFTEST, Math.max(1, shadowDiffusion / 2 / texel))
    shadow.radius = radius
    shadow.blurSamples = BLUR_SAMPLES
    shadow.normalBias = (NORMAL_BIAS + radius / 2) * texel
    shadow.bias = 0
  }
}

/** Answers the size of a texel where the scene stands. */
function fitShadow(light: Light, shadow: LightShadow, points: readonly Vector3[], mapSize: number): number {
  const lamp = light.position.toArray() as [number, number, number]
  if (light instanceof DirectionalLight) {
    const direction = light.target.position.clone().sub(light.position).toArray() as [number, number, number]
    const { eye, up, halfSize, near, far, texel } = fitDirectionalShadow(points, direction, mapSize)
    light.position.set(...eye)
    light.updateMatrixWorld()
    aimAt(light, add3(eye, direction))
    const camera = shadow.camera as OrthographicCamera
    Object.assign(camera, { left: -halfSize, right: halfSize, top: halfSize, bottom: -halfSize, near, far })
    camera.up.set(...up)
    camera.updateProjectionMatrix()
    return texel
  }
  const { near, far } = shadowReach(points, lamp)
  const angle = light instanceof SpotLight ? Math.min((85 * Math.PI) / 180, light.angle) : Math.PI / 4
  if (light instanceof SpotLight) light.shadow.focus = angle / light.angle
  const camera = shadow.camera as PerspectiveCamera
  Object.assign(camera, { near, far })
  camera.updateProjectionMatrix()
  return (2 * far * Math.tan(angle)) / mapSize
}
