import { firstPlace } from '@/base/binary-search'
import { groupBy } from '@/base/group-by'
import { firstOf, lastOf } from '@/base/known-entries'
import { useStore } from '@/base/use-store'
import { keyframeScale } from './editor-view'
import type { FrameScale } from './frame-scale'

/** Fewer keys than this are all drawn, and stay while the view moves. */
const MANY_KEYS = 60
/** Keys that lie closer together can't be told apart. */
const KEY_WIDTH_PX = 12

/** The frames in and near the view. */
export interface ShownFrames {
  first: number
  last: number
  /** Keys within so many frames are drawn as one; 1 keeps each by itself. */
  step: number
}

/**
 * Null draws all keys. It changes in leaps, so that most steps of a zoom draw nothing anew. The keys count their frames
 * from the origin.
 */
export function useShownKeyFrames(
  keyCount: number,
  { store, pixelsPerFrame }: FrameScale = keyframeScale,
  origin = 0,
): ShownFrames | null {
  const shown = useStore(store, ({ startFrame, endFrame }) => {
    if (keyCount < MANY_KEYS) return ''
    const leap = 2 ** Math.floor(Math.log2((endFrame - startFrame) / 4))
    const step = 2 ** Math.max(0, Math.ceil(Math.log2(KEY_WIDTH_PX / pixelsPerFrame())))
    const [first, last] = [Math.floor(startFrame / leap) * leap, Math.ceil(endFrame / leap) * leap]
    return JSON.stringify({ first: first - origin, last: last - origin, step } satisfies ShownFrames)
  })
  return shown === '' ? null : JSON.parse(shown)
}

/** What is drawn of entries in the order of their frames, with one beyond each end to lead lines to. */
export function clusterByFrames<Entry extends { frame: number }>(
  entries: readonly Entry[],
  shown: ShownFrames | null,
): Entry[][] {
  if (!shown) return entries.map((entry) => [entry])
  const { first, last, step } = shown
  const start = firstPlace(entries.length, (at) => entries[at]!.frame >= first)
  const end = firstPlace(entries.length, (at) => entries[at]!.frame > last)
  const near = entries.slice(Math.max(0, start - 1), end + 1)
  if (step === 1) return near.map((entry) => [entry])
  return [...groupBy(near, ({ frame }) => Math.floor(frame / step)).values()]
}

/** The keys between which a line shows the way; those too close for one have none. */
export function linesBetween<Entry extends { frame: number }>(
  clusters: readonly (readonly Entry[])[],
  shown: ShownFrames | null,
): { from: Entry; to: Entry }[] {
  const lines = clusters.slice(1).map((keys, at) => ({ from: lastOf(clusters[at]!), to: firstOf(keys) }))
  return shown && shown.step > 1 ? lines.filter(({ from, to }) => to.frame - from.frame > shown.step) : lines
}

export function clusterTitle(label: string, keys: readonly { frame: number }[]): string {
  return `${label}, ${Math.round(firstOf(keys).frame)}–${Math.round(lastOf(keys).frame)}`
}
