/*
 * Lists the layers that show at one frame, with their place on the canvas. The picture is prepared
 * first, and the canvas, the transform resolver and the items store are read only after that.
 * Tracks are then sorted, flattened into items, filtered and measured.
 */
import { worldTransformOf } from '@/animation/values/parents'
import { coversFrame } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { visibleTracks } from '@/document/core/tracks'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { openTransformResolver } from '@/editing/structure/parents'
import { layerBounds } from '@/render/frame/layer-bounds'
import type { FrameChoice, ProjectInput } from '../records'
import { chosenFrame, preparePicture } from './picture'

/** The upright rectangle around each layer on screen at a frame, in canvas px, the top-most first. */
export async function dumpLayout(input: ProjectInput & FrameChoice): Promise<object> {
  const { composition, warnings } = await preparePicture(input)
  const frame = chosenFrame(input, composition)
  const canvas = openTimelineCanvas()
  const resolver = openTransformResolver(frame, canvas)
  const { tracks, itemsByTrackId } = ItemsStore.getState()
  // A lower order lies further in front, so ascending order puts the top-most track first. Sounds,
  // cameras and lights are left out because they have no rectangle of their own in the picture.
  const layers = visibleTracks(tracks)
    .toSorted((a, b) => a.order - b.order)
    .flatMap((track) => itemsByTrackId.get(track.id) ?? [])
    .filter((item) => coversFrame(item, frame) && !item.hidden)
    .filter(({ type }) => type !== 'audio' && type !== 'camera' && type !== 'light')
    .map((item) => {
      // The world transform takes in the layer's parents, so rotation and opacity may differ from
      // the layer's own values.
      const transform = worldTransformOf(item, resolver)
      const { x: left, y: top, width, height } = layerBounds(item, transform, canvas).bounds
      const { id, type, label, trackId, from, durationInFrames } = item
      const { rotation, opacity } = transform
      const place = { bounds: { left, top, width, height }, rotation, opacity }
      return { id, type, name: label, ...place, trackId, from, durationInFrames }
    })
  return { frame, width: canvas.width, height: canvas.height, layers, warnings }
}
