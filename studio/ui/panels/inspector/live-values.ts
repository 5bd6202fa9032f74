import { useMemo, useSyncExternalStore } from 'react'
import type { SessionContext } from '@/animation/records'
import { propertyValueAt } from '@/animation/values/property-values'
import { builtFrom } from '@/base/built-from'
import { tellView } from '@/base/late-views'
import { patchItem } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { MarkersStore } from '@/document/core/markers-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { openEvaluationSession, openExpressionContext } from '@/editing/keys/evaluation-context'
import type { PropertyValue } from '@/editing/records'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'

/** Values from outside React: a view that reads them draws again only when they have changed. */
interface LiveValueSource<Snapshot> {
  getSnapshot(): Snapshot
  subscribe(listener: () => void): () => void
}

type ItemValues = readonly (PropertyValue | undefined)[]

/** While it plays, numbers that change with every frame cannot be read anyway. */
const PLAYING_INTERVAL_MS = 100

/** What each item has at the playhead, with all that drives it and what is being dragged. */
export function useLiveValues(itemIds: readonly string[], property: string): ItemValues {
  const source = useMemo(() => createLiveValueSource(itemIds, property), [itemIds, property])
  return useSyncExternalStore(source.subscribe, source.getSnapshot)
}

/** Several values of one item. */
export function useLiveProperties(itemId: string, properties: readonly string[]): ItemValues {
  const list = properties.join('\n')
  const source = useMemo(
    () => createSource(() => (list ? list.split('\n') : []).map((property) => liveValueOf(itemId, property))),
    [itemId, list],
  )
  return useSyncExternalStore(source.subscribe, source.getSnapshot)
}

/** Anything plain that a view works out of the moment that is shown. */
export function useAtPlayhead<Value extends string | number | boolean>(read: () => Value): Value {
  return useSyncExternalStore(followShownMoment, read)
}

function createLiveValueSource(itemIds: readonly string[], property: string): LiveValueSource<ItemValues> {
  return createSource(() => itemIds.map((id) => liveValueOf(id, property)))
}

function createSource(read: () => ItemValues): LiveValueSource<ItemValues> {
  const readOnce = builtFrom(() => [shownMoment()], read)
  let snapshot: ItemValues = []
  return {
    getSnapshot() {
      const next = readOnce()
      const isSame = next.length === snapshot.length && next.every((value, at) => value === snapshot[at])
      if (!isSame) snapshot = next
      return snapshot
    },
    subscribe: followShownMoment,
  }
}

/** One value as the fields show it. */
export function liveValueOf(itemId: string, property: string): PropertyValue | undefined {
  return propertyValueAt(itemId, property, shownMoment()) as PropertyValue | undefined
}

const listeners = new Set<() => void>()
let stopFollowing = () => {}

/** All sources share one subscription to the stores. */
function followShownMoment(listener: () => void): () => void {
  if (listeners.size === 0) stopFollowing = followStores()
  listeners.add(listener)
  return () => {
    listeners.delete(listener)
    if (listeners.size === 0) stopFollowing()
  }
}

function followStores(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const tell = () => {
    clearTimeout(timer)
    timer = undefined
    for (const listener of [...listeners]) tellView(listener)
  }
  const releases = [
    ItemsStore.subscribe(tell),
    KeyframesStore.subscribe(tell),
    PreviewOverrideStore.subscribe(({ preview }, previous) => preview !== previous.preview && tell()),
    PlaybackStore.subscribe(({ currentFrame, isPlaying }, previous) => {
      if (currentFrame === previous.currentFrame && isPlaying === previous.isPlaying) return
      if (isPlaying) timer ??= setTimeout(tell, PLAYING_INTERVAL_MS)
      else tell()
    }),
  ]
  return () => {
    clearTimeout(timer)
    for (const release of releases) release()
  }
}

let shown: { inputs: readonly unknown[]; context: SessionContext } | null = null

/** One context for all fields, until a store changes. */
function shownMoment(): SessionContext {
  const { currentFrame } = PlaybackStore.getState()
  const { preview } = PreviewOverrideStore.getState()
  const inputs = [
    currentFrame,
    preview,
    ItemsStore.getState().items,
    KeyframesStore.getState().keyframes,
    MarkersStore.getState().markers,
  ]
  if (shown && inputs.every((input, at) => input === shown?.inputs[at])) return shown.context
  const stored = openExpressionContext(currentFrame)
  const context: SessionContext = {
    ...stored,
    getItem(id) {
      const item = stored.getItem(id)
      const { properties, crop } = preview[id] ?? {}
      return item && (properties || crop) ? patchItem(item, { ...properties, ...(crop && { crop }) }) : item
    },
    getPreviewTransform: (id) => preview[id]?.transform,
    session: openEvaluationSession(),
  }
  shown = { inputs, context }
  return context
}
