import type { Size } from '@/base/geometry'
import type { GenerationInput } from './records'

/** Why a model cannot take a picture of that size; null when it can, or when nothing is known of it. */
export function checkPicture(
  {
    kind,
    minEdge = 0,
    maxEdge = Number.POSITIVE_INFINITY,
    maxAspect = Number.POSITIVE_INFINITY,
  }: GenerationInput,
  { width, height, fileName }: Size & { fileName: string },
): string | null {
  if (kind !== 'image' || !(width > 0 && height > 0)) return null
  const [short, long] = [Math.min(width, height), Math.max(width, height)]
  if (long > maxEdge) return `${fileName} is ${width} × ${height} px: at most ${maxEdge} px fit.`
  if (short < minEdge) return `${fileName} is ${width} × ${height} px: it needs at least ${minEdge} px.`
  return long / short > maxAspect ? `${fileName} is too narrow: at most ${maxAspect} to 1 fits.` : null
}
