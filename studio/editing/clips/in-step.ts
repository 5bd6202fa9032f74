import { firstOf, lookUp } from '@/base/known-entries'
import type { Span } from '@/document/compositions/compound-tracks'
import { coversFrame, itemEnd, transcriptClipIdOf } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { linkedGroups } from '@/document/core/linked-clips'
import { isLimitedBySource } from '@/document/core/source-window'
import { useTimelineStore } from '@/document/core/timeline-store'
import { resolveTracks } from '@/document/core/tracks'
import { clipsMeetAtCut, isTransitionCapable } from '@/document/core/transition-rules'
import type { TimelineItem } from '@/document/records'
import { moveCueTimes } from '@/document/values/cue-times'
import type { Edge, Outcome } from '../records'
import { trackLockRefusal } from '../refusals'
import { followsItsClip } from './cuts'
import { idsOf } from './item-ids'
import { isSyncLocked } from './placement'
import { stretchLayer, trimEdge } from './time-lanes'
import { moveMarkersAlong } from './timeline-markers'

/** A clip, or the gap before one, that lasts longer or shorter from now on. Its start stays. */
export interface Stretch {
  start: number
  end: number
  /** The clips that the edit itself changes. */
  own: readonly TimelineItem[]
}

export interface Gain {
  /** How much later the stretch ends. */
  frames: number
  /** The spans that the edit gives its own clips. */
  own: ReadonlyMap<string, Span>
  /** Where a moment of the stretch lies afterwards, when it doesn't stay. */
  momentAt?(frame: number): number
}

export interface Followers {
  /** The film lasts as long as before, whatever the stretch gains. */
  isStill: boolean
  start: number
  /** From here on all is later. */
  end: number
  /** All of these move by as many frames as the stretch gains. */
  later: TimelineItem[]
  /** The other clips that change; null where one is in the way. */
  othersAt(gain: Gain): ReadonlyMap<string, Span> | null
}

/** That of linked clips is where their picture lies. */
export function stretchOf(own: readonly TimelineItem[]): Stretch {
  const shown = shownOf(own)
  return { start: shown.from, end: itemEnd(shown), own }
}

/** Of linked clips the picture, else the sound itself. */
export function shownOf(linked: readonly TimelineItem[]): TimelineItem {
  return linked.find(({ type }) => type !== 'audio') ?? firstOf(linked)
}

/**
 * What keeps the film in step with a stretch: on all tracks that move along, what lies behind it moves, and linked clips
 * elsewhere go with it. What lies over the stretch stays over it. Pictures without a source that run across its end go on
 * covering what they covered; sounds and footage there stay whole, unless what moves up takes the place of their end.
 */
export function followersOf(stretch: Stretch): Outcome<Followers> {
  const { items, tracks } = ItemsStore.getState()
  const key = [stretch.start, stretch.end, ...idsOf(stretch.own)].join(' ')
  if (latest?.items !== items || latest.tracks !== tracks || latest.key !== key) {
    latest = { items, tracks, key, followers: findFollowers(stretch) }
  }
  return latest.followers
}

/** A drag asks for it, and its release once more. */
let latest: { items: object; tracks: object; key: string; followers: Outcome<Followers> } | undefined

function findFollowers({ start, end: lastFrame, own }: Stretch): Outcome<Followers> {
  const { items, tracks, itemsByTrackId } = ItemsStore.getState()
  const ownIds = new Set(idsOf(own))
  const open = resolveTracks(tracks).filter((track) => !track.locked && !track.isGroup)
  const openIds = new Set(idsOf(open))
  const ownTracks = new Set(own.map(({ trackId }) => trackId))
  const isStill = isCarried(own)
  const moving = new Set(
    idsOf(open.filter((track) => !isStill && (isSyncLocked(track) || ownTracks.has(track.id)))),
  )
  const leaders = linkLeaders(moving)
  const linked = new Set([...leaders.keys(), ...idsOf([...leaders.values()])])
  const leaderOf = ({ id }: TimelineItem) => {
    const leader = leaders.get(id)
    return leader && !ownIds.has(leader.id) ? leader : undefined
  }

  const lists = open.map(({ id }) => itemsByTrackId.get(id) ?? [])
  // A shot that begins over the end of the stretch, but shows for longer behind it, moves with what lies over it.
  const early = [...moving]
    .flatMap((id) => itemsByTrackId.get(id) ?? [])
    .filter((clip) => isShot(clip) && !ownIds.has(clip.id) && !leaderOf(clip) && clip.from > start)
    .filter((clip) => clip.from < lastFrame && belongsBehind(clip, lastFrame))
  const end = Math.min(lastFrame, ...early.map(({ from }) => from))
  const isFree = ({ id }: TimelineItem) => !isStill && !linked.has(id) && !ownIds.has(id)
  /** Music that was cut there. */
  const endsThere = (clip: TimelineItem) =>
    clip.type === 'audio' && clip.from < start && itemEnd(clip) === end && isFree(clip)
  const givingWay = new Set(
    lists.flatMap((clips) => [...runningAcross(clips, end, isFree), ...idsOf(clips.filter(endsThere))]),
  )
  for (const [id, leader] of leaders) {
    const isTrimmedWithoutIt = ownIds.has(leader.id) && !ownIds.has(id)
    if (isTrimmedWithoutIt && !isStill) givingWay.add(id)
  }
  const isBehind = (clip: TimelineItem) =>
    moving.has(clip.trackId) && clip.from >= end && !ownIds.has(clip.id) && !givingWay.has(clip.id)
  const later = items.filter((clip) => isBehind(leaderOf(clip) ?? clip))
  const laterIds = new Set(idsOf(later))
  const locked = trackLockRefusal(later.filter((clip) => !followsItsClip(clip)).map(({ trackId }) => trackId))
  if (locked) return locked
  const lockedFollowers = items.filter(
    (clip) => !openIds.has(clip.trackId) && leaderOf(clip) && !followsItsClip(clip),
  )

  const othersAt = ({ frames, own: ownSpans, momentAt = (frame) => frame }: Gain) => {
    const newEnd = end + frames
    const spanOf = (clip: TimelineItem): Span => {
      const span = { from: clip.from, end: itemEnd(clip) }
      const leader = leaderOf(clip)
      const shift = leader ? spanOf(leader).from - leader.from : laterIds.has(clip.id) ? frames : 0
      if (leader || shift !== 0) return { from: span.from + shift, end: span.end + shift }
      if (!moving.has(clip.trackId) || clip.from >= end || span.end <= start) return span
      return spanOver(clip, span)
    }
    /** Of a clip that lies over the stretch or runs across one of its edges. */
    const spanOver = (clip: TimelineItem, { from, end: until }: Span): Span => {
      const length = until - from
      const runsAcross = until > end
      const covers = from <= start && until >= end
      const startAt = () => {
        if (from < start || covers) return from
        const moment = momentAt(from)
        const isLate = clip.type !== 'audio' && belongsBehind(clip, end)
        if (isLate || (runsAcross && moment >= newEnd)) return Math.max(start, from + frames)
        return Math.max(start, Math.round(runsAcross ? moment : Math.min(moment, newEnd - length)))
      }
      const begin = startAt()
      if (isLimitedBySource(clip)) return { from: begin, end: begin + length }
      return { from: begin, end: until >= end ? until + frames : Math.min(begin + length, newEnd) }
    }

    const others = new Map<string, Span>()
    for (const clips of lists) {
      let last: { clip: TimelineItem; span: Span } | undefined
      for (const clip of clips) {
        const span = ownSpans.get(clip.id) ?? spanOf(clip)
        // Old projects hold the clips of a transition overlapped.
        if (last && span.from < last.span.end && itemEnd(last.clip) <= clip.from) {
          if (!givingWay.has(last.clip.id) || span.from <= last.span.from) return null
          last.span.end = span.from
          others.set(last.clip.id, last.span)
        }
        if (span.from < 0 || span.end <= span.from) return null
        const isMoved = span.from !== clip.from || span.end !== itemEnd(clip)
        if (isMoved && !laterIds.has(clip.id) && !ownSpans.has(clip.id)) others.set(clip.id, span)
        last = { clip, span }
      }
    }
    return lockedFollowers.every((clip) => spanOf(clip).from === clip.from) ? others : null
  }
  return { ok: true, isStill, start, end, later, othersAt }
}

/** Inside a command. */
export function moveFollowers(
  { isStill, start, end, later }: Followers,
  others: ReadonlyMap<string, Span>,
  { frames, momentAt = (frame) => frame }: Gain,
  before: readonly TimelineItem[],
): void {
  const { items, _moveItems, _updateItem } = ItemsStore.getState()
  const { fps } = useTimelineStore.getState()
  const placeOf = (frame: number) => {
    if (frame >= end) return frame + frames
    return frame <= start ? frame : Math.min(Math.max(start, momentAt(frame)), end + frames)
  }
  const changed = items.filter((clip) => others.has(clip.id) && !followsItsClip(clip))
  _moveItems([
    ...later.filter((clip) => !followsItsClip(clip)).map(({ id, from }) => ({ id, from: from + frames })),
    ...changed.map(({ id }) => ({ id, from: lookUp(others, id).from })),
  ])
  for (const clip of changed) {
    const span = lookUp(others, clip.id)
    const growth = span.end - span.from - clip.durationInFrames
    // The keys with which a layer begins over the stretch keep their pace.
    const isUnderWay = clip.from - (clip.ageAtStart ?? 0) < start
    const keyPlaceOf = (frame: number) =>
      isUnderWay || clip.from + frame >= end
        ? Math.round(placeOf(clip.from + frame)) - span.from
        : Math.min(frame, end + frames - span.from)
    const goesOn = itemEnd(clip) > end || (isUnderWay && itemEnd(clip) === end)
    if (goesOn && !isLimitedBySource(clip)) stretchLayer(clip.id, growth, keyPlaceOf)
    else trimEdge(clip.id, 'end', growth)
    if (clip.type !== 'subtitle' || itemEnd(clip) <= end) continue
    // Lines stay with what is said.
    const timeOf = (seconds: number) => (placeOf(clip.from + seconds * fps) - span.from) / fps
    const cues = clip.cues.map((cue) => moveCueTimes(cue, timeOf))
    _updateItem(clip.id, { cues: cues.filter((cue) => cue.endSeconds > cue.startSeconds) })
  }
  // One in what is gone stays with its shot, before the next.
  if (!isStill) {
    moveMarkersAlong(before, (frame) =>
      frame > start && frame < end
        ? Math.max(start, Math.min(placeOf(frame), end + frames - 1))
        : placeOf(frame),
    )
  }
}

/**
 * Whether other shots carry the film under these linked clips, or under the edge that is moved: then it lasts as long as
 * before, however long they do.
 */
export function isCarried(own: readonly TimelineItem[], edge?: Edge): boolean {
  if (own.length === 0) return false
  const clip = shownOf(own)
  const shots = shotsUnder(clip)
  if (clip.type === 'audio')
    return shots.some((shot) => shot.from < itemEnd(clip) && clip.from < itemEnd(shot))
  const isOverShot = (frame: number) => shots.some((shot) => coversFrame(shot, frame))
  const [isStartOver, isEndOver] = [isOverShot(clip.from), isOverShot(itemEnd(clip) - 1)]
  if (isTransitionCapable(clip) || (isStartOver && isEndOver)) return isStartOver && isEndOver
  if (edge && (edge === 'start' ? isStartOver : isEndOver)) return true
  // A name or a grade may reach into a gap.
  return (isStartOver || isEndOver) && isOverShot(clip.from + (clip.durationInFrames >> 1))
}

/**
 * The shots that may carry the film under a clip. A sound without a picture lies under every shot. A still that is
 * alone on its track is a ground, and no shot.
 */
export function shotsUnder(clip: TimelineItem): TimelineItem[] {
  const { tracks, itemsByTrackId } = ItemsStore.getState()
  const track = lookUp(new Map(tracks.map((entry) => [entry.id, entry])), clip.trackId)
  return tracks
    .filter(({ kind, order }) => kind === 'video' && (track.kind === 'audio' || order > track.order))
    .flatMap(({ id }) => {
      const clips = (itemsByTrackId.get(id) ?? []).filter(
        (shot) => isTransitionCapable(shot) && !followsItsClip(shot),
      )
      return clips.length > 1 ? clips : clips.filter(isLimitedBySource)
    })
}

/**
 * Of linked clips that lie beside each other, the one that the others go with: a shot, and one on a track that moves
 * along before others. Captions go with their clip.
 */
export function linkLeaders(moving: ReadonlySet<string>): ReadonlyMap<string, TimelineItem> {
  const leaders = new Map<string, TimelineItem>()
  const { items, itemById } = ItemsStore.getState()
  const rank = (clip: TimelineItem) =>
    (moving.has(clip.trackId) ? 0 : 4) + (clip.type === 'audio' ? 1 : isLimitedBySource(clip) ? 0 : 2)
  for (const members of linkedGroups(items)) {
    if (members.length < 2) continue
    const heads: TimelineItem[] = []
    for (const clip of members.toSorted((a, b) => rank(a) - rank(b))) {
      let leader: TimelineItem | undefined
      for (const head of heads) {
        const isBeside =
          head.trackId !== clip.trackId && head.from < itemEnd(clip) && clip.from < itemEnd(head)
        if (isBeside && (!leader || distanceOf(head, clip) < distanceOf(leader, clip))) leader = head
      }
      if (leader) leaders.set(clip.id, leader)
      else heads.push(clip)
    }
  }
  for (const item of items) {
    const caption = item.type === 'graphic' ? itemById.get(item.captionLook?.captionId ?? '') : item
    const clip = itemById.get((caption && transcriptClipIdOf(caption)) ?? '')
    if (clip) leaders.set(item.id, leaders.get(clip.id) ?? clip)
  }
  return leaders
}

/** The free clips of a track that run across the frame. Pieces of one recording go on as one. */
function runningAcross(
  clips: readonly TimelineItem[],
  frame: number,
  isFree: (clip: TimelineItem) => boolean,
): string[] {
  const first = clips.findIndex((clip) => clip.from < frame && itemEnd(clip) > frame && isFree(clip))
  const crossing = clips[first]
  if (!crossing) return []
  const behind = clips.slice(first + 1)
  const isPiece = (clip: TimelineItem, at: number) =>
    crossing.type === 'audio' && isFree(clip) && isNextPiece(behind[at - 1] ?? crossing, clip)
  const next = behind.findIndex((clip, at) => !isPiece(clip, at))
  return idsOf([crossing, ...(next < 0 ? behind : behind.slice(0, next))])
}

function distanceOf(a: TimelineItem, b: TimelineItem): number {
  return Math.abs(a.from - b.from) + Math.abs(itemEnd(a) - itemEnd(b))
}

function isNextPiece(piece: TimelineItem, clip: TimelineItem): boolean {
  return (
    piece.originId !== undefined &&
    piece.originId === clip.originId &&
    clipsMeetAtCut(itemEnd(piece), clip.from)
  )
}

function isShot(clip: TimelineItem): boolean {
  return clip.type !== 'audio' && isLimitedBySource(clip) && !followsItsClip(clip)
}

function belongsBehind(clip: TimelineItem, frame: number): boolean {
  return itemEnd(clip) > frame && clip.from + itemEnd(clip) >= 2 * frame
}
