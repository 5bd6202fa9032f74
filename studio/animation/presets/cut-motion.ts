import { patchRecord } from '@/document/core/patch-record'
import type { TextAnimator, TextItem, TextMotionSlot } from '@/document/records'
import { placeMotionSlot, slotTiming } from './slot-timing'
import { textMotionLooks } from './text-motion-looks'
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
    placeMotionSlot(slot, effect, longestTiming(effect, item), durationInFrames)
  const entering = entrance && place('in', entrance)
  const entered = entering ? entering.start + entering.length : 0
  // A caret blinks on from the moment at which the last letter came in, and a loop from the last line.
  const isTimed = item.textCaret !== undefined || (loop !== undefined && entrance && movesByLine(entrance))
  const isCutEntrance = entered > frames || (entrance !== undefined && isTimed)
  const isCutExit = exit !== undefined && place('out', exit).start < frames
  const endedEarlier = (effect: TextMotionSlot | undefined) =>
    effect && { ...effect, behindFrames: (effect.behindFrames ?? 0) + durationInFrames - frames }
  const startedLater = (effect: TextMotionSlot | undefined) =>
    effect && { ...effect, beforeFrames: (effect.beforeFrames ?? 0) + frames }
  const animators = (from: number, to: number) =>
    textAnimators?.flatMap((animator) => cutAnimator(animator, item, from, to) ?? [])
  return {
    left: {
      textMotion: filledSlots({
        in: isCutEntrance ? endedEarlier(entrance) : entrance,
        loop,
        out: isCutExit ? endedEarlier(exit) : undefined,
      }),
      textAnimators: animators(0, frames),
    },
    right: {
      textMotion: filledSlots({
        in: isCutEntrance ? startedLater(entrance) : undefined,
        out: isCutExit ? startedLater(exit) : exit,
        // It began when the entrance was over, which the piece no longer has.
        loop: loop && entrance && !isCutEntrance ? { ...loop, offsetFrames: ageAtStart + entered } : loop,
      }),
      textAnimators: animators(frames, durationInFrames),
    },
  }
}

/** A text without motion stores none. */
function filledSlots(slots: NonNullable<TextItem['textMotion']>): TextItem['textMotion'] {
  return Object.values(slots).some(Boolean) ? slots : undefined
}

/** Only the layout knows the lines into which a box breaks the text: there are no more of them than letters. */
function longestTiming(effect: TextMotionSlot, item: TextItem): number {
  return slotTiming(movesByLine(effect) ? { ...effect, unit: 'character' } : effect, item).length
}

function movesByLine({ unit, presetId }: TextMotionSlot): boolean {
  return (unit ?? textMotionLooks.get(presetId)?.unit) === 'line'
}

/** The animator in the piece between two frames of the text; nothing for an exit that begins behind it. */
function cutAnimator(
  animator: TextAnimator,
  item: TextItem,
  from: number,
  to: number,
): TextAnimator | undefined {
  const timingIn = (selector: StaggerSelector, frames: number) => {
    const basedOn = selector.basedOn === 'lines' ? 'characters' : selector.basedOn
    return staggerTiming({ ...selector, basedOn }, textLines(item.text), frames)
  }
  const isLaterExit = (selector: TextAnimator['selectors'][number]) =>
    to < item.durationInFrames &&
    selector.type === 'stagger' &&
    selector.anchor === 'end' &&
    timingIn(selector, item.durationInFrames).starts.every((start) => start >= to)
  if (animator.selectors.some(isLaterExit)) return undefined
  /** Where the piece alone would give the walk another pace or place, it knows the whole. */
  const cutStagger = (selector: StaggerSelector): StaggerSelector => {
    const { anchor, startFrame, beforeFrames = 0, behindFrames = 0 } = selector
    const own = anchor === 'end' ? selector : { ...selector, startFrame: startFrame - from }
    const inWhole = timingIn(selector, item.durationInFrames)
    const inPiece = timingIn(own, to - from)
    const isSame =
      Math.abs(inPiece.duration - inWhole.duration) < SAME_TIME &&
      inWhole.starts.every((start, unit) => Math.abs(inPiece.starts[unit]! + from - start) < SAME_TIME)
    if (isSame) return own
    return patchRecord<StaggerSelector>(selector, {
      beforeFrames: beforeFrames + from || undefined,
      behindFrames: behindFrames + item.durationInFrames - to || undefined,
    })
  }
  return {
    ...animator,
    selectors: animator.selectors.map((selector) =>
      selector.type === 'stagger' ? cutStagger(selector) : selector,
    ),
  }
}
