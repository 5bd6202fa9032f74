import { createFrameTexture } from '../frame-textures'
import { copySourceToTexture, mediaSourceSize } from '../source-upload'

export function uploadSourceTexture(
  device: GPUDevice,
  source: CanvasImageSource,
  colorSpace: PredefinedColorSpace,
): GPUTexture {
  const texture = createFrameTexture(device, 'source-picture', mediaSourceSize(source), 'rgba16float')
  try {
    copySourceToTexture(device, source, texture, { colorSpace })
  } catch (error) {
    texture.destroy()
    throw error
  }
  return texture
}
