import type { BlendMode, TimelineItem } from '@/document/records'
import type { TransitionSide, TransitionSides } from '@/gpu/records'
import { copySourceToTexture } from '@/gpu/source-upload'
import { gpuTransitionIdOf } from '@/gpu/transitions/draw-transition'
import { transitionRegistry } from '@/gpu/transitions/registry'
import { transitionValuesAt } from '@/gpu/transitions/transition-values'
import { joinTransitionPictures, withTransitionPictures } from '../layers/transition-drawing'
import type { ActiveTransition, LayerStack } from '../records'

export interface SideBlend {
  blendMode: BlendMode
  /** It cuts a hole into what lies below. */
  knockout: boolean
}

type SideName = 'left' | 'right'

/** A side's share of the joined picture; without a picture the side's weight. */
type MakeSideTexture = (side: SideName, picture: OffscreenCanvas | null) => Promise<GPUTexture | null>

/** How both clips blend with the layers below; null when they just cover them. */
export function transitionSideBlends(
  { transition, leftClip, rightClip }: ActiveTransition,
  { rctx, matteSources }: Pick<LayerStack, 'rctx' | 'matteSources'>,
): Record<SideName, SideBlend> | null {
  if (transition.presentation === 'morph') return null
  const blendOf = (clip: TimelineItem): SideBlend => {
    const { blendMode = 'normal', layerStyles } = rctx.getCurrentItem(clip)
    return matteSources.has(clip.id)
      ? { blendMode: 'normal', knockout: false }
      : { blendMode, knockout: layerStyles?.knockout !== undefined }
  }
  const blends = { left: blendOf(leftClip), right: blendOf(rightClip) }
  const isPlain = ({ blendMode, knockout }: SideBlend) => blendMode === 'normal' && !knockout
  return isPlain(blends.left) && isPlain(blends.right) ? null : blends
}

/**
 * Both sides apart, so that each can blend with the layers below as its clip does. Null when the GPU can't; the textures
 * go back to the pool with the result that holds them.
 */
export async function transitionSideTextures(
  entry: ActiveTransition,
  trackOrder: number,
  stack: LayerStack,
  blends: Record<SideName, SideBlend>,
): Promise<TransitionSides | null> {
  const { gpu } = stack.rctx
  if (!(await stack.rctx.effectsPipeline())) return null
  const pool = gpu.ensureTexturePool()
  const made: GPUTexture[] = []
  const make = sideTextureMaker(entry, stack)
  const keep = async (side: SideName, picture: OffscreenCanvas | null) => {
    const texture = await make(side, picture)
    if (texture) made.push(texture)
    return texture
  }
  const giveBack = () => {
    for (const texture of made) pool.release(texture)
  }
  try {
    const covers =
      blends.left.knockout || blends.right.knockout
        ? await withTransitionPictures(
            entry,
            trackOrder,
            stack,
            { coverageOnly: true },
            async (coverage) => ({
              left: blends.left.knockout ? await keep('left', coverage.left) : undefined,
              right: blends.right.knockout ? await keep('right', coverage.right) : undefined,
            }),
          )
        : { left: undefined, right: undefined }
    return await withTransitionPictures(entry, trackOrder, stack, {}, async (pictures) => {
      const sideOf = async (name: SideName): Promise<TransitionSide | null> => {
        const side = await keep(name, pictures[name])
        const weight = await keep(name, null)
        const cover = covers[name]
        if (!side || !weight || cover === null) return null
        return { side, weight, blendMode: blends[name].blendMode, ...(cover && { cover }) }
      }
      const left = await sideOf('left')
      const right = left && (await sideOf('right'))
      if (left && right) return [left, right]
      giveBack()
      return null
    })
  } catch (error) {
    giveBack()
    throw error
  }
}

function sideTextureMaker(entry: ActiveTransition, stack: LayerStack): MakeSideTexture {
  const { rctx, frame } = stack
  const { gpu, canvasSettings: canvas, canvasPool } = rctx
  const { width, height, colorSpace } = canvas
  const { transition, progress } = entry
  const textures = gpu.ensureTexturePool()
  const device = gpu.effects!.getDevice()
  const upload = (picture: OffscreenCanvas, premultiplied: boolean) => {
    const texture = textures.acquire(width, height)
    copySourceToTexture(device, picture, texture, { colorSpace, premultiplied })
    return texture
  }

  const pipeline = gpu.ensureTransition() ? gpu.transition : null
  const gpuId = gpuTransitionIdOf(transitionRegistry.getRenderer(transition.presentation), transition)
  if (pipeline && gpuId && pipeline.has(gpuId)) {
    const values = transitionValuesAt(entry, frame, canvas)
    return async (side, picture) => {
      const input = picture && upload(picture, true)
      const output = textures.acquire(width, height)
      const isDrawn = pipeline.renderSideToTexture(
        gpuId,
        side,
        input,
        output,
        progress,
        width,
        height,
        transition.direction,
        values,
        colorSpace,
      )
      if (input) textures.release(input)
      if (!isDrawn) textures.release(output)
      return isDrawn ? output : null
    }
  }

  return async (side, picture) => {
    const white = canvasPool.acquire({ width, height })
    const empty = canvasPool.acquire({ width, height })
    const joined = canvasPool.acquire({ width, height })
    try {
      white.ctx.fillStyle = '#ffffff'
      white.ctx.fillRect(0, 0, width, height)
      const pictures = { left: empty.canvas, right: empty.canvas, [side]: picture ?? white.canvas }
      await joinTransitionPictures(joined.ctx, entry, pictures, stack)
      return upload(joined.canvas, false)
    } finally {
      for (const pooled of [white, empty, joined]) canvasPool.release(pooled.canvas)
    }
  }
}
