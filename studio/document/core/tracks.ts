import { newId } from '@/base/ids'
import type { TimelineItem, Track, TrackKind } from '../records'

/** px. */
export const DEFAULT_TRACK_HEIGHT = 64

const DEFAULT_NAME = /^[VA]\d+$/

/** A new record, not yet in any list. `source` lends its switches. */
export function createTrack({
  tracks,
  kind,
  order,
  height,
  name,
  source,
}: {
  tracks: readonly Track[]
  kind: TrackKind
  order: number
  height?: number
  name?: string
  source?: Track
}): Track {
  return {
    id: `track-${newId()}`,
    name: freeTrackName(tracks, kind, name),
    kind,
    order,
    height: height ?? source?.height ?? DEFAULT_TRACK_HEIGHT,
    locked: source?.locked ?? false,
    syncLock: source?.syncLock ?? true,
    visible: source?.visible ?? true,
    muted: source?.muted ?? false,
    solo: source?.solo ?? false,
    volume: source?.volume ?? 0,
    ...(source?.color && { color: source.color }),
    ...(source?.guide && { guide: true }),
    ...(source?.audioEq && { audioEq: source.audioEq }),
    items: [],
  }
}

/** The solo tracks if there are any, else all that are not hidden. Only these draw and sound. */
export function visibleTracks(tracks: readonly Track[]): Track[] {
  const solo = tracks.filter((track) => track.solo)
  return solo.length > 0 ? solo : tracks.filter((track) => track.visible !== false)
}

/** With `locked` as it holds: a locked group locks its members. */
export function resolveTracks(tracks: readonly Track[]): Track[] {
  const lockedGroups = new Set(tracks.filter((track) => track.isGroup && track.locked).map(({ id }) => id))
  return tracks.map((track) =>
    !track.locked && track.parentTrackId && lockedGroups.has(track.parentTrackId)
      ? { ...track, locked: true }
      : track,
  )
}

/** Throws a sentence when the track is missing or locked. */
export function editableTrack(tracks: readonly Track[], id: string): Track {
  const track = tracks.find((entry) => entry.id === id)
  if (!track) throw new Error('A track no longer exists. Read the track list for current IDs.')
  const isLocked = resolveTracks(tracks).some((entry) => entry.id === id && entry.locked)
  if (isLocked) throw new Error(`Track "${track.name}" is locked. Unlock it first.`)
  return track
}

/** Its kind, else that of what it holds: a track of sounds alone is an audio track. */
export function trackKindOf(
  track: Pick<Track, 'id'> & { kind?: TrackKind },
  items: readonly TimelineItem[],
): TrackKind {
  if (track.kind) return track.kind
  const held = items.filter((item) => item.trackId === track.id)
  return held.length > 0 && held.every((item) => item.type === 'audio') ? 'audio' : 'video'
}

/** The tracks by `order`, each with its items; items whose track is gone get a new one. */
export function rebuildTracksFromItems(items: readonly TimelineItem[], tracks: readonly Track[]): Track[] {
  const itemsByTrack = new Map<string, TimelineItem[]>(tracks.map((track) => [track.id, []]))
  const lost = new Set<string>()
  for (const item of items) {
    const held = itemsByTrack.get(item.trackId)
    if (held) held.push(item)
    else {
      lost.add(item.trackId)
      itemsByTrack.set(item.trackId, [item])
    }
  }
  const all = [...tracks]
  let order = tracks.reduce((highest, track) => Math.max(highest, track.order), -1)
  for (const id of lost) {
    const kind = trackKindOf({ id }, itemsByTrack.get(id) ?? [])
    order++
    all.push({ ...createTrack({ tracks: all, kind, order }), id })
  }
  return all.map((track) => ({ ...track, items: itemsByTrack.get(track.id) ?? [] })).sort(byOrder)
}

const orderedLayers = new WeakMap<
  readonly TimelineItem[],
  { tracks: readonly Track[]; layers: readonly TimelineItem[] }
>()

/** As expressions number them: from the top track down, on each by time. The same list until one of the two changes. */
export function layersInOrder(
  items: readonly TimelineItem[],
  tracks: readonly Track[],
): readonly TimelineItem[] {
  const known = orderedLayers.get(items)
  if (known?.tracks === tracks) return known.layers
  const orderOf = new Map(tracks.map((track) => [track.id, track.order]))
  const place = (item: TimelineItem) => orderOf.get(item.trackId) ?? Number.MAX_SAFE_INTEGER
  const layers = [...items].sort((a, b) => place(a) - place(b) || a.from - b.from)
  orderedLayers.set(items, { tracks, layers })
  return layers
}

/** Drops empty groups and lost parents; the same list when there are none. */
export function normalizeTrackGroups(tracks: Track[]): Track[] {
  const groups = new Set(tracks.filter((track) => track.isGroup).map((track) => track.id))
  const placed = replaceTracks(tracks, (track) =>
    track.parentTrackId && (track.isGroup || !groups.has(track.parentTrackId)) ? withoutParent(track) : track,
  )
  const used = new Set(placed.map((track) => track.parentTrackId))
  return placed.every((track) => !track.isGroup || used.has(track.id))
    ? placed
    : placed.filter((track) => !track.isGroup || used.has(track.id))
}

/** The members stand alone again and the group's row goes. */
export function ungroupTracks(tracks: Track[], groupId: string): Track[] {
  const free = replaceTracks(tracks, (track) =>
    track.parentTrackId === groupId ? withoutParent(track) : track,
  )
  return normalizeTrackGroups(free)
}

/** V1 is the lowest video track and A1 the highest audio track; names of one's own stay. */
export function renumberDefaultTrackNames(tracks: Track[]): Track[] {
  const named = tracks.filter((track) => !track.isGroup && DEFAULT_NAME.test(track.name)).sort(byOrder)
  const video = named.filter((track) => track.kind === 'video').reverse()
  const audio = named.filter((track) => track.kind === 'audio')
  const nameOf = new Map([
    ...video.map((track, at) => [track, `V${at + 1}`] as const),
    ...audio.map((track, at) => [track, `A${at + 1}`] as const),
  ])
  return replaceTracks(tracks, (track) => {
    const name = nameOf.get(track) ?? track.name
    return name === track.name ? track : { ...track, name }
  })
}

/** All alike, until they are numbered again. */
export function clearDefaultTrackNames(tracks: Track[]): Track[] {
  return replaceTracks(tracks, (track) =>
    !track.isGroup && DEFAULT_NAME.test(track.name) ? { ...track, name: 'V0' } : track,
  )
}

function freeTrackName(tracks: readonly Track[], kind: TrackKind, name?: string): string {
  const taken = new Set(tracks.map((track) => track.name))
  const wanted = name?.trim()
  if (wanted && !taken.has(wanted)) return wanted
  const stem = wanted ? `${wanted} ` : kind === 'audio' ? 'A' : 'V'
  let number = wanted ? 2 : 1
  while (taken.has(`${stem}${number}`)) number++
  return `${stem}${number}`
}

function withoutParent(track: Track): Track {
  const { parentTrackId: _, ...free } = track
  return free
}

export function byOrder(a: Track, b: Track): number {
  return a.order - b.order
}

function replaceTracks(tracks: Track[], change: (track: Track) => Track): Track[] {
  const next = tracks.map(change)
  return next.every((track, at) => track === tracks[at]) ? tracks : next
}

/** As a project opens with them; the same list when they lie so already. */
export function tracksInOrder(tracks: Track[]): Track[] {
  const isOrdered = tracks.every((track, at) => at === 0 || tracks[at - 1]!.order <= track.order)
  return isOrdered ? tracks : tracks.toSorted(byOrder)
}
