/*
 * Draws one video scope off screen and hands back its RGBA bytes, row by row from the top. Each
 * call makes its own renderer and destroys it even when drawing fails.
 */
import { ScopeRenderer } from '@/render/preview/scope-renderer'
import { canvasOf, type PixelPicture } from '../page/pixels'

const SCOPES = {
  waveform: 'drawWaveform',
  parade: 'drawParade',
  vectorscope: 'drawVectorscope',
  histogram: 'drawHistogram',
} as const

/** One video scope of a picture, as the bytes of its pixels. */
export async function renderScope(request: {
  width: number
  height: number
  image: PixelPicture
  scope: keyof typeof SCOPES
}): Promise<number[]> {
  const { width, height, image, scope } = request
  // Own keys only, so an inherited name such as toString is refused too.
  if (!Object.hasOwn(SCOPES, scope)) throw new Error(`No scope "${scope}"`)
  const renderer = await ScopeRenderer.create()
  if (!renderer) throw new Error('Scopes need WebGPU.')
  try {
    const canvas = new OffscreenCanvas(width, height)
    const readable = new OffscreenCanvas(width, height).getContext('2d')
    if (!renderer.configureCanvas(canvas) || !readable) throw new Error('The scope canvas could not be made.')
    renderer.uploadFrame(canvasOf(image))
    renderer[SCOPES[scope]]()
    // Only a 2D canvas can be read with getImageData. The copy follows the drawing without an
    // await, while the GPU canvas still holds its picture.
    readable.drawImage(canvas, 0, 0)
    return [...readable.getImageData(0, 0, width, height).data]
  } finally {
    renderer.destroy()
  }
}
