/*
 * Shows a row for each control of the composition behind a clip and writes what the clip sets for
 * itself into compositionControlOverrides. The value in a row is the clip's own one, or else the
 * source value read from the composition's layers. Typing, picking a colour and resetting all
 * build their patch with patchOf, which keeps an override only while it differs from the source.
 */
import { useMemo } from 'react'
import { useStore } from '@/base/use-store'
import { CompositionsStore } from '@/document/core/compositions-store'
import type { CompositionControl, TimelineItem } from '@/document/records'
import { IconButton } from '@/ui/kit/button'
import { TextField } from '@/ui/kit/text-field'
import { useTranslate } from '@/ui/kit/use-translate'
import { PlainColorRow } from '../inspector/plain-color-row'
import { cancelPreview, commitPatch, previewPatch } from '../inspector/property-edits'
import { PropertyRow, PropertySection, ResetIcon } from '../inspector/property-rows'
import { sourceValueOfControl } from './control-source'
import { withoutLastLines } from './shown-words'

type CompositionItem = Extract<TimelineItem, { type: 'composition' }>

/** Texts and colours that a compound clip sets for itself. */
export function ControlOverrides({ item }: { item: CompositionItem }) {
  const translate = useTranslate()
  const composition = useStore(CompositionsStore, (state) =>
    state.compositions.find(({ id }) => id === item.compositionId),
  )
  const controls = composition?.compositionControls?.controls ?? []
  // Looking up each target layer walks the composition's items, so this is done again only when
  // the store holds another composition object.
  const sources = useMemo(
    () =>
      new Map(
        composition?.compositionControls?.controls.map((control) => [
          control.id,
          sourceValueOfControl(composition.items, control),
        ]),
      ),
    [composition],
  )
  // This return has to stay below the hooks, which React needs in the same order on each render.
  if (controls.length === 0) return null
  return (
    <PropertySection title={translate('editor.canvasPanel.controls')}>
      {controls.map((control) => (
        <OverrideRow key={control.id} item={item} control={control} source={sources.get(control.id) ?? ''} />
      ))}
    </PropertySection>
  )
}

interface OverrideRowProps {
  item: CompositionItem
  control: CompositionControl
  /** Of the composition itself. */
  source: string
}

function OverrideRow({ item, control, source }: OverrideRowProps) {
  const translate = useTranslate()
  const { id, name, kind } = control
  const own = item.compositionControlOverrides?.[id]
  const value = own ?? source
  // An override that equals the source does not count as one, so it shows neither the dot nor the
  // reset button.
  const isOverridden = own !== undefined && own !== source
  const patchOf = (clip: CompositionItem, next: string) => {
    // The patch starts from the clip that is passed in, not from the item of this render. With
    // overrides { a: 'Hi', b: 'Yo' } and the source 'Hello' for a, setting a to 'Hello' leaves {
    // b: 'Yo' }; if b were not there either, the whole field would become undefined.
    const { [id]: _, ...others } = clip.compositionControlOverrides ?? {}
    const overrides = next === source ? others : { ...others, [id]: next }
    return { compositionControlOverrides: Object.keys(overrides).length > 0 ? overrides : undefined }
  }
  // Reset goes through here too: passing the source makes patchOf drop the entry.
  const change = (next: string) => commitPatch([item.id], (clip) => patchOf(clip as CompositionItem, next))
  const reset = isOverridden && (
    <IconButton
      label={translate('editor.compositionControls.resetOverride', { name })}
      icon={ResetIcon}
      onClick={() => change(source)}
    />
  )
  if (kind === 'color') {
    return (
      <div className="quobrix-animator-property">
        <PlainColorRow
          items={[item]}
          label={isOverridden ? `• ${name}` : name}
          color={value}
          patchOf={patchOf}
        />
        {reset}
      </div>
    )
  }
  // While typing, the preview keeps line breaks at the end; they are cut only on commit, so that a
  // new line can be begun.
  return (
    <PropertyRow
      label={isOverridden ? `• ${name}` : name}
      tooltip={isOverridden ? translate('editor.compositionControls.overridden', { name }) : undefined}
      headerAction={reset}
      layout="stacked"
    >
      <TextField
        label={name}
        value={value}
        rows={1}
        onLiveChange={(typed) => previewPatch([item], (clip) => patchOf(clip, typed))}
        onCommit={(typed) => change(withoutLastLines(typed))}
        onCancel={() => cancelPreview([item.id])}
      />
    </PropertyRow>
  )
}
