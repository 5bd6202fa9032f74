/** What red and blue weigh in the luma. */
export const RED_AND_BLUE_LUMA = {
  srgb: { red: 0.2126, blue: 0.0722 },
  'display-p3': { red: 0.229, blue: 0.0793 },
} as const

/** In percent of the range. */
export const SCOPE_LEVELS = [0, 25, 50, 75, 100] as const

/**
 * One for each value a byte can have.
 */
const BINS = 256
const GROUND = '#030712'
const LINE = 'rgb(148 163 184 / 22%)'
const LABEL = 'rgb(148 163 184 / 80%)'

type Context = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D

/** How often each brightness occurs, in logarithms, so that small areas show beside large ones. */
export function drawLumaHistogram(frame: ImageData, context: Context): void {
  const { width, height } = context.canvas
  context.fillStyle = GROUND
  context.fillRect(0, 0, width, height)
  drawLevels(context)
  const bins = countLumas(frame)
  // The lower bound of 1 keeps the scale at log 2 or more, so a frame without pixels causes no
  // division by zero.
  const scale = Math.log(1 + Math.max(1, ...bins))
  const barWidth = Math.max(1, Math.round(width / BINS))
  bins.forEach((count, bin) => {
    if (count === 0) return
    // With 9,999 pixels in the fullest bin, a bin of 99 gets log 100 / log 10,000 = 0.5, half the
    // height, where a linear scale would give it 1 %.
    const share = Math.log(1 + count) / scale
    // At least 1 px, so that an occupied bin never rounds away to nothing.
    const barHeight = Math.max(1, Math.round(share * (height - 1)))
    const left = Math.round((bin / (BINS - 1)) * (width - 1))
    context.fillStyle = `rgb(45 212 191 / ${0.35 + 0.65 * share})`
    context.fillRect(left, height - barHeight, barWidth, barHeight)
  })
}

function countLumas({ data, colorSpace }: ImageData): Uint32Array {
  const { red, blue } = RED_AND_BLUE_LUMA[colorSpace]
  // The three weights add up to 1, so white lands in bin 255 in either colour space. Pure sRGB red
  // gives 0.2126 × 255 = 54.2, which is bin 54.
  const green = 1 - red - blue
  const bins = new Uint32Array(BINS)
  for (let at = 0; at < data.length; at += 4) {
    const luma = red * data[at]! + green * data[at + 1]! + blue * data[at + 2]!
    bins[Math.min(BINS - 1, Math.round(luma))]!++
  }
  return bins
}

function drawLevels(context: Context): void {
  const { width, height } = context.canvas
  context.lineWidth = 1
  context.strokeStyle = LINE
  context.fillStyle = LABEL
  context.font = '10px monospace'
  for (const level of SCOPE_LEVELS) {
    // Rows count downwards: at a height of 201, level 75 lies on row 50 and level 0 on row 200.
    const row = Math.round(height - 1 - (level / 100) * (height - 1))
    context.beginPath()
    // The half pixel centres the 1 px line on its row; on a whole coordinate it would smear over
    // two rows.
    context.moveTo(0, row + 0.5)
    context.lineTo(width, row + 0.5)
    context.stroke()
    // The overlay says where black is.
    if (level > 0) context.fillText(String(level), 4, Math.max(10, row - 2))
  }
}
