/** Transforms two arrays of one length, a power of two, in place and without scaling. */
export function fft(real: Float64Array, imaginary: Float64Array): void {
  const length = real.length
  // Puts the values in bit-reversed order, which the passes below rely on: with length 8, index 1
  // (001) trades places with 4 (100).
  for (let index = 1, mirrored = 0; index < length; index++) {
    let bit = length >> 1
    for (; mirrored & bit; bit >>= 1) mirrored ^= bit
    mirrored ^= bit
    // Swaps a pair once; without the test the second visit would undo it.
    if (index < mirrored) {
      swap(real, index, mirrored)
      swap(imaginary, index, mirrored)
    }
  }
  // Joins neighbouring transforms of half a span into one of the full span, until one covers the
  // array.
  for (let span = 2; span <= length; span *= 2) {
    for (let step = 0; step < span / 2; step++) {
      const angle = (-2 * Math.PI * step) / span
      const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
      for (let lower = step; lower < length; lower += span) {
        const upper = lower + span / 2
        // Both turned parts are needed before upper is overwritten.
        const turnedReal = real[upper]! * cos - imaginary[upper]! * sin
        const turnedImaginary = real[upper]! * sin + imaginary[upper]! * cos
        real[upper] = real[lower]! - turnedReal
        imaginary[upper] = imaginary[lower]! - turnedImaginary
        real[lower] = real[lower]! + turnedReal
        imaginary[lower] = imaginary[lower]! + turnedImaginary
      }
    }
  }
}

function swap(values: Float64Array, first: number, second: number): void {
  const value = values[first]!
  values[first] = values[second]!
  values[second] = value
}
