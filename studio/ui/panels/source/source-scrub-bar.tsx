/*
 * Draws the length of a medium as a slider and turns a press or drag on it into a seek. The marks
 * come from the store and are rendered; the position comes from the clock around it and is written
 * into the elements frame by frame. The pointer takes the way back, from a place on the bar to a
 * frame, for which the clock is paused and moved.
 */
import type { PointerEvent } from 'react'
import { useElement } from '@/base/use-element'
import { useStore } from '@/base/use-store'
import { usePlaybackClock } from '@/render/preview/player-context'
import { SourceMonitorStore } from '@/render/preview/source-monitor-store'
import { startPointerDrag } from '@/ui/kit/pointer-drag'
import { useTranslate } from '@/ui/kit/use-translate'
import { useEachFrame } from './follow-clock'
import { goToSourceFrame } from './source-transport'

/** The length of the medium with its marked range. The monitor's keys move the playhead. */
export function SourceScrubBar({ frames }: { frames: number }) {
  const translate = useTranslate()
  const clock = usePlaybackClock()
  const bar = useElement<HTMLDivElement>()
  const playhead = useElement<HTMLSpanElement>()
  const { inPoint, outPoint } = useStore(SourceMonitorStore, (state) => state)
  // With 30 frames, marks of 10 and 15 give a range that begins at a third of the bar and is a
  // sixth of it wide.
  const [start, end] = [inPoint ?? 0, outPoint ?? frames]
  const percent = (frame: number) => `${(100 * frame) / frames}%`

  useEachFrame((frame) => {
    bar.current.ariaValueNow = String(frame)
    playhead.current.style.left = percent(frame)
  })
  const scrub = (press: PointerEvent<HTMLElement>) => {
    if (press.button !== 0) return
    // Measured once at the press, and the whole drag is reckoned against it.
    const { left, width } = press.currentTarget.getBoundingClientRect()
    // Halfway along a bar of 30 frames is frame 15; rounding down gives each frame an equal
    // stretch.
    const goTo = ({ clientX }: { clientX: number }) =>
      goToSourceFrame(clock, Math.floor(((clientX - left) / width) * frames))
    goTo(press)
    startPointerDrag(press, { move: goTo, end() {}, cancel() {} })
  }
  return (
    <div
      ref={bar}
      className="quobrix-source-scrub-bar"
      role="slider"
      tabIndex={0}
      aria-label={translate('player.position')}
      aria-valuemin={0}
      aria-valuemax={frames - 1}
      aria-valuenow={0}
      onPointerDown={scrub}
    >
      <span
        className="quobrix-source-range"
        data-marked={inPoint !== null || outPoint !== null || undefined}
        style={{ left: percent(start), width: percent(end - start) }}
      />
      <span ref={playhead} className="quobrix-source-playhead" />
    </div>
  )
}
