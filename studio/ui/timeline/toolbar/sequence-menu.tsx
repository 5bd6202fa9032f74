/*
 * Offers renaming, duplicating and closing for one sequence. Duplicating asks for leave first,
 * while renaming is passed to the caller, which owns the name field.
 */
import { duplicateSequence } from '@/document/compositions/compositions'
import { DropdownMenuSeparator } from '@/ui/kit/dropdown-menu'
import { useTranslate } from '@/ui/kit/use-translate'
import { confirmLeave } from '@/ui/shell/home/leave-blockers'
import { MenuRow } from '../menu-row'
import { closeSequence } from './sequences'

interface SequenceMenuRowsProps {
  /** Null is the main timeline, which keeps its name and its tab. */
  sequenceId: string | null
  /**
   * Gets a string, never null, because the row that calls it is not drawn for the main timeline.
   */
  onRename(sequenceId: string): void
}

/** What a secondary click on a sequence's tab offers. */
export function SequenceMenuRows({ sequenceId, onRename }: SequenceMenuRowsProps) {
  const translate = useTranslate()
  // A declined question ends it with nothing duplicated. A null id is passed on as well, since
  // this row is also there for the main timeline.
  const duplicate = async () => {
    if (await confirmLeave('sequence')) duplicateSequence(sequenceId)
  }
  return (
    <>
      {sequenceId !== null && (
        <MenuRow label={translate('timeline.sequences.rename')} onSelect={() => onRename(sequenceId)} />
      )}
      <MenuRow label={translate('timeline.sequences.duplicate')} onSelect={duplicate} />
      {sequenceId !== null && (
        <>
          <DropdownMenuSeparator />
          <MenuRow
            label={translate('timeline.sequences.closeTab')}
            onSelect={() => closeSequence(sequenceId)}
          />
        </>
      )}
    </>
  )
}
