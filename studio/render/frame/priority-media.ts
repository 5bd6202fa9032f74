/*
 * Finds the videos, images and Lottie animations that a set of frames shows, so that they can be
 * loaded ahead of the rest. The search goes through the items frame by frame and steps into nested
 * compositions, converting the frame to the inner rate on the way. All frames and levels add to
 * the same sets of ids. A second, flat query lists the videos near an anchor frame and doesn't
 * look into compositions.
 */
import { itemSourceFrameAt } from '@/animation/values/source-time'
import { itemEnd } from '@/document/core/item-rules'
import type { Composition, TimelineItem, Track } from '@/document/records'
import { buildTrackRenderState, isShownAt } from './render-plan'

/** Ids of the items to load first, in the order in which they were met. */
export interface PriorityMedia {
  video: string[]
  image: string[]
  lottie: string[]
}

interface MediaSearch {
  tracks: readonly Track[]
  frames: readonly number[]
  fps: number
  compositionById: ReadonlyMap<string, Composition>
}

/** What these frames show, nested compositions included. */
export function collectPriorityMediaForFrames({
  tracks,
  frames,
  fps,
  compositionById,
}: MediaSearch): PriorityMedia {
  // An item met in several frames is listed once, at the place where it was first met.
  const found = { video: new Set<string>(), image: new Set<string>(), lottie: new Set<string>() }

  // `path` holds the compositions entered so far, so one that contains itself is not entered again
  // and the recursion ends.
  const visit = (items: readonly TimelineItem[], frame: number, rate: number, path: readonly string[]) => {
    for (const item of items) {
      if (!isShownAt(item, frame)) continue
      if (item.type === 'video' || item.type === 'image' || item.type === 'lottie') {
        found[item.type].add(item.id)
        continue
      }
      const inner =
        item.compositionId && !path.includes(item.compositionId)
          ? compositionById.get(item.compositionId)
          : undefined
      if (item.type !== 'composition' || !inner) continue
      const innerFrame = itemSourceFrameAt(item, frame, rate, inner.fps)
      // The outer item may last longer than its composition: with a duration of 90, inner frames 0
      // to 89 count.
      if (innerFrame < 0 || innerFrame >= inner.durationInFrames) continue
      const { visibleTrackIds } = buildTrackRenderState(inner.tracks)
      const shown = inner.items.filter(({ trackId }) => visibleTrackIds.has(trackId))
      visit(shown, innerFrame, inner.fps, [...path, inner.id])
    }
  }

  const items = tracks.filter((track) => track.visible !== false).flatMap((track) => track.items)
  for (const frame of frames) visit(items, frame, fps, [])
  return { video: [...found.video], image: [...found.image], lottie: [...found.lottie] }
}

/** Ids of the videos on visible tracks that show within some frames from an anchor on. */
export function videosInWindow(tracks: readonly Track[], anchor: number, frames: number): string[] {
  // With anchor 100 and 30 frames, a video starting at 129 counts and one starting at 130 doesn't,
  // nor does one whose end is 100.
  return tracks
    .filter((track) => track.visible !== false)
    .flatMap((track) => track.items)
    .filter((item) => item.type === 'video' && item.from < anchor + frames && itemEnd(item) > anchor)
    .map((item) => item.id)
}
