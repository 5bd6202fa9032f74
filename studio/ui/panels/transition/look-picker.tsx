/*
 * Shows saved presets and looks in one select and reports the picked one as a dragged transition.
 * Entries are built from the translations and the preset store, the current choice is found by id
 * among them, and a pick goes back through the entry's drag data to the caller, which makes the
 * change.
 */
import { useMemo } from 'react'
import { useStore } from '@/base/use-store'
import type { Transition } from '@/document/records'
import type { DraggedTransition } from '@/editing/interaction/media-drag'
import {
  CompactSelectTrigger,
  Select,
  SelectContent,
  SelectGroup,
  SelectItem,
  SelectLabel,
} from '@/ui/kit/select'
import { useTranslate } from '@/ui/kit/use-translate'
import { sharedValue } from '../inspector/mixed-value'
import { searchLibrary } from '../library/library-entry'
import { TRANSITION_LOOK, transitionEntries } from '../library/transition-entries'
import { TransitionPresetStore } from '../presets/transition-preset-store'

interface TransitionLookPickerProps {
  transitions: readonly Transition[]
  onChoose(look: DraggedTransition): void
}

/** The transition presets, the person's own first, then all looks by kind. */
export function TransitionLookPicker({ transitions, onChoose }: TransitionLookPickerProps) {
  const translate = useTranslate()
  const saved = useStore(TransitionPresetStore, (state) => state.presets)
  const entries = useMemo(() => transitionEntries(translate, saved), [translate, saved])
  // A transition made from a preset goes by the preset's id, another by its look behind the
  // prefix. Two transitions with the same look are therefore mixed if only one of them came from a
  // preset.
  const chosen = sharedValue(
    transitions.map(({ presetId, presentation }) => presetId ?? TRANSITION_LOOK + presentation),
  )
  // An id without an entry, or an entry that carries no transition, changes nothing. The in check
  // also narrows the type of the drag data.
  const choose = (id: string) => {
    const drag = entries.find((entry) => entry.id === id)?.drag
    if (drag && 'transition' in drag) onChoose(drag.transition)
  }
  // The word 'mixed' is no entry's id, so it is swapped out here and the placeholder stands in for
  // it. An empty search text is passed to get the entries in their groups.
  return (
    <Select value={chosen === 'mixed' ? '' : chosen} onValueChange={choose}>
      <CompactSelectTrigger
        aria-label={translate('presets.transitionLibrary.heading')}
        placeholder={translate('common.mixed')}
      />
      <SelectContent>
        {searchLibrary('', entries).map(({ name, entries: shown }) => (
          <SelectGroup key={name}>
            <SelectLabel>{name}</SelectLabel>
            {shown.map(({ id, label }) => (
              <SelectItem key={id} value={id}>
                {label}
              </SelectItem>
            ))}
          </SelectGroup>
        ))}
      </SelectContent>
    </Select>
  )
}
