/*
 * Keeps an engine light for each light id and brings it up to date from the scene's data whenever
 * place is called. Lights that leave the scene stay for a while in the order of their last use,
 * and one that is dropped is first reported through forget. An id has to be placed before it can
 * be asked for. Probes get no colour or intensity here; setProbe sets what they give.
 */
import {
  AmbientLight,
  Color,
  DirectionalLight,
  type Light,
  LightProbe,
  PointLight,
  SpotLight,
  SRGBColorSpace,
  type WebGPURenderer,
} from 'three/webgpu'
import { radians } from '@/animation/values/box-matrix'
import { hexColorIn } from '@/base/color'
import type { Vector3 } from '@/base/matrix4'
import { add3 } from '../math/vectors'
import { toEngine } from './engine-space'
import { FadingPointNode, FadingSpotNode, falloffs } from './light-nodes'
import type { SceneLight } from './records'

/** The engine's own materials spread light over the half sphere. */
const FULL_LIGHT = Math.PI

export type AimedLight = DirectionalLight | SpotLight

/** So many lights that the scene has no more stay compiled: the playhead may come back to them. */
const MOST_GONE = 8

/** The engine's lights, and everything that is compiled for them. */
export class LightRig {
  /** Those that were out of the scene for longest come first. */
  private readonly lights = new Map<string, Light>()

  /** Forgets everything that was compiled for a light that is gone. */
  constructor(
    engine: WebGPURenderer,
    private readonly forget: (lightId: string) => void,
  ) {
    // The engine picks the node for a light by its class, so these entries put the fading nodes in
    // place for the point and spot lights of this engine.
    const { lightNodes } = engine.library as { lightNodes: WeakMap<object, unknown> }
    lightNodes.set(PointLight, FadingPointNode)
    lightNodes.set(SpotLight, FadingSpotNode)
  }

  place(lights: readonly SceneLight[], colorSpace: PredefinedColorSpace): void {
    this.dropGone(lights, MOST_GONE)
    for (const light of lights) {
      const placed = this.lightFor(light)
      setLight(placed, light, colorSpace)
      placed.position.set(...toEngine(light.position))
      placed.updateMatrixWorld()
      if (isAimed(placed)) aimAt(placed, toEngine(add3(light.position, light.direction)))
    }
  }

  of(id: string): Light {
    return this.lights.get(id)!
  }

  /** Their shadow maps may be large. */
  dropGone(lights: readonly SceneLight[], kept = 0): void {
    const wanted = new Set(lights.map(({ id }) => id))
    const gone = [...this.lights.keys()].filter((id) => !wanted.has(id))
    // The front of the map was used longest ago: with ten gone and eight kept, the first two are
    // removed.
    for (const id of gone.slice(0, Math.max(0, gone.length - kept))) this.remove(id)
  }

  private lightFor(light: SceneLight): Light {
    const held = this.lights.get(light.id)
    const made = held?.userData.lightType === light.lightType ? held : undefined
    // Another type needs another class of light. ModelInstance keys its materials by light id, so
    // those built on the old object have to be forgotten before a new one takes the id.
    if (held && !made) this.remove(light.id)
    const placed = made ?? createLight(light)
    placed.userData.lightType = light.lightType
    // Setting a key that exists would leave it where it was; deleting it first moves the light to
    // the end.
    this.lights.delete(light.id)
    this.lights.set(light.id, placed)
    return placed
  }

  private remove(id: string): void {
    this.forget(id)
    this.lights.get(id)?.dispose()
    this.lights.delete(id)
  }
}

function isAimed(light: Light): light is AimedLight {
  return light instanceof DirectionalLight || light instanceof SpotLight
}

export function aimAt(light: AimedLight, [x, y, z]: Vector3): void {
  light.target.position.set(x, y, z)
  light.target.updateMatrixWorld()
}

function createLight({ lightType }: SceneLight): Light {
  if (lightType === 'directional') return new DirectionalLight()
  if (lightType === 'spot') return new SpotLight()
  if (lightType === 'point') return new PointLight()
  return lightType === 'ambient' ? new AmbientLight() : new LightProbe()
}

function setLight(placed: Light, light: SceneLight, colorSpace: PredefinedColorSpace): void {
  const { intensity = 100, color = '#ffffff', coneAngle = 90, coneFeather = 50, falloff = 'none' } = light
  placed.castShadow = light.castsShadows === true && !(placed instanceof AmbientLight)
  if (placed instanceof LightProbe) return
  placed.color.copy(new Color().setRGB(...hexColorIn(color, colorSpace, [1, 1, 1]), SRGBColorSpace))
  placed.intensity = (intensity / 100) * FULL_LIGHT
  if (placed instanceof SpotLight) {
    // The engine counts from the axis to the edge: a cone of 90 degrees becomes π/4.
    placed.angle = radians(coneAngle) / 2
    placed.penumbra = coneFeather / 100
  }
  if (placed instanceof SpotLight || placed instanceof PointLight) {
    // Turns off the engine's own fading with distance, so that the entry in falloffs decides it.
    placed.decay = 0
    const { radius = 0, falloffDistance = 0 } = light
    falloffs.set(placed, { kind: falloff, radius, distance: falloffDistance })
  }
}
