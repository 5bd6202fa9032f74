/*
 * Draws layer styles on the GPU. The style plan asks for planes, which come from field passes over
 * the layer's alpha or from pictures painted on a canvas and copied to a texture. The finished
 * plan goes to `draw`, and the textures are given back as soon as it returns. For layers on a
 * canvas, a wrapper uploads the layer first and copies the result onto a canvas from the caller's
 * pool.
 */
import type { CanvasPool, PooledCanvas } from '@/base/canvas-pool'
import type { LayerStyles } from '@/document/records'
import type { Field } from '@/gpu/compositing/field-passes'
import type { LayerStyleDraw, LayerStyleRenderer } from '@/gpu/compositing/layer-style-renderer'
import { copySourceToTexture } from '@/gpu/source-upload'
import type { GpuTexturePool } from '@/gpu/texture-pool'
import { BEVEL_ROUNDING } from './bevel'
import type { StyleOptions } from './layer-styles'
import { planStyles, type StylePaint } from './style-plan'
import { bevelLight, bevelSteepness, chokeOf, lightVector, rayOf, shadowOffset } from './style-values'

export interface StyleGpu {
  device: GPUDevice
  renderer: LayerStyleRenderer
  textures: GpuTexturePool
  /** Of 8 bits, which every browser copies onto the GPU. */
  canvases: CanvasPool
}

type StyledLayer = Pick<
  LayerStyleDraw,
  'around' | 'within' | 'fillOpacity' | 'showsShadow' | 'frame' | 'linear' | 'colorSpace'
>

/** Works out what the styles of a layer paint, for `draw` to use at once. */
export function withStylePaints<Result>(
  layer: GPUTexture,
  styles: LayerStyles,
  options: StyleOptions,
  { device, renderer, textures, canvases }: StyleGpu,
  draw: (styled: StyledLayer) => Result,
): Result {
  const { pixelScale, lightMatrix, frame, linear, colorSpace } = options
  const { dropShadow, fillOpacity = 1 } = styles
  const fields = renderer.openFields(layer, textures)
  // Remembers which textures were acquired here: they are painted as pictures instead of planes,
  // and have to be released apart from those of `fields`.
  const pictures = new Set<GPUTexture>()
  // The blurred height is the same for light and shade, so the second part reuses it; lighting and
  // softening are done for each part.
  let relief: Field | undefined
  try {
    const plan = planStyles<GPUTexture>(
      styles,
      {
        silhouette: (style, inverted) =>
          fields.shade(fields.blur(fields.alpha(), (style.size * pixelScale) / 2), {
            offset: shadowOffset(style, lightMatrix),
            choke: chokeOf(style),
            inverted,
          }),
        stroke: ({ size, position }, side) =>
          fields.stroke(size * pixelScale * (position === 'center' ? 0.5 : 1), side),
        // The height is blurred before lighting to round the chisel off, and the lit result
        // afterwards to soften it. These are separate settings.
        bevel(bevel, part) {
          const size = bevel.size * pixelScale
          relief ??= fields.blur(
            fields.height(size, bevel.style, bevelSteepness(bevel)),
            size * BEVEL_ROUNDING[bevel.technique],
          )
          const light = lightVector(bevelLight(bevel, lightMatrix))
          const lit = fields.lit(relief, light, part === 'shadow')
          return fields.shade(fields.blur(lit, (bevel.soften * pixelScale) / 2))
        },
        satin: ({ size, distance, angle, invert }) =>
          fields.satin(
            fields.blur(fields.alpha(), (size * pixelScale) / 2),
            rayOf(angle, distance, lightMatrix),
            invert,
          ),
        picture(paint) {
          const { canvas, ctx } = canvases.acquire({ width: layer.width, height: layer.height })
          try {
            paint(ctx)
            const texture = textures.acquire(layer.width, layer.height)
            // Noted before the upload, so that the texture is released even if copying fails.
            pictures.add(texture)
            copySourceToTexture(device, canvas, texture, { colorSpace })
            return texture
          } finally {
            canvases.release(canvas)
          }
        },
      },
      options,
    )
    // The plan has asked for its planes by now; the fields are finished before `draw` uses them.
    fields.finish()
    const onGpu = ({ plane, ...paint }: StylePaint<GPUTexture>) =>
      plane && pictures.has(plane) ? { ...paint, picture: plane } : { ...paint, plane }
    // The shadow shows through only if the fill is less than opaque and `knocksOut` is explicitly
    // false; leaving it unset doesn't count.
    return draw({
      around: plan.around.map(onGpu),
      within: plan.within.map(onGpu),
      fillOpacity,
      showsShadow: fillOpacity < 1 && dropShadow?.knocksOut === false,
      frame,
      linear,
      colorSpace,
    })
  } finally {
    // Runs right after `draw` returns or throws. A `draw` that returned a promise would find its
    // textures released before it went on.
    fields.release()
    for (const texture of pictures) textures.release(texture)
  }
}

/** The same for a layer on a canvas, which has room for its styles all around; null beyond what the GPU can hold. */
export function applyLayerStylesOnGpu(
  { canvas }: PooledCanvas,
  styles: LayerStyles,
  options: StyleOptions,
  gpu: StyleGpu,
  /** Of light above white. */
  isDeep: boolean,
): PooledCanvas | null {
  const { width, height } = canvas
  // Asked before anything is acquired, so there is nothing to give back: at a limit of 8192, a
  // layer 10000 px wide ends here.
  if (Math.max(width, height) > gpu.device.limits.maxTextureDimension2D) return null
  // Half floats keep values above 1, which 8 bits would cut off at white.
  const layer = gpu.textures.acquire(width, height, isDeep ? 'rgba16float' : 'rgba8unorm')
  try {
    copySourceToTexture(gpu.device, canvas, layer, { colorSpace: options.colorSpace })
    return withStylePaints(layer, styles, options, gpu, (styled) => {
      const drawn = gpu.renderer.drawOnCanvas(layer, { ...styled, corner: { x: 0, y: 0 } })
      if (!drawn) return null
      // From the pool in `options`, not the one in `gpu`; the caller has to release it.
      const output = options.pool.acquire({ width, height })
      output.ctx.drawImage(drawn, 0, 0)
      return output
    })
  } finally {
    gpu.textures.release(layer)
  }
}
