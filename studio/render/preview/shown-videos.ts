import { KeyframesStore } from '@/document/core/keyframes-store'
import type { TimelineItem } from '@/document/records'
import { sourceUrlOfItem } from '@/media/frames/item-sources'
import type { PreviewSource } from '@/media/frames/predecoded-frames'
import { visibleVideosAt } from '@/media/frames/source-times'
import type { DrawnTimeline } from './drawn-timeline'

/** What a frame needs of one video file. */
export interface ShownSource extends PreviewSource {
  mediaId?: string
}

/** How the frame engine and the decoders look up what a timeline shows. */
export function videoLookup(
  { fps, transitions, compositionById }: DrawnTimeline,
  options: { useProxy: boolean },
) {
  const resolveSrc = (item: TimelineItem) => sourceUrlOfItem(item, options)
  return {
    fps,
    transitions,
    resolveSrc,
    resolveItemSrc: resolveSrc,
    resolveComposition: (id: string) => compositionById.get(id),
    keyframesOf: KeyframesStore.getState().getKeyframesForItem,
  }
}

/** The video files on screen at a frame, the top-most first. */
export function shownSourcesAt(
  timeline: DrawnTimeline,
  frame: number,
  options = { useProxy: false },
): ShownSource[] {
  const sources = new Map<string, ShownSource & { times: number[] }>()
  const videos = visibleVideosAt(timeline.tracks, frame, timeline.fps, videoLookup(timeline, options))
  for (const { item, src, seconds } of videos) {
    const source = sources.get(src) ?? { src, mediaId: item.mediaId, times: [] }
    sources.set(src, source)
    if (!source.times.includes(seconds)) source.times.push(seconds)
  }
  return [...sources.values()]
}
