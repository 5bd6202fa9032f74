/*
 * Turns a prepared edit into sentences: one for each track that receives at least one of its
 * items, in the order of `tracks`, then one about sound. Tracks that receive nothing are left out,
 * so a listed track is a real destination, and ids in `newTrackIds` are marked as new.
 */
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import type { PreparedSourceEdit } from '@/editing/clips/prepared-edits'

const MAX_NAME = 100

/** For the person who approves: where the clips go, and what becomes of their sound. */
export function destinationDetails(
  { items, tracks }: Pick<PreparedSourceEdit, 'items' | 'tracks'>,
  newTrackIds: ReadonlySet<string>,
  audioMode: 'none' | 'linked' | undefined,
): string[] {
  const used = new Set(items.map(({ trackId }) => trackId))
  return [
    ...tracks
      .filter(({ id }) => used.has(id))
      .map(
        ({ id, name }) =>
          `Destination ${outsideText(name, MAX_NAME)} (${id})${newTrackIds.has(id) ? ' (new)' : ''}.`,
      ),
    audioMode === undefined ? 'No separate audio companion track is requested.' : AUDIO_SENTENCES[audioMode],
  ]
}

const AUDIO_SENTENCES = {
  none: 'Video embedded audio is explicitly muted; no audio companion is added.',
  linked: 'Each video range has a synchronized linked audio companion on the named audio track.',
}
