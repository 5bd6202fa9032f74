import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { TimelineItem } from '@/document/records'
import { sourceUrlOfItem } from '@/media/frames/item-sources'
import type { PreviewSource } from '@/media/frames/predecoded-frames'
import { visibleVideosAt } from '@/media/frames/source-times'
import { type DrawnTimeline, withAddress } from './drawn-timeline'

/** What a frame needs of one video file. */
export interface ShownSource extends PreviewSource {
  mediaId?: string
  /** Compound clips draw it at frames of their own. */
  isNested: boolean
}

/** How the frame engine and the decoders look up what a timeline shows. */
export function videoLookup({ fps, compositionById }: DrawnTimeline, options: { useProxy: boolean }) {
  const resolveSrc = (item: TimelineItem) => sourceUrlOfItem(withAddress(item), options)
  return {
    fps,
    resolveSrc,
    resolveItemSrc: resolveSrc,
    resolveComposition: (id: string) => compositionById.get(id),
    keyframesOf: KeyframesStore.getState().getKeyframesForItem,
  }
}

/** The video files on screen at a frame, in full resolution; the top-most first. */
export function shownSourcesAt(timeline: DrawnTimeline, frame: number): ShownSource[] {
  const sources = new Map<string, ShownSource & { times: number[] }>()
  const { itemById } = ItemsStore.getState()
  const videos = visibleVideosAt(
    timeline.tracks,
    frame,
    timeline.fps,
    videoLookup(timeline, { useProxy: false }),
  )
  for (const { item, src, seconds } of videos) {
    const source = sources.get(src) ?? { src, mediaId: item.mediaId, times: [], isNested: false }
    sources.set(src, source)
    if (!source.times.includes(seconds)) source.times.push(seconds)
    source.isNested ||= !itemById.has(item.id)
  }
  return [...sources.values()]
}
