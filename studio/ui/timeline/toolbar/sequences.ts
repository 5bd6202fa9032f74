import { renameCompoundClip } from '@/document/compositions/compositions'
import { runHistoryCommand } from '@/document/core/history'
import { CompositionNavigationStore, TopLevelSequencesStore } from '@/document/core/navigation-store'
import { confirmLeave } from '@/ui/shell/home/leave-blockers'

/** Null is the main timeline. Asks first when that would break off running work. */
export async function openSequence(id: string | null): Promise<void> {
  const { activeCompositionId, switchToSequence } = CompositionNavigationStore.getState()
  if (id !== activeCompositionId && (await confirmLeave('sequence'))) switchToSequence(id)
}

export function renameSequence(id: string, name: string): void {
  renameCompoundClip(id, name)
}

/** Takes the tab away; the sequence stays in the project. Its neighbour opens in its place. */
export async function closeSequence(id: string): Promise<void> {
  const { topLevelSequenceIds } = TopLevelSequencesStore.getState()
  const at = topLevelSequenceIds.indexOf(id)
  if (at < 0) return
  const isOpen = CompositionNavigationStore.getState().breadcrumbs[0]?.compositionId === id
  if (isOpen) {
    await openSequence(topLevelSequenceIds[at + 1] ?? topLevelSequenceIds[at - 1] ?? null)
    if (CompositionNavigationStore.getState().breadcrumbs[0]?.compositionId === id) return
  }
  setSequenceTabs('CLOSE_SEQUENCE', (ids) => ids.filter((other) => other !== id))
}

/** `place` counts among the tabs beside the main one, as they stand without the moved one. */
export function moveSequenceTab(id: string, place: number): void {
  setSequenceTabs('MOVE_SEQUENCE_TAB', (ids) => ids.filter((other) => other !== id).toSpliced(place, 0, id))
}

function setSequenceTabs(name: string, change: (ids: string[]) => string[]): void {
  const { topLevelSequenceIds, setTopLevelSequenceIds } = TopLevelSequencesStore.getState()
  const next = change(topLevelSequenceIds)
  if (next.join() === topLevelSequenceIds.join()) return
  runHistoryCommand(name, () => setTopLevelSequenceIds(next))
}
