import {
  createContext,
  startTransition,
  useContext,
  useLayoutEffect,
  useMemo,
  useState,
  useSyncExternalStore,
} from 'react'
import type { SessionContext } from '@/animation/records'
import {
  distinctValuesAt,
  itemsStandingAt,
  propertyValueAt,
  type StandingItem,
} from '@/animation/values/property-values'
import { tellView } from '@/base/late-views'
import { useStore } from '@/base/use-store'
import { patchItem } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { MarkersStore } from '@/document/core/markers-store'
import { PlaybackStore } from '@/document/core/playback-store'
import type { TimelineItem } from '@/document/records'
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

/** Of more clips a panel draws bit by bit what has changed: all at once would hold the page. */
export const MANY_CLIPS = 500

/** The moment that all fields show of many clips; null where each follows its own values. */
export const LateMoment = createContext<SessionContext | null>(null)

/** After that long without another change, in ms, the fields of many clips tell what is tried out and played. */
const REST_MS = 150

/** The clips with the moment for `LateMoment`. Of many clips both come later, in a transition. */
export function useClipsInTurn(items: readonly TimelineItem[]) {
  const isMany = items.length >= MANY_CLIPS
  const keyframes = useStore(KeyframesStore, (state) => state.keyframes)
  const [shown, setShown] = useState(() => ({ items, moment: isMany ? shownMoment() : null }))
  if (!isMany && (shown.items !== items || shown.moment)) setShown({ items, moment: null })
  // biome-ignore lint/correctness/useExhaustiveDependencies: other keys are another moment
  useLayoutEffect(() => {
    if (!isMany) return
    let timer: ReturnType<typeof setTimeout> | undefined
    const show = () => {
      const moment = shownMoment()
      startTransition(() =>
        setShown((before) =>
          before.items === items && before.moment === moment ? before : { items, moment },
        ),
      )
    }
    const release = followShownMoment(() => {
      clearTimeout(timer)
      timer = setTimeout(show, REST_MS)
    })
    show()
    return () => {
      clearTimeout(timer)
      release()
    }
  }, [items, isMany, keyframes])
  return shown
}

/** What the items have at the playhead, each value once, with all that drives it and what is being dragged. */
export function useLiveValues(itemIds: readonly string[], property: string): ItemValues {
  const late = useContext(LateMoment)
  const source = useMemo(() => {
    const read = (moment: SessionContext) =>
      distinctValuesAt(shownItems(itemIds, moment), property, moment) as ItemValues
    if (late) {
      const values = read(late)
      return { getSnapshot: () => values, subscribe: () => () => {} }
    }
    return createSource(
      () => shownItems(itemIds, shownMoment()),
      () => read(shownMoment()),
    )
  }, [itemIds, property, late])
  return useSyncExternalStore(source.subscribe, source.getSnapshot)
}

/** Several values of one item. */
export function useLiveProperties(itemId: string, properties: readonly string[]): ItemValues {
  const list = properties.join('\n')
  const source = useMemo(
    () =>
      createSource(shownMoment, () =>
        (list ? list.split('\n') : []).map((property) => liveValueOf(itemId, property)),
      ),
    [itemId, list],
  )
  return useSyncExternalStore(source.subscribe, source.getSnapshot)
}

/** Anything plain that a view works out of the moment that is shown. */
export function useAtPlayhead<Value extends string | number | boolean>(read: () => Value): Value {
  return useSyncExternalStore(followShownMoment, read)
}

/** The values are read again once what they are made of is another. */
function createSource<Origin>(
  readOrigin: () => Origin,
  read: (origin: Origin) => ItemValues,
): LiveValueSource<ItemValues> {
  let known: { origin: Origin } | undefined
  let snapshot: ItemValues = []
  return {
    getSnapshot() {
      const origin = readOrigin()
      if (known?.origin === origin) return snapshot
      known = { origin }
      const next = read(origin)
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

const standing = new WeakMap<readonly string[], { moment: SessionContext; items: readonly StandingItem[] }>()

/** Found once for all fields of the same clips; the same list while nothing of them moves. */
function shownItems(itemIds: readonly string[], moment: SessionContext): readonly StandingItem[] {
  const known = standing.get(itemIds)
  if (known?.moment === moment) return known.items
  const items = itemsStandingAt(itemIds, moment)
  const isSame =
    known?.moment.canvas === moment.canvas &&
    items.every(({ atRest, preview }, at) => {
      const before = known.items[at]
      return atRest && atRest === before?.atRest && preview === before.preview
    })
  standing.set(itemIds, { moment, items: isSame ? known.items : items })
  return isSame ? known.items : items
}
