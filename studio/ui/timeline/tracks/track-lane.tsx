/*
 * Draws one track's lane: the clips in the shown range, their transitions and the media still
 * pending. The clips in view are split into those drawn as components and those painted on a
 * canvas. A painted clip has no element to take events, so the lane finds it by the pointer's
 * frame and makes it the hovered one, which brings it over to the components. The hovered id
 * therefore steers the split, and also which transitions keep a box in a crowded lane.
 */
import { memo, type PointerEvent, type ReactNode, useCallback, useMemo, useState } from 'react'
import { flushSync } from 'react-dom'
import { useStore } from '@/base/use-store'
import { queryIntervalIndex } from '@/document/core/interval-index'
import { ItemsStore } from '@/document/core/items-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem, Track, Transition } from '@/document/records'
import { useTimelineRowMeasure } from '@/editing/interaction/edit-previews'
import type { FrameRange } from '@/editing/records'
import { TimelineClipView } from '../clips/clip-view'
import { useSyncOffsets } from '../clips/linked-sync'
import { PendingMedia } from '../clips/pending-media'
import { previewedPlace } from '../clips/previewed-clip'
import { ClipRowCanvas } from '../clips/row-canvas'
import { LaneTransitions, useTransitionsInView } from '../transitions/lane-transitions'
import { useContentPixelsPerSecond } from '../viewport/content-zoom'
import { pixelsToFrame } from '../viewport/scale'
import { useShownFrames } from '../viewport/shown-frames'
import { contentLayer, contentX } from '../viewport/timeline-view'
import { useDrawnClips } from './drawn-clips'
import { isTrackDisabled } from './track-commands'

const COMPACT_WIDTH_PX = 28
/**
 * One shared array, so that the canvas gets the same prop on each render while no transitions are
 * painted.
 */
const NO_TRANSITIONS: readonly Transition[] = []

interface TrackLaneProps {
  track: Track
  isLocked: boolean
  isFirstAudio: boolean
}

export const TrackLane = memo(function TrackLane({ track, isLocked, isFirstAudio }: TrackLaneProps) {
  const { id, name, height } = track
  const shown = useShownFrames()
  const inView = useClipsInView(id, shown)
  const [hoveredId, setHoveredId] = useState<string | null>(null)
  const { components, painted } = useDrawnClips(inView, hoveredId)
  const hasPainted = painted.length > 0
  const transitions = useTransitionsInView(id, inView, shown)
  // Transitions can be painted only where there is a canvas. With no painted clips they stay
  // boxes, however many there are.
  const paintsTransitions = hasPainted && transitions.isCrowded
  const fps = useStore(useTimelineStore, (state) => state.fps)
  // At 60 pixels per second and 30 fps a frame is 2 pixels wide, so a clip of 13 frames (26
  // pixels) is compact and one of 14 (28 pixels) is not.
  const pixelsPerFrame = useContentPixelsPerSecond() / fps
  const syncOffsets = useSyncOffsets(components, fps)
  const rowState = { trackLocked: isLocked, trackHidden: isTrackDisabled(track) }

  // A clip that reports the end of its hover clears the id only if it is still the current one.
  // When the pointer goes from one clip to the next and the leave arrives last, the new hover
  // stands.
  const noteHover = useCallback((itemId: string, isHovered: boolean) => {
    setHoveredId((current) => (isHovered ? itemId : current === itemId ? null : current))
  }, [])
  // Looks for painted clips in the single frame under the pointer, with the end exclusive. Where
  // several overlap, the last one found is taken; over an empty stretch the result is null.
  const findPainted = ({ clientX }: PointerEvent) => {
    const frame = Math.floor(pixelsToFrame(contentX(clientX)))
    return queryIntervalIndex(painted, { start: frame, end: frame + 1 }).at(-1)?.id ?? null
  }
  // Moves with a button held are passed over, so a drag across the lane doesn't change which clip
  // is hovered.
  const hoverPainted = (event: PointerEvent) => {
    if (event.buttons === 0 && isOnLane(event)) setHoveredId(findPainted(event))
  }
  /** A press that comes before its hover goes on to the clip itself. */
  const pressPainted = (event: PointerEvent) => {
    // The press dispatched below passes through this capture handler too. Its target is then the
    // clip and not the lane, so it stops here and isn't sent round again.
    const itemId = isOnLane(event) && findPainted(event)
    if (!itemId) return
    // The first press ends here, in the capture phase. Otherwise handlers further on would get it
    // as a press on the empty lane, besides the one sent to the clip.
    event.stopPropagation()
    // The clip's element must exist before the query below runs. A plain state update could render
    // after this handler, and the query would find nothing.
    flushSync(() => setHoveredId(itemId))
    const clip = event.currentTarget.querySelector(`[data-item-id="${CSS.escape(itemId)}"]`)
    // The native event serves as the initial values, so the clip gets the same pointer, button,
    // modifiers and position as the first press.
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
      onPointerMove={hasPainted ? hoverPainted : undefined}
      onPointerDownCapture={hasPainted ? pressPainted : undefined}
    >
      <div className="quobrix-track-content" data-timeline-track-content-layer="" ref={contentLayer}>
        {hasPainted && (
          <ClipRowCanvas
            items={painted}
            transitions={paintsTransitions ? transitions.inView : NO_TRANSITIONS}
            {...rowState}
          />
        )}
        {components.length > 0 && (
          <ClipGrid label={name}>
            {components.map((item, at) => (
              <TimelineClipView
                key={item.id}
                item={item}
                fps={fps}
                trackName={name}
                linkedSyncOffset={syncOffsets[at] ?? null}
                isCompactWidth={item.durationInFrames * pixelsPerFrame < COMPACT_WIDTH_PX}
                isDetailEligible
                onHoverChange={noteHover}
                {...rowState}
              />
            ))}
          </ClipGrid>
        )}
        <PendingMedia trackId={id} />
        <LaneTransitions
          transitions={transitions.inView}
          isCrowded={paintsTransitions}
          hoveredClipId={hoveredId}
        />
      </div>
    </div>
  )
})

/** To a screen reader a row whose cells can be selected and have buttons of their own; it has no box. */
function ClipGrid({ label, children }: { label: string; children: ReactNode }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: clips lie where their time is
    <div className="quobrix-clip-grid" role="grid" aria-label={label} aria-multiselectable>
      {/* biome-ignore lint/a11y/useSemanticElements lint/a11y/useFocusableInteractive: its clips take the focus */}
      <div className="quobrix-clip-grid" role="row">
        {children}
      </div>
    </div>
  )
}

/** Not on a clip or another thing that lies over the lane. */
function isOnLane({ target, currentTarget }: PointerEvent): boolean {
  // The bare lane is two elements: the lane itself, where the handlers sit, and the content layer
  // stretched inside it.
  return target === currentTarget || (target as Element).matches('[data-timeline-track-content-layer]')
}

/** The clips of a track that show in the range, and those that a running edit brings there. */
function useClipsInView(trackId: string, shown: FrameRange): readonly TimelineItem[] {
  const items = useStore(ItemsStore, (state) => state.itemsByTrackId.get(trackId))
  const resting = useMemo(() => queryIntervalIndex(items, shown), [items, shown])
  // During an edit, picks the clips of this track that lie outside the range at rest but inside it
  // at their previewed place. Clips already in the range are passed over because the resting query
  // supplies them, which keeps a clip from being listed twice.
  const broughtIds = useTimelineRowMeasure((id) => {
    const item = ItemsStore.getState().itemById.get(id)
    if (item?.trackId !== trackId || isWithin(item, shown)) return false
    return isWithin(previewedPlace(item), shown)
  }, trackId)
  return useMemo(() => {
    // Returns the very same array when nothing is brought in, so that memos that depend on the
    // clips, such as the one for transitions, don't run again.
    if (broughtIds.size === 0) return resting
    return [...resting, ...(items ?? []).filter((item) => broughtIds.has(item.id))]
  }, [items, resting, broughtIds])
}

/**
 * Both ends are exclusive where they touch. For a range of 100 to 200, a clip from 90 that lasts
 * 10 frames ends at 100 and is out; with 11 frames it is in, and a clip from 200 is out.
 */
function isWithin(
  { from, durationInFrames }: Pick<TimelineItem, 'from' | 'durationInFrames'>,
  range: FrameRange,
) {
  return from < range.end && from + durationInFrames > range.start
}
