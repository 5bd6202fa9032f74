/*
 * Multiplies the colour of point and spot lights by a fade that the shader works out from the
 * distance to the light. A light's settings wait in falloffs, update copies them into the uniforms
 * of its node, and what setupDirect has built reads them there, so a changed falloff needs no new
 * program.
 */
import { float, uniform } from 'three/tsl'
import {
  type Light,
  type Node,
  type NodeBuilder,
  type NodeFrame,
  PointLightNode,
  SpotLightNode,
} from 'three/webgpu'
import type { SceneLight } from './records'

/** Light fades by the product's own rules instead of the engine's. */
export interface Falloff {
  kind: NonNullable<SceneLight['falloff']>
  radius: number
  distance: number
}

const SMOOTH = 1
const INVERSE_SQUARE = 2
const KINDS: Record<Falloff['kind'], number> = {
  none: 0,
  smooth: SMOOTH,
  'inverse-square-clamped': INVERSE_SQUARE,
}
/** Between the cosines of the edge of a cone and of its full light. */
const SHARPEST_CONE = 1e-6

/** Where the light rig leaves each light's falloff. */
export const falloffs = new WeakMap<Light, Falloff>()

export class FadingPointNode extends PointLightNode {
  private readonly fade = createFade()

  update(frame: NodeFrame): boolean | undefined {
    this.fade.update(this.light)
    return super.update(frame)
  }

  setupDirect(builder: NodeBuilder) {
    return this.fade.apply(super.setupDirect(builder)!, this.getLightVector(builder))
  }
}

export class FadingSpotNode extends SpotLightNode {
  private readonly fade = createFade()

  update(frame: NodeFrame): boolean | undefined {
    const updated = super.update(frame)
    this.fade.update(this.light)
    // Has to follow super.update, which sets both cosines. Without feather they are equal, and a
    // smooth step between equal edges has no defined result.
    const [edge, full] = [this.coneCosNode, this.penumbraCosNode] as unknown as [
      { value: number },
      { value: number },
    ]
    full.value = Math.max(full.value, edge.value + SHARPEST_CONE)
    return updated
  }

  setupDirect(builder: NodeBuilder) {
    return this.fade.apply(super.setupDirect(builder)!, this.getLightVector(builder))
  }
}

function createFade() {
  const kind = uniform(0)
  const radius = uniform(1)
  const distance = uniform(1)
  return {
    update(light: Light | null) {
      const falloff = light && falloffs.get(light)
      // A light without an entry keeps the values it had, which at first means no fade.
      if (!falloff) return
      kind.value = KINDS[falloff.kind]
      radius.value = falloff.radius
      distance.value = falloff.distance
    },
    apply<Data extends { lightColor: Node }>(data: Data, lightVector: Node): Data {
      const away = (lightVector as Node<'vec3'>).length()
      // With radius 100 and distance 200, a point 200 away gets 1 - 100/200 = 0.5 by the smooth
      // rule and (100/200)² = 0.25 by the inverse one; up to 100 away the light is full.
      const smooth = away.sub(radius).div(distance.max(1e-4)).oneMinus().max(0)
      const inverse = radius.div(away.max(1e-4)).pow(2)
      const faded = kind.equal(SMOOTH).select(smooth, inverse)
      const reached = kind.equal(0).or(away.lessThanEqual(radius))
      const lightColor = (data.lightColor as Node<'vec3'>).mul(reached.select(float(1), faded))
      return { ...data, lightColor }
    },
  }
}
