/*
 * Frames one entry of an ordered list with its name, move buttons, switch and remove button, and
 * provides the helper that works out a moved list. The entry holds no state: it reports a step, a
 * toggle or a removal, and its owner changes the list.
 */
import type { ReactNode } from 'react'
import { IconButton } from '@/ui/kit/button'
import { Switch } from '@/ui/kit/switch'
import { useTranslate } from '@/ui/kit/use-translate'
import '../effects-section.css'
import '../setting-group.css'
import { MoveDownIcon, MoveUpIcon, RemoveIcon } from '../property-rows'

interface ListEntryProps {
  name: string
  enabled: boolean
  index: number
  count: number
  onMove(step: -1 | 1): void
  onRemove(): void
  onToggle(enabled: boolean): void
  children: ReactNode
}

/** One entry of a list whose order counts. */
export function ListEntry(props: ListEntryProps) {
  const { name, enabled, index, count, onMove, onRemove, onToggle, children } = props
  const translate = useTranslate()
  // When the entry is off, `data-enabled` becomes undefined and React leaves the attribute out, so
  // styles can test for its presence.
  return (
    <div className="quobrix-effect quobrix-setting-group" data-enabled={enabled || undefined}>
      <header>
        <span data-tooltip="">{name}</span>
        <div className="quobrix-effect-actions" data-enabled={enabled || undefined}>
          <IconButton
            label={translate('editor.shapePaints.moveUp', { name })}
            icon={MoveUpIcon}
            disabled={index === 0}
            onClick={() => onMove(-1)}
          />
          <IconButton
            label={translate('editor.shapePaints.moveDown', { name })}
            icon={MoveDownIcon}
            disabled={index === count - 1}
            onClick={() => onMove(1)}
          />
        </div>
        <Switch
          aria-label={translate('editor.shapePaints.show', { name })}
          checked={enabled}
          onCheckedChange={onToggle}
        />
        <div className="quobrix-property-action">
          <IconButton
            label={translate('editor.shapePaints.remove', { name })}
            icon={RemoveIcon}
            onClick={onRemove}
          />
        </div>
      </header>
      {children}
    </div>
  )
}

/** The list with the entry one place on, if it has both places. */
export function moveListEntry<Entry>(list: readonly Entry[], index: number, step: -1 | 1): Entry[] {
  const hasPlaces = Math.max(index, index + step) < list.length
  // The entry is taken out first and put back at its new place in the shortened list. With [a, b,
  // c], index 0 and step 1, [b, c] becomes [b, a, c]. For index 2 and step 1 the place 3 does not
  // exist, and a copy is returned.
  return hasPlaces ? list.toSpliced(index, 1).toSpliced(index + step, 0, list[index]!) : [...list]
}
