/*
 * Works out which properties of a layer get a lane, in which groups the lanes stand and how high
 * the row will be. `listedProperties` first joins the numbers of keyed vectors and then applies
 * the filter; `laneGroupsOf` sorts a list of properties into groups and marks each as open or
 * closed. `estimateLayerRowHeight` runs both in that order and adds up pixels. The functions keep
 * no state, so the caller passes in the keys, the filter and the opened groups.
 */
import { parsePropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import { VECTOR_COMPONENTS } from '@/animation/properties/vector-components'
import type { ItemKeyframes, TimelineItem, VectorKeyframe, VectorProperty } from '@/document/records'
import { findKeyframeLane } from '@/editing/keys/lanes'
import { proceduralBandsByProperty } from '@/ui/timeline/keyframes/procedural-bands'
import { groupKeyframeProperties, type KeyRowGroup } from '@/ui/timeline/keyframes/property-groups'

export type PropertyFilter = 'keyframed' | 'all'

/** A vector that is shown in one lane, under the name of its first number. */
export interface VectorPairRow {
  property: VectorProperty
  primary: string
  secondary: string
  keyframes: readonly VectorKeyframe[]
}

/** By group id; a group that is missing is open. */
export type ExpandedGroups = Readonly<Record<string, boolean>>

export const LANE_HEIGHT_PX = 30
const GROUP_HEADER_HEIGHT_PX = 22
/** What every layer has needs no heading. */
const HEADERLESS_GROUPS: ReadonlySet<string> = new Set(['transform'])

const VECTOR_PAIRS = Object.entries(VECTOR_COMPONENTS).map(([property, [primary, secondary]]) => ({
  property: property as VectorProperty,
  primary,
  secondary,
}))

/** The vectors whose numbers share a lane. */
export function vectorPairsOf(
  { type }: Pick<TimelineItem, 'type'>,
  itemKeyframes: ItemKeyframes | undefined,
): VectorPairRow[] {
  // On these layers no numbers are joined, even if vector keys exist.
  if (type === 'audio' || type === 'adjustment') return []
  return VECTOR_PAIRS.flatMap((pair) => {
    const lane = itemKeyframes?.vectorProperties?.find(({ property }) => property === pair.property)
    return lane ? { ...pair, keyframes: lane.keyframes } : []
  })
}

/** Those of the properties that have a lane of their own. */
export function listedProperties(
  item: TimelineItem,
  itemKeyframes: ItemKeyframes | undefined,
  properties: readonly string[],
  filter: PropertyFilter,
): string[] {
  // A pair counts only if its first number is among the properties. Otherwise dropping the second
  // would leave the vector without a lane: `['y']` alone stays `['y']`.
  const pairs = vectorPairsOf(item, itemKeyframes).filter(({ primary }) => properties.includes(primary))
  const joined = new Set(pairs.map(({ secondary }) => secondary))
  // This comes before the filter, so a keyed position is one lane under 'all' as well.
  const listed = properties.filter((property) => !joined.has(property))
  if (filter === 'all') return listed
  const bands = proceduralBandsByProperty(item.motionModifiers ?? [], item.durationInFrames, item.from)
  const { propertyLinks = [], expressions = [], behaviours = [] } = itemKeyframes ?? {}
  // A property can move without keys of its own, through a link, an expression or a behaviour, and
  // still counts as 'keyframed'.
  const driven = new Set(
    [...propertyLinks, ...expressions, ...behaviours].map(({ targetProperty }) => targetProperty as string),
  )
  return listed.filter(
    (property) =>
      bands.has(property) || driven.has(property) || findKeyframeLane(itemKeyframes, property) !== null,
  )
}

export function laneGroupsOf(properties: readonly string[], expandedGroups: ExpandedGroups) {
  return groupKeyframeProperties(properties).map((group: KeyRowGroup) => {
    const hasHeader = !HEADERLESS_GROUPS.has(group.id)
    // A group without a heading ignores a stored `false`, since there would be nothing to click to
    // open it again.
    return { ...group, hasHeader, isOpen: !hasHeader || (expandedGroups[group.id] ?? true) }
  })
}

/** px of a layer's lanes, known before they are drawn. */
export function estimateLayerRowHeight(
  item: TimelineItem,
  itemKeyframes: ItemKeyframes | undefined,
  properties: readonly string[],
  filter: PropertyFilter,
  expandedGroups: ExpandedGroups,
): number {
  const groups = laneGroupsOf(listedProperties(item, itemKeyframes, properties, filter), expandedGroups)
  const laneCount = groups.reduce((sum, group) => sum + (group.isOpen ? group.properties.length : 0), 0)
  // A closed group keeps its heading, so it still adds 22 px while its lanes add none.
  const headerCount = groups.filter(({ hasHeader }) => hasHeader).length
  // A row without lanes still takes the height of one. Two open lanes and one heading give 30 * 2
  // + 22 = 82.
  return Math.max(LANE_HEIGHT_PX, LANE_HEIGHT_PX * laneCount + GROUP_HEADER_HEIGHT_PX * headerCount)
}

/** A path has lanes for each of its points: only those that are keyed or picked are listed, else the first's. */
export function visibleVertexProperties(
  properties: readonly string[],
  itemKeyframes: ItemKeyframes | undefined,
  selectedVertexIndices: ReadonlySet<number>,
): string[] {
  const vertexOf = (property: string) => {
    const parsed = parsePropertyKey(property)
    return parsed?.kind === 'pathVertex' ? parsed.index : null
  }
  const isKeyed = (property: string) => findKeyframeLane(itemKeyframes, property) !== null
  // Only keys on points matter here; a key on `x` does not hide the first point.
  const isAnyKeyed = properties.some((property) => vertexOf(property) !== null && isKeyed(property))
  // The set may be empty when points are keyed but none is picked; the keyed ones then pass
  // through `isKeyed` below.
  const shown = selectedVertexIndices.size > 0 || isAnyKeyed ? selectedVertexIndices : new Set([0])
  return properties.filter((property) => {
    const index = vertexOf(property)
    return index === null || shown.has(index) || isKeyed(property)
  })
}
