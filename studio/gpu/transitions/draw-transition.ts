import type { CanvasSettings } from '@/animation/records'
import type { Canvas2D } from '@/base/canvas-pool'
import type { Transition } from '@/document/records'
import type { TransitionRenderer } from '../records'
import { LOOK_DIRECTIONS } from './look-record'
import { transitionRegistry } from './registry'
import { shaderTransitionKey } from './shader-transitions'
import type { TransitionPipeline } from './transition-pipeline'
import { transitionValuesAt } from './transition-values'

export const TRANSITION_DIRECTIONS = LOOK_DIRECTIONS

/** What draws without a GPU; `none` is a cut on purpose. */
export const CANVAS_TRANSITIONS: readonly string[] = [
  'none',
  ...transitionRegistry.getIds().filter((id) => transitionRegistry.getRenderer(id)?.renderCanvas),
]

/** One frame of a transition over what the context holds. What nothing here can draw is a cut in the middle. */
export function drawCanvasTransition(
  context: Canvas2D,
  state: { transition: Transition; progress: number; transitionStart?: number },
  left: OffscreenCanvas | HTMLCanvasElement,
  right: OffscreenCanvas | HTMLCanvasElement,
  canvas: CanvasSettings,
  pipeline: TransitionPipeline | null,
  frame: number,
): void {
  const { transition, progress } = state
  const { width, height, colorSpace } = canvas
  const renderer = transitionRegistry.getRenderer(transition.presentation)
  const gpuId = gpuTransitionIdOf(renderer, transition)
  const values = transitionValuesAt(state, frame, canvas)
  const picture =
    gpuId !== undefined &&
    pipeline?.render(
      gpuId,
      left,
      right,
      progress,
      width,
      height,
      transition.direction,
      values,
      colorSpace,
      canvas.colorBlending === 'linear',
    )
  if (picture) context.drawImage(picture, 0, 0)
  else if (renderer?.renderCanvas) {
    renderer.renderCanvas(context, left, right, progress, transition.direction, canvas, values)
  } else context.drawImage(progress < 0.5 ? left : right, 0, 0, width, height)
}

/** An id of the catalogue, or the key of the project's shader. */
export function gpuTransitionIdOf(
  renderer: TransitionRenderer | undefined,
  transition: Transition,
): string | undefined {
  if (transition.presentation !== 'shader') return renderer?.gpuTransitionId
  return transition.shaderId && shaderTransitionKey(transition.shaderId)
}

/** How a transition draws on this page; `cut` when nothing here can draw it. */
export function resolveTransitionRoute(
  presentation: string,
  gpu: { gpuAvailable: boolean; hasGpuTransition(id: string): boolean },
  transition?: Transition,
): 'gpu' | 'canvas' | 'composition' | 'cut' {
  if (presentation === 'composition') return transition?.compositionId ? 'composition' : 'cut'
  const renderer = transitionRegistry.getRenderer(presentation)
  const gpuId = transition ? gpuTransitionIdOf(renderer, transition) : renderer?.gpuTransitionId
  if (gpuId && gpu.gpuAvailable && gpu.hasGpuTransition(gpuId)) return 'gpu'
  return CANVAS_TRANSITIONS.includes(presentation) ? 'canvas' : 'cut'
}
