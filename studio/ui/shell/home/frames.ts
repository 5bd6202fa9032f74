/*
 * Sorts frame sizes into shapes and gives each size a short ratio label.
 */
import { formatNumber } from '@/ui/kit/number-text'

export const FRAME_RATES = [23.976, 24, 25, 29.97, 30, 50, 59.94, 60, 120, 240]

/** The shapes that the projects page filters by; their names stand under `projects.formats`. */
export const FRAME_FORMATS = ['all', 'landscape', 'upright', 'square'] as const

export type FrameFormat = (typeof FRAME_FORMATS)[number]

export function hasFormat(
  { width, height }: { width: number; height: number },
  format: FrameFormat,
): boolean {
  if (format === 'all') return true
  if (format === 'square') return width === height
  return format === 'landscape' ? width > height : width < height
}

const NAMED_RATIOS = [
  [16, 9],
  [9, 16],
  [4, 5],
  [4, 3],
  [3, 4],
  [3, 2],
  [2, 3],
  [21, 9],
] as const

/** "16:9", or "2.37:1" for a frame without a usual name. */
export function aspectRatioLabel(width: number, height: number): string {
  const ratio = width / height
  if (ratio === 1) return '1:1'
  // The tolerance is 2 % of the frame's own ratio. For 2560 by 1080 that ratio is 2.370, and 21/9
  // is 2.333, about 1.6 % less, so it reads 21:9.
  const named = NAMED_RATIOS.find(([x, y]) => Math.abs(x / y / ratio - 1) < 0.02)
  if (named) return named.join(':')
  const rounded = (value: number) => formatNumber(value, 0.1)
  // The shorter side becomes the 1: 720 by 2000 has the ratio 0.36, which is turned over to read
  // 1:2.78.
  return ratio > 1 ? `${rounded(ratio)}:1` : `1:${rounded(1 / ratio)}`
}
