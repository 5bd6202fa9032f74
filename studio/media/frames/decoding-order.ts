import { endsOf, firstOf, lastOf } from '@/base/known-entries'

/** Frames of a stretch, or up to half as many. */
const STRETCH_FRAMES = 16

/** A decoder only runs forward: falling times come in stretches, the nearest first and each ascending. */
export function inDecodingOrder(
  times: readonly number[],
  /** More follow, which may belong to the last stretch: it waits until it is whole. */
  goesOn: boolean,
): number[] {
  if (!isFalling(times)) return [...times]
  const [first, last] = endsOf(times)
  const frameLength = (first - last) / (times.length - 1)
  // A power of two stays the same from frame to frame, and so do the bounds.
  const length = 2 ** Math.floor(Math.log2(STRETCH_FRAMES * frameLength))
  const stretchOf = (time: number) => Math.floor(time / length)
  const stretches = [...new Set(times.map(stretchOf))]
  const due = goesOn ? stretches.slice(0, -1) : stretches
  return due.flatMap((stretch) => times.filter((time) => stretchOf(time) === stretch).reverse())
}

export function isFalling(times: readonly number[]): boolean {
  return times.length > 1 && firstOf(times) > lastOf(times)
}
