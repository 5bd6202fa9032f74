/*
 * Brings links, behaviours and expressions into one common shape, joins them into a graph of
 * single numbers, and searches that graph for loops. `driversOf` gathers the drivers of a
 * container, `channelGraphOf` splits their vectors into components and notes what each component
 * reads, and `cycleThrough` follows those reads until it meets its start again. Graph and search
 * form their keys with the same helper, which is why a property can be looked up however it was
 * written. Nothing is kept between calls.
 */
import { lookUp } from '@/base/known-entries'
import type { CompositionIndex } from '@/document/compositions/composition-rules'
import type { ItemKeyframes, LayerBehaviour, TimelineItem } from '@/document/records'
import { isVectorProperty, VECTOR_COMPONENTS } from '../properties/vector-components'
import { layerIndexOf, scanExpressionDependencies } from './expression-references'

export interface PropertyRef {
  itemId: string
  property: string
}

/** What drives a property, and all that it reads for that. */
export interface Driver extends PropertyRef {
  kind: 'link' | 'behaviour' | 'expression'
  sources: readonly PropertyRef[]
  /** x reads x and y reads y. */
  isPairwise: boolean
}

/** Where expressions look up layers by their names and numbers. */
export interface DriverScope {
  layers?: readonly TimelineItem[]
  compositions?: CompositionIndex
}

/** From each number of a layer, as `<item>/<property>`, to those that it reads. */
export type ChannelGraph = ReadonlyMap<string, ReadonlySet<string>>

const PATH_PROPERTIES = ['position', 'scale', 'anchor', 'rotation', 'layerScale', 'skew', 'skewAxis']

/** The enabled links, behaviours and expressions of a container. */
export function driversOf(keyframes: ItemKeyframes, scope: DriverScope = {}): Driver[] {
  const { itemId, propertyLinks = [], behaviours = [], expressions = [] } = keyframes
  const links = propertyLinks.map(
    ({ enabled, targetProperty, sourceItemId, sourceProperty }) =>
      enabled && {
        itemId,
        property: targetProperty,
        kind: 'link' as const,
        sources: [{ itemId: sourceItemId, property: sourceProperty }],
        isPairwise: isVectorProperty(targetProperty) && isVectorProperty(sourceProperty),
      },
  )
  const moves = behaviours.map(
    (behaviour) =>
      behaviour.enabled && {
        itemId,
        property: behaviour.targetProperty,
        kind: 'behaviour' as const,
        isPairwise: false,
        sources: behaviourSources(itemId, behaviour),
      },
  )
  const scripts = expressions.map(
    ({ enabled, targetProperty, source }) =>
      enabled && {
        itemId,
        property: targetProperty,
        kind: 'expression' as const,
        isPairwise: false,
        sources: expressionSources(source, scope),
      },
  )
  // Disabled entries were mapped to `false` above and drop out here, so they can't close a loop.
  return [...links, ...moves, ...scripts].filter((driver) => driver !== false)
}

/** All that a script reads of other layers, as far as their names are known. */
export function expressionSources(source: string, { layers, compositions }: DriverScope = {}): PropertyRef[] {
  return scanExpressionDependencies(source).flatMap((dependency): PropertyRef[] => {
    if (dependency.kind === 'item') return [dependency]
    if (dependency.kind === 'comp') return []
    const { comp, layer, property } = dependency
    // Without a composition name the script means the layers of the scope. If those aren't given,
    // the optional access below gives `undefined` and the reference is left out.
    const within = comp === undefined ? layers : compositionNamed(compositions, comp)?.layers
    const found = within?.[layerIndexOf(within, layer)]
    return found ? [{ itemId: found.id, property }] : []
  })
}

export function channelGraphOf(drivers: readonly Driver[]): ChannelGraph {
  const reads = new Map<string, Set<string>>()
  for (const driver of drivers) {
    const sources = driver.sources.map(channelsOf)
    for (const [at, channel] of channelsOf(driver).entries()) {
      // Several drivers may act on one number, so their sources add up in one set instead of
      // replacing each other.
      const known = reads.get(channel) ?? new Set()
      reads.set(channel, known)
      for (const channels of sources) {
        // Position linked to position makes a/x read b/x alone, not b/y. This relies on both
        // vectors listing their components in the same order. Otherwise each component reads all
        // channels of the source.
        for (const source of driver.isPairwise ? [channels[at]!] : channels) known.add(source)
      }
    }
  }
  return reads
}

/** The layers through which a property comes back to itself, from first to last; null without a loop. */
export function cycleThrough(graph: ChannelGraph, property: PropertyRef): string[] | null {
  // Each component is searched from anew, breadth first, so the loop returned is a shortest one
  // for the first component that has any.
  for (const start of channelsOf(property)) {
    const cameFrom = new Map<string, string>()
    const open = [start]
    for (let channel = open.shift(); channel !== undefined; channel = open.shift()) {
      for (const next of graph.get(channel) ?? []) {
        // Tested before the start could enter `cameFrom`; `itemsOnWay` relies on that to know
        // where to stop.
        if (next === start) return itemsOnWay(start, channel, cameFrom)
        // Passing over channels already met ends the search even when it runs into a loop that
        // doesn't contain the start.
        if (cameFrom.has(next)) continue
        cameFrom.set(next, channel)
        open.push(next)
      }
    }
  }
  return null
}

function itemsOnWay(start: string, last: string, cameFrom: ReadonlyMap<string, string>): string[] {
  const way = [start]
  // Walks back from the last channel to the start. For b/x reading a/x and a/x reading b/x, the
  // way is b/x, a/x, b/x, which gives b, a, b.
  for (let channel = last; channel !== start; channel = lookUp(cameFrom, channel)) way.unshift(channel)
  way.unshift(start)
  // Cuts at the first slash, so an item id must not contain one.
  const items = way.map((channel) => channel.slice(0, channel.indexOf('/')))
  // Neighbouring channels of one layer count once, but both ends stay, so a property that reads
  // itself still gives two entries.
  return items.filter((id, at) => at === 0 || at === items.length - 1 || id !== items[at - 1])
}

function channelsOf({ itemId, property }: PropertyRef): string[] {
  const parts = isVectorProperty(property) ? VECTOR_COMPONENTS[property] : [property]
  return parts.map((part) => `${itemId}/${part}`)
}

function behaviourSources(itemId: string, behaviour: LayerBehaviour): PropertyRef[] {
  switch (behaviour.type) {
    case 'spring-follow':
      return [
        { itemId: behaviour.sourceItemId, property: behaviour.sourceProperty ?? behaviour.targetProperty },
      ]
    case 'look-at':
      // The angle depends on where both layers stand, so the layer's own position is a source as
      // well.
      return [itemId, behaviour.sourceItemId].map((id) => ({ itemId: id, property: 'position' }))
    case 'follow-path':
      // Moving, turning or scaling the path's layer changes the way followed, so each of these
      // counts as read.
      return PATH_PROPERTIES.map((property) => ({ itemId: behaviour.pathItemId, property }))
    default:
      return []
  }
}

export function compositionNamed(compositions: CompositionIndex | undefined, name: string) {
  const entries = [...(compositions?.byId.values() ?? [])]
  // A name wins over an id, and the first entry wins among equal names.
  return entries.find((entry) => entry.name === name) ?? compositions?.byId.get(name)
}
