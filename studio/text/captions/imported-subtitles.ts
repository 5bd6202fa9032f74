import { hasOtherPace, momentsAfterEdit } from '@/animation/follow/clip-moments'
import { clamp } from '@/base/clamp'
import { groupBy } from '@/base/group-by'
import { isPieceOf, joinPieces } from '@/document/core/clip-pieces'
import { coversFrame, itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { shiftItemKeyframes } from '@/document/core/keyframe-lanes'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { linkedGroupMembers } from '@/document/core/linked-clips'
import { isTrackLocked } from '@/document/core/open-timeline'
import { patchRecord } from '@/document/core/patch-record'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { CaptionCue, CaptionItem, EditorSnapshot, ItemChanges, TimelineItem } from '@/document/records'
import { isSpeechClip } from './caption-items'

/** Subtitles that came with a film, and lie over it. */
export interface SubtitledFilm {
  subtitles: CaptionItem
  film: TimelineItem
}

export type SubtitlePlace = Pick<CaptionItem, 'from' | 'durationInFrames' | 'cues'>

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
export function keepSubtitlesOnFilm(before: EditorSnapshot, { changed, removed }: ItemChanges): void {
  if (changed.length === 0) return
  const { itemById, _removeItems, _updateItems } = ItemsStore.getState()
  const { setItemKeyframes, _removeKeyframesForItems } = KeyframesStore.getState()
  const changedIds = new Set(changed)
  const removedIds = new Set(removed)
  const gone = before.items.filter(({ id }) => removedIds.has(id))
  const itemNow = (item: TimelineItem) => itemById.get(item.id) ?? item
  const lost: string[] = []
  for (const subtitled of subtitledFilms(before.items)) {
    const { id } = subtitled.subtitles
    const subtitles = itemById.get(id)
    const film = changedIds.has(subtitled.film.id) && itemById.get(subtitled.film.id)
    if (!subtitles || !film || film.linkedGroupId !== subtitles.linkedGroupId) continue
    const entry = { ...subtitled, film: asJoined(subtitled.film, film, gone) }
    const next = subtitlesOnFilm(entry, itemNow)
    if (next.durationInFrames <= 0) lost.push(id)
    if (next.durationInFrames <= 0 || isSameTiming(subtitles, next)) continue
    _updateItems([[id, next]])
    const keys = before.keyframes.find(({ itemId }) => itemId === id)
    if (!keys || hasOtherPace(entry.film, film)) continue
    const { frameNow } = editOf(entry.film, film)
    setItemKeyframes(shiftItemKeyframes(keys, id, next.from - Math.round(frameNow(entry.subtitles.from))))
  }
  if (lost.length === 0) return
  _removeKeyframesForItems(lost)
  _removeItems(lost)
}

/** A film that now reaches over pieces of it behind it went on in them before. */
function asJoined(earlier: TimelineItem, film: TimelineItem, gone: readonly TimelineItem[]): TimelineItem {
  const joined = gone.filter(
    (piece) =>
      film.from === earlier.from &&
      isPieceOf(piece, film) &&
      piece.from >= itemEnd(earlier) &&
      coversFrame(film, piece.from),
  )
  return joinPieces([earlier, ...joined])
}

/** Those that stay on their film. */
export function subtitledFilms(items: readonly TimelineItem[]): SubtitledFilm[] {
  const imported = items.filter(isImported).filter(({ trackId }) => !isTrackLocked(trackId))
  if (imported.length === 0 || !useTimelineStore.getState().linkedSelectionEnabled) return []
  const clips = groupBy(items.filter(isSpeechClip), ({ linkedGroupId }) => linkedGroupId)
  return imported.flatMap((subtitles) => {
    const under = (clips.get(subtitles.linkedGroupId) ?? []).filter(
      (clip) => clip.from < itemEnd(subtitles) && subtitles.from < itemEnd(clip),
    )
    // Sound that goes on under the next shot has other edges than its picture.
    const film = under.find(({ type }) => type === 'video') ?? under[0]
    return film ? [{ subtitles, film }] : []
  })
}

/** Where they lie once an edit has left the clips like that; without a length nothing of them is left. */
export function subtitlesOnFilm(
  { subtitles, film }: SubtitledFilm,
  itemNow: (item: TimelineItem) => TimelineItem,
): SubtitlePlace {
  const edit = editOf(film, itemNow(film))
  const { from, end } = freeSpan(itemNow(subtitles), spanOnFilm(subtitles, edit), itemNow)
  const { fps } = useTimelineStore.getState()
  return { from, durationInFrames: end - from, cues: cuesOnFilm(subtitles, edit, from, fps) }
}

function editOf(earlier: TimelineItem, film: TimelineItem): EditedFilm {
  const keyframes = KeyframesStore.getState().getKeyframesForItem(film.id)
  const { fps } = useTimelineStore.getState()
  return { earlier, film, frameNow: momentsAfterEdit(earlier, film, keyframes, fps) }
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

/** Without what other clips on their track cover, but for subtitles that follow a film of their own. */
function freeSpan(
  subtitles: TimelineItem,
  { from, end }: Span,
  itemNow: (item: TimelineItem) => TimelineItem,
): Span {
  const { items, itemsByTrackId } = ItemsStore.getState()
  const followsOther = (item: TimelineItem) =>
    isImported(item) &&
    item.linkedGroupId !== subtitles.linkedGroupId &&
    linkedGroupMembers(items, item.id).some(isSpeechClip)
  const beside = itemsByTrackId.get(subtitles.trackId) ?? []
  const others = beside.filter((item) => !followsOther(item)).map(itemNow)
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
function isSameTiming(subtitles: TimelineItem, next: SubtitlePlace): boolean {
  if (subtitles.type !== 'subtitle') return false
  if (subtitles.from !== next.from || subtitles.durationInFrames !== next.durationInFrames) return false
  const startOf = new Map(next.cues.map(({ id, startSeconds }) => [id, startSeconds]))
  return subtitles.cues.every(
    ({ id, startSeconds }) => Math.abs((startOf.get(id) ?? startSeconds) - startSeconds) < SAME_MOMENT,
  )
}
