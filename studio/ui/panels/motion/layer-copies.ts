/*
 * Copies layers in place or to a given frame, with a new track for each copy. Both ways feed the
 * taken clips to one generator: duplicating runs it as a history step in turns and then selects
 * the copies, while pasting runs it through at once.
 */
import { runAtOnce } from '@quobrix/agent-core/event-loop'
import { drawLater } from '@/base/late-views'
import { translate } from '@/base/translate'
import { runInTurn } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { SelectionStore } from '@/document/core/selection-store'
import { createTrack } from '@/document/core/tracks'
import type { TimelineItem, Track } from '@/document/records'
import { addCopiesInSteps, type TakenClips, takeClips } from '@/editing/clips/clip-copies'
import { pasteClipboard } from '@/ui/timeline/clips/clip-clipboard'

/** Where they are, each copy on a track of its own. */
export async function duplicateLayers(itemIds: readonly string[]): Promise<void> {
  const clips = takeClips(itemIds)
  const count = clips.items.length
  if (count === 0) return
  const copies = await runInTurn('DUPLICATE_ITEMS', () => addOnNewTracks(clips, 0), { count })
  drawLater(() => SelectionStore.getState().selectItems(copies.map(({ id }) => id)))
}

/**
 * The earliest clip lands on `frame` and the others keep their distance: clips at 20 and 50 pasted
 * at 100 shift by 80, to 100 and 130.
 */
export function pasteLayers(frame: number): void {
  drawLater(() =>
    pasteClipboard((clips) =>
      runAtOnce(addOnNewTracks(clips, frame - Math.min(...clips.items.map(({ from }) => from)))),
    ),
  )
}

/** The new tracks lie over one another as those of the originals do. */
function* addOnNewTracks(clips: TakenClips, shift: number): Generator<void, TimelineItem[]> {
  const { tracks, setTracks } = ItemsStore.getState()
  // The -1 makes the first new order 0 when there are no tracks.
  const lowest = Math.max(-1, ...tracks.map(({ order }) => order))
  const trackById = new Map(
    clips.tracks.map((track) => [track.id, { ...track, name: nameOfCopy(track.name) }]),
  )
  const orderOf = ({ trackId }: TimelineItem) => trackById.get(trackId)?.order ?? 0
  // Sorting is stable, so clips from one track keep their sequence.
  const items = clips.items.toSorted((a, b) => orderOf(a) - orderOf(b))
  const newTracks = items.map((item, at) => makeCopyTrack(item, trackById.get(item.trackId), lowest + at + 1))
  // The tracks go in first, since the copies refer to them by id.
  setTracks([...tracks, ...newTracks])
  yield
  // Takes the sorted items, because `at` pairs each with its new track.
  return yield* addCopiesInSteps(
    { ...clips, items },
    items.map(({ from }, at) => ({ from: Math.max(0, from + shift), trackId: newTracks[at]!.id })),
  )
}

/** With the name and the switches of `source`, for the layer that comes from there. */
function makeCopyTrack({ label, type }: TimelineItem, source: Track | undefined, order: number): Track {
  const track = createTrack({ tracks: [], kind: type === 'audio' ? 'audio' : 'video', order, source })
  return {
    ...track,
    name: source?.name ?? nameOfCopy(label || type),
  }
}

function nameOfCopy(name: string): string {
  return translate('projects.copyName', { name })
}
