import { firstPlace } from '@/base/binary-search'

/** Place of the last key at or before the frame, −1 when all come later; keys are sorted by frame. */
export function lastKeyAt(keys: readonly { readonly frame: number }[], frame: number): number {
  return firstPlace(keys.length, (at) => keys[at]!.frame > frame) - 1
}
