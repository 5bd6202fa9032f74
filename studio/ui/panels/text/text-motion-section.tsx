/*
 * Lets a single text have one animation preset in each of three slots and adjusts the one that is
 * shown. The chosen slot is local state, while the effects themselves are read from the item at
 * each render. A click on a preset applies it, or removes it if it is the one in the slot, and the
 * rows below change single fields of it. Removing and adjusting both go through `slotPatch`, which
 * leaves the other slots untouched.
 */
import { useState } from 'react'
import { applyTextMotionEffect } from '@/animation/presets/apply-presets'
import { textMotionEffect } from '@/animation/presets/catalogue'
import type { TextMotionSlotName } from '@/animation/presets/records'
import type { TextItem, TextMotionSlot } from '@/document/records'
import { TEXT_MOTION_PRESETS } from '@/document/records/text'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { ChoiceRow } from '../inspector/choice-rows'
import { PlainNumberRow } from '../inspector/plain-number-row'
import { commitPatch } from '../inspector/property-edits'
import { PropertySection } from '../inspector/property-rows'
import { SlotChooser } from '../presets/slot-chooser'
import './text-motion-section.css'

/**
 * The order also decides which slot is shown at first, as the first filled one wins.
 */
const SLOTS = ['in', 'loop', 'out'] as const
/**
 * Each value is both what is stored and the last part of its label's key, so a new one needs a
 * text as well.
 */
const ORDERS = ['forward', 'backward', 'center', 'random'] as const
const UNITS = ['character', 'word', 'line', 'whole-clip'] as const

/** How letters, words or lines come, move and go. */
export function TextMotionSection({ item }: { item: TextItem }) {
  const translate = useTranslate()
  const { textMotion = {} } = item
  // Worked out only when the section is mounted: a text with nothing but `out` opens there, and
  // one without any animation at `in`. Later edits don't move the choice, so removing an effect
  // leaves its slot in view.
  const [shown, setShown] = useState<TextMotionSlotName>(SLOTS.find((slot) => textMotion[slot]) ?? 'in')
  const effect = textMotion[shown]
  // Without fields, `slotPatch` empties the slot that is shown.
  const remove = () => commitPatch([item.id], (text) => slotPatch(text, shown, undefined), 'REMOVE_PRESETS')
  return (
    <PropertySection title={translate('textMotion.sectionTitle')} defaultOpen={effect !== undefined}>
      <SlotChooser
        slots={SLOTS}
        shown={shown}
        applied={(slot) => textMotion[slot] !== undefined}
        onChoose={setShown}
      />
      <div className="quobrix-text-motions">
        {TEXT_MOTION_PRESETS[shown].map((presetId) => {
          // The visible name stays the same, but the label of an applied preset says that a click
          // removes it.
          const name = translate(`editor.motionPresets.items.${presetId}`)
          // At most one preset is pressed, since a slot holds a single effect.
          const isApplied = effect?.presetId === presetId
          return (
            <Button
              key={presetId}
              variant="secondary"
              size="xs"
              aria-pressed={isApplied}
              aria-label={isApplied ? translate('textMotion.removePreset', { name }) : name}
              onClick={() =>
                isApplied ? remove() : applyTextMotionEffect([item.id], shown, textMotionEffect(presetId))
              }
            >
              {name}
            </Button>
          )
        })}
      </div>
      {effect ? (
        <SlotRows item={item} slot={shown} effect={effect} />
      ) : (
        <p className="quobrix-effects-empty">{translate('textMotion.hint')}</p>
      )}
    </PropertySection>
  )
}

interface SlotRowsProps {
  item: TextItem
  slot: TextMotionSlotName
  effect: TextMotionSlot
}

function SlotRows({ item, slot, effect }: SlotRowsProps) {
  const translate = useTranslate()
  // The item's own unit comes first, then the preset's, then single characters. The order row
  // depends on the result, because a clip that moves as a whole has no pieces to put in order.
  const unit = effect.unit ?? textMotionEffect(effect.presetId).unit ?? 'character'
  // The patch starts from the text as it is at the commit, so a change to one field keeps the
  // others.
  const change = (fields: Partial<TextMotionSlot>) =>
    commitPatch([item.id], (text) => slotPatch(text, slot, fields))
  // Frames start at 1 for the duration, but the stagger may be 0, which lets all pieces start
  // together. `field` is taken off before the rest is passed on as props of the row.
  const numbers = [
    { field: 'durationFrames', label: translate('textMotion.duration'), unit: 'f', min: 1, step: 1 },
    { field: 'staggerFrames', label: translate('textMotion.stagger'), unit: 'f', min: 0, step: 1 },
    { field: 'intensity', label: translate('textMotion.intensity'), min: 0, max: 2, step: 0.05 },
  ] as const
  return (
    <>
      <ChoiceRow
        label={translate('textMotion.unit')}
        value={unit}
        options={UNITS.map((value) => [value, translate(`textMotion.units.${value}`)])}
        onChange={(next) => change({ unit: next })}
      />
      {unit !== 'whole-clip' && (
        <ChoiceRow
          label={translate('textMotion.order')}
          value={effect.order}
          options={ORDERS.map((value) => [value, translate(`textMotion.orders.${value}`)])}
          onChange={(order) => change({ order })}
        />
      )}
      {numbers.map(({ field, ...format }) => (
        <PlainNumberRow
          key={field}
          items={[item]}
          {...format}
          read={(text) => text.textMotion?.[slot]?.[field]}
          patchOf={(text, value) => slotPatch(text, slot, { [field]: value })}
        />
      ))}
    </>
  )
}

/** Other settings for what is in the slot, or none to empty it. */
function slotPatch(
  item: { textMotion?: TextItem['textMotion'] },
  slot: TextMotionSlotName,
  fields: Partial<TextMotionSlot> | undefined,
): Pick<TextItem, 'textMotion'> {
  // Splits the slot from the others without touching the stored object.
  const { [slot]: effect, ...others } = item.textMotion ?? {}
  // Fields alone can't fill an empty slot, as they carry no preset to belong to; in that case the
  // other slots are returned as they were.
  if (fields && effect) return { textMotion: { ...others, [slot]: { ...effect, ...fields } } }
  // Taking `out` from a text with `in` and `out` leaves only `in`. Taking that as well gives
  // undefined and not an empty object, so the text counts as having no animation.
  return { textMotion: Object.keys(others).length > 0 ? others : undefined }
}
