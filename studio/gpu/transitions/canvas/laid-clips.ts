import { clampUnit } from '@/base/clamp'
import { intersect, type Rect, type Size } from '@/base/geometry'
import type { TransitionValues } from '../look-record'
import { softStep } from '../noise'
import { transitionParamResolvers, transitionProgressEasing } from '../transition-values'
import { CROSSFADES } from './dissolves'

/** How a picture of the frame's size lies in it: scaled about the middle, then moved. */
interface Lie {
  scale: number
  x: number
  y: number
}

/** A clip as a transition shows it that only moves, scales, cuts and fades the pictures of both. */
export interface LaidClip extends Lie {
  side: 'left' | 'right'
  /** The part of the frame that it may cover. */
  part: Rect
  /** Blurred by its way towards the viewer, on which it grows by this factor. */
  rush?: number
  /** Of the upper one, how much of it replaces the other, also where it is clear. */
  share: number
}

export type LaidClips = readonly [lowest: LaidClip, upper: LaidClip]

interface Moment extends Size {
  /** As the timing gave it: it may pass 0 and 1. */
  progress: number
  direction: string | undefined
  values: TransitionValues
}

const LAID_CLIPS: Record<string, (moment: Moment) => LaidClips> = {
  dissolve: (moment) => crossfade('dissolve', moment),
  fade: (moment) => crossfade('fade', moment),

  wipe(moment) {
    const { swept, rest } = sweep(moment, moment.progress)
    return [
      { ...wholeClip('right', moment), part: swept },
      { ...wholeClip('left', moment), part: rest },
    ]
  },

  slide(moment) {
    const { progress } = moment
    const { swept, rest } = sweep(moment, progress)
    return [
      { ...wholeClip('right', moment), ...shift(moment, progress - 1), part: swept },
      { ...wholeClip('left', moment), ...shift(moment, progress), part: rest },
    ]
  },

  cover(moment) {
    const travel = transitionProgressEasing(moment.progress) - 1
    return [wholeClip('left', moment), { ...wholeClip('right', moment), ...shift(moment, travel) }]
  },

  zoomThrough(moment) {
    const { zoom, blur } = transitionParamResolvers.zoomThrough(moment.values)
    const travel = transitionProgressEasing(moment.progress)
    const rush = zoom ** (blur * Math.min(travel, 1 - travel))
    const crossing = softStep(0.42, 0.58, travel)
    const outgoing = { ...wholeClip('left', moment), scale: zoom ** (4 * travel ** 2), rush }
    const incoming = { ...wholeClip('right', moment), scale: zoom ** (4 * (1 - travel) ** 2), rush }
    return [outgoing, { ...incoming, share: crossing }]
  },
}

/** Null for a transition that does more. */
export function laidClipsOf(presentation: string, moment: Moment): LaidClips | null {
  return Object.hasOwn(LAID_CLIPS, presentation) ? LAID_CLIPS[presentation]!(moment) : null
}

/** Where a part of the clip's picture lies in the frame. */
export function laidRect({ x, y, width, height }: Rect, lie: Lie, frame: Size): Rect {
  const [middleX, middleY] = [frame.width / 2, frame.height / 2]
  return {
    x: middleX + (x - middleX) * lie.scale + lie.x,
    y: middleY + (y - middleY) * lie.scale + lie.y,
    width: width * lie.scale,
    height: height * lie.scale,
  }
}

/** From the frame to the clip's picture. */
export function lieBack({ scale, x, y }: Lie): Lie {
  return { scale: 1 / scale, x: -x / scale, y: -y / scale }
}

/** All that the clip may cover, also where its picture is clear. */
export function laidPart(laid: LaidClip, frame: Size): Rect {
  return intersect(laidRect({ x: 0, y: 0, ...frame }, laid, frame), laid.part)
}

function crossfade(presentation: string, moment: Moment): LaidClips {
  const { kept, outgoing, incoming } = CROSSFADES[presentation]!(clampUnit(moment.progress))
  return [
    { ...wholeClip('right', moment), scale: incoming },
    { ...wholeClip('left', moment), scale: outgoing, share: kept },
  ]
}

function wholeClip(side: LaidClip['side'], { width, height }: Size): LaidClip {
  return { side, scale: 1, x: 0, y: 0, part: { x: 0, y: 0, width, height }, share: 1 }
}

function shift({ width, height, direction }: Moment, travel: number): Pick<LaidClip, 'x' | 'y'> {
  const forward = isBackward(direction) ? -travel : travel
  return isUpright(direction) ? { x: 0, y: forward * height } : { x: forward * width, y: 0 }
}

/** What an edge has passed on its way through the frame, and what lies before it, in whole pixels. */
function sweep({ width, height, direction }: Moment, progress: number): Record<'swept' | 'rest', Rect> {
  const length = isUpright(direction) ? height : width
  const passed = Math.round(length * clampUnit(progress))
  const between = (from: number, to: number): Rect =>
    isUpright(direction)
      ? { x: 0, y: from, width, height: to - from }
      : { x: from, y: 0, width: to - from, height }
  return isBackward(direction)
    ? { swept: between(length - passed, length), rest: between(0, length - passed) }
    : { swept: between(0, passed), rest: between(passed, length) }
}

function isUpright(direction: string | undefined): boolean {
  return direction === 'from-top' || direction === 'from-bottom'
}

function isBackward(direction: string | undefined): boolean {
  return direction === 'from-right' || direction === 'from-bottom'
}
