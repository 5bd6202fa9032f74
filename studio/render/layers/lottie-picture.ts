/*
 * Decides the canvas size for a layer's player, and the key by which layers can share one.
 */
import type { Size } from '@/base/geometry'
import type { LottieItem } from '@/document/records'

const UNKNOWN_SIDE = 512
const LARGEST_SIDE = 4096

/** The animation's own, within what a canvas can hold. */
export function lottiePictureSize({ sourceWidth, sourceHeight }: LottieItem): Size {
  const width = sourceWidth && sourceWidth > 0 ? sourceWidth : UNKNOWN_SIDE
  const height = sourceHeight && sourceHeight > 0 ? sourceHeight : UNKNOWN_SIDE
  // One factor for both sides keeps the proportions: 8192 by 2048 becomes 4096 by 1024. Small
  // pictures are not enlarged.
  const scale = Math.min(1, LARGEST_SIDE / Math.max(width, height))
  // A very thin side could round to 0.
  const side = (length: number) => Math.max(1, Math.round(length * scale))
  return { width: side(width), height: side(height) }
}

/** Equal for layers that one player can draw. */
export function lottieSignature(item: LottieItem, src: string): string {
  const { animationId, themeId, textOverrides, colorOverrides, slotOverrides } = item
  const { width, height } = lottiePictureSize(item)
  // Unset fields become null inside an array, so the others keep their places.
  return JSON.stringify([
    ...[src, width, height, animationId, themeId],
    ...[textOverrides, colorOverrides, slotOverrides],
  ])
}
