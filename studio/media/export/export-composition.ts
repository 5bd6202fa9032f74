import { patchItem } from '@/document/core/item-patch'
import { itemEnd, mediumOf } from '@/document/core/item-rules'
import { silencedWithoutSound } from '@/document/core/linked-clips'
import { rebuildTracksFromItems } from '@/document/core/tracks'
import { buildTransitionWindows } from '@/document/core/transition-rules'
import type { Composition, TimelineItem, Track, Transition } from '@/document/records'
import type { ExportComposition } from '../records'

interface ExportedTimeline
  extends Omit<ExportComposition, 'durationInFrames' | 'compositionById' | 'tracks'> {
  tracks: readonly Track[]
  items: readonly TimelineItem[]
  /** The first frame of the render; the timeline's own when null. */
  inPoint?: number | null
  /** The frame after the last one. */
  outPoint?: number | null
  /** Those that it may play. */
  compositions: readonly Composition[]
}

/** One timeline as exports, the mixdown and the renderer take it. Frame 0 is its in point; guides are left out. */
export function convertTimelineToComposition({
  tracks,
  items,
  transitions,
  markers,
  inPoint,
  outPoint,
  compositions,
  ...settings
}: ExportedTimeline): ExportComposition {
  const guides = new Set(tracks.filter((track) => track.guide).map((track) => track.id))
  const shown = silencedWithoutSound(
    items.filter((item) => !guides.has(item.trackId)),
    items,
  )
  const shownIds = new Set(shown.map((item) => item.id))
  const shownTransitions = transitions.filter(
    ({ leftClipId, rightClipId }) => shownIds.has(leftClipId) && shownIds.has(rightClipId),
  )
  const start = inPoint ?? 0
  const end = outPoint ?? Math.max(0, ...shown.map(itemEnd))
  const placed = cutItems(shown, shownTransitions, start, end)
  return {
    ...settings,
    durationInFrames: Math.max(0, end - start),
    ...(start !== 0 && { firstFrame: start }),
    tracks: rebuildTracksFromItems(
      placed,
      tracks.filter((track) => !guides.has(track.id)),
    ),
    transitions: shownTransitions,
    markers: markers?.map((marker) => ({ ...marker, frame: marker.frame - start })),
    compositionById: new Map(compositions.map((composition) => [composition.id, composition])),
  }
}

/** All layers where they lie in the timeline: expressions and effects go by its time, also in a part of it. */
export function placedInTimeline(composition: ExportComposition): ExportComposition {
  const { firstFrame = 0, durationInFrames, tracks, markers } = composition
  if (firstFrame === 0) return composition
  const place = (item: TimelineItem) => patchItem(item, { from: item.from + firstFrame })
  return {
    ...composition,
    durationInFrames: firstFrame + durationInFrames,
    tracks: tracks.map((track) => ({ ...track, items: track.items.map(place) })),
    markers: markers?.map((marker) => ({ ...marker, frame: marker.frame + firstFrame })),
  }
}

/**
 * Layers outside the range stay, as parents and for expressions, but open no media of their own. Pieces and linked clips
 * of what is shown keep theirs: fades, effects and speeds run on from them.
 */
function cutItems(
  items: readonly TimelineItem[],
  transitions: readonly Transition[],
  start: number,
  end: number,
): TimelineItem[] {
  const opened = new Set(itemsShownBetween(items, transitions, start, end).map(mediumOf))
  return items.map((item) =>
    patchItem(item, {
      from: item.from - start,
      ...(!opened.has(mediumOf(item)) && {
        mediaId: undefined,
        src: undefined,
        audioSrc: undefined,
        compositionId: undefined,
      }),
    }),
  )
}

/** Under a transition a clip shows beyond its ends too. */
export function itemsShownBetween(
  items: readonly TimelineItem[],
  transitions: readonly Transition[],
  start: number,
  end: number,
): TimelineItem[] {
  const windows = buildTransitionWindows(transitions, new Map(items.map((item) => [item.id, item])))
  const crossing = windows.filter((window) => window.startFrame < end && window.endFrame > start)
  const joined = new Set(crossing.flatMap(({ leftClip, rightClip }) => [leftClip, rightClip]))
  return items.filter((item) => (item.from < end && itemEnd(item) > start) || joined.has(item))
}

/** For films without subtitles. */
export function withoutCaptions(composition: ExportComposition): ExportComposition {
  const keep = (items: readonly TimelineItem[]) => items.filter((item) => item.type !== 'subtitle')
  const { tracks, compositionById } = composition
  return {
    ...composition,
    tracks: tracks.map((track) => ({ ...track, items: keep(track.items) })),
    compositionById: new Map(
      [...compositionById].map(([id, played]) => [id, { ...played, items: keep(played.items) }]),
    ),
  }
}
