import { ItemsStore } from '@/document/core/items-store'
import { moveItem } from '@/editing/clips/move'
import { trimItem } from '@/editing/clips/trim'
import type { Edge } from '@/editing/records'

/** False when a clip that is linked with it has no room there. Call these two where a refusal takes the edit back. */
export function moveClipTo(itemId: string, from: number, trackId?: string): boolean {
  moveItem(itemId, from, trackId)
  const clip = ItemsStore.getState().itemById.get(itemId)
  return clip?.from === from && (trackId === undefined || clip.trackId === trackId)
}

/** Takes this many frames off an edge; false when a transition or a linked clip needs some of them. */
export function shortenClip(itemId: string, edge: Edge, frames: number): boolean {
  const lengthOf = () => ItemsStore.getState().itemById.get(itemId)?.durationInFrames ?? 0
  const before = lengthOf()
  trimItem(itemId, edge, edge === 'start' ? frames : -frames)
  return before - lengthOf() === frames
}
