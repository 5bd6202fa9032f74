/** Brings sound to another number of channels; surround comes as L, R, C, LFE, Ls, Rs, Lb, Rb. */
export function downmixChannels(channels: Float32Array[], count: number): Float32Array[] {
  const [first] = channels
  if (!first) return []
  if (channels.length === count) return channels
  if (channels.length === 1) return Array.from({ length: count }, () => first)
  if (count === 2) return [foldSide(channels, [0, 2, 4, 6]), foldSide(channels, [1, 2, 5, 7])]
  if (count === 1) {
    const [left, right] = downmixChannels(channels, 2) as [Float32Array, Float32Array]
    return [left.map((sample, i) => (sample + right[i]!) * 0.5)]
  }
  return Array.from({ length: count }, (_, index) => channels[index] ?? new Float32Array(first.length))
}

/** The front channel with the centre and the surround ones at −3 dB; the low-frequency channel is left out. */
function foldSide(
  channels: readonly Float32Array[],
  [front, ...others]: readonly [number, ...number[]],
): Float32Array {
  const side = channels[front]!.slice()
  for (const index of others) {
    const channel = channels[index]
    if (!channel) continue
    for (let i = 0; i < side.length; i++) side[i]! += channel[i]! * Math.SQRT1_2
  }
  return side
}
