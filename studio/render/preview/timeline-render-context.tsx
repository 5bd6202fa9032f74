/*
 * Gives the views beneath a player one shared object with the keys, items, markers, canvas and
 * compositions of the timeline being played. The provider picks its keys from its props or the
 * live store, indexes them with the items by id, and builds a new object only when one of its
 * inputs changes. It also has the expression engine loaded when the keys or items need it, and
 * passes on whether it is ready.
 */
import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from 'react'
import { expressionRuntimeNeeds, loadExpressionEngine } from '@/animation/drivers/expressions'
import type { CompositionLookup } from '@/animation/records'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { layersInOrder } from '@/document/core/tracks'
import type { Canvas, ItemKeyframes, Marker, TimelineItem } from '@/document/records'

interface TimelineRenderState {
  keyframes: readonly ItemKeyframes[]
  getItemKeyframes(itemId: string): ItemKeyframes | undefined
  getItem(itemId: string): TimelineItem | undefined
  getItems(): readonly TimelineItem[]
  markers?: readonly Marker[]
  /** Until then expressions leave the keyed values. */
  expressionRuntimeReady: boolean
  /** Springs are stepped from frame to frame while keys and items stay the same. */
  behaviourSpringCache: Map<string, unknown>
  canvas?: Canvas
  compositions?: CompositionLookup
}

interface TimelineRenderContextProps {
  keyframes: readonly ItemKeyframes[]
  items?: readonly TimelineItem[]
  markers?: readonly Marker[]
  canvas?: Canvas
  /** Those of the player around it when left out. */
  compositions?: CompositionLookup
  /** The open timeline's keys, where it has any. */
  preferLiveStoreKeyframes?: boolean
  children: ReactNode
}

const TimelineRenderContext = createContext<TimelineRenderState | null>(null)
/**
 * One shared array, so that leaving out the items doesn't look like a change at each render, which
 * would rebuild the state and lose the spring cache.
 */
const NO_ITEMS: readonly TimelineItem[] = []

/** What views beneath a player read of the timeline that it plays. */
export function useTimelineRenderContext(): TimelineRenderState | null {
  // Null when there is no provider above.
  return useContext(TimelineRenderContext)
}

export function TimelineRenderContextProvider({
  keyframes: given,
  items = NO_ITEMS,
  markers,
  canvas,
  compositions,
  preferLiveStoreKeyframes = false,
  children,
}: TimelineRenderContextProps) {
  // Read from the provider further out, so a nested player inherits its compositions unless it is
  // given its own.
  const outer = useTimelineRenderContext()
  const live = useStore(KeyframesStore, (state) => state.keyframes)
  const tracks = useStore(ItemsStore, (state) => state.tracks)
  // An empty live store falls back to the given keys, even when live ones are preferred.
  const keyframes = preferLiveStoreKeyframes && live.length > 0 ? live : given
  const expressionRuntimeReady = useExpressionRuntime(keyframes, items)
  const shownCompositions = compositions ?? outer?.compositions
  // The spring cache is made afresh with the state, so no spring goes on from values stepped with
  // earlier keys or items. Callers must keep arrays and objects stable between renders, or it is
  // emptied each time.
  const state = useMemo<TimelineRenderState>(() => {
    const keyframesById = new Map(keyframes.map((container) => [container.itemId, container]))
    const itemById = new Map(items.map((item) => [item.id, item]))
    return {
      keyframes,
      getItemKeyframes: (itemId) => keyframesById.get(itemId),
      getItem: (itemId) => itemById.get(itemId),
      // Sorted when asked for, by the tracks of the items store.
      getItems: () => layersInOrder(items, tracks),
      markers,
      expressionRuntimeReady,
      behaviourSpringCache: new Map(),
      canvas,
      compositions: shownCompositions,
    }
  }, [keyframes, items, tracks, markers, expressionRuntimeReady, canvas, shownCompositions])
  return <TimelineRenderContext value={state}>{children}</TimelineRenderContext>
}

function useExpressionRuntime(keyframes: readonly ItemKeyframes[], items: readonly TimelineItem[]): boolean {
  // The value itself is never read; setting it causes the render in which the readiness is asked
  // for again.
  const [, setLoaded] = useState(false)
  // True is taken as ready. On false the effect loads the engine, and until then the context
  // reports false.
  const isReady = expressionRuntimeNeeds(keyframes, items)
  useEffect(() => {
    if (!isReady) void loadExpressionEngine().then(() => setLoaded(true))
  }, [isReady])
  return isReady
}
