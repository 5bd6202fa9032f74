import { useEffect } from 'react'
import { clampUnit } from '@/base/clamp'
import { parentOf } from '@/base/known-elements'
import { useElement } from '@/base/use-element'
import { PlaybackStore } from '@/document/core/playback-store'

/** A short timeline is laid out as if it had as many frames. */
export const SHORTEST_RULER = 300

interface NavigatorPlayheadProps {
  /** px before the first frame. */
  labelWidth: number
  maxFrame: number
}

/** Moves with every frame that plays, so it moves itself. */
export function NavigatorPlayhead({ labelWidth, maxFrame }: NavigatorPlayheadProps) {
  const line = useElement<HTMLElement>()
  useEffect(() => {
    const { style } = line.current
    const container = parentOf(line.current)
    let { clientWidth } = container
    const place = () => {
      const { previewFrame, currentFrame } = PlaybackStore.getState()
      const frame = previewFrame ?? currentFrame
      const share = clampUnit(frame / Math.max(SHORTEST_RULER, maxFrame, frame + 1))
      const x = Math.round(labelWidth + Math.max(0, clientWidth - labelWidth) * share)
      style.transform = `translateX(${x}px)`
    }
    const observer = new ResizeObserver(() => {
      clientWidth = container.clientWidth
      place()
    })
    observer.observe(container)
    place()
    const stopFollowing = PlaybackStore.subscribe(place)
    return () => {
      observer.disconnect()
      stopFollowing()
    }
  }, [labelWidth, maxFrame])
  return <i ref={line} className="quobrix-navigator-playhead" aria-hidden="true" />
}
