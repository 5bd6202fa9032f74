import type { Canvas2D } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'
import { createLogger } from '@/base/logger'
import { requestCachedDevice } from '../device'
import { transitionRegistry } from './registry'
import { TransitionPipeline } from './transition-pipeline'

/** Of every preview; the page lays it out at the width of its card. */
export const TRANSITION_PREVIEW_SIZE: Size = { width: 320, height: 180 }

const logger = createLogger('TransitionPreview')
let opened: { device: GPUDevice; pipeline: TransitionPipeline | null } | undefined

/** One a page, made anew after a lost device; null without a GPU. */
export async function ensureTransitionPreviewPipeline(): Promise<TransitionPipeline | null> {
  const device = await requestCachedDevice()
  if (!device) return null
  if (opened?.device !== device) {
    opened?.pipeline?.destroy()
    opened = { device, pipeline: TransitionPipeline.create(device) }
  }
  return opened.pipeline
}

/** The preview without a GPU. What fails to draw leaves the visible canvas as it was. */
export function drawCanvasTransitionPreview(
  context: Canvas2D,
  canvas: HTMLCanvasElement | OffscreenCanvas,
  samples: { a: OffscreenCanvas; b: OffscreenCanvas },
  transition: { presentationId: string; direction?: string; properties?: Record<string, unknown> },
  holder: { canvas?: OffscreenCanvas },
  progress: number,
): void {
  const { presentationId, direction, properties } = transition
  const renderer = transitionRegistry.getRenderer(presentationId)
  if (!renderer?.renderCanvas) return
  const { width, height } = TRANSITION_PREVIEW_SIZE
  holder.canvas ??= new OffscreenCanvas(width, height)
  const drawing = holder.canvas.getContext('2d')
  if (!drawing) return
  drawing.clearRect(0, 0, width, height)
  try {
    renderer.renderCanvas(
      drawing,
      samples.a,
      samples.b,
      progress,
      direction,
      TRANSITION_PREVIEW_SIZE,
      properties,
    )
  } catch (error) {
    logger.warn('Transition preview render failed', presentationId, error)
    return
  }
  context.clearRect(0, 0, canvas.width, canvas.height)
  context.drawImage(holder.canvas, 0, 0, canvas.width, canvas.height)
}
