/*
 * Turns an audio visual's settings into sixteen floats in the order of the shader's Visual struct.
 * Positions come in as fractions of the frame and leave as pixels, and numbers that are not finite
 * fall back to the look or to a fixed default.
 */
import { hexToRgbUnit } from '@/base/color'
import type { EffectValues } from '@/document/records'
import { finiteOr, optionIndex, percentParam } from '../packing'

export const AUDIO_DISPLAYS = ['bars', 'line'] as const

/** Four rows of four: the line in pixels, the shape, the colour and how to draw. */
export function packAudioVisualUniforms(
  values: EffectValues,
  width: number,
  height: number,
  look: {
    side: number
    /** Values below 0 hang below the line. */
    signed: boolean
    maxHeight: number
    thickness: number
    display: (typeof AUDIO_DISPLAYS)[number]
  },
): Float32Array<ArrayBuffer> {
  // Settled first because the softness below is scaled by it.
  const thickness = Math.max(finiteOr(values.thickness, look.thickness), 0.5)
  // The lone 0 fills the second row, since the vec3f colour after it must start at a multiple of
  // 16 bytes.
  return new Float32Array([
    finiteOr(values.startX, 0.1) * width,
    finiteOr(values.startY, 0.6) * height,
    finiteOr(values.endX, 0.9) * width,
    finiteOr(values.endY, 0.6) * height,
    Math.max(finiteOr(values.maxHeight, look.maxHeight), 0),
    thickness,
    percentParam(values, 'softness', 0, 0, 100) * thickness,
    0,
    ...hexToRgbUnit(String(values.color), [1, 1, 1]),
    percentParam(values, 'opacity', 100, 0, 100),
    optionIndex({ display: look.display, ...values }, 'display', AUDIO_DISPLAYS),
    look.side,
    values.compositeOnOriginal === false ? 0 : 1,
    look.signed ? 1 : 0,
  ])
}
