import type { Size } from '@/base/geometry'
import { getTimelineForComposition } from '@/document/compositions/compositions'
import { addItemOnNewTrack } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { createTemplateLayer, defaultLayerDurationFrames, type TemplateItem } from '@/document/core/new-items'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { findFreeTrack } from '@/editing/clips/placement'

/** At the playhead, above what lies there; the new layer is selected, and its track the active one. */
export function addLayer(template: Omit<TemplateItem, 'type'>): void {
  const { activeTrackId, selectItems, setActiveTrack } = SelectionStore.getState()
  const { width, height } = templateCanvas(template)
  const { fps } = useTimelineStore.getState()
  const { trackId, tracks } = findFreeTrack(ItemsStore.getState().tracks, activeTrackId ?? undefined)
  const layer = createTemplateLayer({
    template: { type: 'timeline-template', ...template },
    placement: {
      trackId,
      from: PlaybackStore.getState().currentFrame,
      durationInFrames: defaultLayerDurationFrames(fps),
      canvasWidth: width,
      canvasHeight: height,
    },
  })
  addItemOnNewTrack(layer, tracks)
  setActiveTrack(trackId)
  selectItems([layer.id])
}

/** Titles are designed for the film; all else fills the composition that is open. */
export function templateCanvas({ itemType }: Pick<TemplateItem, 'itemType'>): Size {
  const { activeCompositionId } = CompositionNavigationStore.getState()
  return getTimelineForComposition(itemType === 'text' ? null : activeCompositionId)
}
