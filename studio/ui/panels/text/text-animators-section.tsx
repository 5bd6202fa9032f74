/*
 * Lists the animators of one text item and lets a person add, order, switch, name and remove them,
 * with the properties and selectors inside each. Edits of the list itself replace the whole array,
 * while edits inside an animator go through an updater that is applied to the animator with the
 * given id. Property groups with named fields are edited by path, so that they can have keys; the
 * others hold a single colour or fraction. The row for perspective belongs to the item and is
 * shown once there is an animator.
 */
import { TEXT_ANIMATOR_LIMITS } from '@quobrix/agent-core/catalogue/setting-limits'
import { Plus } from 'lucide'
import { useState } from 'react'
import { mapTuple } from '@/base/map-tuple'
import { useStore } from '@/base/use-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import type { TextAnimator, TextItem } from '@/document/records'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { defaultTextPerspective } from '@/text/drawing/animated-text'
import { IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { TextField } from '@/ui/kit/text-field'
import { useTranslate } from '@/ui/kit/use-translate'
import { ChoiceRow } from '../inspector/choice-rows'
import { PlainColorRow } from '../inspector/plain-color-row'
import { PlainNumberRow } from '../inspector/plain-number-row'
import { commitPatch } from '../inspector/property-edits'
import { NumberRow } from '../inspector/property-fields'
import { PropertyRow, PropertySection, RemoveIcon, ResetIcon } from '../inspector/property-rows'
import { ListEntry, moveListEntry } from '../inspector/shape/list-entry'
import {
  ANIMATOR_GROUPS,
  type AnimatorProperty,
  animatorFieldFormat,
  newAnimator,
  newSelector,
  SELECTOR_TYPES,
  withAnimator,
} from './animator-fields'
import { SelectorRows } from './selector-rows'

const PlusIcon = createIcon(Plus, 'PlusIcon')

/** Moves letters, words and lines by themselves. */
export function TextAnimatorsSection({ item }: { item: TextItem }) {
  const translate = useTranslate()
  const { textAnimators: animators = [] } = item
  // Callers pass a complete new list made from the `animators` of this render, which is also what
  // their indexes refer to. An empty list is stored as undefined: removing the last animator
  // leaves the item as if it never had one.
  const write = (next: readonly TextAnimator[]) =>
    commitPatch([item.id], () => ({ textAnimators: next.length > 0 ? [...next] : undefined }))
  // Set by the first add and not reset while the section is mounted.
  const [isAdding, setAdding] = useState(false)
  // The number in the name is the count plus one. With three animators, removing the first and
  // adding another gives a second one numbered 3; that does no harm to edits, which find an
  // animator by its id or index and not by its name.
  const add = () => {
    setAdding(true)
    write([...animators, newAnimator(translate('textPanel.animatorName', { number: animators.length + 1 }))])
  }
  // The add button is where the limit on animators is kept: `add` itself doesn't test it.
  // `toSpliced` and `with` return new arrays, so the array held by the document isn't changed in
  // place.
  return (
    <PropertySection
      title={translate('keyframes.groups.textAnimators')}
      defaultOpen={animators.length > 0}
      isWanted={isAdding}
      headerAction={
        <IconButton
          icon={PlusIcon}
          label={translate('textPanel.addAnimator')}
          disabled={animators.length >= TEXT_ANIMATOR_LIMITS.animators}
          onClick={add}
        />
      }
    >
      {animators.length === 0 ? (
        <p className="quobrix-effects-empty">{translate('textPanel.noAnimators')}</p>
      ) : (
        <PerspectiveRow item={item} />
      )}
      {animators.map((animator, at) => (
        <ListEntry
          key={animator.id}
          name={animator.name}
          enabled={animator.enabled}
          index={at}
          count={animators.length}
          onMove={(step) => write(moveListEntry(animators, at, step))}
          onRemove={() => write(animators.toSpliced(at, 1))}
          onToggle={(enabled) => write(animators.with(at, { ...animator, enabled }))}
        >
          <AnimatorRows item={item} animator={animator} />
        </ListEntry>
      ))}
    </PropertySection>
  )
}

/** How far the viewer stands from letters that turn in depth. */
function PerspectiveRow({ item }: { item: TextItem }) {
  const translate = useTranslate()
  // The canvas belongs to the project or the open composition.
  useStore(CurrentProjectStore, (state) => state)
  // What the row shows while the item has no perspective of its own. It follows the canvas width
  // and is rounded for display; it isn't written to the item until someone edits the row.
  const automatic = Math.round(defaultTextPerspective(openTimelineCanvas().width))
  // The reset button appears once a value is stored, and stores undefined, after which `read`
  // falls back to the automatic distance.
  return (
    <PlainNumberRow
      items={[item]}
      label={translate('textAnimators.perspective')}
      unit="px"
      min={100}
      max={10_000}
      step={10}
      headerAction={
        item.textPerspective !== undefined && (
          <IconButton
            label={translate('textAnimators.perspectiveReset')}
            icon={ResetIcon}
            onClick={() => commitPatch([item.id], () => ({ textPerspective: undefined }))}
          />
        )
      }
      read={(text) => text.textPerspective ?? automatic}
      patchOf={(_, textPerspective) => ({ textPerspective })}
    />
  )
}

/**
 * Draws the name, the properties in use, a menu for the rest, the selectors and a menu for more of
 * those.
 */
function AnimatorRows({ item, animator }: { item: TextItem; animator: TextAnimator }) {
  const translate = useTranslate()
  const { id, properties, selectors } = animator
  // The update gets an animator and returns a new one. Callers spread `current` and not the
  // `animator` of this render, so that a field they don't touch comes from the item being patched.
  const change = (update: (animator: TextAnimator) => TextAnimator) =>
    commitPatch([item.id], (text) => withAnimator(text as TextItem, id, update))
  // `Object.keys` is typed as string[], hence the cast. The order of the table decides the order
  // of both the rows and the menu.
  const groups = Object.keys(ANIMATOR_GROUPS) as AnimatorProperty[]
  // The filter runs twice, for true and then for false, so each group lands in exactly one list.
  // The test is against undefined: a property whose value is 0 still counts as used.
  const [used, unused] = mapTuple([true, false], (isUsed) =>
    groups.filter((group) => (properties[group] !== undefined) === isUsed),
  )
  // A name of blanks is trimmed to '' and the old name stays. Both menus keep '' as their value,
  // so they act as commands and return to the placeholder; the handlers skip that ''. Adding a
  // property writes the initial value of its group. With a single selector `onRemove` is undefined
  // and its button isn't drawn, which keeps at least one selector in the animator.
  return (
    <>
      <PropertyRow label={translate('captionEditor.styleName')}>
        <TextField
          label={translate('captionEditor.styleName')}
          value={animator.name}
          maxLength={80}
          onCommit={(text) => change((current) => ({ ...current, name: text.trim() || current.name }))}
        />
      </PropertyRow>
      {used.map((group) => (
        <PropertyGroupRows
          key={group}
          item={item}
          animator={animator}
          group={group}
          onRemove={() =>
            change(({ properties: { [group]: _, ...kept }, ...current }) => ({
              ...current,
              properties: kept,
            }))
          }
        />
      ))}
      <ChoiceRow<AnimatorProperty | ''>
        label={translate('textPanel.addProperty')}
        value=""
        placeholder={translate('textPanel.choose')}
        options={unused.map((group) => [group, translate(`textAnimators.properties.${group}`)])}
        onChange={(group) =>
          group &&
          change((current) => ({
            ...current,
            properties: { ...current.properties, [group]: ANIMATOR_GROUPS[group].initial },
          }))
        }
      />
      {selectors.map((selector) => (
        <SelectorRows
          key={selector.id}
          item={item}
          animatorId={id}
          selector={selector}
          onRemove={
            selectors.length > 1
              ? () =>
                  change((current) => ({
                    ...current,
                    selectors: current.selectors.filter((entry) => entry.id !== selector.id),
                  }))
              : undefined
          }
        />
      ))}
      {selectors.length < TEXT_ANIMATOR_LIMITS.selectors && (
        <ChoiceRow<(typeof SELECTOR_TYPES)[number] | ''>
          label={translate('textPanel.addSelector')}
          value=""
          placeholder={translate('textPanel.choose')}
          options={SELECTOR_TYPES.map((type) => [type, translate(`textAnimators.${type}`)])}
          onChange={(type) =>
            type &&
            change((current) => ({ ...current, selectors: [...current.selectors, newSelector(type)] }))
          }
        />
      )}
    </>
  )
}

interface PropertyGroupRowsProps {
  item: TextItem
  animator: TextAnimator
  group: AnimatorProperty
  onRemove(): void
}

function PropertyGroupRows({ item, animator: { id, properties }, group, onRemove }: PropertyGroupRowsProps) {
  const translate = useTranslate()
  const name = translate(`textAnimators.properties.${group}`)
  // Undefined can't occur here, since AnimatorRows draws this for used groups alone. The form with
  // fields doesn't read it.
  const value = properties[group]
  const remove = (
    <IconButton label={translate('textAnimators.removeProperty')} icon={RemoveIcon} onClick={onRemove} />
  )
  // For groups with a single value: it replaces the value of the whole group and keeps the other
  // properties. Rows with fields go by path and don't need it.
  const patchOf = (text: TextItem, next: string | number) =>
    withAnimator(text, id, (current) => ({
      ...current,
      properties: { ...current.properties, [group]: next },
    }))
  // Whether a group has `fields` decides between rows addressed by path and one plain row below.
  const { fields } = ANIMATOR_GROUPS[group]
  if (fields) {
    return (
      <div className="quobrix-animator-property">
        {fields.map((field) => {
          // The path names the animator and the field but not the group, so two groups must not
          // use the same field name or their rows would address the same keys.
          const property = `textAnimator:${id}:${field}`
          const part = translate(`textAnimators.fields.${field}`)
          // A group with one field is labelled by the group's name alone; with more, the field's
          // name follows it to tell the rows apart.
          return (
            <NumberRow
              key={field}
              itemIds={[item.id]}
              property={property}
              label={fields.length > 1 ? `${name} ${part}` : name}
              format={animatorFieldFormat(property)}
            />
          )
        })}
        {remove}
      </div>
    )
  }
  // The type of the stored value picks the control: a string is a colour, anything else a fraction
  // shown as a percentage. A stored 0.256 shows as 26, and typing 25 stores 0.25, so both
  // conversions must change together.
  return (
    <div className="quobrix-animator-property">
      {typeof value === 'string' ? (
        <PlainColorRow items={[item]} label={name} color={value} patchOf={patchOf} />
      ) : (
        <PlainNumberRow
          items={[item]}
          label={name}
          unit="%"
          min={0}
          max={100}
          read={() => Math.round(100 * Number(value))}
          patchOf={(text, percent) => patchOf(text, percent / 100)}
        />
      )}
      {remove}
    </div>
  )
}
