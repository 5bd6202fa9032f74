/*
 * A context menu row switches the person cut-out for the selected clips on or off. It works on
 * those clips that subjectMatteRefusal does not turn down, and disappears when none remain.
 */
import { hasVisionFramework } from '@/base/desktop-bridge'
import { ItemsStore } from '@/document/core/items-store'
import { SelectionStore } from '@/document/core/selection-store'
import { setSubjectMatte, showWholeShot, subjectMatteRefusal } from '@/editing/clips/subject-matte'
import { useTranslate } from '@/ui/kit/use-translate'
import { MenuRow } from '../menu-row'

/** Cuts out who is seen in the clips, or shows all of them again; it stays in sight where only the Mac app can. */
export function SubjectRow() {
  const translate = useTranslate()
  const { itemById } = ItemsStore.getState()
  const selected = SelectionStore.getState().selectedItemIds.flatMap((id) => itemById.get(id) ?? [])
  const targets = selected.filter((clip) => !subjectMatteRefusal(clip))
  // This must come before the check below, because every() is true for an empty list.
  if (targets.length === 0) return null
  const ids = targets.map(({ id }) => id)
  // In a mixed selection this is false, so the row cuts out all targets; showing the whole shot is
  // offered once each of them is cut out.
  const isCutOut = targets.every(({ subjectMatte }) => subjectMatte?.cutOut)
  const action = translate(`timeline.contextMenu.${isCutOut ? 'showWholeShot' : 'cutOutPerson'}`)
  const isAble = hasVisionFramework()
  return (
    <MenuRow
      label={isAble ? action : translate('timeline.contextMenu.needsMacApp', { action })}
      disabled={!isAble}
      onSelect={() =>
        isCutOut ? showWholeShot(ids) : setSubjectMatte(ids, { kind: 'person', cutOut: true })
      }
    />
  )
}
