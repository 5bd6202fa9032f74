import type { TextIn } from '@/base/translate'
import { useTranslate } from '@/ui/kit/use-translate'
import './slot-chooser.css'

interface SlotChooserProps<Slot extends TextIn<'presets.slots'>> {
  slots: readonly Slot[]
  shown: Slot
  /** Whether the selected clip has a preset there. */
  applied(slot: Slot): boolean
  onChoose(slot: Slot): void
}

/** When the offered presets play. A dot marks the slots that are in use. */
export function SlotChooser<Slot extends TextIn<'presets.slots'>>(props: SlotChooserProps<Slot>) {
  const { slots, shown, applied, onChoose } = props
  const translate = useTranslate()
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset cannot be a row of equal columns everywhere.
    <div className="quobrix-slot-chooser" role="group" aria-label={translate('presets.slotsLabel')}>
      {slots.map((slot) => {
        const text = translate(`presets.slots.${slot}`)
        const isApplied = applied(slot)
        return (
          <button
            key={slot}
            type="button"
            aria-pressed={slot === shown}
            aria-label={isApplied ? translate('presets.slotApplied', { slot: text }) : undefined}
            onClick={() => onChoose(slot)}
          >
            {text}
            {isApplied && <i />}
          </button>
        )
      })}
    </div>
  )
}
