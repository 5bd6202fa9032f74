/*
 * Measures the evaluation of the 40 layers visible at one frame, taken from a project of 5,000
 * animated shapes. The shapes, their keys and the lookup maps are built once; each round steps one
 * frame on, builds an expression context with a new session and evaluates every visible layer
 * twice, for its animated values and for its resolved transform. Both evaluations of a layer share
 * the frame's session.
 */
import { bench, describe } from 'vitest'
import type { CanvasSettings } from '../../studio/animation/records'
import { createEvaluationSession, evaluateItemAtFrame } from '../../studio/animation/values/evaluate-item'
import { expressionContextForFrame } from '../../studio/animation/values/expression-context'
import { resolveItemTransform } from '../../studio/animation/values/item-transform'
import { bindTransformParent } from '../../studio/animation/values/parents'
import type { ItemKeyframes, TimelineItem } from '../../studio/document/records'

const ITEMS = 5000
const LAYERS_AT_ONCE = 40
const CLIP_FRAMES = 120

const items = Array.from({ length: ITEMS }, (_, index) => makeItem(index))
const keyframes = items.map((item, index) => makeKeyframes(item.id, index))
const itemById = new Map(items.map((item) => [item.id, item]))
const keyframesById = new Map(keyframes.map((container) => [container.itemId, container]))

const canvas: CanvasSettings = {
  width: 1920,
  height: 1080,
  logicalWidth: 1920,
  logicalHeight: 1080,
  fps: 30,
  colorSpace: 'srgb',
  colorBlending: 'linear',
  hdrPeak: 1,
  strictEffects: false,
  // The maps keep each lookup constant in time; a search through 5,000 items would weigh on the
  // result.
  getExpressionItem: (id) => itemById.get(id),
  getExpressionItems: () => items,
  getExpressionKeyframes: (id) => keyframesById.get(id),
}

describe(`${ITEMS} items with ${ITEMS * 4} keys`, () => {
  let frame = 0
  bench(`the ${LAYERS_AT_ONCE} layers of a frame`, () => {
    frame = (frame + 1) % CLIP_FRAMES
    evaluateFrame(frame)
  })
})

function evaluateFrame(frame: number): number {
  const settings = { ...canvas, evaluationSession: createEvaluationSession() }
  const context = expressionContextForFrame(settings, frame)!
  let sum = 0
  // The first 40 items all start at frame 0, so they are the layers on screen for each frame below
  // CLIP_FRAMES.
  for (let index = 0; index < LAYERS_AT_ONCE; index++) {
    const item = items[index]!
    const own = context.getKeyframes(item.id)
    // Takes the frame counted from the start of the item, whereas resolveItemTransform below gets
    // the frame of the timeline.
    const seen = evaluateItemAtFrame(item, own, frame - item.from, canvas.fps, context)
    const { getItem, getItems, getKeyframes } = context
    const evaluationSession = context.session
    const { x } = resolveItemTransform(item, {
      canvas: context.canvas,
      frame,
      getItem,
      getItems,
      getKeyframes,
      evaluationSession,
    })
    sum += x + (seen.trimPathEnd ?? 0)
  }
  return sum
}

/** Forty layers at a time; every other one hangs on the one before it. */
function makeItem(index: number): TimelineItem {
  const transform = { x: index % 90, y: 0, width: 200, height: 100, rotation: 0, opacity: 1 }
  // Odd items hang on the even one before: item 3 on item 2. Child and parent are bound with equal
  // transforms, and the parent's x is animated, so the child has to be resolved through it.
  const parent = index % 2 === 1 && {
    transformParent: bindTransformParent({
      childLocal: transform,
      childWorld: transform,
      parentItemId: `item-${index - 1}`,
      parentWorld: transform,
    }),
  }
  return {
    id: `item-${index}`,
    type: 'shape',
    shapeType: 'rectangle',
    trackId: `V${index % LAYERS_AT_ONCE}`,
    from: Math.floor(index / LAYERS_AT_ONCE) * CLIP_FRAMES,
    durationInFrames: CLIP_FRAMES,
    label: `Shape ${index}`,
    transform,
    ...parent,
  }
}

function makeKeyframes(itemId: string, index: number): ItemKeyframes {
  // The second key sits on frame 119, the last one of the clip, so the value changes over its
  // whole length.
  const pair = (from: number, to: number) => [
    { id: 'a', frame: 0, value: from, easing: 'ease-in-out' as const },
    { id: 'b', frame: CLIP_FRAMES - 1, value: to, easing: 'linear' as const },
  ]
  // Items 0, 4, 8 and so on animate the trim, the others the rotation. With x that makes two lanes
  // of two keys, the four keys per item in the title.
  const moved = index % 4 === 0 ? 'trimPathEnd' : 'rotation'
  return {
    itemId,
    properties: [
      { property: 'x', keyframes: pair(0, 500) },
      { property: moved, keyframes: pair(0, 90) },
    ],
  }
}
