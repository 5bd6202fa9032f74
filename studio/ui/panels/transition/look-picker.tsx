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
import { searchLibrary } from '../library/library-entry'
import { TRANSITION_LOOK, transitionEntries } from '../library/transition-entries'
import { TransitionPresetStore } from '../presets/transition-preset-store'

interface TransitionLookPickerProps {
  transition: Transition
  onChoose(look: DraggedTransition): void
}

/** The transition presets, the person's own first, then all looks by kind. */
export function TransitionLookPicker({ transition, onChoose }: TransitionLookPickerProps) {
  const translate = useTranslate()
  const saved = useStore(TransitionPresetStore, (state) => state.presets)
  const entries = useMemo(() => transitionEntries(translate, saved), [translate, saved])
  const { presetId, presentation } = transition
  const choose = (id: string) => {
    const drag = entries.find((entry) => entry.id === id)?.drag
    if (drag && 'transition' in drag) onChoose(drag.transition)
  }
  return (
    <Select value={presetId ?? TRANSITION_LOOK + presentation} onValueChange={choose}>
      <CompactSelectTrigger aria-label={translate('presets.transitionLibrary.heading')} />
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
