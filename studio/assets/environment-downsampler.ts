/*
 * Shrinks a picture of linear light to half-float RGBA while its rows stream in. The constructor
 * fixes the result's size and counts how many source columns and rows fall on each target one;
 * `addRow` only adds to sums, and `finish` divides them by those counts. Rows may come in any
 * order, but each should come once, since the counts assume exactly that.
 */
import type { Size } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'
import type { ChooseSize } from './environment-limits'
import { HALF_MAX, HALF_ONE, lightToHalf } from './half-float'
import type { EnvironmentImage } from './records'

const LARGEST: Size = { width: 1024, height: 512 }

/** Averages a picture into a smaller one, row by row, so that the whole is never in memory. */
export class EnvironmentDownsampler {
  private readonly size: Size
  private readonly sums: Float64Array
  private readonly columnOf: Uint32Array
  private readonly columnCounts: Uint32Array
  private readonly rowCounts: Uint32Array

  constructor(
    private readonly sourceWidth: number,
    private readonly sourceHeight: number,
    chooseSize: ChooseSize = fitSize,
  ) {
    this.size = chooseSize(sourceWidth, sourceHeight)
    const { width, height } = this.size
    this.sums = new Float64Array(width * height * 3)
    this.columnCounts = new Uint32Array(width)
    this.rowCounts = new Uint32Array(height)
    // From 2048 to 1024 columns, source columns 0 and 1 go to 0, and 2 and 3 to 1.
    this.columnOf = Uint32Array.from({ length: sourceWidth }, (_, x) => Math.floor((x * width) / sourceWidth))
    for (const column of this.columnOf) this.columnCounts[column]!++
    for (let y = 0; y < sourceHeight; y++) this.rowCounts[this.rowOf(y)]!++
  }

  /** Red, green and blue of each pixel; what is no light adds nothing, yet counts. */
  addRow(sourceRow: number, colors: Float32Array): void {
    const start = this.rowOf(sourceRow) * this.size.width * 3
    for (let x = 0; x < this.sourceWidth; x++) {
      const target = start + this.columnOf[x]! * 3
      for (let channel = 0; channel < 3; channel++) {
        const value = colors[x * 3 + channel]!
        // NaN fails both comparisons, so one bad value can't spoil the sum of its target pixel.
        if (value > 0 && value < Infinity) this.sums[target + channel]! += value
      }
    }
  }

  finish(): EnvironmentImage {
    const { width, height } = this.size
    const data = new Uint16Array(width * height * 4)
    let peak = 0
    let total = 0
    for (let pixel = 0; pixel < width * height; pixel++) {
      // The chosen size must not exceed the source on either side, or some count is 0 and the
      // division gives NaN.
      const count = this.columnCounts[pixel % width]! * this.rowCounts[Math.floor(pixel / width)]!
      const [red, green, blue] = mapTuple([0, 1, 2], (channel) => this.sums[pixel * 3 + channel]! / count)
      data.set([lightToHalf(red), lightToHalf(green), lightToHalf(blue), HALF_ONE], pixel * 4)
      const luminance = 0.2126 * red + 0.7152 * green + 0.0722 * blue
      // Taken from the averages, so a single bright source pixel counts only as far as it lifts
      // its target.
      peak = Math.max(peak, luminance)
      total += luminance
    }
    return {
      width,
      height,
      data,
      sourceWidth: this.sourceWidth,
      sourceHeight: this.sourceHeight,
      peak: Math.min(peak, HALF_MAX),
      mean: total / (width * height),
    }
  }

  private rowOf(sourceRow: number): number {
    return Math.floor((sourceRow * this.size.height) / this.sourceHeight)
  }
}

function fitSize(sourceWidth: number, sourceHeight: number): Size {
  // 4000 × 1000 gives a scale of 0.256 and so 1024 × 256; the 1 keeps small pictures from growing.
  const scale = Math.min(1, LARGEST.width / sourceWidth, LARGEST.height / sourceHeight)
  const side = (source: number) => Math.max(1, Math.round(source * scale))
  return { width: side(sourceWidth), height: side(sourceHeight) }
}
