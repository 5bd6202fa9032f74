import { getTimelineForComposition } from '@/document/compositions/compositions'
import { addItemOnNewTrack } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { createTemplateLayer, defaultLayerDurationFrames, type TemplateItem } from '@/document/core/new-items'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { findFreeTrack } from '@/editing/clips/placement'

/** At the playhead, above what lies there; the new layer is selected. */
export function addLayer(template: Omit<TemplateItem, 'type'>): void {
  const { activeTrackId, selectItems } = SelectionStore.getState()
  const { fps, width, height } = getTimelineForComposition(
    CompositionNavigationStore.getState().activeCompositionId,
  )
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
  selectItems([layer.id])
}
