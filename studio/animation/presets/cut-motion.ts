import { patchRecord } from '@/document/core/patch-record'
import type { TextAnimator, TextItem, TextMotionSlot } from '@/document/records'
import { placeMotionSlot, slotTiming } from './slot-timing'
import { type StaggerSelector, staggerTiming, textLines } from './text-units'

interface MovingText extends Pick<TextItem, 'textMotion' | 'textAnimators'> {}

/** Frames, by which two walks through a text may differ and still be the same. */
const SAME_TIME = 1e-6

/**
 * How the two pieces of a text move that is cut after that many frames: its letters go on as if it had not been. An
 * entrance that is over stays with the first piece, an exit that has not begun goes with the second.
 */
export function cutTextMotion(item: TextItem, frames: number): { left: MovingText; right: MovingText } {
  const { textMotion, textAnimators, durationInFrames, ageAtStart = 0 } = item
  const { in: entrance, out: exit, loop } = textMotion ?? {}
  const place = (slot: 'in' | 'out', effect: TextMotionSlot) =>
    placeMotionSlot(slot, effect, slotTiming(effect, item).length, durationInFrames)
  const entering = entrance && place('in', entrance)
  const entered = entering ? entering.start + entering.length : 0
  // A caret blinks on from the moment at which the last letter came in.
  const isCutEntrance = entered > frames || (entrance !== undefined && item.textCaret !== undefined)
  const isCutExit = exit !== undefined && place('out', exit).start < frames
  const endedEarlier = (effect: TextMotionSlot | undefined) =>
    effect && { ...effect, behindFrames: (effect.behindFrames ?? 0) + durationInFrames - frames }
  const startedLater = (effect: TextMotionSlot | undefined) =>
    effect && { ...effect, beforeFrames: (effect.beforeFrames ?? 0) + frames }
  const animators = (from: number, to: number) =>
    textAnimators?.flatMap((animator) => cutAnimator(animator, item, from, to) ?? [])
  return {
    left: {
      textMotion: textMotion && {
        ...textMotion,
        in: isCutEntrance ? endedEarlier(entrance) : entrance,
        out: isCutExit ? endedEarlier(exit) : undefined,
      },
      textAnimators: animators(0, frames),
    },
    right: {
      textMotion: textMotion && {
        in: isCutEntrance ? startedLater(entrance) : undefined,
        out: isCutExit ? startedLater(exit) : exit,
        // It began when the entrance was over, which the piece no longer has.
        loop: loop && entrance && !isCutEntrance ? { ...loop, offsetFrames: ageAtStart + entered } : loop,
      },
      textAnimators: animators(frames, durationInFrames),
    },
  }
}

/** The animator in the piece between two frames of the text; nothing for an exit that begins behind it. */
function cutAnimator(
  animator: TextAnimator,
  item: TextItem,
  from: number,
  to: number,
): TextAnimator | undefined {
  const lines = textLines(item.text)
  const isLaterExit = (selector: TextAnimator['selectors'][number]) =>
    to < item.durationInFrames &&
    selector.type === 'stagger' &&
    selector.anchor === 'end' &&
    staggerTiming(selector, lines, item.durationInFrames).starts.every((start) => start >= to)
  if (animator.selectors.some(isLaterExit)) return undefined
  return {
    ...animator,
    selectors: animator.selectors.map((selector) =>
      selector.type === 'stagger' ? cutStagger(selector, lines, item.durationInFrames, from, to) : selector,
    ),
  }
}

/** The same walk in the piece: held to its pace and place where the piece alone would give it others. */
function cutStagger(
  selector: StaggerSelector,
  lines: readonly string[],
  durationInFrames: number,
  from: number,
  to: number,
): StaggerSelector {
  const { starts, duration } = staggerTiming(selector, lines, durationInFrames)
  const own = selector.anchor === 'end' ? selector : { ...selector, startFrame: selector.startFrame - from }
  const inPiece = staggerTiming(own, lines, to - from)
  const isSame =
    Math.abs(inPiece.duration - duration) < SAME_TIME &&
    starts.every((start, unit) => Math.abs(inPiece.starts[unit]! + from - start) < SAME_TIME)
  if (isSame) return own
  const pace = duration / selector.durationFrames
  return patchRecord<StaggerSelector>(selector, {
    startFrame: Math.min(...starts) - from,
    durationFrames: duration,
    delayFrames: selector.delayFrames * pace,
    anchor: undefined,
    fitWithin: undefined,
  })
}
