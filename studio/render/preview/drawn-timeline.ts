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
import { documentPorts } from '@/document/load/ports'
import type { Composition, TimelineItem } from '@/document/records'
import type { ExportComposition } from '@/media/records'
import { mediaBlobUrls } from '@/storage/library/media-urls'

/** The open timeline as the preview draws it. */
export interface DrawnTimeline extends ExportComposition {
  /** Null is the main timeline. */
  compositionId: string | null
}

let current: { inputs: readonly unknown[]; timeline: DrawnTimeline } | null = null

/** Whole and with its guides; the same until something in it changes. */
export function drawnTimeline(): DrawnTimeline {
  const inputs = readInputs()
  if (!current || inputs.some((input, at) => input !== current?.inputs[at])) {
    current = { inputs, timeline: readTimeline() }
  }
  return current.timeline
}

/** The clip with the address of its file as it is now: stored ones are those of an earlier session. */
export function withAddress(item: TimelineItem): TimelineItem {
  const src = item.mediaId ? mediaBlobUrls.get(item.mediaId) : null
  if (!src || item.src === src) return item
  let addressed = addressedItems.get(item)
  if (addressed?.src !== src) {
    addressed = patchItem(item, { src })
    addressedItems.set(item, addressed)
  }
  return addressed
}

/** Opens every file of the timeline that has no address yet; null when all have been tried. */
export function openTimelineMedia({ tracks, compositionById }: DrawnTimeline): Promise<void> | null {
  const items = [
    ...tracks.flatMap((track) => track.items),
    ...[...compositionById.values()].flatMap((composition) => composition.items),
  ]
  const missing = new Set(
    items.flatMap(({ type, mediaId }) =>
      mediaId && type !== 'audio' && !triedMedia.has(mediaId) ? mediaId : [],
    ),
  )
  if (missing.size === 0) return opening
  for (const mediaId of missing) triedMedia.add(mediaId)
  const opened = Promise.all([
    opening,
    ...[...missing].map((mediaId) => documentPorts.resolveMediaUrl(mediaId).catch(() => null)),
  ]).then(() => {
    addressCount++
    if (opening === opened) opening = null
  })
  opening = opened
  return opened
}

const addressedItems = new WeakMap<TimelineItem, TimelineItem>()
const triedMedia = new Set<string>()
let opening: Promise<void> | null = null
/** Grows when more files have an address. */
let addressCount = 0
// Addresses that have gone are asked for anew.
mediaBlobUrls.subscribe(() => triedMedia.clear())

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
  const { fps, width, height, backgroundColor, scene3d } = settings
  const { colorSpace, colorBlending, motionBlur, textParentScale } = settings
  return {
    compositionId: id,
    ...{
      fps,
      width,
      height,
      backgroundColor,
      scene3d,
      colorSpace,
      colorBlending,
      motionBlur,
      textParentScale,
    },
    durationInFrames: activeTimelineEnd(),
    tracks: rebuildTracksFromItems(items.map(withAddress), tracks),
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
  const items = composition.items.map(withAddress)
  const isSame = items.every((item, at) => item === composition.items[at])
  const addressed = isSame ? composition : { ...composition, items }
  addressedCompositions.set(composition, { version, composition: addressed })
  return addressed
}
