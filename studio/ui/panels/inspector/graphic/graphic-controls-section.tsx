/*
 * Draws one editing row for each control that a scene declares, and nothing for a scene without
 * controls. Number and colour rows get a property key and handle their own edits, while switches,
 * choices and texts are written through commitValue. A text is previewed while it is typed;
 * committing stores it and then clears the preview, and cancelling only clears it.
 */
import { type GraphicControl, resolveGraphicValues } from '@quobrix/agent-core/graphics/controls'
import { updateItem } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import type { GraphicItem } from '@/document/records'
import { useTranslate } from '@/ui/kit/use-translate'
import { ChoiceRow, SwitchRow } from '../choice-rows'
import { cancelPreview, previewPatch } from '../property-edits'
import { ColorRow, NumberRow } from '../property-fields'
import { PropertyRow, PropertySection } from '../property-rows'
import { LiveTextField } from './live-text-field'

type ControlValue = GraphicItem['values'][string]

/** What the maker of the scene left open to change. */
export function GraphicControlsSection({ item }: { item: GraphicItem }) {
  const translate = useTranslate()
  const { controls } = item.scene
  if (controls.length === 0) return null
  return (
    <PropertySection title={translate('editor.graphicControls.title')}>
      {controls.map((control) => (
        <ControlRow key={control.id} item={item} control={control} />
      ))}
    </PropertySection>
  )
}

function ControlRow({ item, control }: { item: GraphicItem; control: GraphicControl }) {
  const { id, label } = control
  const itemIds = [item.id]
  // The scene's default stands in until a value is stored. Only the switch, choice and text rows
  // use this; the number and colour rows work from their property key.
  const value = item.values[id] ?? control.default
  switch (control.kind) {
    case 'number': {
      const { min, max, step = 1 } = control
      return (
        <NumberRow
          itemIds={itemIds}
          property={`graphicControl:${id}`}
          label={label}
          format={{ scale: 1, min, max, step }}
        />
      )
    }
    case 'color':
      return <ColorRow itemIds={itemIds} property={`graphicColor:${id}`} label={label} />
    case 'boolean':
      return (
        <SwitchRow
          label={label}
          checked={value === true}
          onChange={(isOn) => commitValue(item.id, id, isOn)}
        />
      )
    case 'enum':
      return (
        <ChoiceRow
          label={label}
          value={String(value)}
          options={control.options.map((option) => [option, option])}
          onChange={(option) => commitValue(item.id, id, option)}
        />
      )
    case 'text':
      // The live patch repeats the other values beside the new text. It does not mark the control
      // as edited; that waits for the commit.
      return (
        <PropertyRow label={label}>
          <LiveTextField
            label={label}
            value={String(value)}
            onLiveChange={(text) => previewPatch([item], () => ({ values: { ...item.values, [id]: text } }))}
            onCommit={(text) => commitValue(item.id, id, text)}
            onCancel={() => cancelPreview(itemIds)}
          />
        </PropertyRow>
      )
  }
}

/** What a person sets by hand stays when the scene is made anew. */
function commitValue(itemId: string, controlId: string, value: ControlValue): void {
  // Read anew from the store, since the item a row was drawn with may be out of date. An item that
  // is gone or is no graphic is not written.
  const item = ItemsStore.getState().itemById.get(itemId)
  if (item?.type === 'graphic') {
    const values = resolveGraphicValues(item.scene.controls, { ...item.values, [controlId]: value })
    // The set keeps an id from being listed twice when the same control is changed again.
    const editedControls = [...new Set([...(item.editedControls ?? []), controlId])]
    updateItem(itemId, { values, editedControls })
  }
  // Waits until the running code has finished, so the preview goes only after the stored value is
  // in place.
  queueMicrotask(() => cancelPreview([itemId]))
}
