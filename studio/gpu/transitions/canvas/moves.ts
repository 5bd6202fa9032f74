/*
 * Draws seven transitions between an outgoing and an incoming clip with 2D canvas calls, one frame
 * at a time. Nothing is kept between frames: what is drawn follows from the frame's progress,
 * size, direction and properties. Wipe, slide and flip draw straight on the frame's context, while
 * the others hand callbacks to `drawSplit`, `drawMasked` or `drawApart` and paint on the frame
 * these pass in. Slide reads `timedProgress`; cover and zoom ease `progress` themselves.
 */
import { softStep } from '../noise'
import { transitionParamResolvers, transitionProgressEasing } from '../transition-values'
import {
  addSoftEdge,
  averagingShare,
  type CanvasFrame,
  canvasRenderer,
  drawApart,
  drawMasked,
  drawSplit,
  fillDimmed,
  fillOutgoing,
  fillScaled,
  fillWith,
  mixIn,
  rectangle,
  scaledPlace,
} from './canvas-frame'

/** Both clips at their own pixel size; an unknown direction draws nothing. */
export const wipeCanvas = canvasRenderer((frame) => {
  // The two regions meet at the moving edge and together fill the frame, so neither clip lies over
  // the other.
  const regions = wipeRegions(frame)
  if (!regions) return
  for (const [picture, region] of [
    [frame.incoming, regions.swept],
    [frame.outgoing, regions.left],
  ] as const) {
    // Clips on a context intersect until restored; without the restore the second picture would be
    // cut to what both regions share, which is nothing.
    frame.context.save()
    frame.context.clip(region)
    frame.context.drawImage(picture, 0, 0)
    frame.context.restore()
  }
})

export const slideCanvas = canvasRenderer((frame) => {
  const { context, width, height, timedProgress, direction = 'from-left' } = frame
  // A direction that is not horizontal moves the clips vertically, and one that is not known moves
  // them downwards.
  const across = direction === 'from-left' || direction === 'from-right' ? width : 0
  const down = across ? 0 : height
  const forward = direction === 'from-right' || direction === 'from-bottom' ? -1 : 1
  const travel = forward * timedProgress
  context.drawImage(frame.outgoing, across * travel, down * travel, width, height)
  // One full frame behind the outgoing clip. From the left at 0.25 and 1000 px, the outgoing clip
  // stands at 250 and the incoming one at -750, so its right edge touches the other's left.
  const behind = travel - forward
  context.drawImage(frame.incoming, across * behind, down * behind, width, height)
})

/** Squeezes the clips about the middle of the frame, which shows what lies below beside them. */
export const flipCanvas = canvasRenderer(
  ({ context, outgoing, incoming, progress, direction, width, height }) => {
    const crosswise = direction === 'from-top' || direction === 'from-bottom'
    // Falls to 0 halfway, where the pictures are swapped unseen, then grows again. Without the
    // absolute value the incoming clip would appear mirrored.
    const scale = Math.abs(Math.cos(progress * Math.PI))
    context.translate(width / 2, height / 2)
    context.scale(crosswise ? 1 : scale, crosswise ? scale : 1)
    context.translate(-width / 2, -height / 2)
    context.drawImage(progress < 0.5 ? outgoing : incoming, 0, 0)
  },
)

export const clockWipeCanvas = canvasRenderer((frame) => {
  const { width, height, progress } = frame
  // Canvas angles start at the right and grow clockwise, so a quarter turn back is the top.
  const twelve = -Math.PI / 2
  // The sector still to be swept: at 0.25 it runs from three o'clock round to twelve. Its radius
  // is the whole diagonal, so the arc stays outside the frame.
  const rest = new Path2D()
  rest.moveTo(width / 2, height / 2)
  rest.arc(
    width / 2,
    height / 2,
    Math.hypot(width, height),
    twelve + 2 * Math.PI * progress,
    twelve + 2 * Math.PI,
  )
  rest.closePath()
  const opacity = 0.85 + 0.15 * progress
  drawSplit(
    frame,
    rest,
    (apart) => fillDimmed(apart, 0.1 * progress, opacity),
    (apart) => fillWith(apart, apart.incoming, opacity),
  )
})

export const irisCanvas = canvasRenderer((frame) => {
  const { width, height, progress, properties } = frame
  const largest = (Math.hypot(width, height) / 2) * 1.2
  const radius = progress * largest
  const { edgeSoftness } = transitionParamResolvers.iris(properties)
  // Limited by `radius` so that the inner edge cannot fall below 0, and by the way left so that
  // the softness is gone at the end. A softness of 40 at radius 10 gives 10, hence a first stop of
  // 0 / 20.
  const feather = Math.min(edgeSoftness, radius, largest - radius)
  const outer = radius + feather
  const centre = [width / 2, height / 2] as const
  const keep = ({ context }: CanvasFrame) => {
    context.globalAlpha = 1 - 0.1 * progress
    // At radius 0 the stop would be 0 / 0, which a gradient does not accept.
    if (radius > 0) {
      const circle = context.createRadialGradient(...centre, 0, ...centre, outer)
      context.fillStyle = addSoftEdge(circle, (radius - feather) / outer)
    }
    context.fillRect(0, 0, width, height)
  }
  drawMasked(
    frame,
    keep,
    (part) => {
      // The full-size picture goes down first, since the one mixed over it shrinks to 0.96 and
      // leaves the borders open.
      fillOutgoing(part)
      mixIn(part, part.outgoing, 1, scaledPlace(part, 1 - 0.04 * progress))
    },
    (part) => fillScaled(part, part.incoming, 1.04 - 0.04 * progress, 0.85 + 0.15 * progress),
  )
})

export const coverCanvas = canvasRenderer((frame) => {
  const { width, height, direction = 'from-left' } = frame
  // The way still to go: at an eased 0.25 from the left, the incoming clip stands 0.75 of a width
  // outside.
  const travel = 1 - transitionProgressEasing(frame.progress)
  const across = direction === 'from-left' ? -travel : direction === 'from-right' ? travel : 0
  const down = direction === 'from-top' ? -travel : direction === 'from-bottom' ? travel : 0
  const place = [across * width, down * height, width, height] as const
  drawApart(frame, (apart) => {
    fillOutgoing(apart)
    mixIn(apart, apart.incoming, 1, place)
  })
})

/** The average of ever larger pictures is the blur of the flight. */
export const zoomThroughCanvas = canvasRenderer((frame) =>
  drawApart(frame, (apart) => {
    const { zoom, blur } = transitionParamResolvers.zoomThrough(apart.properties)
    const p = transitionProgressEasing(apart.progress)
    // Logarithms make the growth even to the eye. Both clips reach exactly `zoom` at the halfway
    // point, as 4 * 0.5 ** 2 is 1, so they match in size while they cross.
    const depth = Math.log(zoom)
    const span = blur * depth * Math.min(p, 1 - p)
    const crossing = softStep(0.42, 0.58, p)
    // Without a span the 16 reads would be the same picture, so one is enough.
    const reads = span > 0 ? 16 : 1
    const shareOf = averagingShare()
    for (const [picture, share, distance] of [
      [apart.outgoing, 1 - crossing, p],
      [apart.incoming, crossing, 1 - p],
    ] as const) {
      for (let read = 0; read < reads && share > 0; read++) {
        const scale = Math.exp(depth * 4 * distance ** 2 + (span * read) / 15)
        mixIn(apart, picture, shareOf(share), scaledPlace(apart, scale))
      }
    }
  }),
)

function wipeRegions({ width, height, progress, direction = 'from-left' }: CanvasFrame) {
  const x = width * progress
  const y = height * progress
  switch (direction) {
    case 'from-left':
      return { swept: rectangle(0, 0, x, height), left: rectangle(x, 0, width - x, height) }
    case 'from-right':
      return { swept: rectangle(width - x, 0, x, height), left: rectangle(0, 0, width - x, height) }
    case 'from-top':
      return { swept: rectangle(0, 0, width, y), left: rectangle(0, y, width, height - y) }
    case 'from-bottom':
      return { swept: rectangle(0, height - y, width, y), left: rectangle(0, 0, width, height - y) }
    default:
      return null
  }
}
