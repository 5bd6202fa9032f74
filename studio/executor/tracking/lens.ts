import type { CameraSolve } from '@/document/records'

/** The width that people mean by the millimetres of a lens. */
export const FILM_MM = 36

/** Millimetres, to a tenth. */
export function lensOfSolve({ focal, sourceWidth }: Pick<CameraSolve, 'focal' | 'sourceWidth'>): number {
  return Math.round((focal / sourceWidth) * FILM_MM * 10) / 10
}
