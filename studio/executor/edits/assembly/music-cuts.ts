import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { MarkersStore } from '@/document/core/markers-store'
import { refuseInvalid } from '../../core/errors'

/** As fitted music names its bars. */
const BAR_LABEL = /^Bar \d/

/** The frames that fitted music has marked, and its end; music on tracks that the edit moves away does not count. */
export function musicCutFrames(
  every: 'beats' | 'bars',
  movingTrackIds: readonly string[],
): readonly number[] {
  const { itemById } = ItemsStore.getState()
  const frames = MarkersStore.getState().markers.flatMap(({ frame, label = '', clipId = '' }) => {
    const clip = itemById.get(clipId)
    const isMusic = clip?.type === 'audio' && !movingTrackIds.includes(clip.trackId)
    return isMusic && (every === 'beats' || BAR_LABEL.test(label)) ? [frame, itemEnd(clip)] : []
  })
  if (frames.length > 0) return frames
  return refuseInvalid(
    `No ${every} of the music are marked where this assembly goes. Fit the music first (fit_music), on a track that does not move along.`,
  )
}

/** How long a clip is that ends on the marked frame nearest to its own end, and still has source for it. */
export function durationToNearestCut(
  start: number,
  durationFrames: number,
  longestFrames: number,
  cuts: readonly number[],
): number {
  const end = start + durationFrames
  const reachable = cuts.filter((cut) => cut > start && cut - start <= longestFrames)
  const nearest = reachable.toSorted((a, b) => Math.abs(a - end) - Math.abs(b - end) || a - b)[0]
  if (nearest !== undefined) return nearest - start
  return refuseInvalid(
    `The segment at frame ${start} reaches no marked frame of the music. Choose a source range with more behind it, or leave cutOn out.`,
  )
}
