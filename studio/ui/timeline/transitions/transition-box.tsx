import { Blend } from 'lucide'
import { memo, useLayoutEffect, useRef } from 'react'
import { useStore } from '@/base/use-store'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { transitionDefinition } from '@/document/core/transition-catalogue'
import { TimelineZoomStore } from '@/document/core/zoom-store'
import type { TimelineItem, Transition } from '@/document/records'
import { transitionName } from '@/locales/catalogue-names'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import './transition-box.css'
import { applyTransitionBox, transitionBoxGeometry } from './transition-geometry'
import { startTransitionResize } from './transition-resize'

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
