import type { MotionLayerTrack, VectorProperty } from '@/document/records'

/** The two numbers that each vector property is made of; `scale` counts in percent of the size. */
export const VECTOR_COMPONENTS = {
  position: ['x', 'y'],
  scale: ['width', 'height'],
  anchor: ['anchorX', 'anchorY'],
} as const satisfies Record<VectorProperty, readonly [string, string]>

const VECTOR_OF_COMPONENT: ReadonlyMap<string, VectorProperty> = new Map(
  (Object.keys(VECTOR_COMPONENTS) as VectorProperty[]).flatMap((property) =>
    VECTOR_COMPONENTS[property].map((component) => [component, property] as const),
  ),
)

export function isVectorProperty(property: string): property is VectorProperty {
  return Object.hasOwn(VECTOR_COMPONENTS, property)
}

/** The vector property that a number belongs to; `x` belongs to `position`. */
export function vectorPropertyOf(component: string): VectorProperty | undefined {
  return VECTOR_OF_COMPONENT.get(component)
}

/** What a motion layer may key, and how its value joins the layer's own. */
export const MOTION_LAYER_BLENDS: ReadonlyMap<string, MotionLayerTrack['blend']> = new Map([
  ['x', 'add'],
  ['y', 'add'],
  ['rotation', 'add'],
  ['opacity', 'add'],
  ['width', 'multiply'],
  ['height', 'multiply'],
  ['anchorX', 'add'],
  ['anchorY', 'add'],
  ['cornerRadius', 'add'],
])

/** The value of a track that changes nothing. */
export const NEUTRAL_BLEND_VALUE: Record<MotionLayerTrack['blend'], number> = { add: 0, multiply: 1 }
