import { compositionsShownBy } from '@/document/compositions/composition-rules'
import { itemEnd } from '@/document/core/item-rules'
import { documentPorts } from '@/document/load/ports'
import type { TimelineItem } from '@/document/records'
import type { ExportComposition } from '@/media/records'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import { countPreviewWork, previewCounters } from '../frame/preview-counters'

/** Files that are slow to answer come one by one, and each time the preview goes over the timeline. */
const ANNOUNCE_AFTER_MS = 1000

const FILES_AT_ONCE = 8

/** A film of hours has thousands of files. They are opened by stretches: the one with the playhead, and those beside it. */
const STRETCH_SECONDS = 300

const listeners = new Set<() => void>()
const triedMedia = new Set<string>()
const answeredMedia = new Set<string>()
const pendingMedia = new Map<string, Promise<void>>()
let waitingMedia = new Set<string>()
let openedTimeline: ExportComposition | null = null
const reachedStretches = new Set<number>()
let addressCount = 0
let hasNewAnswers = false
let announcement: ReturnType<typeof setTimeout> | undefined
// Addresses that have gone are asked for anew.
mediaBlobUrls.subscribe(() => {
  triedMedia.clear()
  openedTimeline = null
})

/** Told when more files have an address. */
export const timelineMedia = {
  /** Another one each time. */
  get version(): number {
    return addressCount
  },
  subscribe(listener: () => void): () => void {
    listeners.add(listener)
    return () => listeners.delete(listener)
  },
}

/** Opens the files near the frame that have no address yet; null when those around it have all been tried. */
export function openTimelineMedia(timeline: ExportComposition, frame: number): Promise<void> | null {
  if (openedTimeline !== timeline) {
    openedTimeline = timeline
    reachedStretches.clear()
    waitingMedia.clear()
  }
  const length = timeline.fps * STRETCH_SECONDS
  const stretch = Math.floor(frame / length)
  if (!reachedStretches.has(stretch)) {
    reachedStretches.add(stretch)
    const near = [...mediaBetween(timeline, (stretch - 1) * length, (stretch + 2) * length)]
    waitingMedia = new Set([...near.filter((id) => !triedMedia.has(id)), ...waitingMedia])
  }
  if (pendingMedia.size + waitingMedia.size === 0) return null
  const around = [...mediaBetween(timeline, frame, frame + 1)]
  for (const mediaId of around) if (waitingMedia.has(mediaId)) openFile(mediaId)
  openMore()
  const awaited = around.flatMap((mediaId) => pendingMedia.get(mediaId) ?? [])
  return awaited.length > 0 ? Promise.all(awaited).then(announceAddresses) : null
}

/** Its file has not answered yet, with an address or without. */
export function awaitsAddress(item: TimelineItem): boolean {
  const file = fileOf(item)
  return file !== undefined && !answeredMedia.has(file)
}

/** The others come a few at a time: thousands at once would keep those around the frame waiting. */
function openMore(): void {
  for (const mediaId of waitingMedia) {
    if (pendingMedia.size >= FILES_AT_ONCE) return
    openFile(mediaId)
  }
}

function openFile(mediaId: string): void {
  const startedAt = performance.now()
  waitingMedia.delete(mediaId)
  triedMedia.add(mediaId)
  const answer = documentPorts
    .resolveMediaUrl(mediaId)
    .catch(() => null)
    .then(() => {
      if (pendingMedia.get(mediaId) === answer) pendingMedia.delete(mediaId)
      answeredMedia.add(mediaId)
      hasNewAnswers = true
      countPreviewWork('resolve', startedAt)
      previewCounters.resolveTotalIds++
      previewCounters.resolveLastIds = 1
      openMore()
      if (pendingMedia.size === 0) announceAddresses()
      else announcement ??= setTimeout(announceAddresses, ANNOUNCE_AFTER_MS)
    })
  pendingMedia.set(mediaId, answer)
}

function announceAddresses(): void {
  clearTimeout(announcement)
  announcement = undefined
  if (!hasNewAnswers) return
  hasNewAnswers = false
  addressCount++
  for (const listener of listeners) listener()
}

/** Of all that may show from one frame to before the other, also beyond its ends in a transition. */
function mediaBetween(
  { tracks, transitions, compositionById }: ExportComposition,
  startFrame: number,
  endFrame: number,
): Set<string> {
  const reach = Math.max(0, ...transitions.map(({ durationInFrames }) => durationInFrames))
  const shown = tracks
    .flatMap(({ items }) => items)
    .filter((item) => item.from - reach < endFrame && itemEnd(item) + reach > startFrame)
  const files = new Set(shown.flatMap((item) => fileOf(item) ?? []))
  const compositions = new Set(compositionsShownBy(shown, transitions))
  // What is added on the way is walked too.
  for (const id of compositions) {
    const composition = compositionById.get(id)
    if (!composition) continue
    for (const file of composition.items.flatMap((item) => fileOf(item) ?? [])) files.add(file)
    for (const inner of compositionsShownBy(composition.items, composition.transitions))
      compositions.add(inner)
  }
  return files
}

function fileOf({ type, mediaId }: TimelineItem): string | undefined {
  return type === 'audio' ? undefined : mediaId
}
