/*
 * Compares the clips from before an edit with those now in the store, and lists each one whose
 * place or length differs from the clip it came from. A known id is compared with its earlier
 * self, and a new id is traced through its origin. The caller must take the earlier list before
 * the edit. Clips without a traceable original are left out, and so are removed ones.
 */
import { groupBy } from '@/base/group-by'
import { ItemsStore } from '@/document/core/items-store'
import type { TimelineItem } from '@/document/records'
import { followsItsClip } from '@/editing/clips/cuts'

/** A clip that was cut or moved, as the receipt tells it. */
interface ClipSegment {
  originalItemId: string
  itemId: string
  trackId: string
  fromFrame: number
  durationFrames: number
}

/** What an edit has made of the clips that were there before. */
export function changedSegments(before: readonly TimelineItem[]): ClipSegment[] {
  const earlier = new Map(before.map((clip) => [clip.id, clip]))
  const piecesOf = groupBy(before, originOf)
  const originalOf = (clip: TimelineItem) => {
    const known = earlier.get(clip.id)
    if (known) return known
    const pieces = clip.originId ? (piecesOf.get(clip.originId) ?? []) : []
    // Several earlier pieces can share an origin. If none of them holds the new clip's source
    // start, the last one stands in.
    return pieces.find((piece) => holdsSourceOf(piece, clip)) ?? pieces.at(-1)
  }
  return ItemsStore.getState().items.flatMap((clip) => {
    const original = followsItsClip(clip) ? undefined : originalOf(clip)
    const { id: itemId, trackId, from: fromFrame, durationInFrames: durationFrames } = clip
    const isSame =
      original?.id === itemId &&
      original.trackId === trackId &&
      original.from === fromFrame &&
      original.durationInFrames === durationFrames
    if (!original || isSame) return []
    return [{ originalItemId: original.id, itemId, trackId, fromFrame, durationFrames }]
  })
}

function originOf({ originId, id }: TimelineItem): string {
  return originId ?? id
}

function holdsSourceOf(
  { sourceStart = 0, sourceEnd = 0, trackId }: TimelineItem,
  piece: TimelineItem,
): boolean {
  const { sourceStart: start = 0 } = piece
  // The end is exclusive, so a source start of 100 belongs to the piece from 100 and not to the
  // one that ends there.
  return trackId === piece.trackId && start >= sourceStart && start < sourceEnd
}
