/*
 * Plans changes to tracks, first as a trial that feeds the summary, the details and the no-op
 * answer, then again at commit. Both passes use the same work function, which reads the store
 * afresh and writes nothing itself. The store changes inside runAgentEdit, in commit.
 */
import type { TrackOperation } from '@quobrix/agent-core/operations/tracks'
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { ItemsStore } from '@/document/core/items-store'
import type { Track } from '@/document/records'
import { runAgentEdit } from '../core/edit-transaction'
import type { ToolPlan } from '../records'
import { applyTrackOperations } from './track-operations'

const ALREADY_SO = 'The tracks already match this request.'

export async function editTracks({ callId, args }: ToolCall<'edit_tracks'>): Promise<ToolPlan> {
  const { operations } = args
  // Takes tracks and items from one state, so that the operations see a matching pair, and keeps
  // the old list as before for comparison and naming.
  const work = () => {
    const { tracks, items } = ItemsStore.getState()
    return { before: tracks, ...applyTrackOperations(tracks, items, operations) }
  }
  const { before, changed } = work()
  // A single operation describes itself; three would read "Edit tracks: 3 changes", with the
  // wording of each in the details.
  const summary =
    operations.length === 1 ? describe(operations[0]!, before) : `Edit tracks: ${operations.length} changes`
  return {
    summary,
    details: [
      ...operations.map((operation) => describe(operation, before)),
      'Changes tracks only, as one Undo step. Clips keep their places. No media, uploads or paid work.',
    ],
    ...(!changed && { noOp: { summary: ALREADY_SO } }),
    commit: () =>
      runAgentEdit(callId, summary, () => {
        // Computed again, because the tracks may have changed since the plan was made. Storing the
        // list from the trial would overwrite such changes.
        const { before: known, tracks } = work()
        ItemsStore.getState().setTracks(tracks)
        // Compared with the list read in this same pass, so the ids handed back belong to the
        // tracks just stored.
        const added = tracks.filter(({ id }) => !known.some((track) => track.id === id))
        return { newTracks: added.map(({ id, name, kind }) => ({ id, name, kind })) }
      }),
  }
}

function describe(operation: TrackOperation, tracks: readonly Track[]): string {
  // Names come from the list before the edit, so a rename earlier in the batch does not show in
  // later lines. A track that is not in that list appears by its id.
  const nameOf = (id: string) => quoteOutside(tracks.find((track) => track.id === id)?.name ?? id)
  const namesOf = (ids: readonly string[]) => ids.map(nameOf).join(', ')
  switch (operation.type) {
    case 'add':
      return `Add ${operation.kind === 'audio' ? 'an audio' : 'a video'} track${operation.name ? ` “${operation.name}”` : ''}`
    case 'update': {
      // JSON puts text values in quotes and leaves numbers and booleans bare.
      const changes = Object.entries(operation.patch).map(
        ([field, value]) => `${field} ${JSON.stringify(value)}`,
      )
      return `Set ${nameOf(operation.trackId)}: ${changes.join(', ')}`
    }
    case 'remove_empty':
      return `Remove the empty tracks ${namesOf(operation.trackIds)}`
    case 'reorder':
      return `Reorder the tracks to ${namesOf(operation.trackIds)}`
    case 'group':
      return `Group ${namesOf(operation.trackIds)}${operation.name ? ` as “${operation.name}”` : ''}`
    case 'ungroup':
      return `Ungroup ${nameOf(operation.trackId)}`
    case 'collapse':
      return `Collapse ${nameOf(operation.trackId)}`
    case 'expand':
      return `Expand ${nameOf(operation.trackId)}`
  }
}
