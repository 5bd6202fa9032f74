import { newId } from '@/base/ids'
import { runHistoryCommand } from '@/document/core/history'
import type { StepName } from '@/document/core/history-labels'
import { addTopTrack } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { defaultLayerDurationFrames, type NewItemBase } from '@/document/core/new-items'
import { contentEndFrame, uniqueLayerLabel } from '@/document/core/open-timeline'
import { PlaybackStore } from '@/document/core/playback-store'
import type { TimelineItem } from '@/document/records'

export interface NewLayerSpan {
  /** Frame of the timeline. */
  at?: number
  /** To the end of the content when left out. */
  durationInFrames?: number
  name?: string
}

/** From the playhead to the end of the content; behind that, as long as other new layers. */
export function spanAtPlayhead(fps: number): NewLayerSpan {
  const at = Math.floor(PlaybackStore.getState().currentFrame)
  return at < contentEndFrame() ? { at } : { at, durationInFrames: defaultLayerDurationFrames(fps) }
}

/** Adds a layer on a track of its own above all others, as one undo step. */
export function addSceneLayer<Item extends TimelineItem>(
  command: StepName,
  span: NewLayerSpan & { label: string },
  make: (base: NewItemBase) => Item,
): Item {
  return runHistoryCommand(command, () => {
    const item = make({ ...newLayerBase(span), trackId: addTopTrack().id })
    ItemsStore.getState()._addItem(item)
    return item
  })
}

/** What a new layer starts from, before it has a track. */
export function newLayerBase({
  at = 0,
  durationInFrames = Math.max(1, contentEndFrame() - at),
  name,
  label,
}: NewLayerSpan & { label: string }): Omit<NewItemBase, 'trackId'> {
  return { id: newId(), from: at, durationInFrames, label: uniqueLayerLabel(name || label) }
}
