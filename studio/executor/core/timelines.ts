import { isSameName } from '@/base/names'
import { CompositionsStore } from '@/document/core/compositions-store'
import {
  CompositionNavigationStore,
  MAIN_TIMELINE_NAME,
  TopLevelSequencesStore,
} from '@/document/core/navigation-store'
import { refuseInvalid } from './errors'

const MAIN_NAMES = ['main', MAIN_TIMELINE_NAME]

/** A sequence or compound clip by its name or id; null is the main timeline. */
export function resolveTimeline(text: string): string | null {
  const name = text.trim()
  if (MAIN_NAMES.some((main) => isSameName(main, name))) return null
  const { compositions, compositionById } = CompositionsStore.getState()
  if (compositionById.has(name)) return name
  const named = compositions.filter((entry) => isSameName(entry.name, name))
  const { topLevelSequenceIds } = TopLevelSequencesStore.getState()
  const sequences = named.filter(({ id }) => topLevelSequenceIds.includes(id))
  const candidates = sequences.length > 0 ? sequences : named
  const [found, another] = candidates
  if (another) {
    const count = candidates.length
    refuseInvalid(`${count} timelines are named "${name}": pass its ID (quobrix sequence list).`)
  }
  return (
    found?.id ?? refuseInvalid(`No sequence "${name}": quobrix sequence list names them; Main is "main".`)
  )
}

/** Null opens the main timeline. A compound clip opens only in the sequence that holds it, which a person does. */
export function openTimeline(compositionId: string | null): void {
  const { activeCompositionId, switchToSequence } = CompositionNavigationStore.getState()
  if (activeCompositionId === compositionId) return
  if (compositionId !== null) {
    const composition = CompositionsStore.getState().getComposition(compositionId)
    const isTab = TopLevelSequencesStore.getState().topLevelSequenceIds.includes(compositionId)
    if (!isTab && composition?.editorKind !== 'sequence') {
      const name = composition?.name || 'That compound clip'
      refuseInvalid(
        `${name} is a compound clip that is not open: work in the sequence that holds it, or ask the person to open it.`,
      )
    }
  }
  switchToSequence(compositionId)
}
