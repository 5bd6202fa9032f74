import { lastOf } from '@/base/known-entries'
import { createStore } from '@/base/store'
import { ItemsStore } from '@/document/core/items-store'
import { SelectionStore } from '@/document/core/selection-store'
import { buildTrackSections } from '@/editing/interaction/timeline-indexes'

/** Tracks that were chosen together on their headers; they count while the active track is one of them. */
export const ChosenTracksStore = createStore<{ trackIds: readonly string[] }>(() => ({ trackIds: [] }))

const NONE: readonly string[] = []

/** The active track, or all that were chosen with it. */
export function chosenTrackIds(): readonly string[] {
  const { trackIds } = ChosenTracksStore.getState()
  const { activeTrackId } = SelectionStore.getState()
  if (activeTrackId === null) return NONE
  return trackIds.includes(activeTrackId) ? trackIds : [activeTrackId]
}

type Modifiers = Pick<MouseEvent, 'shiftKey' | 'ctrlKey' | 'metaKey'>

export function addsToChoice({ shiftKey, ctrlKey, metaKey }: Modifiers): boolean {
  return shiftKey || ctrlKey || metaKey
}

/** Alone; with Control or Command more or less of them; with Shift all from the active track to this one. */
export function chooseTrack(trackId: string, event: Modifiers): void {
  const { activeTrackId, setActiveTrack } = SelectionStore.getState()
  const trackIds = nextChoice(trackId, event)
  ChosenTracksStore.setState({ trackIds })
  const isActiveKept = activeTrackId !== null && trackIds.includes(activeTrackId)
  if (!isActiveKept) setActiveTrack(lastOf(trackIds))
}

function nextChoice(trackId: string, event: Modifiers): readonly string[] {
  const { activeTrackId } = SelectionStore.getState()
  const chosen = chosenTrackIds()
  if (!addsToChoice(event)) return [trackId]
  if (event.shiftKey && activeTrackId) return tracksBetween(activeTrackId, trackId)
  if (!chosen.includes(trackId)) return [...chosen, trackId]
  return chosen.length > 1 ? chosen.filter((id) => id !== trackId) : chosen
}

function tracksBetween(firstId: string, lastId: string): string[] {
  const rows = buildTrackSections(ItemsStore.getState().tracks).map((track) => track.id)
  const ends = [rows.indexOf(firstId), rows.indexOf(lastId)]
  return rows.slice(Math.min(...ends), Math.max(...ends) + 1)
}
