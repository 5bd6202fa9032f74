/*
 * Refuses a placement that would land on an occupied span or an unsuitable track. The track is
 * judged first, then the span, both against what ItemsStore holds at the time of the call.
 */
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { resolveTracks } from '@/document/core/tracks'
import type { TimelineItem } from '@/document/records'
import { acceptsItemType } from '@/editing/clips/placement'
import { refuseField } from './refusals'

type Placed = Pick<TimelineItem, 'type' | 'trackId' | 'from' | 'durationInFrames'> & { id?: string }

export function checkFreeSpan(
  trackId: string,
  atFrame: number,
  durationFrames: number,
  items: readonly Placed[],
): void {
  // Spans that only touch do not overlap: for a clip ending at 100, a start at 100 is free and a
  // start at 99 is taken.
  const taken = items.find(
    (item) => item.trackId === trackId && item.from < atFrame + durationFrames && itemEnd(item) > atFrame,
  )
  if (!taken) return
  refuseField({
    code: 'overlap',
    pointer: '',
    message: 'The requested placement overlaps a clip. Choose an empty span or another track.',
    hint: `Track "${trackId}" already holds "${taken.id}" at frames ${taken.from} to ${itemEnd(taken)}.`,
  })
}

/** A layer at its new place, the layer itself not in the way. */
export function checkLayerPlacement({ id, type, trackId, from, durationInFrames }: Placed): void {
  const { items, tracks } = ItemsStore.getState()
  const track = resolveTracks(tracks).find((entry) => entry.id === trackId)
  if (!track || track.locked || !acceptsItemType(track, items, type)) {
    // The first failing test gives the reason, so a locked track of the wrong kind is reported as
    // locked.
    const reason = !track ? 'does not exist' : track.locked ? 'is locked' : `takes no ${type} layer`
    refuseField({
      code: 'not_allowed',
      pointer: '',
      message: 'Choose an unlocked compatible track.',
      hint: `The track "${track?.name ?? trackId}" ${reason}.`,
    })
  }
  // Without the filter, a layer at frames 0 to 100 could not move to frame 50, because its old
  // span would block it.
  checkFreeSpan(
    trackId,
    from,
    durationInFrames,
    items.filter((item) => item.id !== id),
  )
}
