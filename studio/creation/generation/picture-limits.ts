import type { Size } from '@/base/geometry'
import type { GenerationInput } from './records'

/** Why a model can't take a picture; null when it can. Only pictures have a size to measure. */
export function checkReferenceImage(
  { key, kind, label = key, maxMegapixels, maxAspectRatio }: GenerationInput,
  { width, height }: Size,
): string | null {
  if (kind !== 'image') return null
  if (!(width > 0 && height > 0)) return `${label} must be a PNG, JPEG or WebP image.`
  const megapixels = (width * height) / 1e6
  if (maxMegapixels !== undefined && megapixels > maxMegapixels) {
    return `${label} is ${width}×${height} (${megapixels.toFixed(1)} MP); the largest accepted is ${maxMegapixels} MP.`
  }
  if (maxAspectRatio !== undefined && Math.max(width, height) / Math.min(width, height) > maxAspectRatio) {
    return `${label} is ${width}×${height}, wider than the ${maxAspectRatio}:1 this model accepts.`
  }
  return null
}
