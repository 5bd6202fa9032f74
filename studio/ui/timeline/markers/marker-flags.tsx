import { type PointerEvent, useCallback } from 'react'
import { useStore } from '@/base/use-store'
import { MarkersStore } from '@/document/core/markers-store'
import { activeTimelineEnd } from '@/document/core/open-timeline'
import { SelectionStore } from '@/document/core/selection-store'
import type { Marker } from '@/document/records'
import { markerName } from '@/editing/interaction/marker-name'
import { useTimelineSnapping } from '@/editing/interaction/snapping'
import { Popover, PopoverAnchor, PopoverContent } from '@/ui/kit/popover'
import { useTranslate } from '@/ui/kit/use-translate'
import { startMarkerDrag } from './marker-drag'
import { MarkerFlag } from './marker-flag'
import { MarkerPanelStore } from './marker-panel-store'
import { MarkersPanel } from './markers-panel'

/** The flags in the ruler's content layer. A double click opens the markers panel beside its flag. */
export function MarkerFlags() {
  const translate = useTranslate()
  const markers = useStore(MarkersStore, (state) => state.markers)
  const selectedId = useStore(SelectionStore, (state) => state.selectedMarkerId)
  const { calculateSnap } = useTimelineSnapping({ start: 0, end: activeTimelineEnd() }, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: snapping reads the timeline as it is at each call
  const press = useCallback(
    (event: PointerEvent<HTMLElement>, marker: Marker) => startMarkerDrag(event, marker, calculateSnap),
    [],
  )
  return (
    <>
      {markers.map((marker, at) => (
        <MarkerFlag
          key={marker.id}
          marker={marker}
          name={markerName(marker, at + 1, translate)}
          isSelected={marker.id === selectedId}
          onPress={press}
          onOpen={openMarker}
        />
      ))}
      <MarkerPopover />
    </>
  )
}

function openMarker(markerId: string): void {
  SelectionStore.getState().selectMarker(markerId)
  MarkerPanelStore.setState({ isOpen: true })
}

function MarkerPopover() {
  const translate = useTranslate()
  const { isOpen } = useStore(MarkerPanelStore, (state) => state)
  const selectedId = useStore(SelectionStore, (state) => state.selectedMarkerId)
  const flag = isOpen && document.querySelector(`[data-marker-id="${selectedId}"]`)
  return (
    <Popover open={Boolean(flag)} onOpenChange={(open) => MarkerPanelStore.setState({ isOpen: open })}>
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
