/*
 * Collects the reversed video clips of all compositions, looks up their stored copies one clip
 * after another and attaches what it found in a single call. A failed lookup ends in a warning,
 * and then nothing is attached.
 */
import { createLogger } from '@/base/logger'
import { compositionIndex } from '@/document/compositions/compositions'
import type { TimelineItem } from '@/document/records'
import { attachReverseCopies } from '@/editing/clips/clip-modes'
import type { ReverseConformResult } from '@/editing/records'

const log = createLogger('ReversedCopies')

/** Reversed clips of the opened project play again from the copies that the person once waited for. */
export async function restoreReversedCopies(): Promise<void> {
  // Each clip goes with the frame rate of its own composition, since the key of a copy depends on
  // it.
  const reversed = [...compositionIndex().byId.values()].flatMap(({ layers, canvas }) =>
    layers.flatMap((clip) => (clip.type === 'video' && clip.isReversed ? [{ clip, fps: canvas.fps }] : [])),
  )
  if (reversed.length === 0) return
  try {
    const { reverseConformService } = await import('./reverse-conform-service')
    const copiesOf = new Map<TimelineItem, ReverseConformResult[]>()
    for (const { clip, fps } of reversed) {
      const copies = await reverseConformService.findStored(clip, fps)
      if (copies.length > 0) copiesOf.set(clip, copies)
    }
    if (copiesOf.size > 0) attachReverseCopies(copiesOf)
  } catch (error) {
    log.warn('The reversed copies could not be looked up', error)
  }
}
