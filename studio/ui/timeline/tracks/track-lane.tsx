import { memo, type PointerEvent, useCallback, useMemo, useState } from 'react'
import { flushSync } from 'react-dom'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem, Track } from '@/document/records'
import { queryIntervalIndex } from '@/editing/interaction/timeline-indexes'
import { TimelineClipView } from '../clips/clip-view'
import { ClipRowCanvas } from '../clips/row-canvas'
import { LaneTransitions } from '../transitions/lane-transitions'
import { useContentPixelsPerSecond } from '../viewport/content-zoom'
import { pixelsToFrame } from '../viewport/scale'
import { useShownFrames } from '../viewport/shown-frames'
import { contentLayer, contentX } from '../viewport/timeline-view'
import { useGradualClips } from './gradual-clips'
import { isTrackDisabled } from './track-commands'

/** With more in view a canvas draws the clips; those that a person works with stay components. */
const MOST_COMPONENTS = 80
const COMPACT_WIDTH_PX = 28
const NONE: ReadonlySet<string> = new Set()

interface TrackLaneProps {
  track: Track
  isLocked: boolean
  isFirstAudio: boolean
  laneCount: number
}

export const TrackLane = memo(function TrackLane(props: TrackLaneProps) {
  const { track, isLocked, isFirstAudio, laneCount } = props
  const { id, height } = track
  const shown = useShownFrames()
  const items = useStore(ItemsStore, (state) => state.itemsByTrackId.get(id))
  const inView = useMemo(() => queryIntervalIndex(items, shown), [items, shown])
  const isCrowded = inView.length > MOST_COMPONENTS
  const [hoveredId, setHoveredId] = useState<string | null>(null)
  const { components, painted } = useDrawnClips(inView, isCrowded, hoveredId)
  const drawn = useGradualClips(components, shown, laneCount)
  const fps = useStore(useTimelineStore, (state) => state.fps)
  const pixelsPerFrame = useContentPixelsPerSecond() / fps
  const rowState = { trackLocked: isLocked, trackHidden: isTrackDisabled(track) }

  const noteHover = useCallback((itemId: string, isHovered: boolean) => {
    setHoveredId((current) => (isHovered ? itemId : current === itemId ? null : current))
  }, [])
  const findPainted = ({ clientX }: PointerEvent) => {
    const frame = Math.floor(pixelsToFrame(contentX(clientX)))
    return queryIntervalIndex(painted, { start: frame, end: frame + 1 }).at(-1)?.id ?? null
  }
  const hoverPainted = (event: PointerEvent) => {
    if (event.buttons === 0 && isOnLane(event)) setHoveredId(findPainted(event))
  }
  /** A press that comes before its hover goes on to the clip itself. */
  const pressPainted = (event: PointerEvent) => {
    const itemId = isOnLane(event) && findPainted(event)
    if (!itemId) return
    event.stopPropagation()
    flushSync(() => setHoveredId(itemId))
    const clip = event.currentTarget.querySelector(`[data-item-id="${CSS.escape(itemId)}"]`)
    clip?.dispatchEvent(new PointerEvent('pointerdown', event.nativeEvent))
  }

  return (
    <div
      className="quobrix-track-lane"
      data-track-id={id}
      data-disabled={rowState.trackHidden || undefined}
      data-locked={isLocked || undefined}
      data-first-audio={isFirstAudio || undefined}
      style={{ height }}
      onPointerMove={isCrowded ? hoverPainted : undefined}
      onPointerDownCapture={isCrowded ? pressPainted : undefined}
    >
      <div className="quobrix-track-content" data-timeline-track-content-layer="" ref={contentLayer}>
        {isCrowded && <ClipRowCanvas items={painted} {...rowState} />}
        {drawn.map((item) => (
          <TimelineClipView
            key={item.id}
            item={item}
            isCompactWidth={item.durationInFrames * pixelsPerFrame < COMPACT_WIDTH_PX}
            isDetailEligible
            onHoverChange={noteHover}
            {...rowState}
          />
        ))}
        <LaneTransitions trackId={id} clips={inView} shown={shown} />
      </div>
    </div>
  )
})

/** In a crowded lane only the hovered and the selected clips are components. */
function useDrawnClips(
  inView: readonly TimelineItem[],
  isCrowded: boolean,
  hoveredId: string | null,
): { components: readonly TimelineItem[]; painted: readonly TimelineItem[] } {
  const selected = useStore(SelectionStore, (state) => (isCrowded ? state.selectedItemIdSet : NONE))
  return useMemo(() => {
    if (!isCrowded) return { components: inView, painted: [] }
    const selectedInView = inView.filter((item) => selected.has(item.id))
    const workedOn = new Set(selectedInView.length > MOST_COMPONENTS ? [] : selectedInView)
    const isComponent = (item: TimelineItem) => item.id === hoveredId || workedOn.has(item)
    return {
      components: inView.filter(isComponent),
      painted: inView.filter((item) => !isComponent(item)),
    }
  }, [inView, isCrowded, selected, hoveredId])
}

/** Not on a clip or another thing that lies over the lane. */
function isOnLane({ target, currentTarget }: PointerEvent): boolean {
  return target === currentTarget || (target as Element).matches('[data-timeline-track-content-layer]')
}
