/*
 * Turns a container's lists into maps by property, so that evaluation can look up a lane or driver
 * without searching. `laneIndexOf` builds the maps on first request and holds them weakly by
 * container; `keysMoving` reads the finished index. The index shares its lanes and keys with the
 * container and copies none of them, so it must be treated as read-only.
 */
import { isTransformProperty } from '@quobrix/agent-core/catalogue/properties'
import { groupBy } from '@/base/group-by'
import type {
  DiscreteLane,
  ItemKeyframes,
  KeyframeLane,
  LayerBehaviour,
  PropertyExpression,
  PropertyLink,
  VectorLane,
  VectorProperty,
} from '@/document/records'
import { isVectorProperty, VECTOR_COMPONENTS, vectorPropertyOf } from '../properties/vector-components'

/** A container's lanes and drivers by property; empty lanes and drivers that are off are left out. */
export interface LaneIndex {
  lanes: ReadonlyMap<string, KeyframeLane>
  vectors: ReadonlyMap<VectorProperty, VectorLane>
  discrete: ReadonlyMap<string, DiscreteLane>
  /**
   * One link a property: the first that is on.
   */
  links: ReadonlyMap<string, PropertyLink>
  expressions: ReadonlyMap<string, PropertyExpression>
  /**
   * Unlike links and expressions, a property keeps all of its enabled behaviours.
   */
  behaviours: ReadonlyMap<string, readonly LayerBehaviour[]>
  /** Numbers of the transform that have keys. */
  transformLanes: readonly KeyframeLane[]
  /** What links, behaviours and expressions drive. */
  driven: ReadonlySet<string>
}

/**
 * Held weakly, so an index can go when its container does. A container changed in place would go
 * on getting its old index.
 */
const indexes = new WeakMap<ItemKeyframes, LaneIndex>()

/** Made once for a container: containers are replaced, never changed. */
export function laneIndexOf(container: ItemKeyframes): LaneIndex {
  const known = indexes.get(container)
  if (known) return known
  const index = indexLanes(container)
  indexes.set(container, index)
  return index
}

/** The keys of every lane that moves the property: its own, and those of its vector or its components. */
export function keysMoving(index: LaneIndex, property: string): (readonly { readonly frame: number }[])[] {
  // For `scale` this looks at the vector lane and at `width` and `height`; for `width` at its own
  // lane and at the vector lane of `scale`.
  const components = isVectorProperty(property) ? VECTOR_COMPONENTS[property] : [property]
  const vector = isVectorProperty(property) ? property : vectorPropertyOf(property)
  const lanes = [vector && index.vectors.get(vector), ...components.map((key) => index.lanes.get(key))]
  return lanes.flatMap((lane) => (lane ? [lane.keyframes] : []))
}

function indexLanes(container: ItemKeyframes): LaneIndex {
  const links = firstEnabled(container.propertyLinks)
  const expressions = firstEnabled(container.expressions)
  const enabled = container.behaviours?.filter((behaviour) => behaviour.enabled) ?? []
  const behaviours = groupBy(enabled, ({ targetProperty }) => targetProperty)
  const driven = new Set([...links.keys(), ...expressions.keys(), ...behaviours.keys()])
  // A behaviour that follows a path can also turn the layer along it. It targets `position`, so
  // rotation has to be marked as driven separately.
  const follows = behaviours
    .get('position')
    ?.some((behaviour) => behaviour.type === 'follow-path' && behaviour.orientToPath)
  if (follows) driven.add('rotation')
  // Built first because `transformLanes` is picked from this map and so leaves out empty and
  // repeated lanes too.
  const lanes = lanesByProperty(container.properties)
  return {
    lanes,
    vectors: lanesByProperty(container.vectorProperties),
    discrete: lanesByProperty(container.discreteProperties),
    links,
    expressions,
    behaviours,
    transformLanes: [...lanes.values()].filter((lane) => isTransformProperty(lane.property)),
    driven,
  }
}

/**
 * When two lanes with keys name the same property, the later one wins.
 */
function lanesByProperty<Lane extends { property: string; keyframes: readonly unknown[] }>(
  lanes: readonly Lane[] | undefined,
): Map<Lane['property'], Lane> {
  const keyed = lanes?.filter((lane) => lane.keyframes.length > 0) ?? []
  return new Map(keyed.map((lane) => [lane.property, lane]))
}

/**
 * The first driver that is on wins, the reverse of lanes. If the first link of `x` is off and the
 * second on, the second is taken.
 */
function firstEnabled<Driver extends { targetProperty: string; enabled: boolean }>(
  drivers: readonly Driver[] | undefined,
): Map<string, Driver> {
  const byProperty = new Map<string, Driver>()
  for (const driver of drivers ?? []) {
    if (driver.enabled && !byProperty.has(driver.targetProperty)) {
      byProperty.set(driver.targetProperty, driver)
    }
  }
  return byProperty
}
