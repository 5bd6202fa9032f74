import { reference, uniform, vec3, vec4 } from 'three/tsl'
import {
  type LightingModel,
  type Material,
  type MeshStandardMaterial,
  MeshStandardNodeMaterial,
  type Node,
  type NodeMaterial,
} from 'three/webgpu'
import { materialDefaults } from '../run/materials'
import type { SurfaceMaterial } from './records'
import { shininessExponent } from './surface-material'

/** How much of its light a material takes. */
interface LightShares {
  diffuse: number
  specular: number
  ambient: number
}

/** With these settings a model looks as its file has it. */
const USUAL = materialDefaults()

const sharesOf = new WeakMap<Material, LightShares>()
/** One set of nodes for all materials, so that they go on sharing their programs. */
const [diffuse, specular, ambient] = (['diffuse', 'specular', 'ambient'] as const).map((light) =>
  uniform(1).onObjectUpdate(({ material }) => sharesOf.get(material!)?.[light] ?? 1),
)

/** Makes a material of a model follow the settings of its layer. */
export function followLayer(material: NodeMaterial): void {
  // Others show their colours whatever the light.
  if (!(material instanceof MeshStandardNodeMaterial)) return
  const createModel = material.setupLightingModel.bind(material)
  material.setupLightingModel = () => {
    const model = createModel()
    const addIndirect = model.indirect.bind(model)
    // All lights have shone on the surface by then.
    model.indirect = (builder) => {
      const { reflectedLight } = builder.context as Parameters<LightingModel['direct']>[0]
      scale(diffuse, reflectedLight.directDiffuse)
      scale(specular, reflectedLight.directSpecular, model.clearcoatSpecularDirect, model.sheenSpecularDirect)
      addIndirect(builder)
      scale(ambient, reflectedLight.indirectDiffuse, reflectedLight.indirectSpecular)
      scale(ambient, model.clearcoatSpecularIndirect, model.sheenSpecularIndirect)
    }
    return model
  }
}

function scale(share: Node | undefined, ...lights: readonly (Node | null)[]): void {
  for (const light of lights) (light as Node<'vec3'> | null)?.mulAssign(share as Node<'float'>)
}

/** Answers what the settings make of the material's own metalness and roughness. */
export function setLayerLight(
  material: NodeMaterial,
  settings: SurfaceMaterial,
  opacity: number,
): { metalness: number; roughness: number } {
  sharesOf.set(material, {
    diffuse: settings.diffuse / USUAL.diffuse,
    specular: settings.specularIntensity / USUAL.specularIntensity,
    ambient: settings.ambient / USUAL.ambient,
  })
  setShadowLight(material, settings.lightTransmission / 100, opacity)
  return { metalness: settings.metal / USUAL.metal, roughness: roughnessOf(settings) / roughnessOf(USUAL) }
}

/** Whose highlight is as wide as that of flat layers. */
function roughnessOf({ specularShininess }: SurfaceMaterial): number {
  return (2 / (shininessExponent(specularShininess) + 2)) ** (1 / 4)
}

/** Lets light through into the shadow; what is opaque keeps the engine's own black one. */
function setShadowLight(material: NodeMaterial, transmission: number, opacity: number): void {
  const isClear = transmission > 0 || opacity < 1
  if (isClear !== Boolean(material.castShadowNode)) {
    material.castShadowNode = isClear ? shadowLight(material) : null
    material.needsUpdate = true
  }
  Object.assign(material.userData, { transmission, layerOpacity: opacity })
}

function shadowLight(material: NodeMaterial): Node {
  const part = (field: string, type: string) => reference(field, type, material) as unknown as Node<'vec4'>
  const share = (field: string) => reference(field, 'float', material.userData)
  const { color, map } = material as unknown as Partial<MeshStandardMaterial>
  const own = color ? part('color', 'color').rgb : vec3(1)
  const tint = map ? own.mul(part('map', 'texture').rgb) : own
  return vec4(tint.mul(share('transmission')), share('layerOpacity'))
}
