/*
 * Converts between a camera's zoom in px and the focal length, angle of view and f-stop of a lens,
 * measuring film and canvas along the same side.
 */
import { degrees } from '@/animation/values/box-matrix'
import type { Size } from '@/base/geometry'

type MeasuredSide = 'horizontal' | 'vertical' | 'diagonal'

/** Film in mm, zoom in px. */
export function lensOptics(
  zoom: number,
  { filmSize, measureFilmSize }: { filmSize: number; measureFilmSize: MeasuredSide },
  canvas: Size,
): { focalLengthMm: number; angleOfViewDegrees: number } {
  const side = measuredSide(measureFilmSize, canvas)
  // With a zoom of 2500, a width of 1800 and 36 mm of film measured across, this gives 50 mm and
  // about 39.6 degrees.
  return {
    focalLengthMm: (zoom * filmSize) / side,
    angleOfViewDegrees: 2 * degrees(Math.atan(side / 2 / zoom)),
  }
}

/** The zoom of a lens with that focal length. */
export function presetLensZoom(
  millimetres: number,
  filmSize: number,
  measure: MeasuredSide,
  canvas: Size,
): number {
  return (millimetres / filmSize) * measuredSide(measure, canvas)
}

export function fStopOf(zoom: number, aperture: number): number {
  return zoom / aperture
}

function measuredSide(measure: MeasuredSide, { width, height }: Size): number {
  if (measure === 'horizontal') return width
  return measure === 'vertical' ? height : Math.hypot(width, height)
}
