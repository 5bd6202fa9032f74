/*
 * Shows the panel for stepping through markers and for adding, editing and removing them. The
 * header and the remove button run entries of markerHotkeys, which are given no marker; note and
 * length are written through updateMarker with the id of the marker shown. Markers, selection and
 * frame rate are read from stores, and the fields appear only while a marker is selected.
 */
import { BetweenVerticalStart, ChevronLeft, ChevronRight, Plus, Trash2 } from 'lucide'
import type { HotkeyCommand } from '@/base/hotkeys'
import { secondsToFrames } from '@/base/seconds-to-frames'
import { useStore } from '@/base/use-store'
import { updateMarker } from '@/document/core/marker-commands'
import { MarkersStore } from '@/document/core/markers-store'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { Marker } from '@/document/records'
import { markerHotkeys } from '@/editing/interaction/timeline-keys'
import { Button, IconButton } from '@/ui/kit/button'
import { createIcon, type IconComponent } from '@/ui/kit/icon'
import { TextField } from '@/ui/kit/text-field'
import { useTranslate } from '@/ui/kit/use-translate'
import { NumberFieldRow, PropertyRow } from '@/ui/panels/inspector/property-rows'
import './markers-panel.css'
import { TriggerList } from './trigger-list'

/**
 * Made once for the module: a component created during a render would be a new type each time, and
 * React would mount it afresh.
 */
const PreviousIcon = createIcon(ChevronLeft, 'PreviousIcon')
const NextIcon = createIcon(ChevronRight, 'NextIcon')
const AddIcon = createIcon(Plus, 'AddIcon')
const AddOnClipIcon = createIcon(BetweenVerticalStart, 'AddOnClipIcon')
const RemoveIcon = createIcon(Trash2, 'RemoveIcon')

/** Steps through the markers and edits the selected one. */
export function MarkersPanel() {
  const translate = useTranslate()
  const markers = useStore(MarkersStore, (state) => state.markers)
  const selectedId = useStore(SelectionStore, (state) => state.selectedMarkerId)
  // An id that is no longer in the list finds nothing, and no fields are shown. The hint belongs
  // to an empty list; with markers but none selected, only the header remains.
  const selected = markers.find((marker) => marker.id === selectedId)
  return (
    <section className="quobrix-markers-panel" aria-label={translate('timeline.markers.title')}>
      <header>
        <h3>{translate('timeline.markers.title')}</h3>
        <MarkerButton command="PREVIOUS_MARKER" icon={PreviousIcon} />
        <MarkerButton command="NEXT_MARKER" icon={NextIcon} />
        <MarkerButton command="ADD_MARKER" icon={AddIcon} />
        <MarkerButton command="ADD_CLIP_MARKER" icon={AddOnClipIcon} />
      </header>
      {selected ? (
        <MarkerFields key={selected.id} marker={selected} />
      ) : (
        markers.length === 0 && (
          <p className="quobrix-marker-fields quobrix-markers-hint">{translate('timeline.markers.empty')}</p>
        )
      )}
    </section>
  )
}

interface MarkerButtonProps {
  command: HotkeyCommand
  icon: IconComponent
}

/**
 * Label and action both follow from the command. One without an entry in markerHotkeys still gets
 * its button, but a click on it does nothing.
 */
function MarkerButton({ command, icon }: MarkerButtonProps) {
  const translate = useTranslate()
  const label = translate(`hotkeys.commands.${command}`)
  return <IconButton icon={icon} label={label} onClick={() => markerHotkeys[command]?.run()} />
}

/**
 * Mounted with the marker's id as its key, so that choosing another marker starts with new fields
 * and nothing half entered is carried over to it.
 */
function MarkerFields({ marker }: { marker: Marker }) {
  const translate = useTranslate()
  // Lengths are kept in frames but shown in seconds with two decimals: at 30 fps, 45 frames read
  // 1.5 and 50 frames read 1.67.
  const fps = useStore(useTimelineStore, (state) => state.fps)
  const { id, note = '', durationInFrames = 0 } = marker
  // A length of 0 is passed on as undefined, which the default above reads back as 0.
  const setLength = (seconds: number) =>
    updateMarker(id, { durationInFrames: secondsToFrames(seconds, fps) || undefined })
  // A note of nothing but spaces is passed on as undefined, and the field then shows an empty
  // string.
  const setNote = (typed: string) => updateMarker(id, { note: typed.trim() || undefined })
  const removeLabel = translate('hotkeys.commands.REMOVE_MARKER')
  return (
    <>
      <div className="quobrix-marker-fields">
        <PropertyRow label={translate('timeline.markers.note')} layout="stacked">
          <TextField
            label={translate('timeline.markers.note')}
            placeholder={translate('timeline.markers.notePlaceholder')}
            rows={2}
            value={note}
            onCommit={setNote}
          />
        </PropertyRow>
        <NumberFieldRow
          label={translate('timeline.markers.length')}
          unit={translate('timeline.markers.seconds')}
          value={Math.round((durationInFrames / fps) * 100) / 100}
          min={0}
          step={0.1}
          onCommit={setLength}
        />
      </div>
      <TriggerList marker={marker} />
      <Button variant="danger" size="xs" onClick={() => markerHotkeys.REMOVE_MARKER?.run()}>
        <RemoveIcon />
        {removeLabel}
      </Button>
    </>
  )
}
