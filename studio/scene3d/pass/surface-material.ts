/*
 * Builds node materials for the four kinds of surface shading. The numbers that describe a surface
 * live in uniforms, which setTerms writes, while kind, lights and side are fixed when the material
 * is created. Lit surfaces go through a lighting model of their own, which adds a diffuse part and
 * a highlight per light and an ambient part once; the other kinds use plain or shadow-only
 * materials. Terms start at 1, so setTerms has to be called before the first drawing.
 */
import {
  diffuseColor,
  float,
  lights as lightsOf,
  mix,
  normalView,
  positionViewDirection,
  reflect,
  uniform,
  vec3,
  vec4,
} from 'three/tsl'
import {
  DoubleSide,
  type Light,
  LightingModel,
  type Node,
  type NodeBuilder,
  NodeMaterial,
  ShadowNodeMaterial,
  type Side,
} from 'three/webgpu'
import type { SurfaceMaterial } from './records'
import type { SurfaceShading } from './surface-shading'

/** Texels fainter than this cast no shadow. */
const CASTING_ALPHA = 0.05
/** The engine's lights are π times as bright, as its own materials share them. */
const ENGINE_LIGHT = Math.PI

type Nodes = ReturnType<typeof createNodes>

/** How a surface takes light, changed before each drawing without another compilation. */
function createNodes() {
  // Each call makes a separate uniform, so surfaces don't share their values.
  const term = () => uniform(1)
  return {
    diffuse: term(),
    specular: term(),
    exponent: term(),
    metal: term(),
    ambient: term(),
    transmission: term(),
    opacity: term(),
  }
}

export interface Surface {
  material: NodeMaterial
  setTerms(options: SurfaceMaterial, opacity: number): void
}

/** Straight alpha in linear light. Closed bodies show their front sides alone: others shine through along the edges. */
export function createSurface(
  color: Node<'vec4'>,
  kind: SurfaceShading['kind'],
  lights: readonly Light[],
  side: Side = DoubleSide,
): Surface {
  const terms = createNodes()
  const material = materialFor(kind, terms)
  const alpha = color.a.mul(terms.opacity)
  const isBlack = kind === 'dark' || kind === 'catcher'
  material.colorNode = vec4(isBlack ? vec3(0) : color.rgb, alpha)
  // Light that passes through takes on the colour of the surface: at a transmission of 0 this is
  // black, at 1 the full colour. It uses the given colour even for kinds that are drawn black.
  material.castShadowNode = vec4(color.rgb.mul(terms.transmission), 1)
  // The mask uses alpha after opacity, so a layer that fades out stops casting once it falls to
  // 0.05.
  material.maskShadowNode = alpha.greaterThan(CASTING_ALPHA)
  if (kind === 'lit' || kind === 'catcher') material.lightsNode = lightsOf([...lights])
  material.side = side
  material.shadowSide = side
  // The engine would otherwise draw transparent double-sided surfaces twice, back sides first.
  material.forceSinglePass = true
  material.transparent = true
  material.toneMapped = false
  material.fog = false
  return {
    material,
    setTerms: (options, opacity) => {
      setTerms(terms, options, opacity)
      // A surface that only casts shadows writes neither colour nor depth, so it doesn't hide what
      // stands behind it. A catcher writes colour but no depth.
      material.colorWrite = options.castsShadows !== 'only'
      material.depthWrite = material.colorWrite && kind !== 'catcher'
    },
  }
}

function materialFor(kind: SurfaceShading['kind'], terms: Nodes): NodeMaterial {
  if (kind === 'lit') return new LitMaterial(terms)
  if (kind === 'catcher') return new ShadowNodeMaterial()
  const plain = new NodeMaterial()
  // Unlit and dark surfaces skip lighting altogether; dark ones come out black through their
  // colour node.
  plain.lights = false
  return plain
}

function setTerms(terms: Nodes, options: SurfaceMaterial, opacity: number): void {
  terms.diffuse.value = options.diffuse / 100
  terms.specular.value = options.specularIntensity / 100
  terms.exponent.value = shininessExponent(options.specularShininess)
  terms.metal.value = options.metal / 100
  terms.ambient.value = options.ambient / 100
  terms.transmission.value = options.lightTransmission / 100
  terms.opacity.value = opacity
}

/** From a broad sheen at 0 to a pin-point at 100. */
export function shininessExponent(shininess: number): number {
  // Doubles with every 10 steps: 0 gives 1, 50 gives 32 and 100 gives 1024.
  return 2 ** (shininess / 10)
}

class LitMaterial extends NodeMaterial {
  constructor(private readonly terms: Nodes) {
    super()
    this.lights = true
  }

  setupLightingModel(): LightingModel {
    return new SurfaceLighting(this.terms)
  }
}

/** Diffuse light and a highlight about the mirrored ray, which takes on the colour of a metal. */
class SurfaceLighting extends LightingModel {
  constructor(private readonly terms: Nodes) {
    super()
  }

  /**
   * Runs once for each light and adds to the sums that the engine keeps, so it must not assign to
   * them.
   */
  direct({ lightDirection, lightColor, reflectedLight }: Parameters<LightingModel['direct']>[0]): void {
    const { diffuse, specular, exponent, metal } = this.terms
    const towardsLight = lightDirection as Node<'vec3'>
    const light = (lightColor as Node<'vec3'>).div(ENGINE_LIGHT)
    const facing = normalView.dot(towardsLight)
    // Cuts off the highlight on sides turned away from the light, where the mirrored ray could
    // still point at the camera.
    const lit = facing.greaterThan(0).select(float(1), float(0))
    const albedo = diffuseColor.rgb
    // The direction points to the light, while reflect expects the incoming ray, hence the
    // negation.
    const mirrored = reflect(towardsLight.negate(), normalView)
    const shine = mirrored.dot(positionViewDirection).max(0).pow(exponent).mul(specular).mul(lit)
    const { directDiffuse, directSpecular } = reflectedLight as unknown as Record<
      'directDiffuse' | 'directSpecular',
      Node<'vec3'>
    >
    directDiffuse.addAssign(light.mul(albedo).mul(diffuse).mul(facing.max(0)))
    // At a metal of 0 the highlight has the colour of the light alone; at 1 it is tinted fully by
    // the surface.
    directSpecular.addAssign(light.mul(mix(vec3(1), albedo, metal)).mul(shine))
  }

  /**
   * Light without a direction, scaled by the same π as the direct part so that both stay in
   * proportion.
   */
  indirect(builder: NodeBuilder): void {
    const { irradiance, reflectedLight } = builder.context as {
      irradiance: Node<'vec3'>
      reflectedLight: Record<'indirectDiffuse', Node<'vec3'>>
    }
    const light = irradiance.div(ENGINE_LIGHT).mul(diffuseColor.rgb).mul(this.terms.ambient)
    reflectedLight.indirectDiffuse.addAssign(light)
  }
}
