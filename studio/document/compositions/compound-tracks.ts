import { firstOverlap, itemEnd } from '../core/item-rules'
import { ItemsStore } from '../core/items-store'
import { createTrack, resolveTracks, visibleTracks } from '../core/tracks'
import type { TimelineItem, Track, TrackKind } from '../records'

export interface Span {
  from: number
  end: number
}

type Switches = Pick<Track, 'visible' | 'solo' | 'muted' | 'volume'> &
  Pick<Partial<Track>, 'guide' | 'audioEq'>

/** Between two tracks that are next to each other. */
const ORDER_STEP = 0.01

/**
 * A track for a compound clip whose own tracks keep their switches: it adds none, so that they don't count twice. The
 * lowest source track that allows it, else a new one right above them.
 */
export function trackForCompoundClip(sources: readonly Track[], kind: TrackKind, span: Span): string {
  const neutral: Switches = {
    visible: true,
    muted: false,
    volume: 0,
    solo: sources.some((track) => track.solo),
  }
  const ofKind = sources.filter((track) => track.kind === kind)
  const source = ofKind.findLast((track) => hasSwitches(track, neutral))
  if (source && hasRoom(source.id, span)) return source.id
  const { tracks } = ItemsStore.getState()
  const beside = source ?? ofKind.at(-1)
  if (beside) {
    const { height, color, parentTrackId } = beside
    const track = createTrack({ tracks, kind, order: orderAbove(beside.order), height })
    return addTrack({
      ...track,
      ...neutral,
      ...(color && { color }),
      ...(parentTrackId && { parentTrackId }),
    })
  }
  const free = resolveTracks(tracks)
    .sort((a, b) => a.order - b.order)
    .find(
      (track) =>
        track.kind === kind &&
        !track.isGroup &&
        !track.locked &&
        !track.parentTrackId &&
        hasSwitches(track, neutral) &&
        hasRoom(track.id, span),
    )
  return free?.id ?? addTrack({ ...createTrack({ tracks, kind, order: lowestOrder() + 1 }), ...neutral })
}

/**
 * Where the layers of a composition go that takes the place of its clip, by their inner tracks: the lowest onto the
 * clip's own track, the others onto free ones above it or onto new ones. Tracks keep their switches, and nothing that
 * lay above the clip comes to lie below its layers.
 */
export function spreadOverTracks({
  tracks,
  items,
  kind,
  home,
}: {
  tracks: readonly Track[]
  items: readonly TimelineItem[]
  kind: TrackKind
  home: Track | undefined
}): [innerId: string, trackId: string][] {
  const used = new Set(items.map((item) => item.trackId))
  const shown = new Set(visibleTracks(tracks))
  const inner = tracks
    .filter((track) => track.kind === kind && used.has(track.id))
    .sort((a, b) => b.order - a.order)
  let below: number | undefined
  return inner.map((track) => {
    const held = items.filter((item) => item.trackId === track.id)
    const switches = switchesBeside(track, shown.has(track), home)
    const place =
      home &&
      freeTrack(held, switches, kind, (order) => (below === undefined ? order <= home.order : order < below))
    const start = below ?? home?.order
    const order = place?.order ?? (start === undefined ? lowestOrder() + 1 : orderAbove(start))
    below = order
    if (place) return [track.id, place.id]
    const made = createTrack({ tracks: [], kind, order, source: track, name: track.name })
    return [track.id, addTrack({ ...made, ...switches })]
  })
}

/** The nearest track above that may take the items. One where others play at their time is a ceiling for pictures. */
function freeTrack(
  held: readonly TimelineItem[],
  switches: Switches,
  kind: TrackKind,
  isAbove: (order: number) => boolean,
): Track | undefined {
  const above = resolveTracks(ItemsStore.getState().tracks)
    .filter((track) => track.kind === kind && !track.isGroup && isAbove(track.order))
    .sort((a, b) => b.order - a.order)
  for (const track of above) {
    const isFree = held.every((item) => hasRoom(track.id, { from: item.from, end: itemEnd(item) }))
    if (isFree && !track.locked && hasSwitches(track, switches)) return track
    if (!isFree && kind === 'video') return undefined
  }
  return undefined
}

/** What the inner track and that of the compound clip come to together. */
function switchesBeside(track: Track, isShown: boolean, home: Track | undefined): Switches {
  const audioEq = track.audioEq ?? home?.audioEq
  return {
    visible: isShown && home?.visible !== false,
    solo: isShown && home?.solo === true,
    muted: track.muted || home?.muted === true,
    volume: track.volume + (home?.volume ?? 0),
    ...((track.guide || home?.guide) && { guide: true }),
    ...(audioEq && { audioEq }),
  }
}

function hasSwitches(
  track: Track,
  { visible, solo, muted, volume, guide = false, audioEq }: Switches,
): boolean {
  return (
    track.solo === solo &&
    (solo || track.visible === visible) &&
    track.muted === muted &&
    track.volume === volume &&
    (track.guide ?? false) === guide &&
    JSON.stringify(track.audioEq) === JSON.stringify(audioEq)
  )
}

function hasRoom(trackId: string, span: Span): boolean {
  return !firstOverlap(ItemsStore.getState().itemsByTrackId.get(trackId) ?? [], span.from, span.end)
}

function orderAbove(order: number): number {
  const { tracks } = ItemsStore.getState()
  const next = Math.max(
    ...tracks.map((track) => (track.order < order ? track.order : Number.NEGATIVE_INFINITY)),
  )
  return Math.max(order - ORDER_STEP, (order + next) / 2)
}

function lowestOrder(): number {
  return ItemsStore.getState().tracks.reduce((order, track) => Math.max(order, track.order), -1)
}

function addTrack(track: Track): string {
  const { tracks, setTracks } = ItemsStore.getState()
  setTracks([...tracks, track])
  return track.id
}
