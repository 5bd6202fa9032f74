/*
 * Gathers what a graphic's scene reads from other layers at a frame: the pixels of one, the box of
 * another, the words of captions and the beats of a sound. Pixels and box are worked out for the
 * frame and mapped into the scene's own pixels. Words and beats cover their whole source, are
 * turned into seconds of the scene, and are kept until the timing or the source changes. A source
 * that can't be found is simply left out.
 */
import {
  type GraphicBackgroundFrame,
  type GraphicFrameInputs,
  MAX_INPUT_TIMES,
} from '@quobrix/agent-core/graphics/frame-inputs'
import { placePoint } from '@/animation/values/box-matrix'
import { clampUnit } from '@/base/clamp'
import { mapTuple } from '@/base/map-tuple'
import { coversFrame, itemEnd } from '@/document/core/item-rules'
import { timelineFrameOfSource } from '@/document/core/source-window'
import type { CaptionItem, GraphicItem, SceneBeatInput, TimelineItem } from '@/document/records'
import { frameOfCueTime } from '@/document/values/cue-times'
import { wordsOfCue } from '@/text/captions/pages'
import type { LayerPlacement, RenderContext } from '../records'
import { itemAtFrame } from './draw-request'
import { drawGraphicBackground, sceneFromFrame } from './graphic-background'
import { layerTurn } from './layer-placement'
import { resolveRenderTransform } from './layer-values'
import { mapThrough } from './quad-warp'

type SceneWords = NonNullable<GraphicFrameInputs['words']>
type SceneBeats = NonNullable<GraphicFrameInputs['beats']>

/** What was last made of a source, by the graphic that reads it. */
type KeptLists<Source extends object, List> = WeakMap<Source, Map<string, { key: string; list: List }>>

/** What scenes are told at most. */
const MAX_BPM = 1000

/**
 * Weak keys let the lists go together with the caption or beat object that they were made from.
 */
const wordsByCaption: KeptLists<CaptionItem, SceneWords> = new WeakMap()
const beatsBySound: KeptLists<SceneBeatInput, SceneBeats> = new WeakMap()

/** What the scene reads of other layers at the frame; nothing when it reads none. */
export async function graphicInputs(
  item: GraphicItem,
  placement: LayerPlacement,
  rctx: RenderContext,
  frame: number,
): Promise<GraphicFrameInputs | undefined> {
  const { track, matte, words, beats } = item.sceneInputs ?? {}
  const sources = { track, matte, words, beats }
  if (Object.values(sources).every((source) => source === undefined)) return undefined
  // For the box and the pixels, a layer counts while it is on screen at this frame. Words and
  // beats skip this check, as their lists reach over other frames too.
  const layerAt = (source: { itemId: string } | undefined) => {
    const layer = source && placement.canvasSettings.getExpressionItem?.(source.itemId)
    return layer && coversFrame(layer, frame) ? layer : undefined
  }
  const followed = layerAt(track)
  // The graphics being drawn one inside the other. If A shows B and B shows A, drawing B for A
  // finds A in the chain and leaves it out, where it would otherwise go round without end.
  const readers = [...(rctx.layerInputChain ?? []), item.id]
  const subject = readers.includes(matte?.itemId ?? '') ? undefined : layerAt(matte)
  const heard = beats && placement.canvasSettings.getExpressionItem?.(beats.itemId)
  const spoken = words && placement.canvasSettings.getExpressionItem?.(words.itemId)
  return {
    ...(subject && {
      matte: await layerPicture(subject, item, placement, { ...rctx, layerInputChain: readers }, frame),
    }),
    ...(followed && { track: trackedLayerSceneInput(followed, item, placement, rctx, frame) }),
    ...(spoken?.type === 'subtitle' && { words: captionWords(spoken, item, rctx.fps) }),
    ...(heard && { beats: playedBeats(beats, heard, item, rctx.fps) }),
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
    // Asks for eight-bit sRGB outright, whatever the canvas itself holds. The data is a copy of
    // width × height × 4 bytes, so the canvas can go back to the pool.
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
  // The background in the context was made for the graphic that asks, so the layer drawn here must
  // not see it.
  const inner = {
    ...rctx,
    canvasSettings,
    graphicBackground: undefined,
    graphicBackgroundPlacement: undefined,
  }
  // The layer is drawn at its place in a whole frame first; scenePixels then cuts out what lies
  // under the graphic.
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
function trackedLayerSceneInput(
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
  // Takes an offset from the layer's centre. The transform counts from the middle of the canvas,
  // so half the canvas is added before the turn and the map to the scene.
  const place = (x: number, y: number) => {
    const point = placePoint(turn, {
      x: canvas.width / 2 + transform.x + x,
      y: canvas.height / 2 + transform.y + y,
    })
    return mapThrough(toScene, point.x, point.y)
  }
  // The centre and the middles of two sides are enough for size and rotation. If the right one
  // lands 30 across and 40 down from the centre, the width is 2 × 50 = 100 and the rotation about
  // 53 degrees.
  const centre = place(0, 0)
  const right = place(transform.width / 2, 0)
  const bottom = place(0, transform.height / 2)
  return {
    ...centre,
    width: 2 * Math.hypot(right.x - centre.x, right.y - centre.y),
    height: 2 * Math.hypot(bottom.x - centre.x, bottom.y - centre.y),
    rotation: (Math.atan2(right.y - centre.y, right.x - centre.x) * 180) / Math.PI,
    opacity: clampUnit(transform.opacity),
  }
}

/** The same list for the same captions, so that it is checked once. */
function captionWords(caption: CaptionItem, item: GraphicItem, fps: number): SceneWords {
  const { captionLook } = item
  // A choice of cues holds just for the caption it was made for; with any other, the cues that
  // aren't hidden are used.
  const cueIds = captionLook?.captionId === caption.id ? captionLook.cueIds : undefined
  return keptList(wordsByCaption, caption, item, [cueIds, fps], () =>
    caption.cues
      .filter(({ id, hidden }) => !hidden && (!cueIds || cueIds.includes(id)))
      .flatMap(wordsOfCue)
      .slice(0, MAX_INPUT_TIMES)
      .map(({ id, text, startSeconds, endSeconds }) => {
        const start = frameOfCueTime(startSeconds, fps)
        // A word shorter than a frame would start and end on the same one, so it gets at least
        // one: 12 to 12 becomes 12 to 13.
        const end = Math.max(start + 1, frameOfCueTime(endSeconds, fps))
        // Cue times count from the start of the caption, so its place on the timeline is added
        // first.
        const [from, to] = mapTuple([start, end], (frame) => toSceneSeconds(item, caption.from + frame, fps))
        return { id, text, start: from, end: to }
      }),
  )
}

/** The beats that the clip plays, where it plays them. */
function playedBeats(found: SceneBeatInput, sound: TimelineItem, item: GraphicItem, fps: number): SceneBeats {
  const { from, durationInFrames, sourceStart, sourceEnd, speed, isReversed } = sound
  // Whatever moves a beat on the timeline belongs in here, or an edit to the clip would leave the
  // old beats in use.
  const clock = [from, durationInFrames, sourceStart, sourceEnd, speed, isReversed, fps]
  return keptList(beatsBySound, found, item, clock, () => {
    // Beats outside the trimmed clip are dropped. A reversed clip yields them backwards, so they
    // are sorted before the cut to the limit, which then keeps the earliest.
    const toScene = (times: readonly number[]) =>
      times
        .map((seconds) => timelineFrameOfSource(sound, seconds, fps))
        .filter((frame) => frame >= from && frame < itemEnd(sound))
        .map((frame) => toSceneSeconds(item, frame, fps))
        .sort((one, other) => one - other)
        .slice(0, MAX_INPUT_TIMES)
    // The tempo follows both speeds: 120 in a clip at double speed is 240, and 120 again if the
    // graphic also runs at double speed.
    return {
      bpm: Math.min(MAX_BPM, (found.bpm * (speed ?? 1)) / (item.speed ?? 1)),
      beats: toScene(found.beats),
      downbeats: toScene(found.downbeats),
    }
  })
}

function toSceneSeconds(
  { from, speed = 1, sourceStart = 0, scene }: GraphicItem,
  frame: number,
  fps: number,
): number {
  // Frame 90 for a graphic from frame 30 at 30 fps and speed 2 is 4 s in; a sourceStart of 15 at
  // 30 scene frames a second adds 0.5. Moments before the graphic starts can come out negative.
  return ((frame - from) / fps) * speed + sourceStart / scene.fps
}

/**
 * Keeps one list for each source and graphic, and returns the same array or object while the key
 * is unchanged.
 */
function keptList<Source extends object, List>(
  lists: KeptLists<Source, List>,
  source: Source,
  { id, from, speed, sourceStart, scene }: GraphicItem,
  parts: readonly unknown[],
  make: () => List,
): List {
  const byReader = lists.get(source) ?? new Map<string, { key: string; list: List }>()
  lists.set(source, byReader)
  // What the source itself holds isn't in the key, so an edited source has to arrive as a new
  // object to get a new list.
  const key = JSON.stringify([from, speed, sourceStart, scene.fps, ...parts])
  const known = byReader.get(id)
  if (known?.key === key) return known.list
  const list = make()
  // Replaces the list for the former timing, so dragging a graphic doesn't pile up old ones.
  byReader.set(id, { key, list })
  return list
}
