/*
 * Adds, changes and removes transitions between clips for scripted edits, and turns a plain
 * failure of the editing commands into a message the caller can act on. Each function first checks
 * that the ids exist, then lets the command decide, and looks for reasons only after it has
 * failed. For a failed addition the cut is planned again to tell an existing transition, clips
 * that don't meet and too little spare recording apart.
 */
import { useTimelineStore } from '@/document/core/timeline-store'
import { sourceHandle, splitTransitionDuration } from '@/document/core/transition-rules'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { TimelineItem, Transition } from '@/document/records'
import {
  addTransition,
  findTransition,
  removeTransitions,
  updateTransition,
} from '@/editing/clips/transition-commands'
import { DEFAULT_TRANSITION_FRAMES, planTransitionAtCut } from '@/editing/clips/transition-placement'
import type { EditOf } from './edit-of'
import { requireLayer } from './layer-edits'

export function addLayerTransition({ op: _, ...edit }: EditOf<'addTransition'>): object {
  const { leftClipId, rightClipId, durationInFrames = DEFAULT_TRANSITION_FRAMES, alignment } = edit
  const left = requireLayer(leftClipId, 'leftClipId')
  const right = requireLayer(rightClipId, 'rightClipId')
  // Read before the attempt, so the plan below judges the cut as the command found it.
  const { transitions } = TransitionsStore.getState()
  const { fps } = useTimelineStore.getState()
  const { id } = addTransition(edit as Parameters<typeof addTransition>[0])
  // The length is read back from the stored transition, so the caller learns what was really set.
  if (id) return { id, durationInFrames: findTransition(id)!.durationInFrames }
  const plan = planTransitionAtCut(left, right, transitions, fps, durationInFrames, alignment, false)
  const reasons = plan?.hasExisting
    ? ['there is one at this cut already.']
    : plan
      ? [
          ...missingFrames(left, right, durationInFrames, alignment, fps),
          `Frames that fit here: ${plan.maxDurationInFrames}.`,
        ]
      : ['the clips do not meet.']
  throw new Error(
    `addTransition: no transition fits between "${leftClipId}" and "${rightClipId}": ${reasons.join(' ')}`,
  )
}

/** A transition shows each clip beyond the cut, for which its recording must go on there. */
function missingFrames(
  left: TimelineItem,
  right: TimelineItem,
  frames: number,
  alignment: number | undefined,
  fps: number,
): string[] {
  const { before, after } = splitTransitionDuration(frames, alignment)
  // The left clip has to run on for the part after the cut, the right clip has to start early for
  // the part before it. If 15 frames lie after the cut and the left clip has 5 to spare, it lacks
  // 10.
  const sides = [
    { clip: left, missing: after - sourceHandle(left, 'end', fps), change: 'end', direction: 'earlier' },
    { clip: right, missing: before - sourceHandle(right, 'start', fps), change: 'start', direction: 'later' },
  ]
  return sides
    .filter(({ missing }) => missing > 0)
    .map(({ clip: { id, speed = 1 }, missing, change, direction }) => {
      // Timeline frames become seconds of the recording, so speed multiplies them. 10 frames at
      // speed 2 and 30 fps are 0.666 s, rounded up to 0.67 because rounding down would still leave
      // too little.
      const seconds = Math.ceil((missing * speed * 100) / fps) / 100
      return `"${id}" lacks ${missing} frames of its recording: ${change} its sourceRange ${seconds} s ${direction}.`
    })
}

export function updateLayerTransition({ op: _, id, ...requested }: EditOf<'updateTransition'>): object {
  requireTransition(id)
  if (updateTransition(id, requested as Partial<Transition>).ok) return { id }
  // The rejected values are repeated in the message, since the command reports only that it
  // failed.
  const fields = Object.entries(requested).map(([field, value]) => `${field}=${JSON.stringify(value)}`)
  throw new Error(
    `updateTransition("${id}") was rejected: ${fields.join(', ')} — the transition is unchanged. Duration and alignment must fit the handles available on both clips.`,
  )
}

export function removeTransition({ id }: EditOf<'removeTransition'>): object {
  requireTransition(id)
  if (removeTransitions([id]).ok) return { id }
  throw new Error(`Transition "${id}" joins clips on a locked track. Unlock it first.`)
}

function requireTransition(id: string): void {
  if (!findTransition(id)) throw new Error(`id: transition "${id}" does not exist.`)
}
