import { isTransformProperty } from '@quobrix/agent-core/catalogue/properties'
import { lookUp } from '@/base/known-entries'
import type { CompositionIndex } from '@/document/compositions/composition-rules'
import { patchItem } from '@/document/core/item-patch'
import { referencedItemIds } from '@/document/core/item-rules'
import { layersInOrder } from '@/document/core/tracks'
import type { ItemKeyframes, PropertyExpression, PropertyLink, TimelineItem, Track } from '@/document/records'
import { isVectorProperty } from '../properties/vector-components'
import type { GetItem, GetKeyframes } from '../records'
import { cameraSchedule } from '../values/camera-schedule'
import { channelGraphOf, cycleThrough, type Driver, type DriverScope, driversOf } from './driver-graph'

/** The other layer already hangs on this one, so that binding this one to it would close a loop. */
export function dependsThroughParentsOrLinks(
  itemId: string,
  otherId: string,
  getItem: GetItem,
  getKeyframes: GetKeyframes,
): boolean {
  const hangsOn = (id: string) => [
    ...directSources(id, getItem, getKeyframes),
    getItem(id)?.trackFollow?.clipId ?? '',
  ]
  return reachable([otherId], hangsOn).has(itemId)
}

/** All layers that move this one, at any remove. */
export function layersBehind(
  itemId: string,
  scene: { getItem: GetItem; getKeyframes: GetKeyframes; getItems?(): readonly TimelineItem[] },
): string[] {
  // Put in order only for a script that names one.
  const scope: DriverScope = {
    get layers() {
      return scene.getItems?.()
    },
  }
  const behind = reachable([itemId], (id) => directSources(id, scene.getItem, scene.getKeyframes, scope))
  behind.delete(itemId)
  return [...behind]
}

/** This layer already follows the other through its parents. */
export function isParentedTo(itemId: string, otherId: string, getItem: GetItem): boolean {
  return parentIdsOf(itemId, getItem).has(otherId)
}

/** Its parent, that one's parent, and so on. */
export function parentIdsOf(itemId: string, getItem: GetItem): Set<string> {
  const parentOf = (id: string) => getItem(id)?.transformParent?.parentItemId
  const parents = reachable([itemId], (id) => [parentOf(id) ?? ''])
  parents.delete(itemId)
  return parents
}

/** The other layer already moves this one by links or its rig; as its parent it would count twice. */
export function drivesTransformElsewhere(
  itemId: string,
  otherId: string,
  getItem: GetItem,
  getKeyframes: GetKeyframes,
): boolean {
  const links = getKeyframes(itemId)?.propertyLinks ?? []
  const isLinked = links.some(
    ({ enabled, sourceItemId, targetProperty }) =>
      enabled &&
      sourceItemId === otherId &&
      (isVectorProperty(targetProperty) || isTransformProperty(targetProperty)),
  )
  return isLinked || rigParentsOf(getItem(itemId)).includes(otherId)
}

/** The layers through which such a link would lead back to its target; null when it may be made. */
export function findLinkCycle(
  targetItemId: string,
  targetProperty: string,
  sourceItemId: string,
  sourceProperty: string,
  keyframes: readonly ItemKeyframes[],
): string[] | null {
  const target = { itemId: targetItemId, property: targetProperty }
  const link: Driver = {
    ...target,
    kind: 'link',
    sources: [{ itemId: sourceItemId, property: sourceProperty }],
    isPairwise: isVectorProperty(targetProperty) && isVectorProperty(sourceProperty),
  }
  const others = keyframes
    .flatMap((container) => driversOf(container))
    .filter(
      (driver) =>
        driver.kind !== 'link' || driver.itemId !== targetItemId || driver.property !== targetProperty,
    )
  return cycleThrough(channelGraphOf([...others, link]), target)
}

export function containerDrivers(keyframes: ItemKeyframes): {
  expressions: readonly PropertyExpression[]
  links: readonly PropertyLink[]
} {
  return { expressions: keyframes.expressions ?? [], links: keyframes.propertyLinks ?? [] }
}

/** The layers that the container's drivers read. */
export function dependencySources(keyframes: ItemKeyframes, scope?: DriverScope): string[] {
  const ids = driversOf(keyframes, scope).flatMap(({ sources }) => sources.map(({ itemId }) => itemId))
  return [...new Set(ids)].filter((id) => id !== keyframes.itemId)
}

export interface AnimationDiagnosis {
  kind: Driver['kind']
  code: 'dependency_cycle' | 'missing_reference'
  itemId: string
  property: string
  cycle?: string[]
}

/** Drivers that read themselves in the end, and those that read layers which are gone. */
export function diagnoseAnimationGraph(
  keyframes: readonly ItemKeyframes[],
  exists: (itemId: string) => boolean,
  layers: readonly TimelineItem[],
  compositions?: CompositionIndex,
): AnimationDiagnosis[] {
  const drivers = keyframes.flatMap((container) => driversOf(container, { layers, compositions }))
  const graph = channelGraphOf(drivers)
  return drivers.flatMap(({ itemId, property, kind, sources }): AnimationDiagnosis[] => {
    const cycle = cycleThrough(graph, { itemId, property })
    if (cycle) return [{ kind, code: 'dependency_cycle', itemId, property, cycle }]
    const isLost = sources.some((source) => !exists(source.itemId))
    return isLost ? [{ kind, code: 'missing_reference', itemId, property }] : []
  })
}

/** The other layers that must be there for the chosen ones to move, and to be seen, as they do. */
export function renderDependencyIds(
  items: readonly TimelineItem[],
  keyframes: readonly ItemKeyframes[],
  chosenIds: readonly string[],
  timelineFrame: number,
  tracks: readonly Track[] = [],
): string[] {
  const itemById = new Map(items.map((item) => [item.id, item]))
  const containerById = new Map(keyframes.map((container) => [container.itemId, container]))
  const layers = layersInOrder(items, tracks)
  const needed = reachable(chosenIds, (id) =>
    directSources(
      id,
      (itemId) => itemById.get(itemId),
      (itemId) => containerById.get(itemId),
      { layers },
    ),
  )
  const camera = [...needed].some((id) => itemById.get(id)?.threeD)
    ? cameraSchedule(tracks, items)(timelineFrame)
    : null
  if (camera) needed.add(camera)
  for (const id of chosenIds) needed.delete(id)
  return [...needed].filter((id) => itemById.has(id))
}

/** The other layers that the chosen ones hang on or that hang on them, through any between. */
export function boundLayerIds(
  items: readonly TimelineItem[],
  keyframes: readonly ItemKeyframes[],
  chosenIds: readonly string[],
): string[] {
  const namedBy = layerNamer(items, keyframes)
  const sources = items.map(({ id }) => [id, namedBy(id)] as const)
  const bound = new Map(sources.map(([id, named]) => [id, [...named]]))
  for (const [id, named] of sources) for (const source of named) lookUp(bound, source).push(id)
  return othersReached(chosenIds, (id) => bound.get(id) ?? [])
}

/** The other layers that the chosen ones hang on, through any between. */
export function layersNeededBy(
  chosenIds: readonly string[],
  { items, keyframes }: { items: readonly TimelineItem[]; keyframes: readonly ItemKeyframes[] },
): string[] {
  return othersReached(chosenIds, layerNamer(items, keyframes))
}

/** Tells the layers that one names, be it as a parent, a matte or the source of a driver. */
function layerNamer(
  items: readonly TimelineItem[],
  keyframes: readonly ItemKeyframes[],
): (itemId: string) => string[] {
  const itemById = new Map(items.map((item) => [item.id, item]))
  const containerById = new Map(keyframes.map((container) => [container.itemId, container]))
  return (itemId) => {
    const item = itemById.get(itemId)
    if (!item) return []
    const sources = directSources(
      itemId,
      (id) => itemById.get(id),
      (id) => containerById.get(id),
      { layers: items },
    )
    // A sound lands with a layer without hanging on it.
    const named = referencedItemIds(patchItem(item, { alignedTo: undefined }))
    return [...sources, ...named].filter((id) => itemById.has(id))
  }
}

function othersReached(chosenIds: readonly string[], next: (id: string) => string[]): string[] {
  const chosen = new Set(chosenIds)
  return [...reachable(chosenIds, next)].filter((id) => !chosen.has(id))
}

/** What a layer reads itself: its parents, its rig and what its drivers name. */
function directSources(
  itemId: string,
  getItem: GetItem,
  getKeyframes: GetKeyframes,
  scope?: DriverScope,
): string[] {
  const item = getItem(itemId)
  const keyframes = getKeyframes(itemId)
  const { ik } = item?.rig ?? {}
  return [
    item?.transformParent?.parentItemId ?? '',
    ...rigParentsOf(item),
    ...(ik ? [ik.targetItemId, ik.tipItemId] : []),
    ...(keyframes ? dependencySources(keyframes, scope) : []),
  ]
}

function rigParentsOf(item: TimelineItem | undefined): string[] {
  return (item?.rig?.parents ?? []).map(({ binding }) => binding.parentItemId)
}

function reachable(startIds: readonly string[], next: (id: string) => readonly string[]): Set<string> {
  const met = new Set(startIds)
  for (const id of met) {
    for (const other of next(id)) if (other) met.add(other)
  }
  return met
}
