/*
 * Blends the two sides of a transition on the GPU into a texture borrowed from the pool. Whether a
 * pipeline can draw it is settled first, so a refused transition costs no drawing of its sides.
 * The blending then runs inside the callback of withTransitionPictures, which supplies both
 * pictures.
 */
import { copySourceToTexture } from '@/gpu/source-upload'
import { gpuTransitionIdOf } from '@/gpu/transitions/draw-transition'
import { transitionRegistry } from '@/gpu/transitions/registry'
import { transitionValuesAt } from '@/gpu/transitions/transition-values'
import { withTransitionPictures } from '../layers/transition-drawing'
import type { ActiveTransition, LayerStack } from '../records'

/** Both clips joined in a texture of the pool, in straight alpha; null for what only a canvas can draw. */
export async function renderGpuTransition(
  entry: ActiveTransition,
  trackOrder: number,
  stack: LayerStack,
): Promise<GPUTexture | null> {
  const { rctx, frame } = stack
  const { gpu, canvasSettings: canvas } = rctx
  const { width, height, colorSpace, colorBlending, hdrPeak } = canvas
  const { transition, progress } = entry
  const { presentation, direction } = transition
  const id = gpuTransitionIdOf(transitionRegistry.getRenderer(presentation), transition)
  // Textures of the pool hold 8 bits, and no light above white.
  const isOnGpu = hdrPeak === 1 && presentation !== 'morph' && id !== undefined && gpu.ensureTransition()
  // Read only after ensureTransition has agreed, and the pipeline must also know this very id.
  const pipeline = isOnGpu && gpu.transition?.has(id) ? gpu.transition : null
  if (!pipeline || !id) return null
  const values = transitionValuesAt(entry, frame, canvas)
  return withTransitionPictures(entry, trackOrder, stack, {}, async ({ left, right }) => {
    const output = gpu.ensureTexturePool().acquire(width, height)
    const settings = [progress, width, height, direction, values, colorSpace] as const
    const picture = colorBlending === 'linear' ? pipeline.render(id, left, right, ...settings, true) : null
    if (picture) copySourceToTexture(gpu.effects!.getDevice(), picture, output, { colorSpace })
    // Without linear blending, or when render gave no picture, the pipeline writes into the output
    // directly. If that fails too, the output goes back to the pool.
    if (picture || pipeline.renderToTexture(id, left, right, output, ...settings)) return output
    gpu.texturePool?.release(output)
    return null
  })
}
