/*
 * Turns a press on an edge of a transition into a selection and, once the pointer has moved far
 * enough, into a change of its duration. Moves update one running drag with the latest duration;
 * letting go ends it with that value, leaving ends it with null.
 */
import type { PointerEvent } from 'react'
import { refusesEdit } from '@/document/core/open-timeline'
import { SelectionStore } from '@/document/core/selection-store'
import type { Transition } from '@/document/records'
import {
  beginTransitionDrag,
  dragTransition,
  endTransitionDrag,
  longestTransition,
  type TransitionDrag,
} from '@/editing/clips/transition-commands'
import { startTimelineDrag } from '@/editing/interaction/drag-session'
import type { Edge } from '@/editing/records'
import { pixelsToFrame } from '../viewport/scale'

const DRAG_THRESHOLD_PX = 3

/**
 * A press selects the transition, with Shift or Control more or less; dragged outwards, its half grows and the other
 * with it.
 */
export function startTransitionResize(
  press: PointerEvent<HTMLElement>,
  transition: Transition,
  edge: Edge,
): void {
  if (press.button !== 0) return
  press.stopPropagation()
  const { selectedTransitionIds: ids, selectTransitions, selectTransition } = SelectionStore.getState()
  if (press.shiftKey || press.ctrlKey || press.metaKey) {
    const others = ids.filter((id) => id !== transition.id)
    // If the filter removed nothing, the transition was not selected yet and is added.
    selectTransitions(others.length < ids.length ? others : [...ids, transition.id])
    return
  }
  selectTransition(transition.id)
  const { leftClipId, rightClipId, alignment, durationInFrames } = transition
  // The part of the duration on the dragged side of the cut. At 0 that edge lies on the cut, and
  // the division below would fail.
  const share = edge === 'start' ? alignment : 1 - alignment
  if (share === 0 || refusesEdit([leftClipId, rightClipId])) return

  const longest = longestTransition(transition)
  let drag: TransitionDrag | null = null
  let frames = durationInFrames
  startTimelineDrag(press.pointerId, {
    move({ clientX }) {
      const outwards = (clientX - press.clientX) * (edge === 'start' ? -1 : 1)
      // The threshold counts only until the drag begins; after that, moves back towards the press
      // still apply.
      if (!drag && Math.abs(outwards) < DRAG_THRESHOLD_PX) return
      drag ??= beginTransitionDrag([transition.id])
      // The edge stays under the pointer: with a share of 0.5, 10 frames outwards add 20 to the
      // duration.
      const wanted = durationInFrames + Math.round(pixelsToFrame(outwards) / share)
      const next = Math.max(1, Math.min(longest, wanted))
      if (next === frames) return
      frames = next
      dragTransition(drag, () => ({ durationInFrames: frames }))
    },
    end() {
      if (!drag) return
      // Back at the first duration there is nothing to change, so it ends as an abandoned drag
      // does.
      endTransitionDrag(drag, frames === durationInFrames ? null : () => ({ durationInFrames: frames }))
      drag = null
    },
    leave() {
      if (drag) endTransitionDrag(drag, null)
    },
  })
}
