/*
 * A composition dragged onto the timeline is recognised from its untyped drag data and then
 * planned as clips. The shared drop planner picks the place and tracks, and the result is turned
 * into a picture clip with, where needed, its sound.
 */
import { compositionContainsEdited } from '@/document/compositions/compositions'
import { describeCompoundSources } from '@/document/compositions/nested-timing'
import { CompositionsStore } from '@/document/core/compositions-store'
import { ItemsStore } from '@/document/core/items-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { Composition } from '@/document/records'
import { compositionClipFromDrag } from '@/editing/clips/drop-planning'
import { type DropResult, type DropTarget, planDrop } from '@/editing/clips/media-placement'

/** The composition that a drop's data name; none when its clip would play inside itself. */
export function draggedComposition(payload: unknown): Composition | undefined {
  if (typeof payload !== 'object' || payload === null) return undefined
  const { type, compositionId } = payload as Partial<Record<'type' | 'compositionId', unknown>>
  if (type !== 'composition' || typeof compositionId !== 'string') return undefined
  return compositionContainsEdited(compositionId)
    ? undefined
    : CompositionsStore.getState().getComposition(compositionId)
}

export function planCompositionDrop(
  composition: Composition,
  dropFrame: number,
  target: DropTarget,
): DropResult {
  const { name, items, tracks, fps, durationInFrames } = composition
  const { compositionById } = CompositionsStore.getState()
  const { hasOwnedAudio } = describeCompoundSources(items, tracks, fps, new Map(), compositionById)
  // The length is converted to the timeline's frame rate: 90 frames at 30 a second become 180 on a
  // timeline of 60. Even a very short composition gets one frame.
  const entry = {
    payload: composition,
    label: name,
    mediaType: 'composition' as const,
    durationInFrames: Math.max(1, Math.round((durationInFrames / fps) * useTimelineStore.getState().fps)),
    hasLinkedAudio: hasOwnedAudio,
  }
  const { plannedItems, tracks: nextTracks } = planDrop([entry], dropFrame, target)
  const placements = plannedItems[0]?.placements
  // When the planner finds no place, nothing is added and the tracks stay as they are.
  if (!placements?.[0]) return { items: [], tracks: ItemsStore.getState().tracks }
  // A composition without a sound placement leaves the audio track undefined.
  const trackFor = (isSound: boolean) =>
    placements.find(({ mediaType }) => (mediaType === 'audio') === isSound)?.trackId
  const clips = compositionClipFromDrag({
    composition,
    label: name,
    from: placements[0].from,
    durationInFrames: placements[0].durationInFrames,
    videoTrackId: trackFor(false),
    audioTrackId: trackFor(true),
  })
  return { items: clips, tracks: nextTracks }
}
