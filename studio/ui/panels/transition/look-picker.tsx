import { useMemo } from 'react'
import type { Transition } from '@/document/records'
import {
  CompactSelectTrigger,
  Select,
  SelectContent,
  SelectGroup,
  SelectItem,
  SelectLabel,
} from '@/ui/kit/select'
import { useTranslate } from '@/ui/kit/use-translate'
import { dropTransition, transitionPlaceAtPlayhead } from '@/ui/timeline/drops/transition-drop'
import { searchLibrary } from '../library/library-entry'
import { TRANSITION_LOOK, transitionEntries } from '../library/transition-entries'

/** The transition presets by energy, then all looks by kind. */
export function TransitionLookPicker({ transition }: { transition: Transition }) {
  const translate = useTranslate()
  const entries = useMemo(() => transitionEntries(translate), [translate])
  const { presetId, presentation } = transition
  const choose = (id: string) => {
    const drag = entries.find((entry) => entry.id === id)?.drag
    // The selected transition is the one that the place names.
    const look = drag && 'transition' in drag ? drag.transition : undefined
    const place = look && transitionPlaceAtPlayhead(look)
    if (place) dropTransition(place, look)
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
