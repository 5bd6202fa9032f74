import type { GraphicBackgroundFrame, GraphicFrameInputs } from '@quobrix/agent-core/graphics/frame-inputs'
import { placePoint } from '@/animation/values/box-matrix'
import type { CaptionItem, GraphicItem, TimelineItem } from '@/document/records'
import { wordsOfCue } from '@/text/captions/pages'
import type { LayerPlacement, RenderContext } from '../records'
import { itemAtFrame } from './draw-request'
import { drawGraphicBackground, sceneFromFrame } from './graphic-background'
import { layerTurn } from './layer-placement'
import { resolveRenderTransform } from './layer-values'
import { mapThrough } from './quad-warp'

type SceneWords = NonNullable<GraphicFrameInputs['words']>

const wordsByCaption = new WeakMap<CaptionItem, Map<string, SceneWords>>()

/** What the scene reads of other layers at the frame; nothing when it reads none. */
export async function graphicInputs(
  item: GraphicItem,
  placement: LayerPlacement,
  rctx: RenderContext,
  frame: number,
): Promise<GraphicFrameInputs | undefined> {
  const { track, matte, words } = item.sceneInputs ?? {}
  const sources = { track, matte, words }
  if (Object.values(sources).every((source) => source === undefined)) return undefined
  const layerAt = (source: { itemId: string } | undefined) => {
    const layer = source && placement.canvasSettings.getExpressionItem?.(source.itemId)
    return layer && frame >= layer.from && frame < layer.from + layer.durationInFrames ? layer : undefined
  }
  const followed = layerAt(track)
  const readers = [...(rctx.layerInputChain ?? []), item.id]
  const subject = readers.includes(matte?.itemId ?? '') ? undefined : layerAt(matte)
  const spoken = words && placement.canvasSettings.getExpressionItem?.(words.itemId)
  return {
    ...(subject && {
      matte: await layerPicture(subject, item, placement, { ...rctx, layerInputChain: readers }, frame),
    }),
    ...(followed && { track: trackedLayerSceneInput(followed, item, placement, rctx, frame) }),
    ...(spoken?.type === 'subtitle' && { words: captionWords(spoken, item, rctx.fps) }),
  }
}

/** The picture under the layer, or another layer's, as the scene takes it: its own pixels in plain sRGB. */
export async function scenePixels(
  picture: OffscreenCanvas,
  item: GraphicItem,
  placement: LayerPlacement,
  rctx: RenderContext,
): Promise<GraphicBackgroundFrame> {
  const { width, height } = item.scene
  const { canvas, ctx } = rctx.canvasPool.acquire({ width, height })
  try {
    await drawGraphicBackground(ctx, picture, item, placement, rctx)
    const { data } = ctx.getImageData(0, 0, width, height, { colorSpace: 'srgb', pixelFormat: 'rgba-unorm8' })
    return { width, height, data: data.buffer as ArrayBuffer }
  } finally {
    rctx.canvasPool.release(canvas)
  }
}

async function layerPicture(
  layer: TimelineItem,
  item: GraphicItem,
  placement: LayerPlacement,
  rctx: RenderContext,
  frame: number,
): Promise<GraphicBackgroundFrame> {
  const { canvasSettings } = placement
  const inner = {
    ...rctx,
    canvasSettings,
    graphicBackground: undefined,
    graphicBackgroundPlacement: undefined,
  }
  const { canvas, ctx } = rctx.canvasPool.acquire(canvasSettings)
  try {
    const keyframes = rctx.getCurrentKeyframes(layer.id)
    const transform = resolveRenderTransform(layer, keyframes, frame, canvasSettings)
    await rctx.renderItem(ctx, layer, transform, frame, inner)
    return await scenePixels(canvas, item, placement, rctx)
  } finally {
    rctx.canvasPool.release(canvas)
  }
}

/** The box of another layer in the pixels of the scene, placed by its centre. */
export function trackedLayerSceneInput(
  layer: TimelineItem,
  item: GraphicItem,
  placement: LayerPlacement,
  rctx: RenderContext,
  frame: number,
): NonNullable<GraphicFrameInputs['track']> {
  const { canvasSettings: canvas } = placement
  const transform = resolveRenderTransform(layer, rctx.getCurrentKeyframes(layer.id), frame, canvas)
  const turn = layerTurn(itemAtFrame(layer, frame, rctx), transform, canvas)
  const toScene = sceneFromFrame(item, placement)
  const place = (x: number, y: number) => {
    const point = placePoint(turn, {
      x: canvas.width / 2 + transform.x + x,
      y: canvas.height / 2 + transform.y + y,
    })
    return mapThrough(toScene, point.x, point.y)
  }
  const centre = place(0, 0)
  const right = place(transform.width / 2, 0)
  const bottom = place(0, transform.height / 2)
  return {
    ...centre,
    width: 2 * Math.hypot(right.x - centre.x, right.y - centre.y),
    height: 2 * Math.hypot(bottom.x - centre.x, bottom.y - centre.y),
    rotation: (Math.atan2(right.y - centre.y, right.x - centre.x) * 180) / Math.PI,
    opacity: Math.min(1, Math.max(0, transform.opacity)),
  }
}

/** The same list for the same captions, so that it is checked once. */
function captionWords(caption: CaptionItem, item: GraphicItem, fps: number): SceneWords {
  const { captionLook, scene, from, speed = 1, sourceStart = 0 } = item
  const cueIds = captionLook?.captionId === caption.id ? captionLook.cueIds : undefined
  const key = JSON.stringify([cueIds, from, speed, sourceStart, scene.fps, fps])
  const known = wordsByCaption.get(caption) ?? new Map<string, SceneWords>()
  wordsByCaption.set(caption, known)
  const kept = known.get(key)
  if (kept) return kept
  const toScene = (seconds: number) =>
    (seconds + (caption.from - from) / fps) * speed + sourceStart / scene.fps
  const words = caption.cues
    .filter(({ id, hidden }) => !hidden && (!cueIds || cueIds.includes(id)))
    .flatMap(wordsOfCue)
    .map(({ id, text, startSeconds, endSeconds }) => ({
      ...{ id, text },
      ...{ start: toScene(startSeconds), end: toScene(endSeconds) },
    }))
  known.set(key, words)
  return words
}
