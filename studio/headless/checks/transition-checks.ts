/*
 * Draws a transition on a 2D canvas, and works out the easing of the presets, both as plain data
 * that can leave the page. The two functions share nothing but the transition registry, and a
 * presentation that it can't serve is an error rather than an empty result.
 */
import { transitionPresets } from '@/animation/presets/transition-preset-list'
import { clampPresetDuration } from '@/animation/presets/transition-presets'
import { evaluateEasing } from '@/animation/values/easing'
import { context2D } from '@/base/canvas-pool'
import { transitionRegistry } from '@/gpu/transitions/registry'
import { canvasOf, type PixelPicture } from '../page/pixels'

/** One frame of a transition as it is drawn without a GPU. */
export function transitionCanvasFrame(request: {
  presentation: string
  left: PixelPicture
  right: PixelPicture
  progress: number
  direction?: string
  properties?: Record<string, unknown>
}): PixelPicture {
  const { presentation, left, right, progress, direction, properties } = request
  const renderer = transitionRegistry.getRenderer(presentation)
  // Catches an unknown presentation as well as a renderer that has no way to draw on a canvas.
  if (!renderer?.renderCanvas) throw new Error(`No canvas path for ${presentation}`)
  const { width, height } = left
  const context = context2D(new OffscreenCanvas(width, height))
  const size = { width, height }
  renderer.renderCanvas(context, canvasOf(left), canvasOf(right), progress, direction, size, properties)
  // Spread into an ordinary array, four numbers a pixel: a 2 by 2 frame gives 16.
  return { width, height, data: [...context.getImageData(0, 0, width, height).data] }
}

/** How far each preset has come at each share of its time. */
export function transitionPresetEasing({ fps, at }: { fps: number; at: readonly number[] }): object[] {
  return transitionPresets.map((preset) => {
    const { id, presentation } = preset
    const definition = transitionRegistry.getDefinition(presentation)
    if (!definition) throw new Error(`${id}: no presentation ${presentation}`)
    // Direction, properties and easing are read from the clamped patch, not from the preset
    // itself.
    const { direction, properties, easing } = clampPresetDuration(preset, definition, { fps }).patch
    const eased = at.map((progress) => evaluateEasing(progress, easing!))
    return {
      id,
      presentation,
      direction,
      properties,
      easing,
      overshoot: definition.overshoot ?? false,
      eased,
    }
  })
}
