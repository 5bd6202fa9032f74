import { shortTextHash } from '@/base/text-hash'
import type { SubjectMatte, TimelineItem, VisionJob, VisionWork } from '../records'
import { getGpuEffect } from './effect-registry'
import { enclosingGroup, isGroupController, itemEnd } from './item-rules'
import { clipSourceSeconds } from './source-window'

const SEGMENTATION_MODEL = 'sam2.1-tiny-512-fp16'

/** Raise it when stored mattes of persons and subjects no longer fit. */
const MATTE_VERSION = 1

/** Equal for all pieces of one source. */
export function matteSourceKey(item: TimelineItem): string {
  return item.originId ?? item.id
}

/** Ids of all pieces of the items that others take as matte or effect input; they are never drawn as layers. */
export function matteSourceIds(items: readonly TimelineItem[]): Set<string> {
  const itemById = new Map(items.map((item) => [item.id, item]))
  const keys = new Set<string>()
  for (const item of items) {
    for (const sourceId of consumedIds(item)) {
      const source = itemById.get(sourceId)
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
  if (!source || isShownAt(source, frame)) return source
  const key = matteSourceKey(source)
  return items.find((item) => matteSourceKey(item) === key && hasPicture(item) && isShownAt(item, frame))
}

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
  const own = orderOf(layer)
  return items
    .filter(
      (item) => item.type === 'video' && item.subjectMatte && isShownAt(item, frame) && orderOf(item) > own,
    )
    .sort((a, b) => orderOf(a) - orderOf(b))[0]
}

export interface DrawingGroups {
  groupOf(itemId: string): TimelineItem | undefined
  /** Bottom first. */
  layersOf(groupId: string): readonly TimelineItem[]
}

/** Who draws inside which group; null without groups. */
export function drawingGroups(
  items: readonly TimelineItem[],
  {
    isDrawn,
    isGroupDrawn,
    orderOf,
  }: {
    isDrawn(item: TimelineItem): boolean
    isGroupDrawn(group: TimelineItem): boolean
    orderOf(item: TimelineItem): number
  },
): DrawingGroups | null {
  if (!items.some(isGroupController)) return null
  const itemById = new Map(items.map((item) => [item.id, item]))
  const groupByItem = new Map<string, TimelineItem>()
  const layersByGroup = new Map<string, TimelineItem[]>()
  for (const item of items) {
    const group = isDrawn(item) && enclosingGroup(item, itemById, isGroupDrawn)
    if (!group) continue
    groupByItem.set(item.id, group)
    const layers = layersByGroup.get(group.id)
    if (layers) layers.push(item)
    else layersByGroup.set(group.id, [item])
  }
  for (const layers of layersByGroup.values()) layers.sort((a, b) => orderOf(b) - orderOf(a))
  return {
    groupOf: (itemId) => groupByItem.get(itemId),
    layersOf: (groupId) => layersByGroup.get(groupId) ?? [],
  }
}

/** The work behind a video's subject matte; its stored result is found by the key. */
export function segmentationJobFor(item: TimelineItem, fps: number): VisionJob | undefined {
  const { subjectMatte: matte, mediaId } = item
  if (item.type !== 'video' || !mediaId || !matte || !isUsableMatte(matte)) return undefined
  const { start, end } = clipSourceSeconds(item, fps)
  if (matte.kind === 'object') {
    const job: VisionWork = {
      op: 'sam',
      model: SEGMENTATION_MODEL,
      start,
      end,
      fps: item.sourceFps ?? fps,
      at: matte.at ?? start,
      ...(matte.box ? { box: matte.box } : { point: matte.point!, candidate: matte.candidate ?? 0 }),
      ...(matte.strokes?.length && { strokes: matte.strokes }),
    }
    return { mediaId, key: `matte-object-${shortTextHash(JSON.stringify(job))}`, job }
  }
  const job: VisionWork = {
    op: 'matte',
    kind: matte.kind,
    start,
    end,
    ...(matte.kind === 'subject' && matte.point && { point: matte.point, at: matte.at ?? start }),
  }
  return { mediaId, key: `matte-${matte.kind}-${shortTextHash(JSON.stringify([MATTE_VERSION, job]))}`, job }
}

function isUsableMatte(matte: SubjectMatte): boolean {
  if (matte.kind === 'object') return matte.box !== undefined || matte.point !== undefined
  return matte.kind === 'person' || matte.kind === 'subject'
}

function consumedIds(item: TimelineItem): string[] {
  const effectInputs = (item.effects ?? []).flatMap(({ enabled, effect }) => {
    const inputs = enabled === false ? undefined : getGpuEffect(effect.gpuEffectType)?.custom?.inputs
    return (inputs ?? []).filter((input) => input.consume).map((input) => String(effect.params[input.name]))
  })
  return [item.sceneInputs?.matte?.itemId, item.trackMatte?.itemId, ...effectInputs].filter(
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

function isShownAt(item: TimelineItem, frame: number): boolean {
  return frame >= item.from && frame < itemEnd(item)
}
