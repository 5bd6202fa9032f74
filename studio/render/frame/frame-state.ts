/*
 * Works out what holds at one timeline frame: the frame that a layer takes its values from, the
 * transitions under way and the masks on screen with their transforms. The masks pass through
 * itemEvaluationFrame, so a posterized mask moves in the same steps as any other posterized layer.
 * Nothing is stored here; the results follow from the arguments.
 */
import type {
  CompositionLookup,
  EvaluationSession,
  GetItem,
  GetKeyframes,
  GetPreviewTransform,
} from '@/animation/records'
import { resolveItemTransform } from '@/animation/values/item-transform'
import type { TransitionWindow } from '@/document/core/transition-rules'
import type { Canvas, Marker, ShapeItem, TimelineItem } from '@/document/records'
import { normalizePosterizeTime } from '@/document/values/effect-entries'
import { transitionProgressAt } from '@/gpu/transitions/transition-values'
import type { ActiveShapeMask, ActiveTransition } from '../records'
import { isShownAt, type PlannedMask } from './render-plan'

/**
 * The timeline frame whose values the layer shows: Posterize Time holds it. Handles over the picture must ask for the
 * same frame, or they leave the layer.
 */
export function itemEvaluationFrame(
  item: Pick<TimelineItem, 'from' | 'ageAtStart' | 'effects'>,
  frame: number,
  fps: number,
): number {
  const posterize = normalizePosterizeTime(item.effects)
  if (!posterize) return frame
  const { frameRate, phase, anchorOffset } = posterize
  const framesAStep = fps / frameRate
  // The pieces of a cut layer share its steps, which may begin before the cut.
  const first = item.from - (item.ageAtStart ?? 0)
  const anchor = first - anchorOffset
  // Phase is added before rounding and taken off after it, which shifts the step borders by a part
  // of a step. With 3 frames a step and phase 0.5, a new step begins 2 frames after the anchor
  // instead of 3.
  const step = Math.floor((frame - anchor) / framesAStep + phase) - phase
  // Rounding up keeps the held frame inside its own step. At 30 fps and rate 12 a step has 2.5
  // frames: the second begins at frame 3, while 2 still belongs to the first.
  const held = anchor + Math.ceil(step * framesAStep)
  // Frames before the start keep their own steps; limiting them too would make them all show the
  // first frame.
  return frame < first ? held : Math.max(first, held)
}

export function activeTransitionsAtFrame(
  windows: readonly TransitionWindow[],
  frame: number,
): ActiveTransition[] {
  // The end is exclusive, so of two windows that meet at a frame only the later one is active
  // there.
  return windows
    .filter(({ startFrame, endFrame }) => frame >= startFrame && frame < endFrame)
    .map(({ startFrame, endFrame, ...window }) => ({
      ...window,
      progress: transitionProgressAt(window.transition, frame - startFrame, window.durationInFrames),
      transitionStart: startFrame,
      transitionEnd: endFrame,
    }))
}

/** The mask layers on screen at a frame, in place. */
export function resolveActiveShapeMasks(
  masks: readonly (PlannedMask | ShapeItem)[],
  context: {
    canvas: Canvas
    frame: number
    getKeyframes: GetKeyframes
    getItem: GetItem
    getItems?(): readonly TimelineItem[]
    activeCameraAt?(frame: number): string | null
    getPreviewTransform?: GetPreviewTransform
    markers?: readonly Marker[]
    evaluationSession?: EvaluationSession
    springs?: Map<string, unknown>
    compositions?: CompositionLookup
  },
): ActiveShapeMask[] {
  const { canvas, frame, getKeyframes, getPreviewTransform } = context
  // A bare shape gets track order 0. Whether a mask shows is decided by the real frame, but its
  // transform is taken at the held one.
  return masks
    .map((entry) => ('mask' in entry ? entry : { mask: entry, trackOrder: 0 }))
    .filter(({ mask }) => isShownAt(mask, frame))
    .map(({ mask, trackOrder }) => ({
      shape: mask,
      trackOrder,
      transform: resolveItemTransform(mask, {
        ...context,
        frame: itemEvaluationFrame(mask, frame, canvas.fps),
        keyframes: getKeyframes(mask.id),
        previewTransform: getPreviewTransform?.(mask.id),
      }),
    }))
}
