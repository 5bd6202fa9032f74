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
  /** Only surfaces between these depths are drawn, in px from the camera. */
  nearest: { value: number }
  farthest: { value: number }
}

/**
 * Beside the colour: how many times larger than on the canvas the surface appears, and the x and y of
 * its normal towards the camera, weighted with its opacity, and how much of the picture it leaves empty.
 */
export function createSurfaceOutputs(): SurfaceOutputs {
  const [zoom, nearest, farthest] = [uniform(1), uniform(0), uniform(1)]
  const aux = Fn((_: object, { material }: { material: { name: string } }) => {
    // The sky is infinitely far away, but the engine draws it on a sphere about the camera.
    if (material.name === 'Background.material') return vec4(0)
    // Pixels belong to one side of a cut as a whole: shared ones would let the background through.
    const depth = positionView.z.negate()
    depth.lessThan(nearest).or(depth.greaterThanEqual(farthest)).discard()
    const towardsCamera = normalView.z.lessThan(0).select(float(-1), float(1))
    const facing = normalView.xy.mul(towardsCamera)
    return vec4(zoom.div(depth), facing, 1).mul(output.a)
  })
  const outputs = mrt({ output, aux: aux({}) })
  outputs.setBlendMode('aux', premultipliedBlending())
  return { outputs, zoom, nearest, farthest }
}

/** The engine clears the alpha of all textures but the first to 1: surfaces take away from it. */
function premultipliedBlending(): BlendMode {
  const mode = new BlendMode(CustomBlending)
  mode.blendSrc = OneFactor
  mode.blendDst = OneMinusSrcAlphaFactor
  mode.blendSrcAlpha = ZeroFactor
  return mode
}
