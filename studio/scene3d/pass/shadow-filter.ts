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
import type { DepthTexture, LightShadow, Node } from 'three/webgpu'

/** The engine's own filter takes 5, which shows as grain in soft shadows. */
const SAMPLES = 24

/** How much light reaches a point: many looks at the shadow map, spread over its soft edge. */
export function softShadowFilter({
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
