/*
 * Carries clips from inside a composition out to the timeline that plays it, trimmed, sped up and
 * turned as the wrapper clip asks. The window arithmetic works on plain numbers, and the item
 * mapping turns its result into patches for place, speed and source window. Two searches build on
 * that mapping: the one for sounds collects them inside a composition first and maps them outwards
 * level by level, while the one for a picture maps the inner items first and then searches those.
 * Both pass on a path of composition ids, which ends cycles and nesting that goes too deep.
 */
import { groupBy } from '@/base/group-by'
import { patchItem } from '../core/item-patch'
import { hasOwnSound } from '../core/linked-clips'
import {
  clipSourceTiming,
  isLimitedBySource,
  sourceFramesToTimelineFrames,
  sourceWindowPatch,
  timelineFramesToSourceFrames,
  turnedWindowPatch,
} from '../core/source-window'
import { visibleTracks } from '../core/tracks'
import { documentPorts } from '../load/ports'
import type { Composition, ItemType, TimelineItem, Track } from '../records'
import { compositionsPlayedBy, MAX_NESTING_DEPTH } from './composition-rules'

/** `item…` counts frames of the composition, `wrapperDuration` those of the timeline around it. */
export interface NestedWindow {
  itemStart: number
  itemDuration: number
  wrapperDuration: number
  wrapperSpeed?: number
  wrapperSourceFps?: number
  wrapperSourceStart?: number
  /**
   * Without it, the window ends where `wrapperDuration` leads at the wrapper's speed and rate.
   */
  wrapperSourceEnd?: number
  timelineFps: number
  fallbackSourceFps: number
}

/** `mapped…` counts frames of the outer timeline from the wrapper's start, the rest those of the composition. */
export interface NestedMapping {
  overlapStart: number
  overlapEnd: number
  mappedFrom: number
  mappedEnd: number
  mappedDuration: number
  /** What of the item lies outside the window. */
  clippedStartFrames: number
  clippedEndFrames: number
  wrapperSpeed: number
  wrapperSourceFps: number
}

/**
 * `from` and `durationInFrames` count frames of the timeline being read and are mapped anew at
 * each level outwards; `sourceStart` counts frames of the media at `sourceFps`.
 */
export interface OwnedAudioSource {
  itemId: string
  mediaId: string
  from: number
  durationInFrames: number
  sourceStart: number
  sourceFps: number
  speed: number
}

interface VisualSource {
  itemId: string
  mediaId: string
  sourceStart: number
  sourceDuration: number
  sourceFps: number
  speed: number
}

interface CompoundSources {
  visualMediaId?: string
  audioMediaId?: string
  hasOwnedAudio: boolean
  hasMultipleOwnedAudioSources: boolean
  visualSource?: VisualSource
}

type Compositions = ReadonlyMap<string, Composition>

/**
 * Only these types take on the reversal of their wrapper; items of other types just move to the
 * mirrored place.
 */
const CAN_REVERSE: ReadonlySet<ItemType> = new Set(['video', 'audio', 'composition', 'model'])

/** Undefined when the wrapper shows nothing of the item. */
export function mapThroughNestedWindow(window: NestedWindow): NestedMapping | undefined {
  const { itemStart, itemDuration, wrapperDuration, wrapperSourceStart = 0, timelineFps } = window
  const { wrapperSpeed = 1, wrapperSourceFps = window.fallbackSourceFps } = window
  // A stored end wins over the one worked out from the duration. At speed 2 and equal rates, 60
  // wrapper frames from source frame 10 reach to 130.
  const windowEnd =
    window.wrapperSourceEnd ??
    wrapperSourceStart +
      timelineFramesToSourceFrames(wrapperDuration, wrapperSpeed, wrapperSourceFps, timelineFps)
  const overlapStart = Math.max(itemStart, wrapperSourceStart)
  const overlapEnd = Math.min(itemStart + itemDuration, windowEnd)
  // Ends are exclusive, so an item from 0 to 10 shows nothing in a window that begins at 10.
  if (overlapStart >= overlapEnd) return undefined
  // Edges are rounded rather than lengths, so that items which meet in the composition also meet
  // outside.
  const outside = (frame: number) =>
    Math.round(
      sourceFramesToTimelineFrames(frame - wrapperSourceStart, wrapperSpeed, wrapperSourceFps, timelineFps),
    )
  const mappedFrom = outside(overlapStart)
  const mappedEnd = outside(overlapEnd)
  // At high speed both edges can round to the same frame: one frame at speed 4 runs from 0 to
  // 0.25, so the duration is held at 1 or more. The clipped counts stay in frames of the
  // composition, which the source trimming below relies on.
  return {
    overlapStart,
    overlapEnd,
    mappedFrom,
    mappedEnd,
    mappedDuration: Math.max(1, mappedEnd - mappedFrom),
    clippedStartFrames: overlapStart - itemStart,
    clippedEndFrames: itemStart + itemDuration - overlapEnd,
    wrapperSpeed,
    wrapperSourceFps,
  }
}

/** The inner item as the outer timeline sees it, from the wrapper's start. */
export function mapItemThroughWrapper(
  item: TimelineItem,
  wrapper: TimelineItem,
  fps: number,
  innerFps: number,
): TimelineItem | undefined {
  const mapping = mapThroughNestedWindow({
    itemStart: item.from,
    itemDuration: item.durationInFrames,
    wrapperDuration: wrapper.durationInFrames,
    wrapperSpeed: wrapper.speed,
    wrapperSourceFps: wrapper.sourceFps,
    wrapperSourceStart: clipSourceTiming(wrapper).sourceStart,
    wrapperSourceEnd: wrapper.sourceEnd,
    timelineFps: fps,
    fallbackSourceFps: innerFps,
  })
  if (!mapping) return undefined
  const isTurned = wrapper.isReversed && CAN_REVERSE.has(item.type)
  // A reversed wrapper plays its end first, so places are mirrored: in a wrapper of 100 frames, an
  // item mapped to 10 to 30 starts at 70. Two reversals cancel out, and the flag is then unset
  // rather than false.
  const placed = patchItem(item, {
    from: wrapper.isReversed ? wrapper.durationInFrames - mapping.mappedEnd : mapping.mappedFrom,
    durationInFrames: mapping.mappedDuration,
    ...(isTurned && { isReversed: !item.isReversed || undefined }),
  })
  // An item with neither a source start nor a source limit has no playback to speed up, so its new
  // place is enough.
  if (item.sourceStart === undefined && !isLimitedBySource(item)) return placed
  // Speeds multiply through the levels: a clip at 2 in a wrapper at 1.5 plays at 3. An unchanged
  // speed is not written, which leaves an unset one unset.
  const speed = (item.speed ?? 1) * mapping.wrapperSpeed
  const sped = speed === (item.speed ?? 1) ? placed : patchItem(placed, { speed })
  if (!isLimitedBySource(item)) return sped

  const { sourceStart, sourceEnd, sourceFps = innerFps, speed: ownSpeed } = clipSourceTiming(item)
  // Uses the item's own speed, not the multiplied one, because the clipped counts are frames of
  // the composition, where the wrapper's speed has not acted yet.
  const inSource = (frames: number) => timelineFramesToSourceFrames(frames, ownSpeed, sourceFps, innerFps)
  // A reversed item shows the end of its source first, so what is cut from its front on the
  // timeline comes off the end of its source, and the other way round.
  const [before, after] = item.isReversed
    ? [mapping.clippedEndFrames, mapping.clippedStartFrames]
    : [mapping.clippedStartFrames, mapping.clippedEndFrames]
  const start = sourceStart + inSource(before)
  // An open end stays open; a known one leaves at least one source frame after the start, even
  // when rounding or trimming would use it up.
  const end = sourceEnd === undefined ? undefined : Math.max(start + 1, sourceEnd - inSource(after))
  const window =
    isTurned && end !== undefined
      ? turnedWindowPatch(item, start, end, inSource(mapping.overlapEnd - mapping.overlapStart))
      : sourceWindowPatch(sped, start, end)
  // The rate is written out because its default is the composition's rate, which the outer
  // timeline need not share.
  return patchItem(sped, { ...window, sourceFps })
}

/** The same at its place on the outer timeline. */
export function mapItemIntoParent(
  item: TimelineItem,
  wrapper: TimelineItem,
  fps: number,
  innerFps: number,
): TimelineItem | undefined {
  const mapped = mapItemThroughWrapper(item, wrapper, fps, innerFps)
  return mapped && patchItem(mapped, { from: mapped.from + wrapper.from })
}

/** The sounds of a timeline, those inside its compound clips too. Compositions on the path are left out. */
export function collectOwnedAudioSources(
  items: readonly TimelineItem[],
  tracks: readonly Track[],
  fps: number,
  mediaFps: ReadonlyMap<string, number>,
  compositionById: Compositions | undefined,
  path: readonly string[] = [],
): OwnedAudioSource[] {
  // Sounds by composition, in that composition's own frames. Several wrappers can therefore reuse
  // one entry, each mapping it through its own window.
  const known = new Map<string, OwnedAudioSource[]>()
  const soundsOf = (
    timeline: { items: readonly TimelineItem[]; tracks: readonly Track[]; fps: number },
    outer: readonly string[],
  ): OwnedAudioSource[] => {
    const sounding = new Set(visibleTracks(timeline.tracks).filter((track) => !track.muted))
    // Holds hidden and muted tracks by id. An item whose track is not in the list is not counted
    // as silent.
    const silent = new Set(timeline.tracks.filter((track) => !sounding.has(track)).map((track) => track.id))
    return timeline.items.flatMap((item): OwnedAudioSource[] => {
      if (silent.has(item.trackId) || !hasOwnSound(item, timeline.items)) return []
      if (!item.compositionId) return mediaSound(item, timeline.fps, mediaFps)
      const inner = enterComposition(item.compositionId, compositionById, outer)
      if (!inner) return []
      const sounds = known.get(inner.id) ?? soundsOf(inner, [...outer, inner.id])
      known.set(inner.id, sounds)
      // Sounds that the wrapper trims off entirely come back undefined and drop out here.
      return sounds.flatMap((sound) => mapSound(sound, item, timeline.fps, inner.fps) ?? [])
    })
  }
  return soundsOf({ items, tracks, fps }, path)
}

/** The first picture, inside compound clips too. */
function findVisualSource(
  items: readonly TimelineItem[],
  fps: number,
  mediaFps: ReadonlyMap<string, number>,
  compositionById: Compositions,
  path: readonly string[] = [],
  withVideo = compositionsWithVideo(compositionById),
): VisualSource | undefined {
  // Goes by the order of the items, depth first; tracks play no part, so a video on a hidden track
  // can be found too.
  for (const item of items) {
    if (item.type === 'video' && item.mediaId) {
      const { sourceStart, sourceDuration = item.durationInFrames, sourceFps, speed } = clipSourceTiming(item)
      const { id: itemId, mediaId } = item
      // The clip's own rate comes first, then the rate known for its media, then that of the
      // timeline.
      const rate = sourceFps ?? mediaFps.get(mediaId) ?? fps
      return { itemId, mediaId, sourceStart, sourceDuration, sourceFps: rate, speed }
    }
    if (item.type !== 'composition' || !withVideo.has(item.compositionId)) continue
    const inner = enterComposition(item.compositionId, compositionById, path)
    if (!inner) continue
    // Mapped before the search, so a video outside the wrapper's window cannot be found and the
    // source range of one inside is already trimmed. The mapped items count frames of the outer
    // timeline, hence the outer `fps` in the next call.
    const shown = inner.items.flatMap((entry) => mapItemThroughWrapper(entry, item, fps, inner.fps) ?? [])
    const within = [...path, inner.id]
    const source = findVisualSource(shown, fps, mediaFps, compositionById, within, withVideo)
    if (source) return source
  }
  return undefined
}

/**
 * Keyed by the map object itself, so a change to the compositions must come as a new map to be
 * noticed.
 */
const videoHolders = new WeakMap<Compositions, ReadonlySet<string>>()

/** Ids of those that play a video at any depth. Others need no search each time that they are used. */
function compositionsWithVideo(compositionById: Compositions): ReadonlySet<string> {
  const known = videoHolders.get(compositionById)
  if (known) return known
  const compositions = [...compositionById.values()]
  // Turns the links round: from a composition that is played to those that play it.
  const playersOf = groupBy(
    compositions.flatMap(({ id, items }) => compositionsPlayedBy(items).map((played) => ({ id, played }))),
    ({ played }) => played,
  )
  const showsVideo = ({ items }: Composition) => items.some((item) => item.type === 'video' && item.mediaId)
  const holders = new Set(compositions.filter(showsVideo).map(({ id }) => id))
  // A Set also visits what is added during the loop, so this climbs to the outermost players. If A
  // plays B and B plays C, a video in C adds B, then A. Ids already present are not visited again,
  // so cycles end.
  for (const holder of holders) for (const { id } of playersOf.get(holder) ?? []) holders.add(id)
  videoHolders.set(compositionById, holders)
  return holders
}

/** What a compound clip shows and sounds like in the timeline. */
export function describeCompoundSources(
  items: readonly TimelineItem[],
  tracks: readonly Track[],
  fps: number | undefined,
  mediaFps: ReadonlyMap<string, number>,
  compositionById: Compositions,
): CompoundSources {
  const rate = fps ?? 30
  const sounds = collectOwnedAudioSources(items, tracks, rate, mediaFps, compositionById)
  const visualSource = findVisualSource(items, rate, mediaFps, compositionById)
  return {
    visualMediaId: visualSource?.mediaId,
    audioMediaId: sounds[0]?.mediaId,
    hasOwnedAudio: sounds.length > 0,
    hasMultipleOwnedAudioSources: sounds.length > 1,
    visualSource,
  }
}

function enterComposition(
  id: string,
  compositionById: Compositions | undefined,
  path: readonly string[],
): Composition | undefined {
  // An id already on the path would play itself, so it is refused like an unknown one; callers
  // then skip the clip.
  return path.includes(id) || path.length >= MAX_NESTING_DEPTH ? undefined : compositionById?.get(id)
}

function mediaSound(
  item: TimelineItem,
  fps: number,
  mediaFps: ReadonlyMap<string, number>,
): OwnedAudioSource[] {
  if (!item.mediaId || documentPorts.isSilentMedia(item.mediaId)) return []
  const { sourceStart, sourceFps, speed } = clipSourceTiming(item)
  return [
    {
      itemId: item.id,
      mediaId: item.mediaId,
      from: item.from,
      durationInFrames: item.durationInFrames,
      sourceStart,
      sourceFps: sourceFps ?? mediaFps.get(item.mediaId) ?? fps,
      speed,
    },
  ]
}

function mapSound(
  sound: OwnedAudioSource,
  wrapper: TimelineItem,
  fps: number,
  innerFps: number,
): OwnedAudioSource | undefined {
  const { itemId, mediaId, ...timing } = sound
  // Dressed as an audio clip so that sounds go through the same trimming, speed and reversal as
  // items do.
  const clip = { ...timing, id: itemId, type: 'audio', trackId: '', label: '' } satisfies TimelineItem
  const mapped = mapItemThroughWrapper(clip, wrapper, fps, innerFps)
  if (!mapped) return undefined
  const { sourceStart, sourceFps = sound.sourceFps, speed } = clipSourceTiming(mapped)
  const { from, durationInFrames } = mapped
  // The mapping counts from the wrapper's start; adding the wrapper's place makes it a frame of
  // the timeline around it.
  const placed = { from: from + wrapper.from, durationInFrames }
  return { itemId, mediaId, ...placed, sourceStart, sourceFps, speed }
}
