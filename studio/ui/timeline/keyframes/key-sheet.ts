import { groupBy } from '@/base/group-by'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { transitionSpansForClip } from '@/document/core/transition-rules'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import type { FrameRange, KeyframeRef } from '@/editing/records'
import type { KeyMeta } from './key-moves'
import { axisProxyOf, isVectorSeparated, type KeyRow, keyRowsOf, type RowKey } from './key-rows'

/** A clip's keys as the editor handles them. */
export interface KeySheet {
  item: TimelineItem
  keyframes: ItemKeyframes | undefined
  rows: readonly KeyRow[]
  metaById: ReadonlyMap<string, KeyMeta>
  keysByProperty: ReadonlyMap<string, readonly RowKey[]>
}

let latest: { inputs: readonly unknown[]; sheet: KeySheet } | null = null

/** The same until the clip, its keys or the canvas change. */
export function openKeySheet(itemId: string | null): KeySheet | null {
  const item = itemId === null ? undefined : ItemsStore.getState().itemById.get(itemId)
  if (!item) return null
  const keyframes = KeyframesStore.getState().getKeyframesForItem(item.id)
  const canvas = openTimelineCanvas()
  const inputs = [item, keyframes, canvas.width, canvas.height, canvas.fps]
  if (latest && inputs.every((input, at) => input === latest?.inputs[at])) return latest.sheet
  const rows = keyRowsOf(item, keyframes, canvas)
  const metaById = new Map(
    rows.flatMap(({ property, keys }) =>
      keys.map((keyframe) => [keyframe.id, { property, keyframe }] as const),
    ),
  )
  const keysByProperty = new Map(rows.map(({ property, keys }) => [property, keys]))
  latest = { inputs, sheet: { item, keyframes, rows, metaById, keysByProperty } }
  return latest.sheet
}

export function refsOf({ item, metaById }: KeySheet, ids: Iterable<string>): KeyframeRef[] {
  return [...ids].flatMap((keyframeId) => {
    const meta = metaById.get(keyframeId)
    return meta ? { itemId: item.id, property: meta.property, keyframeId } : []
  })
}

/** With the keys of the other axis, which go along in time unless the axes are separated. */
export function withPartnerKeys(sheet: KeySheet, ids: Iterable<string>): Set<string> {
  const all = new Set(ids)
  const metas = [...all].flatMap((id) => sheet.metaById.get(id) ?? [])
  for (const [property, own] of groupBy(metas, (meta) => meta.property)) {
    const proxy = axisProxyOf(property)
    if (!proxy || isVectorSeparated(sheet.keyframes, proxy.property)) continue
    const frames = new Set(own.map(({ keyframe }) => keyframe.frame))
    for (const { id, frame } of sheet.keysByProperty.get(proxy.partner) ?? []) {
      if (frames.delete(frame)) all.add(id)
    }
  }
  return all
}

/** Where transitions cover the clip, in its own frames. */
export function blockedRangesOf(item: TimelineItem): FrameRange[] {
  return transitionSpansForClip(item.id, item, TransitionsStore.getState().transitions).map(
    ({ start, end }) => ({ start, end }),
  )
}
