import { materialOpacity, output, vec4 } from 'three/tsl'
import {
  CustomBlending,
  MeshPhysicalNodeMaterial,
  type NodeMaterial,
  OneFactor,
  OneMinusSrcAlphaFactor,
} from 'three/webgpu'

export interface Glass {
  /** How many px a unit of the model takes: thick glass swallows light by the length of its way. */
  setScale(scale: number): void
}

/** Makes materials that light passes through show the layers behind the scene, too, and not black. */
export function glassIn(materials: readonly NodeMaterial[]): Glass[] {
  return materials.flatMap((material) => {
    if (!(material instanceof MeshPhysicalNodeMaterial) || !(material.transmission > 0)) return []
    // What the glass mirrors lies on top of what shows through, however clear it is.
    material.transparent = true
    material.blending = CustomBlending
    material.blendSrc = OneFactor
    material.blendDst = OneMinusSrcAlphaFactor
    const light = output.rgb.mul(materialOpacity)
    const cover = output.a.max(light.r).max(light.g).max(light.b).min(1)
    material.outputNode = vec4(light, cover)
    const { attenuationDistance } = material
    return [
      {
        setScale: (scale) => {
          material.attenuationDistance = attenuationDistance * scale
        },
      },
    ]
  })
}
