import type { RenderContext } from '../records'
import { compositeCanvas } from './composite-canvas'

/** As the GPU weighs red, green and blue. */
export const LUMA = [0.3, 0.59, 0.11] as const

/** Makes the alpha of what is drawn there follow its brightness, or its darkness when inverted. */
export async function lumaToAlpha(
  context: OffscreenCanvasRenderingContext2D,
  inverted: boolean,
  { gpu, canvasSettings }: Pick<RenderContext, 'gpu' | 'canvasSettings'>,
): Promise<void> {
  const pipeline = await gpu.ensureLumaMatte()
  const halfFloat = canvasSettings.colorBlending === 'linear'
  const converted = pipeline?.render(context.canvas, inverted, halfFloat)
  if (!converted) {
    lumaToAlphaOnCpu(context, inverted)
    return
  }
  compositeCanvas(context, converted, 'copy')
}

function lumaToAlphaOnCpu(context: OffscreenCanvasRenderingContext2D, inverted: boolean): void {
  const { width, height } = context.canvas
  const picture = context.getImageData(0, 0, width, height)
  const { data } = picture
  for (let at = 0; at < data.length; at += 4) {
    const luma = data[at]! * LUMA[0] + data[at + 1]! * LUMA[1] + data[at + 2]! * LUMA[2]
    const alpha = luma * (data[at + 3]! / 255)
    data[at + 3] = inverted ? 255 - alpha : alpha
  }
  context.putImageData(picture, 0, 0)
}
