/*
 * Draws one timeline item by itself, by wrapping it in a composition with a single track the size
 * of its box and rendering one frame of that offscreen. The animated values are worked out
 * beforehand and written into the item, so the composition needs no keyframes. The abort signal is
 * checked again after the waits on media and on rendering.
 */
import { evaluateItemAtFrame } from '@/animation/values/evaluate-item'
import { resolveItemTransform } from '@/animation/values/item-transform'
import { CompositionsStore } from '@/document/core/compositions-store'
import { patchItem } from '@/document/core/item-patch'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { type PictureTrait, withoutTraits } from '@/document/core/picture-traits'
import { createTrack } from '@/document/core/tracks'
import type { Canvas, TimelineItem } from '@/document/records'
import { resolveTrackMedia } from '@/media/frames/item-sources'
import { withOffscreenRenderer } from '../frame/stills'

/** What acts on the layer from outside its own picture. */
const FROM_OUTSIDE: readonly PictureTrait[] = ['places', 'bends', 'reads', 'filters', 'moves', 'smears']

/** The layer in its own box as it looks at a timeline frame, upright and without effects; null without a box. */
export async function renderLayerAlone(
  item: TimelineItem,
  frame: number,
  canvas: Canvas,
  signal: AbortSignal,
): Promise<OffscreenCanvas | null> {
  signal.throwIfAborted()
  const keyframes = KeyframesStore.getState().getKeyframesForItem(item.id)
  const { width, height, cornerRadius } = resolveItemTransform(item, { canvas, frame, keyframes })
  const size = { width: Math.ceil(width), height: Math.ceil(height) }
  // Put as a negation so that a NaN size also ends here.
  if (!(size.width > 0 && size.height > 0)) return null
  // Evaluation counts frames from the item's start: an item from 30 is evaluated at 15 for
  // timeline frame 45.
  const shown = evaluateItemAtFrame(item, keyframes, frame - item.from, canvas.fps)
  const upright = { x: 0, y: 0, width, height, rotation: 0, opacity: 1, cornerRadius }
  const alone = patchItem(withoutTraits(shown, FROM_OUTSIDE), { blendMode: undefined, transform: upright })
  const track = { ...createTrack({ tracks: [], kind: 'video', order: 0 }), id: item.trackId, items: [alone] }
  const tracks = await resolveTrackMedia([track], { useProxy: false })
  signal.throwIfAborted()
  // The item keeps its place in time, so the composition must reach past the frame: frame 45 needs
  // 46 frames.
  const composition = {
    ...size,
    backgroundColor: 'transparent',
    fps: canvas.fps,
    durationInFrames: frame + 1,
    tracks,
    transitions: [],
    keyframes: [],
    compositionById: CompositionsStore.getState().compositionById,
  }
  return withOffscreenRenderer(composition, 'export', async (orchestrator, picture) => {
    signal.throwIfAborted()
    await orchestrator.renderFrame(frame)
    signal.throwIfAborted()
    return picture
  })
}
