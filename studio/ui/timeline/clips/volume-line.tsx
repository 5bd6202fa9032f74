import { type PointerEvent, useEffect, useRef, useState } from 'react'
import type { TimelineItem } from '@/document/records'
import { useTranslate } from '@/ui/kit/use-translate'
import { setVolume, startVolumeDrag, volumeLineY } from './volume-drag'

/** Until the pointer has rested on the line, presses are meant for the clip. */
const HOVER_DELAY_MS = 180

/** The clip's volume as a line across its waveform. */
export function VolumeLine({ item, isEditing }: { item: TimelineItem; isEditing: boolean }) {
  const translate = useTranslate()
  const [isHeld, setIsHeld] = useState(false)
  const resting = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(resting.current), [])
  const volume = item.volume ?? 0
  const isActive = isHeld || isEditing

  const leave = () => {
    clearTimeout(resting.current)
    setIsHeld(false)
  }
  const press = (event: PointerEvent<HTMLElement>) => {
    if (!isActive || event.button !== 0) return
    event.stopPropagation()
    startVolumeDrag(event, item, volume)
  }
  return (
    <button
      type="button"
      tabIndex={-1}
      className="quobrix-volume-line"
      data-active={isActive || undefined}
      aria-label={translate('timeline.volumeControl.adjustClipVolume')}
      style={{ top: `var(--timeline-audio-volume-line-y, ${volumeLineY(volume)}%)` }}
      onPointerEnter={() => {
        resting.current = setTimeout(() => setIsHeld(true), HOVER_DELAY_MS)
      }}
      onPointerLeave={leave}
      onPointerDown={press}
      onClick={(event) => isActive && event.stopPropagation()}
      onDoubleClick={(event) => {
        event.stopPropagation()
        if (isActive) setVolume(item, 0)
      }}
    />
  )
}
