/** As `ImageData` has them. */
export interface PicturePixels {
  /**
   * Four bytes a pixel, red, green, blue and alpha, row by row: pixel `at` is `y * width + x`, and
   * its bytes start at `4 * at`.
   */
  data: Uint8ClampedArray<ArrayBuffer>
  width: number
  height: number
}

export type PixelColor = [red: number, green: number, blue: number]

/** Every pixel by its colour; transparent ones have `NO_COLOR`. */
export interface LabelledPicture {
  /**
   * A label is an index into this list; the colours are means, so their channels may be fractions.
   */
  palette: PixelColor[]
  labels: Uint8Array
  /** The colour that shines into a pixel of an edge, else `NO_COLOR`. */
  others: Uint8Array
  /** How much of the pixel has its own colour, up to 255. */
  shares: Uint8Array
}

interface ColorBin {
  count: number
  /** The mean of what fell into it. */
  color: PixelColor
}

/**
 * Has to stay above the palette's indices, because labels and this mark share one byte.
 */
export const NO_COLOR = 255
export const MOST_COLORS = 16

const OPAQUE = 128
/** Distances between colours, as lengths in a cube of 255. */
const APART = 20
/**
 * Also ends the search in `choosePalette`: spacings of 20 and 10 are tried, while 5 is no longer
 * above this.
 */
const A_HAIR = 5
const EDGE_STEP = 24
const REFINEMENTS = 4
/** Of what all colours cover, the share that is enough. */
const ENOUGH = 0.99

/** The share of the picture within a hair of a few colours, and how few will do. */
export function analyseColors(pixels: PicturePixels): { coverage: number; colors: number } {
  // Blends are kept out of the palette but counted in `all`, so seam pixels that match no palette
  // colour lower the coverage.
  const bins = binsOf(pixels, findBlends(pixels))
  const palette = commonColors(bins, MOST_COLORS, APART)
  const all = binsOf(pixels, null)
  const total = all.reduce((sum, { count }) => sum + count, 0)
  const covered = new Float64Array(palette.length)
  for (const { count, color } of all) {
    const at = nearest(palette, color)
    if (distance(palette[at]!, color) <= A_HAIR) covered[at]! += count
  }
  const sum = covered.reduce((share, count) => share + count, 0)
  let colors = 0
  let reached = 0
  // Largest first: with 900, 95 and 5 pixels covered, the goal is 990, which the first two reach
  // with 995, so the answer is 2.
  for (const count of covered.toSorted((a, b) => b - a)) {
    if (reached >= ENOUGH * sum) break
    reached += count
    colors++
  }
  // A picture without opaque pixels has a total of 0 and answers coverage 0 with one colour.
  return { coverage: total > 0 ? sum / total : 0, colors: Math.max(1, colors) }
}

/** Pixels that blend two areas go to one of them, so that no thin seam of a third colour lies between. */
export function reduceToPalette(pixels: PicturePixels, colors: number): LabelledPicture {
  const { data, width, height } = pixels
  const blends = findBlends(pixels)
  const palette = choosePalette(binsOf(pixels, blends), colors)
  // Transparent pixels keep this value to the end. The two arrays below start as copies of it, so
  // a share that is never written reads 255, all its own colour.
  const labels = new Uint8Array(width * height).fill(NO_COLOR)
  const others = new Uint8Array(labels)
  const shares = new Uint8Array(labels)
  const picture = { palette, labels, others, shares }
  if (palette.length === 0) return picture
  // Remembers the label for each bin, -1 being not yet asked. The first pixel met in a bin decides
  // for the later ones, which saves a palette search per pixel.
  const known = new Int16Array(1 << 15).fill(-1)
  let edge: number[] = []
  for (let at = 0; at < labels.length; at++) {
    if (data[4 * at + 3]! < OPAQUE) continue
    if (blends[at]) edge.push(at)
    else {
      const bin = binAt(data, at)
      if (known[bin]! < 0) known[bin] = nearest(palette, colorAt(data, at))
      labels[at] = known[bin]!
    }
  }
  // Labels grow into the seams from the areas beside them, one ring a pass. All of a pass is
  // worked out before any of it is written, so the scan order doesn't favour one side.
  while (edge.length > 0) {
    const settled = edge.map((at) => neighbourLabel(pixels, palette, labels, at))
    const left = edge.filter((_, index) => settled[index] === NO_COLOR)
    for (const [index, at] of edge.entries()) labels[at] = settled[index]!
    // Nothing moved, so the pixels left touch no labelled one, as in a patch of blends with only
    // transparency around it. Without this way out the loop would not end.
    if (left.length === edge.length) {
      for (const at of left) labels[at] = nearest(palette, colorAt(data, at))
      break
    }
    edge = left
  }
  // Waits until the labels are final, since a blend is explained by the labels around it.
  for (let at = 0; at < labels.length; at++) if (blends[at]) readBlend(pixels, picture, at)
  return picture
}

/** Which neighbour's colour, with the pixel's own, explains it best. */
function readBlend({ data, width, height }: PicturePixels, picture: LabelledPicture, at: number): void {
  const { palette, labels, others, shares } = picture
  const color = colorAt(data, at)
  const own = palette[labels[at]!]
  if (!own) return
  let nearestMiss = Number.POSITIVE_INFINITY
  for (const label of new Set(neighboursOf(at, width, height).map((other) => labels[other]!))) {
    const other = palette[label]
    if (!other || other === own) continue
    // Projects the pixel onto the line from the other colour to its own. If only red differs, with
    // own 200, other 100 and pixel 175, `along` is 100 * 75 / 10000 = 0.75, stored as 191. The
    // lower limit of 0.5 leaves the pixel at least half its own colour.
    const way = [own[0] - other[0], own[1] - other[1], own[2] - other[2]] as const
    const length = way[0] ** 2 + way[1] ** 2 + way[2] ** 2
    const along =
      way.reduce((sum, step, channel) => sum + step * (color[channel]! - other[channel]!), 0) / length
    const share = Math.min(1, Math.max(0.5, along))
    const miss = distance(
      color,
      [0, 1, 2].map((channel) => other[channel]! + way[channel]! * share) as PixelColor,
    )
    if (miss >= nearestMiss) continue
    nearestMiss = miss
    others[at] = label
    shares[at] = Math.round(share * 255)
  }
}

function neighboursOf(at: number, width: number, height: number): number[] {
  const [x, y] = [at % width, Math.floor(at / width)]
  const around: number[] = []
  for (let row = Math.max(0, y - 1); row <= Math.min(height - 1, y + 1); row++) {
    for (let column = Math.max(0, x - 1); column <= Math.min(width - 1, x + 1); column++) {
      if (column !== x || row !== y) around.push(row * width + column)
    }
  }
  return around
}

export function colorAt(data: Uint8ClampedArray, at: number): PixelColor {
  return [data[4 * at]!, data[4 * at + 1]!, data[4 * at + 2]!]
}

export function distance(a: Readonly<PixelColor>, b: Readonly<PixelColor>): number {
  return Math.hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2])
}

/** Pixels whose colour lies between those on both sides of them, where these differ clearly. */
function findBlends({ data, width, height }: PicturePixels): Uint8Array {
  const blends = new Uint8Array(width * height)
  // The middle pixel must step away from both sides in at least one channel. With 0, 128, 255 in
  // one channel the smaller step is 127, a blend; with 0, 3, 255 it is 3, below the 6 needed, so
  // that pixel belongs to the dark side.
  const isBetween = (at: number, before: number, after: number) => {
    let widest = 0
    for (let channel = 0; channel < 3; channel++) {
      const own = data[4 * at + channel]!
      const one = data[4 * before + channel]!
      const other = data[4 * after + channel]!
      if (own < Math.min(one, other) - 2 || own > Math.max(one, other) + 2) return false
      widest = Math.max(widest, Math.min(Math.abs(own - one), Math.abs(own - other)))
    }
    return widest >= EDGE_STEP / 4 && distance(colorAt(data, before), colorAt(data, after)) >= EDGE_STEP
  }
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      // Without the limits on `x`, the neighbour of a pixel in the first or last column would come
      // from another row.
      const isAcross = x > 0 && x < width - 1 && isBetween(at, at - 1, at + 1)
      if (isAcross || (y > 0 && y < height - 1 && isBetween(at, at - width, at + width))) blends[at] = 1
    }
  }
  return blends
}

/**
 * `left` marks pixels to leave out; null counts every opaque one. A bin holds 32 steps a channel,
 * but its colour is the true mean, so flat art keeps its exact values.
 */
function binsOf({ data }: PicturePixels, left: Uint8Array | null): ColorBin[] {
  const counts = new Uint32Array(1 << 15)
  const sums = new Float64Array(3 << 15)
  for (let at = 0; at < data.length / 4; at++) {
    if (data[4 * at + 3]! < OPAQUE || left?.[at]) continue
    const bin = binAt(data, at)
    counts[bin]!++
    for (let channel = 0; channel < 3; channel++) sums[3 * bin + channel]! += data[4 * at + channel]!
  }
  const bins: ColorBin[] = []
  counts.forEach((count, bin) => {
    const mean = (channel: number) => sums[3 * bin + channel]! / count
    if (count > 0) bins.push({ count, color: [mean(0), mean(1), mean(2)] })
  })
  // `commonColors` takes bins in this order, so the most common colour is always chosen first.
  return bins.sort((a, b) => b.count - a.count)
}

/** The most common colours that are so far apart. */
function commonColors(bins: readonly ColorBin[], count: number, apart: number): PixelColor[] {
  const palette: PixelColor[] = []
  for (const { color } of bins) {
    if (palette.length === count) break
    if (palette.every((chosen) => distance(chosen, color) > apart)) palette.push(color)
  }
  return palette
}

/** As many as there are, each the mean of what lies nearest to it. */
function choosePalette(bins: readonly ColorBin[], count: number): PixelColor[] {
  let palette: PixelColor[] = []
  // Each spacing starts the palette afresh. Should 10 still give too few colours, the palette
  // stays shorter than `count`.
  for (let apart = APART; palette.length < count && apart > A_HAIR; apart /= 2) {
    palette = commonColors(bins, count, apart)
  }
  // Each round gives the bins to their nearest colour and moves that colour to their mean,
  // weighted by pixels; the next round divides them anew.
  for (let round = 0; round < REFINEMENTS; round++) {
    const sums = palette.map(() => [0, 0, 0, 0] as [number, number, number, number])
    for (const { count: weight, color } of bins) {
      const sum = sums[nearest(palette, color)]!
      for (const channel of [0, 1, 2] as const) sum[channel] += color[channel] * weight
      sum[3] += weight
    }
    palette = palette.map((color, at) => {
      const [red, green, blue, weight] = sums[at]!
      // A colour that no bin is nearest to stays as it was, which avoids a division by zero.
      return weight > 0 ? [red / weight, green / weight, blue / weight] : color
    })
  }
  return palette
}

function neighbourLabel(
  { data, width, height }: PicturePixels,
  palette: readonly PixelColor[],
  labels: Uint8Array,
  at: number,
): number {
  const color = colorAt(data, at)
  let best = NO_COLOR
  // Only labels next to the pixel compete. A grey between black and white therefore becomes one of
  // those two, even where the palette has a grey.
  for (const other of neighboursOf(at, width, height)) {
    const label = labels[other]!
    if (label === NO_COLOR) continue
    const isNearer = best === NO_COLOR || distance(palette[label]!, color) < distance(palette[best]!, color)
    if (isNearer) best = label
  }
  return best
}

function nearest(palette: readonly PixelColor[], color: PixelColor): number {
  let best = 0
  for (let at = 1; at < palette.length; at++) {
    if (distance(palette[at]!, color) < distance(palette[best]!, color)) best = at
  }
  return best
}

/**
 * Five bits a channel: 220, 20, 40 become 27, 2, 5 and so bin 27 * 1024 + 2 * 32 + 5 = 27717,
 * below the 32768 that the tables hold.
 */
function binAt(data: Uint8ClampedArray, at: number): number {
  return ((data[4 * at]! >> 3) << 10) | ((data[4 * at + 1]! >> 3) << 5) | (data[4 * at + 2]! >> 3)
}
