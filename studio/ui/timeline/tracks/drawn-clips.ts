import { useEffect, useLayoutEffect, useMemo, useReducer, useRef } from 'react'
import { useStore } from '@/base/use-store'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { SelectionStore } from '@/document/core/selection-store'
import { TimelineZoomStore } from '@/document/core/zoom-store'
import type { TimelineItem } from '@/document/records'
import { pixelsToFrame } from '../viewport/scale'
import { timelineView } from '../viewport/timeline-view'

/** Of all lanes together. With more in view a canvas draws the clips; those that a person works with stay components. */
const MOST_COMPONENTS = 240
/** Of one lane, of few and of many. */
const LANE_COMPONENTS = { most: 40, fewest: 12 }
/** Of one lane; more would show as a hitch. */
const NEW_COMPONENTS_A_FRAME = 6

const NONE: ReadonlySet<string> = new Set()
const NO_CLIPS: readonly TimelineItem[] = []

interface DrawnClips {
  components: readonly TimelineItem[]
  /** On a canvas: those of a crowded lane, and in others those that still wait to become components. */
  painted: readonly TimelineItem[]
}

/** How a lane draws the clips in and near its view. */
export function useDrawnClips(inView: readonly TimelineItem[], hoveredId: string | null): DrawnClips {
  const limit = useStore(ItemsStore, ({ tracks }) =>
    Math.max(LANE_COMPONENTS.fewest, Math.min(LANE_COMPONENTS.most, MOST_COMPONENTS / tracks.length)),
  )
  const isCrowded = inView.length > limit
  const selected = useStore(SelectionStore, (state) => (isCrowded ? state.selectedItemIdSet : NONE))
  const wanted = useMemo(() => {
    if (!isCrowded) return inView
    const selectedInView = inView.filter((clip) => selected.has(clip.id))
    const isFew = selectedInView.length <= limit
    return inView.filter((clip) => clip.id === hoveredId || (isFew && selected.has(clip.id)))
  }, [inView, isCrowded, limit, selected, hoveredId])
  const components = useGradually(wanted, hoveredId)
  const painted = useMemo(() => {
    if (components === inView) return NO_CLIPS
    const drawn = new Set(components)
    const others = inView.filter((clip) => !drawn.has(clip))
    return isCrowded || others.some(isOnScreen) ? others : NO_CLIPS
  }, [components, inView, isCrowded])
  return { components, painted }
}

/** New clips become components a few a frame, and none while a zoom gesture runs. */
function useGradually(wanted: readonly TimelineItem[], hoveredId: string | null): readonly TimelineItem[] {
  const isZooming = useStore(TimelineZoomStore, (state) => state.isZoomInteracting)
  const drawn = useRef(NO_CLIPS)
  const [, drawMore] = useReducer((count: number) => count + 1, 0)
  const share = isZooming ? 0 : NEW_COMPONENTS_A_FRAME

  const drawnIds = new Set(drawn.current.map((clip) => clip.id))
  const waiting = wanted.filter((clip) => !drawnIds.has(clip.id) && clip.id !== hoveredId)
  const left = new Set(waiting.length > share ? nearestFirst(waiting).slice(share) : [])
  const next = left.size > 0 ? wanted.filter((clip) => !left.has(clip)) : wanted
  const isSame = next.length === drawn.current.length && next.every((clip, at) => clip === drawn.current[at])
  const components = isSame && next !== wanted ? drawn.current : next

  useLayoutEffect(() => {
    drawn.current = components
  }, [components])
  useEffect(() => {
    if (isZooming || components === wanted) return
    const request = requestAnimationFrame(drawMore)
    return () => cancelAnimationFrame(request)
  }, [isZooming, components, wanted])
  return components
}

function isOnScreen(clip: TimelineItem): boolean {
  const { scrollLeft, viewportWidth } = timelineView()
  return clip.from < pixelsToFrame(scrollLeft + viewportWidth) && itemEnd(clip) > pixelsToFrame(scrollLeft)
}

function nearestFirst(clips: readonly TimelineItem[]): TimelineItem[] {
  const { scrollLeft, viewportWidth } = timelineView()
  const middle = pixelsToFrame(scrollLeft + viewportWidth / 2)
  const distance = (clip: TimelineItem) => Math.max(clip.from - middle, middle - itemEnd(clip))
  return clips.toSorted((a, b) => distance(a) - distance(b))
}
