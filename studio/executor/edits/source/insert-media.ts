/*
 * Plans the placement of one library asset and returns a summary, the details for approval, and a
 * commit that applies the edit. The read set opened for the asset stays open with the returned
 * plan until its dispose is called. The exported helpers take any prepared source edit: one words
 * its impact, one applies it, one reports what it cut.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { firstOf } from '@/base/known-entries'
import { ItemsStore } from '@/document/core/items-store'
import { applyPreparedSourceEdit, type PreparedSourceEdit } from '@/editing/clips/prepared-edits'
import { runAgentEdit } from '../../core/edit-transaction'
import { fact } from '../../core/facts'
import { openAssetReadSet } from '../../media/asset-read-set'
import type { Approval, HandlerContext, ToolPlan } from '../../records'
import { watchCutsAlong } from '../edit-targets'
import { workingCanvas } from '../families'
import { accepted, refusingErrors } from '../refusals'
import { planMediaInsertion } from './media-insertion'
import { checkPlacementImpact } from './placement'
import { playableUrl } from './playable-url'

export async function insertMedia(
  { callId, args: { assetId, expectedRevision: _, ...insertion }, scope }: ToolCall<'insert_media'>,
  { signal, assertCurrent }: HandlerContext,
): Promise<ToolPlan> {
  const sources = openAssetReadSet(scope, [assetId], signal)
  try {
    const media = firstOf(sources.assets)
    const url = await playableUrl(media)
    // The timeline may have changed during the awaits above. From here on nothing is awaited, so
    // tracks, canvas and impact are all read from the same state.
    assertCurrent()
    const { tracks } = ItemsStore.getState()
    const canvas = workingCanvas(scope.compositionId)
    const edit = planMediaInsertion(insertion, media, { canvas, tracks, url })
    const impact = checkPlacementImpact(edit)
    const summary = `${VERBS[edit.mode]} ${quoteOutside(media.fileName)} at frame ${edit.atFrame}`
    return {
      summary,
      details: [
        fact('file', summary, { name: media.fileName }),
        ...edit.items.map(
          ({ type, trackId, from, durationInFrames }) =>
            `New ${type} clip on ${trackNameIn(edit, trackId)}, frames ${from}–${from + durationInFrames}`,
        ),
        impactLine(impact),
        'One Undo step. The source file stays as it is; no uploads or paid work.',
      ],
      commit() {
        // Time passes between plan and commit, so the read set is checked again before the edit
        // begins.
        sources.assertCurrent()
        // The watcher is created while the arguments are evaluated, before runAgentEdit starts the
        // edit, as watchSourceEdit requires.
        return runAgentEdit(callId, summary, () => applySourceEdit(edit), watchSourceEdit(edit, summary))
      },
      dispose: sources.dispose,
    }
  } catch (error) {
    // When planning fails, the caller gets no plan and so no dispose to call; the read set has to
    // be closed here.
    sources.dispose()
    throw error
  }
}

const VERBS = { append: 'Append', insert: 'Insert', overwrite: 'Overwrite with' }

/** What a placement does to the clips that lie there; `before` begins the English line. */
export function impactLine(
  { affectedIds, removedIds, transitionCount }: ReturnType<typeof checkPlacementImpact>,
  before = '',
): Approval['details'][number] {
  const sentence = `${before}${affectedIds.length} existing clips are cut, moved or replaced, ${removedIds.length} of them removed; ${transitionCount} touching transitions may change.`
  // With nothing affected the line stays a plain sentence with zeros; otherwise it becomes a fact
  // that carries the number of affected clips.
  return affectedIds.length > 0 ? fact('touched', sentence, { amount: affectedIds.length }) : sentence
}

/** Inside an agent's edit; the timeline may have changed since the plan. */
export function applySourceEdit(edit: PreparedSourceEdit) {
  checkPlacementImpact(edit)
  return accepted(refusingErrors(() => applyPreparedSourceEdit(edit)))
}

/** Begin before the edit: an insertion also tells what it cut on other tracks. */
export function watchSourceEdit(
  { mode, items }: PreparedSourceEdit,
  summary: string,
): () => string | undefined {
  const trackIds = items.map(({ trackId }) => trackId)
  const tellCuts = watchCutsAlong([], trackIds)
  // For append and overwrite there is no text to add, so the result is undefined. The cuts are
  // worded when the returned function is called, not when watching begins.
  return () => (mode === 'insert' ? `${summary}.${tellCuts()}` : undefined)
}

/**
 * Looks in the edit's own tracks, because a track that the edit is yet to add is not in the store.
 * The id stands in if no track matches.
 */
function trackNameIn({ tracks }: PreparedSourceEdit, trackId: string): string {
  return tracks.find(({ id }) => id === trackId)?.name ?? trackId
}
