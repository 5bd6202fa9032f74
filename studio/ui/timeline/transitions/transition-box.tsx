/*
 * Draws a transition as a box over the cut and lets its length be dragged at either edge. React
 * renders the box, but its place is written straight to the element's style, again on every change
 * of zoom. A press on an edge goes to startTransitionResize, which first settles the selection and
 * then, if the clips may be edited, runs a drag that previews each new length and commits or drops
 * it at the end.
 */
import './transition-box.css'
import { Blend } from 'lucide'
import { memo, type PointerEvent, useLayoutEffect, useRef } from 'react'
import { startPointerDrag } from '@/base/pointer-drag'
import { useStore } from '@/base/use-store'
import { refusesEdit } from '@/document/core/open-timeline'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { transitionDefinition } from '@/document/core/transition-catalogue'
import { TimelineZoomStore } from '@/document/core/zoom-store'
import type { TimelineItem, Transition } from '@/document/records'
import {
  beginTransitionDrag,
  dragTransition,
  endTransitionDrag,
  longestTransition,
  type TransitionDrag,
} from '@/editing/clips/transition-commands'
import type { Edge } from '@/editing/records'
import { transitionName } from '@/locales/catalogue-names'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { pixelsToFrame } from '../viewport/scale'
import { applyTransitionBox, transitionBoxGeometry } from './transition-geometry'

/**
 * A press that moves less than this only selects and begins no edit.
 */
const DRAG_THRESHOLD_PX = 3

const TransitionIcon = createIcon(Blend, 'TransitionIcon')

interface TransitionBoxProps {
  transition: Transition
  leftClip: TimelineItem
  rightClip: TimelineItem
}

/** Lies over the cut between two clips; a zoom moves it by its style. */
export const TransitionBox = memo(function TransitionBox({
  transition,
  leftClip,
  rightClip,
}: TransitionBoxProps) {
  const translate = useTranslate()
  const fps = useStore(useTimelineStore, (state) => state.fps)
  const isSelected = useStore(SelectionStore, (state) => state.selectedTransitionIds.includes(transition.id))
  const box = useRef<HTMLDivElement>(null)
  const { id, durationInFrames, alignment, presentation, presetName } = transition

  // A layout effect, so that the box has its place before the browser paints. Zooming goes through
  // the store's subscription and not through a render, which spares React the work for every box;
  // the returned function ends the subscription.
  useLayoutEffect(() => {
    const place = () => {
      const clips = { leftClip, rightClip, previewDuration: durationInFrames, alignment, fps }
      const { pixelsPerSecond } = TimelineZoomStore.getState()
      if (box.current) applyTransitionBox(box.current, transitionBoxGeometry(clips, pixelsPerSecond))
    }
    place()
    return TimelineZoomStore.subscribe((state, previous) => {
      if (state.pixelsPerSecond !== previous.pixelsPerSecond) place()
    })
  }, [leftClip, rightClip, durationInFrames, alignment, fps])

  const definition = transitionDefinition(presentation)
  // A preset's own name comes first, then the catalogue's, and a general word if the presentation
  // isn't in the catalogue.
  const name = presetName ?? (definition ? transitionName(definition) : translate('timeline.transition'))
  return (
    <div
      ref={box}
      className="quobrix-transition"
      data-transition-id={id}
      data-selected={isSelected}
      data-tooltip={name}
    >
      <TransitionIcon size={12} />
      {(['start', 'end'] as const).map((edge) => (
        <span
          key={edge}
          data-edge={edge}
          onPointerDown={(event) => startTransitionResize(event, transition, edge)}
        />
      ))}
    </div>
  )
})

/**
 * A press selects the transition, with Shift or Control more or less; dragged outwards, its half grows and the other
 * with it.
 */
function startTransitionResize(press: PointerEvent<HTMLElement>, transition: Transition, edge: Edge): void {
  if (press.button !== 0) return
  press.stopPropagation()
  const { selectedTransitionIds: ids, selectTransitions, selectTransition } = SelectionStore.getState()
  if (press.shiftKey || press.ctrlKey || press.metaKey) {
    // Filtering doubles as the test for being selected: if the list got shorter, the transition
    // was in it and is now taken out, otherwise it is added. With a and b selected, b leaves a,
    // and c gives a, b, c. No drag follows.
    const others = ids.filter((id) => id !== transition.id)
    selectTransitions(others.length < ids.length ? others : [...ids, transition.id])
    return
  }
  selectTransition(transition.id)
  const { leftClipId, rightClipId, alignment, durationInFrames } = transition
  // The part of the length that lies on the pressed side of the cut. At 0 that side has nothing to
  // drag, and the division below would fail.
  const share = edge === 'start' ? alignment : 1 - alignment
  if (share === 0 || refusesEdit([leftClipId, rightClipId])) return

  const longest = longestTransition(transition)
  let drag: TransitionDrag | null = null
  let frames = durationInFrames
  startPointerDrag(press, {
    move({ clientX }) {
      // Positive away from the cut on both sides: leftwards at the start edge, rightwards at the
      // end edge.
      const outwards = (clientX - press.clientX) * (edge === 'start' ? -1 : 1)
      // Counts only until the drag has begun; after that the pointer may come back to within the
      // threshold and shrink the change to nothing.
      if (!drag && Math.abs(outwards) < DRAG_THRESHOLD_PX) return
      drag ??= beginTransitionDrag([transition.id])
      // Dividing by the share keeps the edge under the pointer. With 30 frames, a share of 0.5 and
      // a pull worth 5 frames, the length becomes 40, of which this side gains 5. The next line
      // holds it between 1 frame and the longest allowed.
      const wanted = durationInFrames + Math.round(pixelsToFrame(outwards) / share)
      const next = Math.max(1, Math.min(longest, wanted))
      // Many moves round to the same frame; they need no new preview.
      if (next === frames) return
      frames = next
      dragTransition(drag, () => ({ durationInFrames: frames }))
    },
    end() {
      if (!drag) return
      // Back at the starting length there is nothing to write, so null is passed in place of a
      // change.
      endTransitionDrag(drag, frames === durationInFrames ? null : () => ({ durationInFrames: frames }))
      // Tells leave that the drag is already ended, so it isn't ended a second time with null.
      drag = null
    },
    leave() {
      if (drag) endTransitionDrag(drag, null)
    },
  })
}
