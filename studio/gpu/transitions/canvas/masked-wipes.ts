/*
 * Draws wipes whose border is a shape. KEPT_REGIONS builds the area that still belongs to the
 * outgoing clip, which maskedWipeCanvas hands to drawSplit as a clip path; laid-clips takes its
 * regions from the same table. Where the opening is a growing stroke, strokedWipeCanvas paints it
 * as a mask for drawMasked instead.
 */
import {
  type CanvasFrame,
  canvasRenderer,
  drawMasked,
  drawSplit,
  fillIncoming,
  fillOutgoing,
} from './canvas-frame'

const BANDS = 10
const SPIRAL_TURNS = 3.8
const SPIRAL_POINTS = 220
/** Of the frame's diagonal: a little past the corners. */
const SPIRAL_RADIUS = 0.58

/**
 * `progress` has to be within 0 and 1 already: past 1, widths such as the strips of `center` turn
 * negative and cover part of the frame again.
 */
type Moment = Pick<CanvasFrame, 'width' | 'height' | 'progress' | 'direction'>

/** The part of the frame where the outgoing clip still shows. */
export const KEPT_REGIONS = {
  band({ width, height, progress }) {
    const region = new Path2D()
    for (let band = 0; band < BANDS; band++) {
      const fromRight = band % 2 === 1
      const delay = fromRight ? 0.18 : 0
      // Bands from the right start at 0.18 and run faster, so that all finish together: at 0.5
      // they are open by 0.32 / 0.82, about 0.39, the others by 0.5.
      const opened = width * Math.min(1, Math.max(0, (progress - delay) / (1 - delay)))
      region.rect(fromRight ? 0 : opened, (band * height) / BANDS, width - opened, height / BANDS)
    }
    return region
  },
  venetianBlind({ width, height, progress }) {
    const region = new Path2D()
    const slat = height / BANDS
    for (let top = 0; top < BANDS; top++) region.rect(0, top * slat, width, slat * (1 - progress))
    return region
  },
  center({ width, height, progress }) {
    const strip = (width / 2) * (1 - progress)
    const region = new Path2D()
    region.rect(0, 0, strip, height)
    region.rect(width - strip, 0, strip, height)
    return region
  },
  // Any other direction, also none, opens from the top.
  edge({ width, height, progress, direction }) {
    const region = new Path2D()
    const left = 1 - progress
    if (direction === 'from-left') region.rect(width * progress, 0, width * left, height)
    else if (direction === 'from-right') region.rect(0, 0, width * left, height)
    else if (direction === 'from-bottom') region.rect(0, 0, width, height * left)
    else region.rect(0, height * progress, width, height * left)
    return region
  },
  /** What a wiper that turns about the bottom left corner has not reached. */
  radial({ width, height, progress }) {
    const region = new Path2D()
    region.moveTo(0, height)
    // The radius is the diagonal, so the wedge reaches the far corner. At 0.5 it spans from 45
    // degrees up down to the bottom edge.
    region.arc(0, height, Math.hypot(width, height), (-Math.PI / 2) * (1 - progress), 0)
    region.closePath()
    return region
  },
} satisfies Record<string, (moment: Moment) => Path2D>

/** Lines whose growing strokes open the outgoing clip; `reach` is the width at which they cover the frame. */
const OPENING_LINES = {
  spiral({ width, height }) {
    const diagonal = Math.hypot(width, height)
    const line = new Path2D()
    for (let point = 0; point <= SPIRAL_POINTS; point++) {
      const share = point / SPIRAL_POINTS
      const angle = share * 2 * Math.PI * SPIRAL_TURNS
      const radius = share * SPIRAL_RADIUS * diagonal
      line.lineTo(width / 2 + radius * Math.cos(angle), height / 2 + radius * Math.sin(angle))
    }
    // The gap between neighbouring turns, at which their strokes meet: about 336 px at 1920 by
    // 1080.
    return { line, reach: (SPIRAL_RADIUS * diagonal) / SPIRAL_TURNS }
  },
  x({ width, height }) {
    const line = new Path2D()
    line.moveTo(0, 0)
    line.lineTo(width, height)
    line.moveTo(width, 0)
    line.lineTo(0, height)
    // The middles of the frame's edges lie farthest from the lines, at half this width, which is
    // how far a stroke extends to either side.
    return { line, reach: (width * height) / Math.hypot(width, height) }
  },
} satisfies Record<string, (frame: CanvasFrame) => { line: Path2D; reach: number }>

export function maskedWipeCanvas(kind: keyof typeof KEPT_REGIONS) {
  return canvasRenderer((frame) => drawSplit(frame, KEPT_REGIONS[kind](frame), fillOutgoing, fillIncoming))
}

export function strokedWipeCanvas(kind: keyof typeof OPENING_LINES) {
  return canvasRenderer((frame) => {
    const { progress } = frame
    // A canvas ignores a line width of 0 and keeps the one it had.
    if (progress === 0) return fillOutgoing(frame)
    if (progress === 1) return fillIncoming(frame)
    const { line, reach } = OPENING_LINES[kind](frame)
    // drawMasked calls this twice, each time on a freshly reset canvas, so the line style must be
    // set here.
    const open = ({ context }: CanvasFrame) => {
      context.lineCap = 'round'
      context.lineJoin = 'round'
      context.lineWidth = reach * progress
      context.stroke(line)
    }
    drawMasked(frame, open, fillIncoming, fillOutgoing)
  })
}
