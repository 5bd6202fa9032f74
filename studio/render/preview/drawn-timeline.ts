import { allCompositions, getTimelineForComposition } from '@/document/compositions/compositions'
import { CompositionsStore } from '@/document/core/compositions-store'
import { patchItem } from '@/document/core/item-patch'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { MarkersStore } from '@/document/core/markers-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { activeTimelineEnd } from '@/document/core/open-timeline'
import { CurrentProjectStore } from '@/document/core/project-store'
import { rebuildTracksFromItems } from '@/document/core/tracks'
import { TransitionsStore } from '@/document/core/transitions-store'
import { documentPorts } from '@/document/load/ports'
import type { Composition, ItemKeyframes, TimelineItem, Transition } from '@/document/records'
import type { ExportComposition } from '@/media/records'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import { compositionsShownBy } from '../frame/nested-compositions'
import { countPreviewWork, previewCounters } from '../frame/preview-counters'
import { reversedClipOnCopy } from '../frame/reversed-copies'

/** The open timeline as the preview draws it. */
export interface DrawnTimeline extends ExportComposition {
  /** Null is the main timeline. */
  compositionId: string | null
}

interface PlayedTimeline {
  fps: number
  items: readonly TimelineItem[]
  keyframes?: readonly ItemKeyframes[]
  transitions?: readonly Transition[]
}

let current: {
  inputs: readonly unknown[]
  timeline: DrawnTimeline
  itemById: ReadonlyMap<string, TimelineItem>
} | null = null

/** Whole and with its guides; the same until something in it changes. */
export function drawnTimeline(): DrawnTimeline {
  return readCurrent().timeline
}

/** A layer of the open timeline itself. */
export function drawnItem(itemId: string): TimelineItem | undefined {
  return readCurrent().itemById.get(itemId)
}

/** Told when more files have an address. */
export const timelineMedia = {
  subscribe(listener: () => void): () => void {
    listeners.add(listener)
    return () => listeners.delete(listener)
  },
}

/** Opens every file of the timeline that has no address yet; null when those around the frame have all been tried. */
export function openTimelineMedia(timeline: DrawnTimeline, frame: number): Promise<void> | null {
  if (openedTimeline !== timeline) {
    openedTimeline = timeline
    openMissing(timeline, frame)
  }
  if (pendingMedia.size === 0) return null
  const awaited = [...mediaAround(timeline, frame)].flatMap((mediaId) => pendingMedia.get(mediaId) ?? [])
  return awaited.length > 0 ? Promise.all(awaited).then(announceAddresses) : null
}

/** Files that are slow to answer come one by one, and each time the preview goes over the timeline. */
const ANNOUNCE_AFTER_MS = 1000

const listeners = new Set<() => void>()
const triedMedia = new Set<string>()
/** Have answered once, with an address or without. */
const answeredMedia = new Set<string>()
const pendingMedia = new Map<string, Promise<void>>()
let openedTimeline: DrawnTimeline | null = null
/** Grows when more files have an address. */
let addressCount = 0
let hasNewAnswers = false
let announcement: ReturnType<typeof setTimeout> | undefined
// Addresses that have gone are asked for anew.
mediaBlobUrls.subscribe(() => {
  triedMedia.clear()
  openedTimeline = null
})

/** Those around the frame first: among thousands they would wait for their turn. */
function openMissing(timeline: DrawnTimeline, frame: number): void {
  const lists = [...timeline.tracks, ...timeline.compositionById.values()]
  const files = lists.flatMap(({ items }) => items.flatMap((item) => fileOf(item) ?? []))
  const missing = new Set([...mediaAround(timeline, frame), ...files].filter((id) => !triedMedia.has(id)))
  if (missing.size === 0) return
  const startedAt = performance.now()
  const answers = [...missing].map((mediaId) => {
    triedMedia.add(mediaId)
    const answer = documentPorts
      .resolveMediaUrl(mediaId)
      .catch(() => null)
      .then(() => {
        if (pendingMedia.get(mediaId) === answer) pendingMedia.delete(mediaId)
        answeredMedia.add(mediaId)
        hasNewAnswers = true
        if (pendingMedia.size === 0) announceAddresses()
        else announcement ??= setTimeout(announceAddresses, ANNOUNCE_AFTER_MS)
      })
    pendingMedia.set(mediaId, answer)
    return answer
  })
  void Promise.all(answers).then(() => {
    countPreviewWork('resolve', startedAt)
    previewCounters.resolveTotalIds += missing.size
    previewCounters.resolveLastIds = missing.size
  })
}

function announceAddresses(): void {
  clearTimeout(announcement)
  announcement = undefined
  if (!hasNewAnswers) return
  hasNewAnswers = false
  addressCount++
  for (const listener of listeners) listener()
}

/** Of all that may show at a frame, also beyond its ends in a transition. */
function mediaAround({ tracks, transitions, compositionById }: DrawnTimeline, frame: number): Set<string> {
  const reach = Math.max(0, ...transitions.map(({ durationInFrames }) => durationInFrames))
  const shown = tracks
    .flatMap(({ items }) => items)
    .filter((item) => frame >= item.from - reach && frame < itemEnd(item) + reach)
  const files = new Set(shown.flatMap((item) => fileOf(item) ?? []))
  const compositions = new Set(compositionsShownBy(shown, transitions))
  // What is added on the way is walked too.
  for (const id of compositions) {
    const composition = compositionById.get(id)
    if (!composition) continue
    for (const item of composition.items) if (fileOf(item)) files.add(item.mediaId!)
    for (const inner of compositionsShownBy(composition.items, composition.transitions))
      compositions.add(inner)
  }
  return files
}

function fileOf({ type, mediaId }: TimelineItem): string | undefined {
  return type === 'audio' ? undefined : mediaId
}

function readCurrent() {
  const inputs = readInputs()
  if (!current || inputs.some((input, at) => input !== current?.inputs[at])) {
    const timeline = readTimeline()
    const items = timeline.tracks.flatMap((track) => track.items)
    current = { inputs, timeline, itemById: new Map(items.map((item) => [item.id, item])) }
  }
  return current
}

/** All that the timeline is made of; records and lists are replaced when they change. */
function readInputs(): readonly unknown[] {
  const { items, tracks } = ItemsStore.getState()
  return [
    items,
    tracks,
    TransitionsStore.getState().transitions,
    KeyframesStore.getState().keyframes,
    MarkersStore.getState().markers,
    CompositionsStore.getState().compositions,
    CompositionNavigationStore.getState().activeCompositionId,
    CurrentProjectStore.getState().currentProject?.metadata,
    addressCount,
    mediaBlobUrls.version,
  ]
}

function readTimeline(): DrawnTimeline {
  const { activeCompositionId } = CompositionNavigationStore.getState()
  const { id, items, tracks, transitions, keyframes, markers, ...settings } =
    getTimelineForComposition(activeCompositionId)
  const { fps, width, height, backgroundColor, scene3d, projectScene3d, startFrame } = settings
  const { colorSpace, colorBlending, motionBlur, textParentScale } = settings
  return {
    compositionId: id,
    ...{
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
    },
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

function withAddresses(composition: Composition): Composition {
  const version = `${addressCount}:${mediaBlobUrls.version}`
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
  const joined = new Set(transitions.flatMap(({ leftClipId, rightClipId }) => [leftClipId, rightClipId]))
  return items.map((item) => {
    const clip = withAddress(item)
    if (!clip.isReversed) return clip
    const keys = keyframes.find(({ itemId }) => itemId === item.id)
    return onCopy(clip, fps, joined.has(item.id), keys)
  })
}

/** Caches of the renderer go by identity, so one state of a clip stays one object, here and on its copy. */
const addressedItems = new WeakMap<TimelineItem, TimelineItem>()
const clipsOnCopies = new WeakMap<TimelineItem, { made: readonly unknown[]; clip: TimelineItem }>()

/** Stored addresses are those of an earlier session, and only count for a file that nothing else is known of. */
function withAddress(item: TimelineItem): TimelineItem {
  if (!item.mediaId) return item
  const file = fileOf(item)
  const isAwaited = file !== undefined && !answeredMedia.has(file)
  const src = mediaBlobUrls.get(item.mediaId) ?? (isAwaited ? undefined : item.src)
  if (item.src === src) return item
  let addressed = addressedItems.get(item)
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
  const made = [fps, isJoined, keyframes]
  const known = clipsOnCopies.get(clip)
  if (known && made.every((value, at) => value === known.made[at])) return known.clip
  const request = { fps, keyframes, isJoined, mode: 'preview', useProxy: true } as const
  const copied = reversedClipOnCopy(clip, request)
  clipsOnCopies.set(clip, { made, clip: copied })
  return copied
}
