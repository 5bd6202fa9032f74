import type { Point, Size } from '@/base/geometry'
import { firstOf } from '@/base/known-entries'
import {
  compositionContainsEdited,
  createCompositeComposition,
  getTimelineForComposition,
} from '@/document/compositions/compositions'
import { CompositionsStore } from '@/document/core/compositions-store'
import { runHistoryCommand } from '@/document/core/history'
import { addItemOnNewTrack } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { createTemplateLayer, defaultLayerDurationFrames, type TemplateItem } from '@/document/core/new-items'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { Composition } from '@/document/records'
import { compositionClipFromDrag, reportPlacementResult } from '@/editing/clips/drop-planning'
import { findFreeTrack } from '@/editing/clips/placement'
import { clampBoxInsideCanvas } from '@/ui/canvas/clamp-inside-canvas'
import { planCompositionDrop } from '@/ui/timeline/drops/composition-drop'

/**
 * At the playhead, above what lies there; the new layer is selected, and its track the active one. `point` is where its
 * middle goes, px of the open canvas; without one the layer lies where it was designed to.
 */
export function addLayer(template: Omit<TemplateItem, 'type'>, point?: Point): void {
  const { activeTrackId, selectItems, setActiveTrack } = SelectionStore.getState()
  const { width, height } = templateCanvas(template)
  const durationInFrames = defaultLayerDurationFrames(useTimelineStore.getState().fps)
  const { trackId, tracks } = findFreeTrack(ItemsStore.getState().tracks, durationInFrames, activeTrackId)
  const designed = createTemplateLayer({
    template: { type: 'timeline-template', ...template },
    placement: {
      trackId,
      from: PlaybackStore.getState().currentFrame,
      durationInFrames,
      canvasWidth: width,
      canvasHeight: height,
    },
  })
  const { activeCompositionId } = CompositionNavigationStore.getState()
  const canvas = getTimelineForComposition(activeCompositionId)
  const layer = point ? clampBoxInsideCanvas(designed, point, canvas) : designed
  addItemOnNewTrack(layer, tracks)
  setActiveTrack(trackId)
  selectItems([layer.id])
}

/** An empty composition of its own, at the playhead and open to be filled. */
export function addComposition(): void {
  const id = runHistoryCommand('CREATE_COMPOSITE_COMPOSITION', () => {
    const compositionId = createCompositeComposition({ backgroundColor: 'transparent' })
    const composition = CompositionsStore.getState().getComposition(compositionId)!
    const { trackId, tracks } = findFreeTrack(
      ItemsStore.getState().tracks,
      composition.durationInFrames,
      SelectionStore.getState().activeTrackId,
    )
    const clips = compositionClipFromDrag({
      composition,
      label: composition.name,
      from: PlaybackStore.getState().currentFrame,
      durationInFrames: composition.durationInFrames,
      videoTrackId: trackId,
    })
    addItemOnNewTrack(firstOf(clips), tracks)
    return compositionId
  })
  CompositionNavigationStore.getState().enterComposition(id)
}

/** Those that can play in the open timeline without playing inside themselves. */
export function placeableCompositions(): Composition[] {
  return CompositionsStore.getState().compositions.filter(({ id }) => !compositionContainsEdited(id))
}

/** At the playhead, above all other layers. */
export function placeComposition(composition: Composition): void {
  const anchorTrackId = ItemsStore.getState().tracks[0]?.id ?? ''
  const { currentFrame } = PlaybackStore.getState()
  const dropResult = planCompositionDrop(composition, currentFrame, { zone: 'video', anchorTrackId })
  if (!reportPlacementResult({ dropResult, requestedCount: 1, label: composition.name })) return
  SelectionStore.getState().selectItems(dropResult.items.map(({ id }) => id))
}

/** Titles are designed for the film; all else fills the composition that is open. */
export function templateCanvas({ itemType }: Pick<TemplateItem, 'itemType'>): Size {
  const { activeCompositionId } = CompositionNavigationStore.getState()
  return getTimelineForComposition(itemType === 'text' ? null : activeCompositionId)
}
