/*
 * Draws the markers as flags, handles their press, drag and click, and hangs the markers panel on
 * the selected one. Markers and selection come from their stores; flags are rendered for the shown
 * frame range, thinned when there are too many, and for the selected marker wherever it is. The
 * selected flag hands its element to the popover through a ref, and a double click sets the open
 * state that the popover reads. Releasing a press either moves the playhead or writes the marker's
 * new frame.
 */
import { memo, type PointerEvent, type Ref, useCallback, useState } from 'react'
import { parentOf } from '@/base/known-elements'
import { startPointerDrag } from '@/base/pointer-drag'
import { useStore } from '@/base/use-store'
import { moveMarker } from '@/document/core/marker-commands'
import { MarkersStore } from '@/document/core/markers-store'
import { activeTimelineEnd } from '@/document/core/open-timeline'
import { SelectionStore } from '@/document/core/selection-store'
import type { Marker } from '@/document/records'
import { markerName } from '@/editing/interaction/marker-name'
import { useTimelineSnapping } from '@/editing/interaction/snapping'
import type { FrameRange } from '@/editing/records'
import { Popover, PopoverAnchor, PopoverContent } from '@/ui/kit/popover'
import { useTranslate } from '@/ui/kit/use-translate'
import { goToFrame } from '@/ui/shell/editor/transport'
import { startEdgeScroll } from '../viewport/edge-scroll'
import { frameToPixels, pixelsToFrame } from '../viewport/scale'
import { useShownFrames } from '../viewport/shown-frames'
import { timelineView } from '../viewport/timeline-view'
import { MarkerPanelStore } from './marker-panel-store'
import { markerTooltip } from './marker-text'
import { MarkersPanel } from './markers-panel'

interface MarkerFlagProps {
  marker: Marker
  name: string
  isSelected: boolean
  flagRef?: Ref<HTMLButtonElement>
  onPress(event: PointerEvent<HTMLElement>, marker: Marker): void
  onOpen(markerId: string): void
}

/** Stands in the ruler's content layer, so that a zoom moves it without drawing it again. */
const MarkerFlag = memo(function MarkerFlag(props: MarkerFlagProps) {
  const { marker, name, isSelected, flagRef, onPress, onOpen } = props
  const translate = useTranslate()
  const { id, frame, durationInFrames = 0, color, clipId } = marker
  return (
    <div
      className="quobrix-marker"
      data-selected={isSelected}
      style={{
        color,
        left: `calc(${frame} * var(--timeline-percent-per-frame))`,
        width: `calc(${durationInFrames} * var(--timeline-percent-per-frame))`,
      }}
    >
      {durationInFrames > 0 && <span className="quobrix-marker-span" />}
      <button
        type="button"
        ref={flagRef}
        className="quobrix-marker-flag"
        data-marker-id={id}
        data-tooltip={markerTooltip(marker, name, translate)}
        data-tooltip-side="bottom"
        aria-label={name}
        aria-pressed={isSelected}
        onPointerDown={(event) => onPress(event, marker)}
        onDoubleClick={(event) => {
          event.stopPropagation()
          onOpen(id)
        }}
      >
        <svg width="10" height="12" viewBox="0 0 10 12" aria-hidden="true">
          <path d="M1.5 0.75h7a.75.75 0 0 1 .75.75v6.2L5 11.25.75 7.7V1.5a.75.75 0 0 1 .75-.75Z" />
          {clipId && <circle cx="5" cy="4" r="1.5" />}
        </svg>
      </button>
    </div>
  )
})

const DRAG_THRESHOLD_PX = 3
/** The beats of a whole film hide each other: where there are more, only the topmost in each place is drawn. */
const MOST_FLAGS = 1000

/** The flags in the ruler's content layer. A double click opens the markers panel beside its flag. */
export function MarkerFlags() {
  const translate = useTranslate()
  const markers = useStore(MarkersStore, (state) => state.markers)
  const selectedId = useStore(SelectionStore, (state) => state.selectedMarkerId)
  const shownFrames = useShownFrames()
  // State and not a plain ref, so that the popover renders again when another flag's element
  // arrives.
  const [selectedFlag, setSelectedFlag] = useState<HTMLElement | null>(null)
  // The press callback made from this is created once: onPress keeps its identity, and memo can
  // skip the flags whose other props are unchanged.
  const { calculateSnap } = useTimelineSnapping({ start: 0, end: activeTimelineEnd() }, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: snapping reads the timeline as it is at each call
  const press = useCallback(
    (event: PointerEvent<HTMLElement>, marker: Marker) => startMarkerDrag(event, marker, calculateSnap),
    [],
  )
  const shown = markersInView(markers, shownFrames)
  return (
    <>
      {markers.map((marker, at) => {
        const isSelected = marker.id === selectedId
        // Skipped here and not filtered beforehand, so that `at` stays the place in the whole
        // list: the marker at index 4 is named with 5 even when the four before it are out of
        // view. The selected one is kept, since the popover and a running drag need its element.
        if (!isSelected && !shown.has(marker)) return null
        return (
          <MarkerFlag
            key={marker.id}
            marker={marker}
            name={markerName(marker, at + 1, translate)}
            isSelected={isSelected}
            flagRef={isSelected ? setSelectedFlag : undefined}
            onPress={press}
            onOpen={openMarker}
          />
        )
      })}
      <MarkerPopover flag={selectedFlag} />
    </>
  )
}

/**
 * Picks the markers that touch the shown range, both ends included, and thins them above the
 * limit. The set holds the marker objects themselves, so it must be asked with objects from the
 * same list.
 */
function markersInView(markers: readonly Marker[], { start, end }: FrameRange): ReadonlySet<Marker> {
  const inView = markers.filter(
    ({ frame, durationInFrames = 0 }) => frame <= end && frame + durationInFrames >= start,
  )
  if (inView.length <= MOST_FLAGS) return new Set(inView)
  // In places of 2, 4, 8… frames, so that the same flags stay at the next steps of a zoom.
  const placeFrames = 2 ** Math.ceil(Math.log2((end - start) / MOST_FLAGS))
  // With 6000 frames shown, 6000 / 1000 = 6, whose log2 of about 2.58 rounds up to 3, so a place
  // is 8 frames wide: markers at 16 and 23 share place 2, one at 24 is in place 3. A marker with a
  // length is its own key and is therefore not thinned out.
  const placeOf = (marker: Marker) =>
    marker.durationInFrames ? marker : Math.floor(marker.frame / placeFrames)
  // A later entry replaces an earlier one under the same key, so the last marker in list order
  // wins its place.
  return new Set(new Map(inView.map((marker) => [placeOf(marker), marker])).values())
}

/**
 * Selects as well as opens, because the popover is anchored to the selected marker's flag and
 * stays closed without one.
 */
function openMarker(markerId: string): void {
  SelectionStore.getState().selectMarker(markerId)
  MarkerPanelStore.setState({ isOpen: true })
}

/**
 * Without a flag nothing is shown, whatever the store says. That check leaves isOpen itself alone.
 */
function MarkerPopover({ flag }: { flag: HTMLElement | null }) {
  const translate = useTranslate()
  const { isOpen } = useStore(MarkerPanelStore, (state) => state)
  return (
    <Popover
      open={isOpen && flag !== null}
      onOpenChange={(open) => MarkerPanelStore.setState({ isOpen: open })}
    >
      {flag && <PopoverAnchor virtualRef={{ current: flag }} />}
      <PopoverContent
        aria-label={translate('timeline.markers.title')}
        className="quobrix-markers-popover"
        side="top"
      >
        <MarkersPanel />
      </PopoverContent>
    </Popover>
  )
}

/**
 * Selects the marker and lets it go with the pointer; its new frame is written on release. A click brings the playhead.
 */
function startMarkerDrag(
  press: PointerEvent<HTMLElement>,
  marker: Marker,
  snap: (frame: number, length: number) => { snappedFrame: number },
): void {
  // Other buttons are let through before anything is stopped or selected.
  if (press.button !== 0) return
  press.stopPropagation()
  SelectionStore.getState().selectMarker(marker.id)
  const flag = parentOf(press.currentTarget)
  // A press at 400 with a scroll of 1000 gives 1400. If the pane then scrolls to 1050 under a
  // still pointer, the distance is 50.
  const startX = press.clientX + timelineView().scrollLeft
  let frame = marker.frame
  let hasMoved = false

  // Also handed to the edge scroll, and so asks for nothing of an event but its clientX.
  const move = ({ clientX }: { clientX: number }) => {
    const distance = clientX + timelineView().scrollLeft - startX
    hasMoved ||= Math.abs(distance) >= DRAG_THRESHOLD_PX
    if (!hasMoved) return
    // Counted from the marker's stored frame each time and not added up move by move, so rounding
    // does not pile up. The frame is held at 0 or above before snapping and again after it.
    const wanted = Math.max(0, marker.frame + Math.round(pixelsToFrame(distance)))
    frame = Math.max(0, Math.round(snap(wanted, marker.durationInFrames ?? 0).snappedFrame))
    // The flag's `left` still follows the stored frame, so only the difference is translated.
    flag.style.translate = `${frameToPixels(frame - marker.frame)}px`
  }
  const edges = startEdgeScroll(move)
  startPointerDrag(press, {
    move(event) {
      move(event)
      // Waits for the threshold, so that a plain click near an edge does not set the timeline
      // scrolling.
      if (hasMoved) edges.follow(event)
    },
    end() {
      // A press that never went 3 px is a click. A drag that comes back to its first frame writes
      // nothing and leaves the playhead alone.
      if (!hasMoved) goToFrame(marker.frame)
      else if (frame !== marker.frame) moveMarker(marker.id, frame)
    },
    leave() {
      edges.stop()
      // Kept on, the translate would be added to the position from the newly written frame and
      // count the drag twice.
      flag.style.translate = ''
    },
  })
}
