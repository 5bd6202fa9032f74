import { clampUnit } from '@/base/clamp'
import type { RgbUnit } from '@/base/color'
import { intersect, type Rect, type Size } from '@/base/geometry'
import type { ChannelBlend } from '../../compositing/channel-blends'
import type { TransitionValues } from '../look-record'
import { softStep } from '../noise'
import { transitionColor, transitionParamResolvers, transitionProgressEasing } from '../transition-values'
import { CROSSFADES } from './dissolves'
import { KEPT_REGIONS } from './masked-wipes'

const TURN = 2 * Math.PI
const LEAST_FEATHER = 1e-3
/** Px; a smaller disc is finer than what a small picture shows. */
const LEAST_DEFOCUS = 4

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
  /** Beyond its edges the outermost pixels go on. */
  runsOn?: boolean
  /** A colour that takes its place by a share. */
  tint?: { color: RgbUnit; share: number }
  /** 1 unless what lies below both shows through it. */
  opacity?: number
  /** Of the upper one, how much of it replaces the other, also where it is clear. */
  share: number
  /** The same for each of its pixels. */
  region?: Region
  /** What the light of the upper one comes to over the other; both fill the frame. */
  blend?: ChannelBlend
  /** Both together are out of focus: px of the disc that each point becomes. */
  defocus?: number
}

/** Its inside, or a share for the middle of each pixel. */
export type Region = Path2D | ((x: number, y: number) => number)

export type LaidClips = readonly [lowest: LaidClip, upper: LaidClip]

interface Moment extends Size {
  /** As the timing gave it: it may pass 0 and 1. */
  progress: number
  direction: string | undefined
  values: TransitionValues
}

const LAID_CLIPS: Record<string, (moment: Moment) => LaidClips | null> = {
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

  blurDissolve(moment) {
    const progress = clampUnit(moment.progress)
    const { blur } = transitionParamResolvers.blurDissolve(moment.values)
    const defocus = Math.sin(progress * Math.PI) * blur * 0.035 * moment.height
    if (defocus > 0 && defocus < LEAST_DEFOCUS) return null
    const share = softStep(0.25, 0.75, progress)
    return [
      { ...wholeClip('left', moment), runsOn: true },
      { ...wholeClip('right', moment), runsOn: true, share, defocus },
    ]
  },

  additiveDissolve(moment) {
    const progress = clampUnit(moment.progress)
    const [kept, added] = [1 - softStep(0.3, 1, progress), softStep(0, 0.7, progress)]
    return blended(moment, (outgoing, incoming) => Math.min(1, outgoing * kept + incoming * added))
  },

  nonAdditiveDissolve(moment) {
    const progress = clampUnit(moment.progress)
    const [kept, added] = [Math.min(1, 2 - 2 * progress), Math.min(1, 2 * progress)]
    return blended(moment, (outgoing, incoming) => Math.max(outgoing * kept, incoming * added))
  },

  dipToColorDissolve(moment) {
    const progress = clampUnit(moment.progress)
    const [shown, other] = progress < 0.5 ? (['left', 'right'] as const) : (['right', 'left'] as const)
    const share = progress < 0.5 ? softStep(0, 0.5, progress) : 1 - softStep(0.5, 1, progress)
    const tint = { color: transitionColor(moment.values.color), share }
    return [
      { ...wholeClip(shown, moment), tint },
      { ...wholeClip(other, moment), share: 0 },
    ]
  },

  clockWipe(moment) {
    const { width, height } = moment
    const swept = clampUnit(moment.progress) * TURN
    const { edgeSoftness } = transitionParamResolvers.clockWipe(moment.values)
    const soften = edgeOf(swept, (edgeSoftness * TURN) / 360, TURN)
    return reveal(moment, (x, y) => soften((Math.atan2(x - width / 2, height / 2 - y) + TURN) % TURN))
  },

  iris(moment) {
    const { width, height } = moment
    const largest = (Math.hypot(width, height) / 2) * 1.2
    const { edgeSoftness } = transitionParamResolvers.iris(moment.values)
    const soften = edgeOf(clampUnit(moment.progress) * largest, edgeSoftness, largest)
    return reveal(moment, (x, y) => soften(Math.sqrt((x - width / 2) ** 2 + (y - height / 2) ** 2)))
  },

  bandWipe: (moment) => maskedWipe('band', moment),
  venetianBlindWipe: (moment) => maskedWipe('venetianBlind', moment),
  centerWipe: (moment) => maskedWipe('center', moment),
  edgeWipe: (moment) => maskedWipe('edge', moment),
  radialWipe: (moment) => maskedWipe('radial', moment),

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
  return laid.runsOn ? laid.part : intersect(laidRect({ x: 0, y: 0, ...frame }, laid, frame), laid.part)
}

function crossfade(presentation: string, moment: Moment): LaidClips {
  const { kept, outgoing, incoming } = CROSSFADES[presentation]!(clampUnit(moment.progress))
  return [
    { ...wholeClip('right', moment), scale: incoming },
    { ...wholeClip('left', moment), scale: outgoing, share: kept },
  ]
}

function blended(moment: Moment, blend: ChannelBlend): LaidClips {
  return [
    { ...wholeClip('left', moment), blend },
    { ...wholeClip('right', moment), blend },
  ]
}

function maskedWipe(kind: keyof typeof KEPT_REGIONS, moment: Moment): LaidClips {
  const region = KEPT_REGIONS[kind]({ ...moment, progress: clampUnit(moment.progress) })
  return [wholeClip('right', moment), { ...wholeClip('left', moment), region }]
}

/** Both clips move as in a fade; the one that leaves or has yet to come is dimmed. */
function reveal(moment: Moment, region: Region): LaidClips {
  const progress = clampUnit(moment.progress)
  const { outgoing, incoming } = CROSSFADES.fade!(progress)
  return [
    { ...wholeClip('right', moment), runsOn: true, scale: incoming, opacity: 0.85 + 0.15 * progress },
    { ...wholeClip('left', moment), runsOn: true, scale: outgoing, opacity: 1 - 0.1 * progress, region },
  ]
}

/** How much of the outgoing clip is left at a distance, while the edge stands at another one. */
function edgeOf(edge: number, softness: number, largest: number): (distance: number) => number {
  const feather = Math.max(0, Math.min(softness, edge, largest - edge))
  if (edge <= 0) return () => 1
  if (feather < LEAST_FEATHER) return (distance) => (distance <= edge ? 0 : 1)
  return (distance) => softStep(edge - feather, edge + feather, distance)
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
