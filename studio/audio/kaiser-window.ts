/** The window at a place from −1 to 1, 1 in its middle; a larger `beta` lets less through beside the band. */
export function kaiserWindow(place: number, beta: number): number {
  return besselI0(beta * Math.sqrt(Math.max(0, 1 - place * place))) / besselI0(beta)
}

/** The modified Bessel function of order 0. */
function besselI0(x: number): number {
  let sum = 1
  let term = 1
  for (let k = 1; k < 32; k++) {
    term *= (x / (2 * k)) ** 2
    sum += term
  }
  return sum
}
