import {
  add,
  int,
  interleavedGradientNoise,
  reference,
  screenCoordinate,
  texture,
  vec2,
  vogelDiskSample,
} from 'three/tsl'
import {
  type DepthTexture,
  DirectionalLight,
  HalfFloatType,
  type Light,
  type LightShadow,
  type Node,
  type OrthographicCamera,
  PCFShadowMap,
  type PerspectiveCamera,
  PointLight,
  SpotLight,
  VSMShadowMap,
  type WebGPURenderer,
} from 'three/webgpu'
import { mapTuple } from '@/base/map-tuple'
import type { Vector3 } from '@/base/matrix4'
import { add3, cross3, dot3, length3, normalize3, scale3, subtract3 } from '../math/vectors'
import { aimAt } from './light-rig'
import type { SceneLight, ShadowSettings } from './records'

interface DirectionalFit {
  /** Where the light's camera stands, looking along the light. */
  eye: Vector3
  up: Vector3
  halfSize: number
  near: number
  far: number
  /** Of the shadow map, in units of the scene. */
  texel: number
}

/** The engine's own filter takes 5, which shows as grain in soft shadows. */
const SAMPLES = 24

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

/** How much light reaches a point: many looks at the shadow map, spread over its soft edge. */
function softShadowFilter({
  depthTexture,
  shadowCoord,
  shadow,
}: {
  depthTexture: DepthTexture
  shadowCoord: Node<'vec3'>
  shadow: LightShadow
}): Node<'float'> {
  const mapSize = reference('mapSize', 'vec2', shadow) as Node<'vec2'>
  const radius = reference('radius', 'float', shadow) as Node<'float'>
  const spread = vec2(radius).div(mapSize)
  const turn = interleavedGradientNoise(screenCoordinate.xy).mul(2 * Math.PI)
  const looks = Array.from({ length: SAMPLES }, (_, index) => {
    const offset = vogelDiskSample(int(index), int(SAMPLES), turn).mul(spread)
    return texture(depthTexture, shadowCoord.xy.add(offset)).compare(shadowCoord.z)
  })
  const [first, ...others] = looks as unknown as [Node<'float'>, ...Node<'float'>[]]
  return others.reduce((sum, look) => add(sum, look) as Node<'float'>, first).div(SAMPLES)
}

/** The smallest box along the light that holds the points, in steps of its texels so that shadows stand still. */
function fitDirectionalShadow(
  points: readonly Vector3[],
  direction: Vector3,
  mapSize: number,
): DirectionalFit {
  const along = normalize3(direction) ?? [0, 0, -1]
  const upright: Vector3 = Math.abs(along[1]) > 0.99 ? [0, 0, 1] : [0, 1, 0]
  const across = normalize3(cross3(upright, scale3(along, -1)))!
  const up = cross3(scale3(along, -1), across)
  const [u, v, w] = mapTuple([across, up, along], (axis) => extentAlong(points, axis))
  const widest = Math.max(u.length, v.length)
  const halfSize = Math.ceil((widest / 2) * 1.02) + 1
  const texel = (2 * halfSize) / mapSize
  const snapped = ({ start, length }: Extent) => Math.round((start + length / 2) / texel) * texel
  const margin = Math.max(8 * texel, 0.05 * w.length)
  const eye = add3(add3(scale3(across, snapped(u)), scale3(up, snapped(v))), scale3(along, w.start - margin))
  return { eye, up, halfSize, near: margin / 2, far: w.length + 2 * margin, texel }
}

/** How far the points lie from a lamp, nearest and farthest. */
function shadowReach(points: readonly Vector3[], lamp: Vector3): { near: number; far: number } {
  const distances = points.map((point) => length3(subtract3(point, lamp)))
  const far = Math.max(1, ...distances) * 1.05
  return { near: Math.max(far / 1000, Math.min(far, ...distances) * 0.5), far }
}

interface Extent {
  start: number
  length: number
}

function extentAlong(points: readonly Vector3[], axis: Vector3): Extent {
  if (points.length === 0) return { start: 0, length: 0 }
  const places = points.map((point) => dot3(point, axis))
  const start = Math.min(...places)
  return { start, length: Math.max(...places) - start }
}
