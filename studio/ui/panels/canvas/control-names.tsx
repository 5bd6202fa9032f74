/*
 * Lets the open composition declare which texts and colours of its layers can be set from outside.
 * Existing controls appear as name fields, and each property not yet taken is offered in a menu
 * that turns it into a control. Both lists are worked out afresh from the stores at every render,
 * so adding a control moves its property from the menu to the fields without any state here.
 */
import { Plus } from 'lucide'
import { useStore } from '@/base/use-store'
import { addCompositionControl, renameCompositionControl } from '@/document/compositions/canvas-and-controls'
import { controlKindOf, controlledPropertiesOf } from '@/document/compositions/control-values'
import { ItemsStore } from '@/document/core/items-store'
import type { Composition, CompositionControl, TimelineItem } from '@/document/records'
import { IconButton } from '@/ui/kit/button'
import { ButtonMenu, DropdownMenuItem } from '@/ui/kit/dropdown-menu'
import { createIcon } from '@/ui/kit/icon'
import { TextField } from '@/ui/kit/text-field'
import { useTranslate } from '@/ui/kit/use-translate'
import { PropertySection } from '@/ui/panels/inspector/property-rows'
import { keyframePropertyLabel } from '@/ui/timeline/keyframes/property-labels'
import { sourceValueOfControl } from '../text/control-source'

const AddIcon = createIcon(Plus, 'AddControlIcon')

/** What the clips that play the open composition may set for themselves: texts and colours of its layers, by name. */
export function ControlNamesSection({ composition }: { composition: Composition }) {
  const translate = useTranslate()
  const items = useStore(ItemsStore, (state) => state.items)
  const controls = composition.compositionControls?.controls ?? []
  // A control is tied to one property of one layer, so both must match; a layer with its text
  // taken can still offer its colour.
  const isControlled = (itemId: string, property: string) =>
    controls.some((control) => control.targetItemId === itemId && control.property === property)
  // One entry for each pair of layer and property, in the order of the layers. The menu vanishes
  // when none is left.
  const free = items.flatMap((item) =>
    controlledPropertiesOf(item)
      .filter((property) => !isControlled(item.id, property))
      .map((property) => ({ item, property })),
  )
  // The section stays while controls exist, even if the layers offer nothing more.
  if (controls.length + free.length === 0) return null
  return (
    <PropertySection
      title={translate('editor.canvasPanel.controls')}
      headerAction={free.length > 0 && <AddControlMenu compositionId={composition.id} choices={free} />}
    >
      {controls.length === 0 && (
        <p className="quobrix-inspector-note">{translate('editor.canvasPanel.controlsHint')}</p>
      )}
      {controls.map((control) => (
        <CompositionControlNameInput key={control.id} compositionId={composition.id} control={control} />
      ))}
    </PropertySection>
  )
}

/**
 * Each choice keeps its whole layer, as the label, the kind and the present value are all read
 * from it.
 */
interface AddControlMenuProps {
  compositionId: string
  choices: readonly { item: TimelineItem; property: string }[]
}

/**
 * The new control begins with the value its layer has at that moment as the default, so adding it
 * brings no new value of its own.
 */
function AddControlMenu({ compositionId, choices }: AddControlMenuProps) {
  const translate = useTranslate()
  return (
    <ButtonMenu
      button={<IconButton icon={AddIcon} label={translate('editor.canvasPanel.addControl')} />}
      align="end"
    >
      {choices.map(({ item, property }) => {
        // Text takes its label from the text section; other properties use the names they have
        // among the keyframes.
        const setting =
          property === 'text' ? translate('editor.textSection.text') : keyframePropertyLabel(property)
        // A layer labelled Name gives "Name · Text". This is the control's first name and can be
        // changed afterwards.
        const name = `${item.label} · ${setting}`
        // The key joins layer and property because one layer can appear several times.
        return (
          <DropdownMenuItem
            key={`${item.id} ${property}`}
            onSelect={() =>
              addCompositionControl(compositionId, {
                name,
                targetItemId: item.id,
                property,
                kind: controlKindOf(item, property)!,
                defaultValue: sourceValueOfControl([item], { targetItemId: item.id, property }),
              })
            }
          >
            {name}
          </DropdownMenuItem>
        )
      })}
    </ButtonMenu>
  )
}

/**
 * Only the id and the name are needed; what the control points at plays no part in renaming.
 */
interface CompositionControlNameInputProps {
  compositionId: string
  control: Pick<CompositionControl, 'id' | 'name'>
}

/**
 * The field's label contains the current name, which tells several such fields apart for screen
 * readers. Spaces around the typed name are cut off before it is stored.
 */
function CompositionControlNameInput({ compositionId, control }: CompositionControlNameInputProps) {
  const translate = useTranslate()
  const { id, name } = control
  return (
    <TextField
      label={translate('editor.canvasPanel.renameControl', { name })}
      value={name}
      onCommit={(typed) => renameCompositionControl(compositionId, id, typed.trim())}
    />
  )
}
