/*
 * Shows one property of a clip as a number field, a colour field or plain text, and writes back
 * what is entered. While a field is being changed, the value only goes out as a preview; the
 * commit callback decides where the final value lands. For a row that callback writes to the row's
 * selected keys, or to the playhead where none is selected. PropertyValueField leaves the choice
 * to its caller, which may also pass a key's value to show in place of the live one.
 */
import { useMemo } from 'react'
import { PlaybackStore } from '@/document/core/playback-store'
import type { TimelineItem } from '@/document/records'
import { ColorField } from '@/ui/kit/color-field'
import { NumberField } from '@/ui/kit/number-field'
import { fieldFormatOf, toShown } from '@/ui/panels/inspector/field-format'
import { useLiveValues } from '@/ui/panels/inspector/live-values'
import { cancelPreview, commitProperties, previewProperties } from '@/ui/panels/inspector/property-edits'
import { KeyframeEditorStore } from './editor-store'
import { editSheetKeys } from './key-drag'
import { setKeyframeValues } from './key-edits'
import { openKeySheet, refsOf } from './key-sheet'

interface KeyframeValueFieldProps {
  item: TimelineItem
  property: string
  label: string
  disabled: boolean
}

/** The value at the playhead; a new one goes to the selected keys of the row, if there are any. */
export function KeyframeValueField(props: KeyframeValueFieldProps) {
  const { item, property } = props
  return (
    <PropertyValueField {...props} onCommit={(value) => commitKeyframeValueInput(item, property, value)} />
  )
}

interface PropertyValueFieldProps extends KeyframeValueFieldProps {
  /** In place of the value at the playhead. */
  keyValue?: number | string
  onCommit(value: number | string): void
}

export function PropertyValueField(props: PropertyValueFieldProps) {
  const { item, property, label, disabled, keyValue, onCommit: commit } = props
  // Keyed on the id, so useLiveValues gets the same array from render to render while the clip
  // stays the same.
  const itemIds = useMemo(() => [item.id], [item.id])
  const [liveValue] = useLiveValues(itemIds, property)
  // A key value of 0 or an empty string still counts; only a missing one gives way to the live
  // value.
  const value = keyValue ?? liveValue
  const format = fieldFormatOf(property)
  const preview = (next: number | string) => previewProperties([item.id], () => ({ [property]: next }))

  // The field works in shown units and the document in its own, so both callbacks divide by the
  // scale: with a scale of 100, an entered 50 is previewed and committed as 0.5.
  if (typeof value === 'number') {
    return (
      <NumberField
        label={label}
        value={toShown(value, format)}
        step={format.step}
        unit={format.unit}
        min={format.min}
        max={format.max}
        disabled={disabled}
        onLiveChange={(shown) => preview(shown / format.scale)}
        onCommit={(shown) => commit(shown / format.scale)}
        onCancel={() => cancelPreview([item.id])}
      />
    )
  }
  if (typeof value === 'string' && value.startsWith('#')) {
    return (
      <ColorField label={label} color={value} disabled={disabled} onLiveChange={preview} onCommit={commit} />
    )
  }
  return <span className="quobrix-keyframe-value">{value === undefined ? '' : String(value)}</span>
}

/** Without selected keys the value goes to the playhead, which becomes a key where the row has some. */
function commitKeyframeValueInput(item: TimelineItem, property: string, value: number | string): void {
  const { selectedIds, selectKeys } = KeyframeEditorStore.getState()
  const sheet = openKeySheet(item.id)
  // The selection can span several rows, so keys of other properties are dropped before the value
  // is written.
  const chosen = sheet ? refsOf(sheet, selectedIds).filter((ref) => ref.property === property) : []
  if (chosen.length > 0) {
    editSheetKeys('UPDATE_KEYFRAMES', { itemId: item.id, count: chosen.length }, () =>
      setKeyframeValues(item.id, chosen, value),
    )
    // Runs once the current call stack has finished, so the preview is dropped after the key edit
    // and not in the middle of it.
    queueMicrotask(() => cancelPreview([item.id]))
    return
  }
  commitProperties([item.id], () => ({ [property]: value }))
  // Keys count frames from the start of the clip: with the playhead at 130 and a clip from 100,
  // the key is looked for at 30. The sheet is opened again because the commit above may have added
  // that key. Where there is none, the selection stays as it was.
  const frame = PlaybackStore.getState().currentFrame - item.from
  const key = openKeySheet(item.id)
    ?.keysByProperty.get(property)
    ?.find((entry) => entry.frame === frame)
  if (key) selectKeys([key.id])
}
