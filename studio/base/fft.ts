/** The forward transform of a power-of-two length, unscaled. With the arguments swapped it is the inverse. */
export function fftInPlace(real: Float64Array, imag: Float64Array): void {
  // Each pass below joins neighbouring blocks in place, which works only if the samples already
  // stand in bit-reversed order. With length 8, index 1 trades places with 4 and 3 with 6.
  reorderByReversedBits(real, imag)
  const length = real.length
  for (let size = 2; size <= length; size *= 2) {
    const half = size / 2
    const stepReal = Math.cos((-2 * Math.PI) / size)
    const stepImag = Math.sin((-2 * Math.PI) / size)
    let turnReal = 1
    let turnImag = 0
    for (let offset = 0; offset < half; offset++) {
      for (let k = offset; k < length; k += size) {
        const otherReal = real[k + half]! * turnReal - imag[k + half]! * turnImag
        const otherImag = real[k + half]! * turnImag + imag[k + half]! * turnReal
        real[k + half] = real[k]! - otherReal
        imag[k + half] = imag[k]! - otherImag
        real[k]! += otherReal
        imag[k]! += otherImag
      }
      // Kept aside because the next line still needs the old `turnReal`.
      const nextReal = turnReal * stepReal - turnImag * stepImag
      turnImag = turnReal * stepImag + turnImag * stepReal
      turnReal = nextReal
    }
  }
}

function reorderByReversedBits(real: Float64Array, imag: Float64Array): void {
  const length = real.length
  let reversed = 0
  for (let index = 0; index < length; index++) {
    // Swaps each pair once; a second swap would undo the first.
    if (reversed < index) {
      const otherReal = real[index]!
      const otherImag = imag[index]!
      real[index] = real[reversed]!
      imag[index] = imag[reversed]!
      real[reversed] = otherReal
      imag[reversed] = otherImag
    }
    // Counts up from the top bit: with length 8, 4 (100) becomes 2 (010). After the last index no
    // bit is left and `reversed` ends at 0.
    let bit = length >> 1
    while (bit > 0 && reversed & bit) {
      reversed ^= bit
      bit >>= 1
    }
    reversed |= bit
  }
}
