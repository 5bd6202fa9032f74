import { Fn, float, mrt, normalView, output, positionView, uniform, vec4 } from 'three/tsl'
import {
  BlendMode,
  CustomBlending,
  type MRTNode,
  OneFactor,
  OneMinusSrcAlphaFactor,
  ZeroFactor,
} from 'three/webgpu'

/** The textures of a scene's target that also tells where its surfaces lie. */
export const SURFACE_TEXTURES = ['output', 'aux'] as const

export interface SurfaceOutputs {
  outputs: MRTNode
  /** px, of the camera. */
  zoom: { value: number }
}

/**
 * Beside the colour: how many times larger than on the canvas the surface appears, and the x and y of
 * its normal towards the camera, weighted with its opacity, and how much of the picture it leaves empty.
 */
export function createSurfaceOutputs(): SurfaceOutputs {
  const zoom = uniform(1)
  const aux = Fn((_: object, { material }: { material: { name: string } }) => {
    // The sky is infinitely far away, but the engine draws it on a sphere about the camera.
    if (material.name === 'Background.material') return vec4(0)
    const towardsCamera = normalView.z.lessThan(0).select(float(-1), float(1))
    const facing = normalView.xy.mul(towardsCamera)
    return vec4(zoom.div(positionView.z.negate()), facing, 1).mul(output.a)
  })
  const outputs = mrt({ output, aux: aux({}) })
  outputs.setBlendMode('aux', premultipliedBlending())
  return { outputs, zoom }
}

/** The engine clears the alpha of all textures but the first to 1: surfaces take away from it. */
function premultipliedBlending(): BlendMode {
  const mode = new BlendMode(CustomBlending)
  mode.blendSrc = OneFactor
  mode.blendDst = OneMinusSrcAlphaFactor
  mode.blendSrcAlpha = ZeroFactor
  return mode
}
