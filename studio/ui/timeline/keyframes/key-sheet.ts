import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { transitionSpansForClip } from '@/document/core/transition-rules'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import type { FrameRange, KeyframeRef } from '@/editing/records'
import { type KeyMeta, planSelectedKeyframeMove } from './key-moves'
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
  const keysByProperty = new Map(rows.map(({ property, keys }) => [property, keys]))
  let metaById: KeySheet['metaById'] | undefined
  const sheet: KeySheet = {
    item,
    keyframes,
    rows,
    keysByProperty,
    // Most edits of very many keys leave none selected, and nobody asks for one by its id.
    get metaById() {
      metaById ??= metasOf(rows)
      return metaById
    },
  }
  latest = { inputs, sheet }
  return sheet
}

function metasOf(rows: readonly KeyRow[]): ReadonlyMap<string, KeyMeta> {
  const metas = new Map<string, KeyMeta>()
  for (const { property, keys } of rows) {
    for (const keyframe of keys) metas.set(keyframe.id, { property, keyframe })
  }
  return metas
}

/** Sooner than `metaById`, which holds all of them. */
export function findKeyMeta({ rows }: KeySheet, keyframeId: string): KeyMeta | undefined {
  for (const { property, keys } of rows) {
    const keyframe = keys.find(({ id }) => id === keyframeId)
    if (keyframe) return { property, keyframe }
  }
  return undefined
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
  for (const { property, keys } of sheet.rows) {
    const proxy = axisProxyOf(property)
    if (!proxy || isVectorSeparated(sheet.keyframes, proxy.property)) continue
    // Both rows hold the same keys then, or one has none.
    const partners = sheet.keysByProperty.get(proxy.partner) ?? []
    for (const [at, { id }] of partners.length > 0 ? keys.entries() : []) {
      if (all.has(id)) all.add(partners[at]!.id)
    }
  }
  return all
}

/** How these keys move together, and the keys that stay. */
export function planSheetMove(
  sheet: KeySheet,
  movingIds: ReadonlySet<string>,
  lockedProperties: ReadonlySet<string>,
) {
  const { item, rows, metaById, keysByProperty } = sheet
  return {
    standing: rows.map(({ property, keys }) => ({
      property,
      keys: keys.filter(({ id }) => !movingIds.has(id)),
    })),
    planMove: planSelectedKeyframeMove({
      selectedIds: movingIds,
      metaById,
      isLocked: (property) => lockedProperties.has(property),
      keysByProperty,
      totalFrames: item.durationInFrames,
      blockedRanges: blockedRangesOf(item),
    }),
  }
}

/** Where transitions cover the clip, in its own frames. */
export function blockedRangesOf(item: TimelineItem): FrameRange[] {
  return transitionSpansForClip(item.id, item, TransitionsStore.getState().transitions).map(
    ({ start, end }) => ({ start, end }),
  )
}
