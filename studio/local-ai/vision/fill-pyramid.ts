/** A picture with holes, or a smaller copy of it. Colours are multiplied by their weights. */
export interface FillLevel {
  width: number
  height: number
  /** Four a pixel. */
  colors: Float32Array
  /** 0 where the colour is to be found, 1 or more where it is known. */
  weights: Float32Array
}

/** Fills the holes with what lies around them, softly, from ever smaller copies. */
export function fillHoles(picture: FillLevel): void {
  const levels = buildFillPyramid(picture)
  // From coarse to fine, since a level can lend colours only once its own holes are filled. The
  // coarsest is left as it is: it has no hole, unless nothing in the picture was known.
  for (let index = levels.length - 2; index >= 0; index--) fillFromCoarser(levels[index]!, levels[index + 1]!)
}

/** Down to the first copy without a hole. */
export function buildFillPyramid(picture: FillLevel): FillLevel[] {
  // The first level is the picture itself, not a copy, so filling it changes the caller's arrays.
  const levels = [picture]
  for (let last = picture; last.width > 1 || last.height > 1; ) {
    last = halve(last)
    levels.push(last)
    if (last.weights.every((weight) => weight > 0)) break
  }
  return levels
}

/**
 * Adds up colours and weights without dividing, so holes do not darken the result: known values of
 * 100 and 50 beside two holes give 150 with a weight of 2, read later as 75. Odd sides are rounded
 * up, which keeps the last column and row.
 */
function halve({ width, height, colors, weights }: FillLevel): FillLevel {
  const half = { width: Math.ceil(width / 2), height: Math.ceil(height / 2) }
  const count = half.width * half.height
  const level = { ...half, colors: new Float32Array(4 * count), weights: new Float32Array(count) }
  for (let y = 0, from = 0; y < height; y++) {
    for (let x = 0; x < width; x++, from++) {
      const to = (y >> 1) * half.width + (x >> 1)
      level.weights[to]! += weights[from]!
      for (let channel = 0; channel < 4; channel++) {
        level.colors[4 * to + channel]! += colors[4 * from + channel]!
      }
    }
  }
  return level
}

export function fillFromCoarser(level: FillLevel, coarser: FillLevel): void {
  const { width, height, colors, weights } = level
  const sample = new Float32Array(4)
  for (let y = 0, pixel = 0; y < height; y++) {
    for (let x = 0; x < width; x++, pixel++) {
      const weight = weights[pixel]!
      if (weight >= 1) continue
      // The quarter lines up the centres of the pixels: column 1 lies at 0.25 in the coarser
      // level, so it takes three quarters from column 0 and one quarter from column 1.
      sampleLevel(coarser, x / 2 - 0.25, y / 2 - 0.25, sample)
      for (let channel = 0; channel < 4; channel++) {
        const own = weight > 0 ? colors[4 * pixel + channel]! : 0
        colors[4 * pixel + channel] = own + (1 - weight) * sample[channel]!
      }
      // The colour is now whole, and sampleLevel divides by the weight when this level lends to a
      // finer one.
      weights[pixel] = 1
    }
  }
}

function sampleLevel(level: FillLevel, x: number, y: number, into: Float32Array): void {
  const { width, height, colors, weights } = level
  const column = Math.min(width - 1, Math.max(0, x))
  const row = Math.min(height - 1, Math.max(0, y))
  const [left, top] = [Math.floor(column), Math.floor(row)]
  const right = Math.min(width - 1, left + 1)
  const bottom = Math.min(height - 1, top + 1)
  const [across, down] = [column - left, row - top]
  into.fill(0)
  const add = (pixel: number, share: number) => {
    const weight = weights[pixel]!
    // Dividing by a weight of 0 would give NaN and spread it to the finer levels.
    if (share === 0 || weight === 0) return
    for (let channel = 0; channel < 4; channel++) {
      into[channel]! += (colors[4 * pixel + channel]! / weight) * share
    }
  }
  add(top * width + left, (1 - across) * (1 - down))
  add(top * width + right, across * (1 - down))
  add(bottom * width + left, (1 - across) * down)
  add(bottom * width + right, across * down)
}
