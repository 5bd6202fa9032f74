/*
 * Builds a composition from stored picture layers, with one track and one image item for each
 * layer. The tracks are made first, because an item needs the id of the track that shares its
 * index. Layer order becomes track order, so the first layer gets order 0.
 */
import type { Size } from '@/base/geometry'
import { newId } from '@/base/ids'
import { createMediaClipItem } from '@/document/core/new-clips'
import { createTrack } from '@/document/core/tracks'
import type { Composition, TimelineItem, Track } from '@/document/records'
import type { LayeredPictureLayer } from './psd-document'

export type StoredLayer = Omit<LayeredPictureLayer, 'png'> & { mediaId: string }

/** One track a layer, each picture where it lay in the document. */
export function createLayeredImageComposition({
  name,
  width,
  height,
  fps,
  layers,
}: Size & { name: string; fps: number; layers: readonly StoredLayer[] }): Composition {
  const tracks = layers.map((layer, order): Track => {
    const track = createTrack({ tracks: [], kind: 'video', order, name: layer.name })
    return { ...track, visible: layer.visible }
  })
  const items = layers.map((layer, index) =>
    createLayerItem(layer, tracks[index]!.id, fps, { width, height }),
  )
  // With no layers the spread is empty, and the 1 keeps the duration at one frame instead of
  // `-Infinity`.
  return {
    id: newId(),
    name,
    editorKind: 'composite-2d',
    items,
    tracks,
    transitions: [],
    keyframes: [],
    fps,
    width,
    height,
    durationInFrames: Math.max(1, ...items.map((item) => item.from + item.durationInFrames)),
    backgroundColor: 'transparent',
  }
}

function createLayerItem(layer: StoredLayer, trackId: string, fps: number, canvas: Size): TimelineItem {
  const { left, top, width, height, opacity, blendMode } = layer
  const item = createMediaClipItem({
    media: { width, height, duration: 0 },
    mediaType: 'image',
    mediaId: layer.mediaId,
    label: layer.name,
    projectFps: fps,
    blobUrl: '',
    canvasWidth: canvas.width,
    canvasHeight: canvas.height,
    placement: { trackId, from: 0 },
    originId: newId(),
  })
  // Places count from the centre of the canvas to that of the layer.
  const x = left + width / 2 - canvas.width / 2
  // On a canvas 100 high, a layer with top 0 and height 40 gets y = 0 + 20 - 50 = -30, so negative
  // values lie above the centre.
  const y = top + height / 2 - canvas.height / 2
  // The layer's own box replaces the size and place that the new item came with. `blendMode` is
  // set only when it differs from normal; spreading `false` adds no field.
  return {
    ...item,
    transform: { ...item.transform, x, y, width, height, rotation: 0, opacity },
    ...(blendMode !== 'normal' && { blendMode }),
  } as TimelineItem
}
