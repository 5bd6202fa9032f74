/*
 * Joins the stores of the open document into one timeline that the preview can draw, with current
 * media addresses and with reversed clips swapped for their copies. The exported readers go
 * through readCurrent, which rebuilds only when a value from readInputs has changed. playedItems
 * does the swapping, both for the open timeline and, through withAddresses, for the compositions
 * it may nest. Weak maps remember the replaced objects, so that unchanged clips keep their
 * identity between rebuilds.
 */
import { builtFrom } from '@/base/built-from'
import { allCompositions, getTimelineForComposition } from '@/document/compositions/compositions'
import { CompositionsStore } from '@/document/core/compositions-store'
import { patchItem } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { MarkersStore } from '@/document/core/markers-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { activeTimelineEnd } from '@/document/core/open-timeline'
import { CurrentProjectStore } from '@/document/core/project-store'
import { rebuildTracksFromItems } from '@/document/core/tracks'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { Composition, ItemKeyframes, TimelineItem, Transition } from '@/document/records'
import type { ExportComposition } from '@/media/records'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import { reversedClipOnCopy } from '../frame/reversed-copies'
import { awaitsAddress, timelineMedia } from './timeline-media'

/** The open timeline as the preview draws it. */
export interface DrawnTimeline extends ExportComposition {
  /** Null is the main timeline. */
  compositionId: string | null
}

/**
 * The part that the open timeline and a composition have in common, so playedItems can take
 * either. Missing keyframes or transitions count as none.
 */
interface PlayedTimeline {
  fps: number
  items: readonly TimelineItem[]
  keyframes?: readonly ItemKeyframes[]
  transitions?: readonly Transition[]
}

const readCurrent = builtFrom(readInputs, () => {
  const timeline = readTimeline()
  // Taken from the finished tracks, so a lookup by id gives the very object that the timeline
  // draws, address included. Items inside nested compositions are not found here.
  const items = timeline.tracks.flatMap((track) => track.items)
  return { timeline, itemById: new Map(items.map((item) => [item.id, item])) }
})

/** Whole and with its guides; the same until something in it changes. */
export function drawnTimeline(): DrawnTimeline {
  return readCurrent().timeline
}

/** A layer of the open timeline itself. */
export function drawnItem(itemId: string): TimelineItem | undefined {
  return readCurrent().itemById.get(itemId)
}

/** All that the timeline is made of. */
function readInputs(): readonly unknown[] {
  const { items, tracks } = ItemsStore.getState()
  // Whatever readTimeline draws on must be listed, or a change to it would leave the old timeline
  // standing. The two versions stand for the media lookups, as an address can change while the
  // item that uses it stays the same object.
  return [
    items,
    tracks,
    TransitionsStore.getState().transitions,
    KeyframesStore.getState().keyframes,
    MarkersStore.getState().markers,
    CompositionsStore.getState().compositions,
    CompositionNavigationStore.getState().activeCompositionId,
    CurrentProjectStore.getState().currentProject?.metadata,
    timelineMedia.version,
    mediaBlobUrls.version,
  ]
}

function readTimeline(): DrawnTimeline {
  const { activeCompositionId } = CompositionNavigationStore.getState()
  const { id, items, tracks, transitions, keyframes, markers, ...settings } =
    getTimelineForComposition(activeCompositionId)
  // Settings are picked by name: a further one reaches the preview only when it is added both here
  // and to the object below.
  const { fps, width, height, backgroundColor, scene3d, projectScene3d, startFrame } = settings
  const { colorSpace, colorBlending, motionBlur, textParentScale } = settings
  return {
    compositionId: id,
    fps,
    width,
    height,
    backgroundColor,
    scene3d,
    projectScene3d,
    startFrame,
    colorSpace,
    colorBlending,
    motionBlur,
    textParentScale,
    durationInFrames: activeTimelineEnd(),
    tracks: rebuildTracksFromItems(playedItems({ items, fps, keyframes, transitions }), tracks),
    transitions,
    keyframes,
    markers,
    compositionById: new Map(
      allCompositions().map((composition) => [composition.id, withAddresses(composition)]),
    ),
  }
}

const addressedCompositions = new WeakMap<Composition, { version: string; composition: Composition }>()

/**
 * Compositions whose items all come back unchanged are returned as they are. Otherwise a changed
 * version makes a new composition object, even if its items are the same replacements as before.
 */
function withAddresses(composition: Composition): Composition {
  // The colon keeps pairs apart: versions 1 and 23 give 1:23, while 12 and 3 give 12:3.
  const version = `${timelineMedia.version}:${mediaBlobUrls.version}`
  const known = addressedCompositions.get(composition)
  if (known?.version === version) return known.composition
  const items = playedItems(composition)
  const isSame = items.every((item, at) => item === composition.items[at])
  const addressed = isSame ? composition : { ...composition, items }
  addressedCompositions.set(composition, { version, composition: addressed })
  return addressed
}

/** With the addresses of their files as they are now, and reversed clips on the copies that play forward. */
function playedItems({ items, fps, keyframes = [], transitions = [] }: PlayedTimeline): TimelineItem[] {
  const keyframesOf = new Map(keyframes.map((entry) => [entry.itemId, entry]))
  // Clips on either side of a transition; onCopy needs to know of it.
  const joined = new Set(transitions.flatMap(({ leftClipId, rightClipId }) => [leftClipId, rightClipId]))
  return items.map((item) => {
    // The address comes first, because onCopy remembers its results by the clip it is given: a new
    // address makes a new object, and so a new copy.
    const clip = withAddress(item)
    return clip.isReversed ? onCopy(clip, fps, joined.has(item.id), keyframesOf.get(item.id)) : clip
  })
}

/** Caches of the renderer go by identity, so one state of a clip stays one object, here and on its copy. */
const addressedItems = new WeakMap<TimelineItem, TimelineItem>()
const clipsOnCopies = new WeakMap<TimelineItem, { made: readonly unknown[]; clip: TimelineItem }>()

/** Stored addresses are those of an earlier session, and only count for a file that nothing else is known of. */
function withAddress(item: TimelineItem): TimelineItem {
  if (!item.mediaId) return item
  // A current address wins. While one is still awaited the clip has none, rather than a stored one
  // that may be dead.
  const src = mediaBlobUrls.get(item.mediaId) ?? (awaitsAddress(item) ? undefined : item.src)
  if (item.src === src) return item
  let addressed = addressedItems.get(item)
  // Just the last address is remembered for each item, so a change replaces the entry, and asking
  // again with the same address returns the same object.
  if (!addressed || addressed.src !== src) {
    addressed = patchItem(item, { src })
    addressedItems.set(item, addressed)
  }
  return addressed
}

function onCopy(
  clip: TimelineItem,
  fps: number,
  isJoined: boolean,
  keyframes: ItemKeyframes | undefined,
): TimelineItem {
  // Compared one by one by identity: going from 30 to 25 fps, or a new keyframes entry, makes the
  // clip anew. The mode and the use of proxies are fixed below and need no place here.
  const made = [fps, isJoined, keyframes]
  const known = clipsOnCopies.get(clip)
  if (known && made.every((value, at) => value === known.made[at])) return known.clip
  const request = { fps, keyframes, isJoined, mode: 'preview', useProxy: true } as const
  const copied = reversedClipOnCopy(clip, request)
  clipsOnCopies.set(clip, { made, clip: copied })
  return copied
}
