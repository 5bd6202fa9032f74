const GOLDEN = 0x9e3779b1

/** Smooth noise from −1 to 1 over time; a 32-bit seed always gives the same. */
export function valueNoise(seed: number, time: number): number {
  const index = Math.floor(time)
  const share = time - index
  const fade = share ** 3 * (share * (share * 6 - 15) + 10)
  const from = latticeValue(seed, index)
  return from + (latticeValue(seed, index + 1) - from) * fade
}

/** The finaliser of MurmurHash3. */
function latticeValue(seed: number, index: number): number {
  let hash = seed ^ Math.imul(index, GOLDEN)
  hash = Math.imul(hash ^ (hash >>> 16), 0x85ebca6b)
  hash = Math.imul(hash ^ (hash >>> 13), 0xc2b2ae35)
  return ((hash ^ (hash >>> 16)) >>> 0) / 2 ** 31 - 1
}
