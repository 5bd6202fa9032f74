/*
 * Draws a transition between two clips into GPU textures, either joined into one picture or as two
 * separate sides. The sides are needed when a clip blends with the layers below or cuts into them,
 * which transitionSideBlends tells. Separate sides come from one of two routes with the same
 * shape: the transition pipeline, or canvases that are copied into textures afterwards. Textures
 * of the clips are lent for the length of a callback, while finished textures leave with the
 * result and those of a failed attempt go back to the pool.
 */
import type { BlendMode, TimelineItem } from '@/document/records'
import type { TransitionSide, TransitionSides } from '@/gpu/records'
import { copySourceToTexture } from '@/gpu/source-upload'
import { gpuTransitionIdOf } from '@/gpu/transitions/draw-transition'
import { transitionRegistry } from '@/gpu/transitions/registry'
import { shaderTransitions } from '@/gpu/transitions/shader-transitions'
import type { TransitionPipeline } from '@/gpu/transitions/transition-pipeline'
import { transitionValuesAt } from '@/gpu/transitions/transition-values'
import type { LayerOptions } from '../layers/layer-task'
import { resultLight, resultTexture } from '../layers/result-texture'
import {
  joinTransitionPictures,
  withTransitionClips,
  withTransitionPictures,
} from '../layers/transition-drawing'
import type { ActiveTransition, DrawOptions, LayerResult, LayerStack, RenderContext } from '../records'
import { recordSidePath } from './side-paths'

export interface SideBlend {
  blendMode: BlendMode
  /** It cuts a hole into what lies below. */
  knockout: boolean
}

type SideName = 'left' | 'right'

/** How the GPU draws a transition at a moment. */
interface GpuLook {
  id: string
  pipeline: TransitionPipeline
  /**
   * These are the parameters that follow the id, the side, the picture and the output. Inferring
   * them keeps the tuple in step with the pipeline, and the same tuple is spread into its other
   * two render calls.
   */
  moment: Parameters<TransitionPipeline['renderSideToTexture']> extends [
    unknown,
    unknown,
    unknown,
    unknown,
    ...infer M,
  ]
    ? M
    : never
}

/** How each clip's share of the joined picture is made, on the GPU or by canvases. */
interface SideRoute<Picture> {
  /**
   * The pictures are lent: they must not be used after the promise of `use` has settled.
   */
  withClips<Result>(
    options: DrawOptions,
    use: (clips: Record<SideName, Picture>) => Promise<Result>,
  ): Promise<Result>
  /** Without a picture the weight of that side. */
  make(side: SideName, picture: Picture | null): Promise<GPUTexture | null>
}

/** How both clips blend with the layers below; null when they just cover them. */
export function transitionSideBlends(
  { transition, leftClip, rightClip }: ActiveTransition,
  { rctx, matteSources }: Pick<LayerStack, 'rctx' | 'matteSources'>,
): Record<SideName, SideBlend> | null {
  if (transition.presentation === 'morph') return null
  const blendOf = (clip: TimelineItem): SideBlend => {
    const { blendMode = 'normal', layerStyles } = rctx.getCurrentItem(clip)
    // A clip that serves as a matte source counts as plain, whatever its own blend mode and styles
    // say.
    return matteSources.has(clip.id)
      ? { blendMode: 'normal', knockout: false }
      : { blendMode, knockout: layerStyles?.knockout !== undefined }
  }
  const blends = { left: blendOf(leftClip), right: blendOf(rightClip) }
  const isPlain = ({ blendMode, knockout }: SideBlend) => blendMode === 'normal' && !knockout
  // One clip that isn't plain is enough to get the blends of both.
  return isPlain(blends.left) && isPlain(blends.right) ? null : blends
}

/** Both clips joined in a texture of the pool; null for what only a canvas can draw. */
export async function renderGpuTransition(
  entry: ActiveTransition,
  trackOrder: number,
  stack: LayerStack,
): Promise<Pick<LayerResult, 'gpuTexture' | 'linearTexture'> | null> {
  const { gpu, canvasSettings: canvas } = stack.rctx
  // Textures in straight colour hold no light above white.
  const look = canvas.hdrPeak === 1 ? await gpuLookOf(entry, stack) : null
  if (!look) return null
  const { id, pipeline, moment } = look
  const pool = gpu.ensureTexturePool()
  // A project's shader takes encoded colour everywhere.
  if (canvas.colorBlending === 'linear' && !shaderTransitions.has(id) && gpu.ensureLinear()) {
    return withSideTextures(entry, trackOrder, stack, {}, resultLight, async ({ left, right }) => {
      const linearTexture = pool.acquire(canvas.width, canvas.height, 'rgba16float')
      if (pipeline.renderLight(id, left, right, linearTexture, ...moment)) return { linearTexture }
      // The pipeline has drawn nothing that could be handed on, so the texture goes back here; on
      // success it belongs to the result.
      pool.release(linearTexture)
      return null
    })
  }
  return withSideTextures(entry, trackOrder, stack, {}, premultipliedTexture, async ({ left, right }) => {
    const gpuTexture = pool.acquire(canvas.width, canvas.height)
    if (pipeline.renderTexturesToTexture(id, left, right, gpuTexture, ...moment)) return { gpuTexture }
    pool.release(gpuTexture)
    return null
  })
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
  // The canvas route uploads through the device of the effects pipeline, so that has to be there
  // before a route is chosen.
  if (!(await stack.rctx.effectsPipeline())) return null
  const look = await gpuLookOf(entry, stack)
  return look
    ? separateSides(gpuRoute(look, entry, trackOrder, stack), blends, stack.rctx)
    : separateSides(canvasRoute(entry, trackOrder, stack), blends, stack.rctx)
}

async function separateSides<Picture>(
  { withClips, make }: SideRoute<Picture>,
  blends: Record<SideName, SideBlend>,
  { gpu }: RenderContext,
): Promise<TransitionSides | null> {
  // Holds up to six textures: a picture, a weight and perhaps a cover for each side. They are
  // noted as soon as they are made, so that a later failure can give back all of them.
  const made: GPUTexture[] = []
  const keep = async (side: SideName, picture: Picture | null) => {
    const texture = await make(side, picture)
    if (texture) made.push(texture)
    return texture
  }
  const giveBack = () => {
    for (const texture of made) gpu.texturePool?.release(texture)
  }
  try {
    // Covers need a pass of their own, as the clips are drawn differently for them. Here undefined
    // means that no cover is wanted, while null means that making one failed.
    const covers =
      blends.left.knockout || blends.right.knockout
        ? await withClips({ coverageOnly: true }, async (coverage) => ({
            left: blends.left.knockout ? await keep('left', coverage.left) : undefined,
            right: blends.right.knockout ? await keep('right', coverage.right) : undefined,
          }))
        : { left: undefined, right: undefined }
    return await withClips({}, async (clips) => {
      const sideOf = async (name: SideName): Promise<TransitionSide | null> => {
        const side = await keep(name, clips[name])
        // The weight goes through the same transition as the picture, but without one, so it tells
        // how much of this side shows at each pixel.
        const weight = await keep(name, null)
        const cover = covers[name]
        // A missing cover that was wanted fails the side, or its knockout would silently be lost.
        if (!side || !weight || cover === null) return null
        return { side, weight, blendMode: blends[name].blendMode, ...(cover && { cover }) }
      }
      const left = await sideOf('left')
      // After a failed left side the right one isn't drawn at all.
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

/** Once the look is compiled; null for what has none. */
async function gpuLookOf(entry: ActiveTransition, { rctx, frame }: LayerStack): Promise<GpuLook | null> {
  const { gpu, canvasSettings: canvas } = rctx
  const { transition, progress } = entry
  const { presentation, direction } = transition
  const id = gpuTransitionIdOf(transitionRegistry.getRenderer(presentation), transition)
  // The pipeline is asked for last, so a transition without a GPU id doesn't set it up.
  const isOnGpu = presentation !== 'morph' && id !== undefined && gpu.ensureTransition()
  const pipeline = isOnGpu ? gpu.transition : null
  if (!pipeline || !id) return null
  await pipeline.prepare([id])
  // Preparing can end without a usable look, so this is checked before anything is drawn with it.
  if (!pipeline.has(id)) return null
  const { width, height, colorSpace } = canvas
  const values = transitionValuesAt(entry, frame, canvas)
  // The order has to match the last parameters of the pipeline's render calls, as the tuple is
  // spread into them.
  return { id, pipeline, moment: [progress, width, height, direction, values, colorSpace] }
}

function gpuRoute(
  { id, pipeline, moment }: GpuLook,
  entry: ActiveTransition,
  trackOrder: number,
  stack: LayerStack,
): SideRoute<GPUTexture> {
  const { gpu, canvasSettings: canvas } = stack.rctx
  return {
    withClips: (options, use) =>
      withSideTextures(entry, trackOrder, stack, options, premultipliedTexture, use),
    async make(side, picture) {
      const pool = gpu.ensureTexturePool()
      const output = pool.acquire(canvas.width, canvas.height)
      // A null picture is passed on as it is and asks the pipeline for the weight of the side.
      if (pipeline.renderSideToTexture(id, side, picture, output, ...moment)) return output
      pool.release(output)
      return null
    },
  }
}

/** For transitions that the GPU can't draw: the other side is left empty. */
function canvasRoute(
  entry: ActiveTransition,
  trackOrder: number,
  stack: LayerStack,
): SideRoute<OffscreenCanvas> {
  const { gpu, canvasSettings: canvas, canvasPool } = stack.rctx
  const { width, height, colorSpace } = canvas
  return {
    withClips: (options, use) => withTransitionPictures(entry, trackOrder, stack, options, use),
    async make(side, picture) {
      const white = canvasPool.acquire({ width, height })
      const empty = canvasPool.acquire({ width, height })
      const joined = canvasPool.acquire({ width, height })
      try {
        white.ctx.fillStyle = '#ffffff'
        white.ctx.fillRect(0, 0, width, height)
        // The computed key comes last and replaces one of the empty canvases. For the weight of
        // the left side this gives white on the left and nothing on the right, so the joined
        // picture holds the share of the left alone.
        const pictures = { left: empty.canvas, right: empty.canvas, [side]: picture ?? white.canvas }
        await joinTransitionPictures(joined.ctx, entry, pictures, stack)
        const texture = gpu.ensureTexturePool().acquire(width, height)
        copySourceToTexture(gpu.made('effects').getDevice(), joined.canvas, texture, { colorSpace })
        return texture
      } finally {
        // The texture has its copy by now, so the canvases can go back, also after an error.
        for (const pooled of [white, empty, joined]) canvasPool.release(pooled.canvas)
      }
    },
  }
}

function premultipliedTexture(clip: LayerResult, rctx: RenderContext): GPUTexture {
  return resultTexture(clip, rctx, true)
}

/** Both clips as the transition takes them; good until `use` has settled. */
function withSideTextures<Result>(
  entry: ActiveTransition,
  trackOrder: number,
  stack: LayerStack,
  options: LayerOptions,
  textureOf: (clip: LayerResult, rctx: RenderContext) => GPUTexture,
  use: (sides: Record<SideName, GPUTexture>) => Promise<Result>,
): Promise<Result> {
  const { rctx } = stack
  // Asks for the clips as textures where possible, on top of what the caller wants.
  const onGpu = { ...options, takesTexture: true }
  return withTransitionClips(entry, trackOrder, stack, onGpu, async (leftClip, rightClip) => {
    recordSidePath(entry.leftClip, leftClip, rctx)
    recordSidePath(entry.rightClip, rightClip, rctx)
    const left = textureOf(leftClip, rctx)
    const right = textureOf(rightClip, rctx)
    try {
      // The await matters: without it the finally block would give both textures back while `use`
      // is still drawing with them.
      return await use({ left, right })
    } finally {
      for (const texture of [left, right]) rctx.gpu.texturePool?.release(texture)
    }
  })
}
