import type { SceneLight, SurfaceMaterial } from './records'

/** How a surface takes light at a frame. */
export interface SurfaceShading {
  /** `catcher` shows only the shadows that fall on it; `dark` is a lit surface that no light reaches. */
  kind: 'unlit' | 'lit' | 'catcher' | 'dark'
  lights: readonly SceneLight[]
  /** Casts shadows without being seen. */
  castsOnly: boolean
  castsShadow: boolean
  receivesShadow: boolean
}

export function surfaceShading(
  { castsShadows, acceptsShadows, acceptsLights }: SurfaceMaterial,
  trackOrder: number,
  placed: readonly SceneLight[],
): SurfaceShading {
  const lights = placed.filter((light) => reaches(light, trackOrder))
  const castsOnly = castsShadows === 'only'
  const castsShadow = castsShadows !== 'off' && placed.some((light) => light.castsShadows)
  const receivesShadow = acceptsShadows !== 'off' && lights.some((light) => light.castsShadows)
  const look = { lights, castsOnly, castsShadow, receivesShadow }
  if (placed.length === 0) return { ...look, kind: 'unlit', castsShadow: false, receivesShadow: false }
  if (acceptsShadows === 'only') return { ...look, kind: 'catcher' }
  if (acceptsLights) return { ...look, kind: lights.length > 0 ? 'lit' : 'dark' }
  return { ...look, kind: 'unlit', receivesShadow: false }
}

/** A light may shine on the layers below its own alone; a smaller order lies higher. */
function reaches(light: SceneLight, trackOrder: number): boolean {
  return !light.affectsLayersBelow || trackOrder > light.trackOrder
}
