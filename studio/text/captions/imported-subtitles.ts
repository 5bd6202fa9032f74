import { hasOtherPace, momentsAfterEdit } from '@/animation/follow/clip-moments'
import { clamp } from '@/base/clamp'
import { groupBy } from '@/base/group-by'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { shiftItemKeyframes } from '@/document/core/keyframe-lanes'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import { patchRecord } from '@/document/core/patch-record'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { CaptionCue, CaptionItem, EditorSnapshot, ItemChanges, TimelineItem } from '@/document/records'
import { isSpeechClip } from './caption-items'

/** A film as it was, as it is, and where its moments lie now. */
interface EditedFilm {
  earlier: TimelineItem
  film: TimelineItem
  frameNow(frame: number): number
}

interface Span {
  from: number
  end: number
}

/** Seconds by which the times of a line may differ and still be the same. */
const SAME_MOMENT = 1e-6

/**
 * Subtitles that came with a film stay on its picture, line by line, however it is trimmed, slipped, turned round or
 * paced. They last no longer than the film.
 */
export function keepSubtitlesOnFilm(before: EditorSnapshot, { changed }: ItemChanges): void {
  const { items, itemById, _removeItems, _updateItems } = ItemsStore.getState()
  const { fps, linkedSelectionEnabled } = useTimelineStore.getState()
  if (!linkedSelectionEnabled || changed.length === 0 || !items.some(isImported)) return
  const { setItemKeyframes, _removeKeyframesForItems } = KeyframesStore.getState()
  const editOf = editedFilms(before, new Set(changed), fps)
  const lost: string[] = []
  for (const earlier of before.items.filter(isImported)) {
    const subtitles = itemById.get(earlier.id)
    const edit = editOf(earlier)
    if (!subtitles || !edit || edit.film.linkedGroupId !== subtitles.linkedGroupId) continue
    if (isTrackLocked(subtitles.trackId)) continue
    const { from, end } = freeSpan(subtitles, spanOnFilm(earlier, edit))
    const next = { from, durationInFrames: end - from, cues: cuesOnFilm(earlier, edit, from, fps) }
    if (end <= from) lost.push(earlier.id)
    if (end <= from || isSameTiming(subtitles, next)) continue
    _updateItems([[earlier.id, next]])
    const keys = before.keyframes.find(({ itemId }) => itemId === earlier.id)
    if (!keys || hasOtherPace(edit.earlier, edit.film)) continue
    setItemKeyframes(shiftItemKeyframes(keys, earlier.id, from - Math.round(edit.frameNow(earlier.from))))
  }
  if (lost.length === 0) return
  _removeKeyframesForItems(lost)
  _removeItems(lost)
}

/** Of the subtitles as they were, the film under them; nothing where that is as it was. */
function editedFilms(
  before: EditorSnapshot,
  changedIds: ReadonlySet<string>,
  fps: number,
): (subtitles: CaptionItem) => EditedFilm | undefined {
  const clips = groupBy(before.items.filter(isSpeechClip), ({ linkedGroupId }) => linkedGroupId)
  return (subtitles) => {
    const under = (clips.get(subtitles.linkedGroupId) ?? []).filter(
      (clip) => clip.from < itemEnd(subtitles) && subtitles.from < itemEnd(clip),
    )
    // Sound that goes on under the next shot has other edges than its picture.
    const earlier = under.find(({ type }) => type === 'video') ?? under[0]
    const film = earlier && ItemsStore.getState().itemById.get(earlier.id)
    if (!film || !changedIds.has(film.id)) return undefined
    const keyframes = KeyframesStore.getState().getKeyframesForItem(film.id)
    return { earlier, film, frameNow: momentsAfterEdit(earlier, film, keyframes, fps) }
  }
}

function isImported(item: TimelineItem | undefined): item is CaptionItem {
  return (
    item?.type === 'subtitle' && item.source.type === 'subtitle-import' && item.linkedGroupId !== undefined
  )
}

/** An edge of theirs that lay on the film's, or beyond it, goes with that. */
function spanOnFilm(subtitles: TimelineItem, { earlier, film, frameNow }: EditedFilm): Span {
  const isTurned = !earlier.isReversed !== !film.isReversed
  const [start, end] = isTurned ? [itemEnd(film), film.from] : [film.from, itemEnd(film)]
  const edgeNow = (frame: number) => {
    const place = Math.round(frameNow(frame))
    if (frame <= earlier.from) return Math.round(frameNow(earlier.from)) === start ? place : start
    if (frame >= itemEnd(earlier)) return Math.round(frameNow(itemEnd(earlier))) === end ? place : end
    return clamp(place, film.from, itemEnd(film))
  }
  const edges = [edgeNow(subtitles.from), edgeNow(itemEnd(subtitles))]
  return { from: Math.min(...edges), end: Math.max(...edges) }
}

/** Without what other clips on their track cover. */
function freeSpan(subtitles: TimelineItem, { from, end }: Span): Span {
  const beside = ItemsStore.getState().itemsByTrackId.get(subtitles.trackId) ?? []
  const others = beside.filter((item) => !isImported(item))
  const before = others.filter((item) => item.from < subtitles.from).map(itemEnd)
  const behind = others.filter((item) => item.from > subtitles.from).map((item) => item.from)
  return { from: Math.max(from, ...before), end: Math.min(end, ...behind) }
}

function cuesOnFilm(
  subtitles: CaptionItem,
  { frameNow }: EditedFilm,
  from: number,
  fps: number,
): CaptionCue[] {
  const retime = <Timed extends { startSeconds: number; endSeconds: number }>(timed: Timed): Timed => {
    const [start, end] = [timed.startSeconds, timed.endSeconds].map(
      (seconds) => (frameNow(subtitles.from + seconds * fps) - from) / fps,
    ) as [number, number]
    return { ...timed, startSeconds: Math.min(start, end), endSeconds: Math.max(start, end) }
  }
  const inOrder = <Timed extends { startSeconds: number }>(list: readonly Timed[]) =>
    list.toSorted((a, b) => a.startSeconds - b.startSeconds)
  return inOrder(
    subtitles.cues.map((cue) =>
      patchRecord(retime(cue), { words: cue.words && inOrder(cue.words.map(retime)) }),
    ),
  )
}

/** A cut has left lines out that lie in the other piece. */
function isSameTiming(
  subtitles: TimelineItem,
  next: Pick<CaptionItem, 'from' | 'durationInFrames' | 'cues'>,
): boolean {
  if (subtitles.type !== 'subtitle') return false
  if (subtitles.from !== next.from || subtitles.durationInFrames !== next.durationInFrames) return false
  const startOf = new Map(next.cues.map(({ id, startSeconds }) => [id, startSeconds]))
  return subtitles.cues.every(
    ({ id, startSeconds }) => Math.abs((startOf.get(id) ?? startSeconds) - startSeconds) < SAME_MOMENT,
  )
}
