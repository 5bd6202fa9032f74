import { propertyDefinition } from '@quobrix/agent-core/catalogue/properties'
import { parsePropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import { firstPlace } from '@/base/binary-search'
import { groupBy } from '@/base/group-by'
import { newId } from '@/base/ids'
import { firstOf } from '@/base/known-entries'
import type { ItemKeyframes, TimelineItem, Track } from '../records'
import { patchItem } from './item-patch'
import { firstOverlap, itemEnd } from './item-rules'
import { linkGroupsOf, linkKeyOf } from './link-groups'
import { clipSourceTiming, sourceFramesToTimelineFrames } from './source-window'
import { createTrack, resolveTracks } from './tracks'
import { clipsMeetAtCut } from './transition-rules'

/** The clip and the clips linked with it, in list order. */
export function linkedGroupMembers(items: readonly TimelineItem[], itemId: string): readonly TimelineItem[] {
  return linkGroupOf(items, itemId)?.members ?? []
}

function linkGroupOf(items: readonly TimelineItem[], itemId: string) {
  const { byKey, keyByItemId } = linkGroupsOf(items)
  return byKey.get(keyByItemId.get(itemId) ?? '')
}

/** All clips with those linked with them; some stand alone. */
export function linkedGroups(items: readonly TimelineItem[]): readonly (readonly TimelineItem[])[] {
  const groups = linkGroupsOf(items)
  groups.all ??= Array.from(groups.byKey.values(), ({ members }) => members)
  return groups.all
}

/** The ids with those of every clip that is linked with one of them. */
export function expandToLinkGroups(items: readonly TimelineItem[], ids: readonly string[]): string[] {
  const groups = new Set(ids.map((id) => linkedGroupMembers(items, id)))
  return [...new Set([...ids, ...[...groups].flatMap((members) => members.map(({ id }) => id))])]
}

/** The audio clip that carries the sound of a video or compound clip. */
export function linkedAudioItemOf(
  items: readonly TimelineItem[],
  video: TimelineItem,
): TimelineItem | undefined {
  return linkedSoundsOf(items, video)[0]
}

function linkedSoundsOf(items: readonly TimelineItem[], video: TimelineItem): readonly TimelineItem[] {
  const source = playedSourceOf(video)
  const group = linkGroupsOf(items).byKey.get(linkKeyOf(video))
  if (!group || source === undefined) return []
  group.soundsBySource ??= groupBy(
    group.members.filter(({ type }) => type === 'audio'),
    playedSourceOf,
  )
  return group.soundsBySource.get(source) ?? []
}

/** The sound of a video or of a compound clip may lie in a linked sound clip. */
export function hasOwnSound(item: TimelineItem, items: readonly TimelineItem[]): boolean {
  if (item.type === 'audio') return true
  if (item.type !== 'video' && item.type !== 'composition') return false
  return !item.embeddedAudioMuted && !linkedAudioItemOf(items, item)
}

/** The video and compound clips that were linked with one of these removed sounds and have no other. */
export function videosLeftWithoutSound(
  items: readonly TimelineItem[],
  removedSounds: readonly TimelineItem[],
): TimelineItem[] {
  if (removedSounds.length === 0) return []
  const removed = new Set(removedSounds.map(soundKeyOf))
  return items.filter((item) => {
    const key = item.type === 'audio' ? undefined : soundKeyOf(item)
    return key !== undefined && removed.has(key) && !linkedAudioItemOf(items, item)
  })
}

/** Pictures taken without the clip that carries their sound stay silent, as they are beside it. */
export function silencedWithoutSound(
  taken: readonly TimelineItem[],
  items: readonly TimelineItem[],
): TimelineItem[] {
  const takenIds = new Set(taken.map((item) => item.id))
  return taken.map((item) => {
    if (item.type !== 'video' && item.type !== 'composition') return item
    const own = linkedSoundsOf(items, item)
    const isLeft = own.length > 0 && !own.some((sound) => takenIds.has(sound.id))
    return isLeft ? patchItem(item, { embeddedAudioMuted: true }) : item
  })
}

/** The clip whose picture stands for this item: of a sound clip, its linked picture clip. */
export function resolveDrawnClip(
  items: readonly TimelineItem[],
  item: TimelineItem,
): TimelineItem | undefined {
  if (item.type !== 'audio') return item
  const key = linkKeyOf(item)
  return items.find(
    (entry) =>
      (entry.type === 'video' || entry.type === 'composition') &&
      linkKeyOf(entry) === key &&
      playsSameSource(entry, item),
  )
}

/** The companions of two neighbours that meet at the same cut on a track of their own. Subtitles follow their film. */
export function findRollCounterparts(
  items: readonly TimelineItem[],
  left: TimelineItem,
  right: TimelineItem,
): { leftCounterpart: TimelineItem; rightCounterpart: TimelineItem } | null {
  const beside = (clip: TimelineItem) =>
    linkedGroupMembers(items, clip.id).filter(
      (item) => item.id !== left.id && item.id !== right.id && item.type !== 'subtitle',
    )
  const rightCompanions = beside(right)
  for (const leftCounterpart of beside(left)) {
    if (itemEnd(leftCounterpart) !== itemEnd(left)) continue
    const rightCounterpart = rightCompanions.find(
      (item) =>
        item !== leftCounterpart &&
        item.trackId === leftCounterpart.trackId &&
        clipsMeetAtCut(itemEnd(leftCounterpart), item.from),
    )
    if (rightCounterpart) return { leftCounterpart, rightCounterpart }
  }
  return null
}

/** Frames by which a clip is out of step with its companion; null when in step. A running drag shows clips elsewhere. */
export function linkedCompanionOffset(
  items: readonly TimelineItem[],
  itemId: string,
  fps: number,
  shownNow = (item: TimelineItem) => item,
): number | null {
  const group = linkGroupOf(items, itemId)
  const stored = group?.members.find((item) => item.id === itemId)
  if (!group || !stored) return null
  const item = shownNow(stored)
  const source = playedSourceOf(stored)
  group.bySource ??= groupBy(group.members, playedSourceOf)
  const companions = source === undefined ? [] : (group.bySource.get(source) ?? [])
  const candidates = companions
    .filter(
      (member) =>
        member.id !== itemId &&
        // A picture that is turned round by its time remap meets a reversed sound all the same.
        !member.isReversed === !stored.isReversed,
    )
    .map((member) => {
      const companion = shownNow(member)
      const offset = sourceOrigin(item, fps) - sourceOrigin(companion, fps)
      const isSameWindow =
        companion.from === item.from && companion.durationInFrames === item.durationInFrames
      const hasSameBounds =
        companion.sourceStart === item.sourceStart && companion.sourceEnd === item.sourceEnd
      return { id: companion.id, offset, rank: (isSameWindow ? 0 : 2) + (hasSameBounds ? 0 : 1) }
    })
    .sort((a, b) => Math.abs(a.offset) - Math.abs(b.offset) || a.rank - b.rank || (a.id < b.id ? -1 : 1))
  return Math.round(candidates[0]?.offset ?? 0) || null
}

/**
 * A film, its sound and its captions are selected together: what is done to the selection means the film, or the
 * captions when they were pressed. Sound is meant where it stands alone.
 */
export function pressedOfLinked(items: readonly TimelineItem[]): TimelineItem[] {
  return [...groupBy(items, linkKeyOf).values()].flatMap((members) => {
    const pictures = members.filter(({ type }) => type !== 'audio')
    const films = pictures.filter(({ type }) => type !== 'subtitle')
    const isFilmMeant = films.length > 0 && firstOf(members).type !== 'subtitle'
    const meant = isFilmMeant ? films : pictures.filter(({ type }) => type === 'subtitle')
    return meant.length > 0 ? meant : members
  })
}

/** Each linked group moves by its largest delta. */
export function spreadLinkedMoves(
  items: readonly TimelineItem[],
  deltaById: ReadonlyMap<string, number>,
): { id: string; from: number }[] {
  const deltaByGroup = new Map<string, number>()
  for (const item of items) {
    const key = linkKeyOf(item)
    const delta = deltaById.get(item.id) ?? 0
    if (Math.abs(delta) > Math.abs(deltaByGroup.get(key) ?? 0)) deltaByGroup.set(key, delta)
  }
  return items.flatMap((item) => {
    const delta = deltaByGroup.get(linkKeyOf(item))
    return delta ? [{ id: item.id, from: item.from + delta }] : []
  })
}

/** The sound clip of a video, on the first audio track with room or on a new one. */
export function linkedAudioForVideo({
  video,
  tracks,
  itemsByTrackId,
}: {
  video: TimelineItem
  tracks: readonly Track[]
  itemsByTrackId: ReadonlyMap<string, readonly TimelineItem[]>
}): { updatedVideo: TimelineItem; audioItem: TimelineItem; newTrack: Track | null } {
  const updatedVideo = video.linkedGroupId ? video : { ...video, linkedGroupId: newId() }
  const hasRoom = (track: Track) =>
    !firstOverlap(itemsByTrackId.get(track.id) ?? [], video.from, itemEnd(video))
  const free = resolveTracks(tracks)
    .filter((track) => track.kind === 'audio' && !track.isGroup && !track.locked)
    .sort((a, b) => a.order - b.order)
    .find(hasRoom)
  const lowest = tracks.reduce((order, track) => Math.max(order, track.order), -1)
  const track = free ?? createTrack({ tracks, kind: 'audio', order: lowest + 1 })
  const audioItem = linkedAudioItemFor(updatedVideo, track.id)
  return { updatedVideo, audioItem, newTrack: free ? null : track }
}

/** Sound clips for the videos that sound but have none; sound that a person took away stays away. */
export function addLinkedAudioLanes({
  tracks,
  items,
  keyframes,
  videoHasAudioByMediaId,
}: {
  tracks: Track[]
  items: TimelineItem[]
  keyframes: ItemKeyframes[]
  videoHasAudioByMediaId: ReadonlyMap<string, boolean>
}): { tracks: Track[]; items: TimelineItem[]; keyframes: ItemKeyframes[]; changed: boolean } {
  const orderOf = new Map(tracks.map((track) => [track.id, track.order]))
  const silent = items
    .filter(
      (item) =>
        item.type === 'video' &&
        item.embeddedAudioMuted === undefined &&
        videoHasAudioByMediaId.get(item.mediaId ?? '') === true &&
        !linkedAudioItemOf(items, item),
    )
    .sort(
      (a, b) =>
        (orderOf.get(a.trackId) ?? 0) - (orderOf.get(b.trackId) ?? 0) ||
        a.from - b.from ||
        (a.id < b.id ? -1 : 1),
    )
  if (silent.length === 0) return { tracks, items, keyframes, changed: false }

  const allTracks = [...tracks]
  const itemsByTrackId = groupBy(
    items.toSorted((a, b) => a.from - b.from),
    (item) => item.trackId,
  )
  const containers = new Map(keyframes.map((container) => [container.itemId, container]))
  const updated = new Map<string, TimelineItem>()
  const added: TimelineItem[] = []
  const addedKeyframes: ItemKeyframes[] = []
  for (const video of silent) {
    const { updatedVideo, audioItem, newTrack } = linkedAudioForVideo({
      video,
      tracks: allTracks,
      itemsByTrackId,
    })
    if (newTrack) allTracks.push(newTrack)
    updated.set(video.id, updatedVideo)
    const beside = itemsByTrackId.get(audioItem.trackId) ?? []
    const place = firstPlace(beside.length, (at) => beside[at]!.from > audioItem.from)
    beside.splice(place, 0, audioItem)
    itemsByTrackId.set(audioItem.trackId, beside)
    added.push(audioItem)
    const container = containers.get(video.id)
    const soundLanes = container && soundKeyframes(container, audioItem.id)
    if (soundLanes) addedKeyframes.push(soundLanes)
  }
  return {
    tracks: allTracks,
    items: [...items.map((item) => updated.get(item.id) ?? item), ...added],
    keyframes: addedKeyframes.length > 0 ? [...keyframes, ...addedKeyframes] : keyframes,
    changed: true,
  }
}

/** The sound of a video or compound clip as a clip of its own, with all its sound settings. */
export function linkedAudioItemFor(video: TimelineItem, trackId: string): TimelineItem {
  const sound = Object.entries(video).filter(([field]) => SOUND_FIELD.test(field))
  return {
    ...Object.fromEntries(sound),
    id: newId(),
    type: 'audio',
    trackId,
    from: video.from,
    durationInFrames: video.durationInFrames,
    label: video.label,
    originId: video.originId ?? video.id,
    sourceStart: video.sourceStart ?? 0,
  } as TimelineItem
}

const SOUND_FIELD =
  /^(?:volume|audio\w+|soundRole|src|mediaId|compositionId|linkedGroupId|source(?:End|Duration|Remainder|Fps)|trim(?:Start|End)|speed|isReversed)$/

/** Equal for the pictures and sounds of one group that play the same source. */
function soundKeyOf(item: TimelineItem): string | undefined {
  const source = playedSourceOf(item)
  return source === undefined ? undefined : `${linkKeyOf(item)}\n${source}`
}

/** A sound that does may stand for that of a film or compound clip. */
function playsSameSource(a: TimelineItem, b: TimelineItem): boolean {
  const source = playedSourceOf(a)
  return source !== undefined && source === playedSourceOf(b)
}

/** Captions name the medium that they were written for, but begin with their first line. */
export function playedSourceOf({ type, compositionId, mediaId }: TimelineItem): string | undefined {
  return type === 'subtitle' ? undefined : (compositionId ?? mediaId)
}

/** The fractional timeline frame at which the clip would show the first frame of its source. */
export function sourceOrigin(clip: TimelineItem, fps: number): number {
  const { sourceStart, sourceEnd, sourceFps = fps, speed } = clipSourceTiming(clip)
  const toTimeline = (frames: number) => sourceFramesToTimelineFrames(frames, speed, sourceFps, fps)
  if (!clip.isReversed) return clip.from - toTimeline(sourceStart)
  const end =
    sourceEnd === undefined ? toTimeline(sourceStart) + clip.durationInFrames : toTimeline(sourceEnd)
  return clip.from + end
}

/** The lanes that a sound clip has too; null when nothing of it is keyed. */
function soundKeyframes(container: ItemKeyframes, itemId: string): ItemKeyframes | null {
  const properties = container.properties.filter(
    (lane) =>
      lane.keyframes.length > 0 &&
      (propertyDefinition(lane.property)?.appliesTo.includes('audio') ||
        parsePropertyKey(lane.property)?.kind === 'audioMix'),
  )
  if (properties.length === 0) return null
  return { itemId, animationVersion: container.animationVersion, properties }
}
