/*
 * Works out which items serve others as matte, paint or effect input, and which piece or clip
 * stands for a source at a given frame. A cut leaves several items with one origin, so lookups go
 * from the id that was named to the key its pieces share, and from there to the piece that covers
 * the frame. Audio of the same origin is left out along the way, since it has no picture to give.
 */
import type { TimelineItem } from '../records'
import { getGpuEffect } from './effect-registry'
import { coversFrame, enclosingGroup } from './item-rules'

/** Equal for all pieces of one source. */
export function matteSourceKey(item: TimelineItem): string {
  // An item without an origin is its own source.
  return item.originId ?? item.id
}

/** Ids of all pieces of the items that others take as matte, paint or effect input; they are never drawn as layers. */
export function matteSourceIds(items: readonly TimelineItem[]): Set<string> {
  const keys = new Set<string>()
  // A timeline without takers ends here, before a map is built.
  const takers = items.filter(
    ({ sceneInputs, trackMatte, htmlPaint, effects }) => sceneInputs ?? trackMatte ?? htmlPaint ?? effects,
  )
  if (takers.length === 0) return keys
  const itemById = new Map(items.map((item) => [item.id, item]))
  for (const item of takers) {
    for (const sourceId of consumedIds(item)) {
      const source = itemById.get(sourceId)
      // Stores the key instead of the id, so pieces that nobody names are hidden as well. Ids that
      // are gone and items naming themselves add nothing.
      if (source && source !== item && !hangsOn(item, source, itemById)) keys.add(matteSourceKey(source))
    }
  }
  if (keys.size === 0) return keys
  const pieces = items.filter((item) => hasPicture(item) && keys.has(matteSourceKey(item)))
  return new Set(pieces.map((item) => item.id))
}

/** The piece that stands for a source at a timeline frame. */
export function matteSourceItemAt(
  items: readonly TimelineItem[],
  sourceId: string,
  frame: number,
): TimelineItem | undefined {
  const source = items.find((item) => item.id === sourceId)
  // The named piece goes first if it covers the frame; an unknown id gives undefined.
  if (!source || coversFrame(source, frame)) return source
  const key = matteSourceKey(source)
  // With pieces at 0–50 and 50–100, naming the first at frame 70 gives the second.
  return items.find((item) => matteSourceKey(item) === key && hasPicture(item) && coversFrame(item, frame))
}

/**
 * Gives the very item that was named, whatever the frame; an item naming itself has no source.
 */
export function trackMatteSourceOf(
  item: TimelineItem,
  items: readonly TimelineItem[],
): TimelineItem | undefined {
  const sourceId = item.trackMatte?.itemId
  return sourceId && sourceId !== item.id ? items.find((other) => other.id === sourceId) : undefined
}

/** The clip whose subject a layer stands behind or before. */
export function occlusionSourceAt(
  layer: TimelineItem,
  items: readonly TimelineItem[],
  orderOf: (item: TimelineItem) => number,
  frame: number,
): TimelineItem | undefined {
  if (!layer.occlusion) return undefined
  if (layer.occlusion.sourceId) return matteSourceItemAt(items, layer.occlusion.sourceId, frame)
  // A greater order lies lower, so the smallest order above `own` is the nearest clip below. The
  // filter makes a new array, so the sort leaves `items` alone.
  const own = orderOf(layer)
  return items
    .filter(
      (item) => item.type === 'video' && item.subjectMatte && coversFrame(item, frame) && orderOf(item) > own,
    )
    .sort((a, b) => orderOf(a) - orderOf(b))[0]
}

function consumedIds(item: TimelineItem): string[] {
  const effectInputs = (item.effects ?? []).flatMap(({ enabled, effect }) => {
    // An effect without the flag counts as enabled.
    const inputs = enabled === false ? undefined : getGpuEffect(effect.gpuEffectType)?.custom?.inputs
    // The effect's params hold the id of the layer under the name of the input.
    return (inputs ?? []).filter((input) => input.consume).map((input) => String(effect.params[input.name]))
  })
  const { sceneInputs, trackMatte, htmlPaint } = item
  return [sceneInputs?.matte?.itemId, trackMatte?.itemId, htmlPaint?.itemId, ...effectInputs].filter(
    (id) => id !== undefined,
  )
}

/** A layer cannot take away the group that draws it. */
function hangsOn(
  item: TimelineItem,
  source: TimelineItem,
  itemById: ReadonlyMap<string, TimelineItem>,
): boolean {
  return enclosingGroup(item, itemById, (group) => group === source) !== undefined
}

function hasPicture(item: TimelineItem): boolean {
  return item.type !== 'audio'
}
