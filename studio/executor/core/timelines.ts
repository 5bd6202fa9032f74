import { isSameName } from '@/base/names'
import { CompositionsStore } from '@/document/core/compositions-store'
import {
  CompositionNavigationStore,
  MAIN_TIMELINE_NAME,
  TopLevelSequencesStore,
} from '@/document/core/navigation-store'
import { refuseInvalid } from './errors'

/** Calls that work on a timeline which they name. */
interface Visit {
  /** Where the person was: a sequence, then the compound clips that they had opened in it. */
  home: readonly (string | null)[]
  at: string | null
  calls: number
}

let visit: Visit | undefined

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

/** Null opens the main timeline, and a compound clip opens inside the open one. */
export function openTimeline(compositionId: string | null): void {
  const { activeCompositionId, switchToSequence, enterComposition } = CompositionNavigationStore.getState()
  if (activeCompositionId === compositionId) return
  const isCompound =
    compositionId !== null &&
    !TopLevelSequencesStore.getState().topLevelSequenceIds.includes(compositionId) &&
    CompositionsStore.getState().getComposition(compositionId)?.editorKind !== 'sequence'
  if (isCompound) enterComposition(compositionId)
  else switchToSequence(compositionId)
}

/** The timeline that the person has open, also while calls work on another one. */
export function homeTimeline(): string | null {
  return homeTrail().at(-1) ?? null
}

/** Opens a timeline for one call. The answer brings the person back, unless they have moved on. */
export function visitTimeline(compositionId: string | null): () => void {
  const home = homeTrail()
  if (compositionId === home.at(-1)) {
    openTrail(home)
    return () => {}
  }
  openTimeline(compositionId)
  if (visit?.at !== compositionId) visit = { home, at: compositionId, calls: 0 }
  const own = visit
  own.calls++
  return () => {
    own.calls--
    if (own.calls > 0 || visit !== own) return
    visit = undefined
    if (CompositionNavigationStore.getState().activeCompositionId === own.at) openTrail(own.home)
  }
}

/** Runs an edit that may open another timeline, as undoing one does, and brings the person back. */
export function stayingHome<Result>(edit: () => Result): Result {
  const home = homeTrail()
  const result = edit()
  openTrail(home)
  return result
}

/** Where one of them is gone, the person stays where they are. */
function openTrail(trail: readonly (string | null)[]): void {
  const { breadcrumbs, switchToSequence, enterComposition } = CompositionNavigationStore.getState()
  const isOpen =
    breadcrumbs.length === trail.length && breadcrumbs.every((crumb, at) => crumb.compositionId === trail[at])
  const { compositionById } = CompositionsStore.getState()
  if (isOpen || !trail.every((id) => id === null || compositionById.has(id))) return
  const [sequence = null, ...opened] = trail
  switchToSequence(sequence)
  for (const id of opened) if (id !== null) enterComposition(id)
}

function homeTrail(): readonly (string | null)[] {
  const { activeCompositionId, breadcrumbs } = CompositionNavigationStore.getState()
  return visit?.at === activeCompositionId ? visit.home : breadcrumbs.map((crumb) => crumb.compositionId)
}
