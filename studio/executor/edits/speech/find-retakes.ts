/*
 * Searches the transcripts of the given clips for a phrase and returns each place as a speech
 * selection. Targets are handled one at a time: open a lease, project the transcript, search the
 * entry texts, turn each hit into a selection, close the lease. Hits that cannot be cut out by
 * themselves are counted instead of returned, so the caller learns that they exist.
 */
import type { TranscriptEntry } from '@quobrix/agent-core/operations/transcripts'
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { endsOf } from '@/base/known-entries'
import { searchTranscript } from '@/text/speech/search'
import { refuseInvalid, ToolCallError } from '../../core/errors'
import type { HandlerContext, ToolResult } from '../../records'
import { wireRange } from './read-transcript'
import { projectTranscript } from './transcript-projection'
import { type ClipTranscriptLease, openClipTranscript } from './transcript-source'
import { checkSpeechWindow, resolveWordSpan } from './word-spans'

const MAX_QUERY_WORDS = 16

/** Where a phrase is said, as selections that an assembly takes. */
export async function findRetakes(
  { args: { query, targets, limit }, scope }: ToolCall<'find_retakes'>,
  { revision, signal, assertCurrent }: HandlerContext,
): Promise<ToolResult> {
  if (query.split(/\s+/).length > MAX_QUERY_WORDS) refuseInvalid('Search for at most 16 words at a time.')
  const matches: object[] = []
  let unusable = 0
  let isApproximate = false
  for (const { itemId, sourceRange } of targets) {
    const lease = await openClipTranscript(scope, itemId, sourceRange, signal)
    // The lease is closed before the next target opens, whether the search succeeds or throws.
    try {
      const projection = await projectTranscript(lease)
      assertCurrent()
      const entries = checkSpeechWindow(lease, projection)
      // The search sees one text per entry in the same order, so the positions it returns are also
      // positions in `entries`.
      const found = searchTranscript(
        entries.map(({ text }) => text),
        query,
      )
      // Stays true once set: one approximate search marks the whole answer.
      isApproximate ||= found.approximate
      // `end` is inclusive, hence the + 1: a hit from 3 to 5 takes entries 3, 4 and 5.
      for (const { start, end } of found.spans) {
        const selection = speechSelection(lease, entries.slice(start, end + 1), entries, projection.version)
        if (selection) matches.push(selection)
        else unusable++
      }
      // Checked after the selections are made, so a source that changed meanwhile fails the call
      // instead of yielding outdated matches.
      lease.assertCurrent()
    } finally {
      lease.dispose()
    }
  }
  // `limit` shortens the list but not the counts: 12 hits with a limit of 5 give 5 matches and a
  // total of 12.
  return {
    summary: `Found ${matches.length} matching takes.`,
    data: {
      revision,
      matches: matches.slice(0, limit),
      total: matches.length,
      unusable,
      ...(isApproximate && { approximate: true }),
    },
  }
}

/** Null for words that could not be cut out by themselves. */
function speechSelection(
  lease: ClipTranscriptLease,
  said: readonly TranscriptEntry[],
  entries: readonly TranscriptEntry[],
  transcriptVersion: string,
): object | null {
  const [first, last] = endsOf(said)
  // A hit of one entry has the same ID at both ends.
  const span = { firstEntryId: first.id, lastEntryId: last.id }
  try {
    const { text, ...timelineRange } = resolveWordSpan(lease, entries, span)
    const itemId = lease.clip.clip.id
    // The range inside `selection` is the window that was read, because the entry IDs belong to
    // it. The outer `sourceRange` is the phrase itself; it ends at the latest end of any entry, as
    // an earlier one may outlast the last.
    return {
      selection: { type: 'speech', itemId, transcriptVersion, sourceRange: wireRange(lease.range), ...span },
      assetId: lease.media.id,
      text,
      sourceRange: {
        startSeconds: first.sourceRange.startSeconds,
        endSeconds: Math.max(...said.map(({ sourceRange }) => sourceRange.endSeconds)),
      },
      timelineRange,
    }
  } catch (error) {
    // Only a refusal as invalid means an unusable hit; other errors end the search.
    if (error instanceof ToolCallError && error.status === 'invalid') return null
    throw error
  }
}
