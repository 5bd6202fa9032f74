/*
 * The line shows a clip's volume and lets it be dragged or, by a double click, set to 0 dB. It
 * reacts once the pointer has rested on it or while the clip is being edited. A drag puts trial
 * values and a live gain over the clip without touching the document; letting go writes the volume
 * at the playhead, and leaving the drag clears both.
 */
import { type PointerEvent, useEffect, useRef, useState } from 'react'
import { parentOf } from '@/base/known-elements'
import { HistoryStore } from '@/document/core/history'
import { setItemGainOverrides } from '@/document/core/live-gains'
import { PlaybackStore } from '@/document/core/playback-store'
import type { TimelineItem } from '@/document/records'
import { writePropertyAtFrame } from '@/editing/keys/property-writer'
import { useTranslate } from '@/ui/kit/use-translate'
import { guardClick } from './click-guard'
import { startEditDrag } from './edit-drag'
import { endTrial, tryValues } from './tried-values'

const LOUDEST_DB = 12

const QUIETEST_DB = -60

const GAIN_OWNER = 'clip-volume-line'

/** Until the pointer has rested on the line, presses are meant for the clip. */
const HOVER_DELAY_MS = 180

/** The clip's volume as a line across its waveform. */
export function VolumeLine({ item, isEditing }: { item: TimelineItem; isEditing: boolean }) {
  const translate = useTranslate()
  const [isHeld, setIsHeld] = useState(false)
  const resting = useRef<ReturnType<typeof setTimeout>>(undefined)
  // A timer still running when the line goes away would otherwise set state on a component that is
  // no longer there.
  useEffect(() => () => clearTimeout(resting.current), [])
  const volume = item.volume ?? 0
  const isActive = isHeld || isEditing

  const leave = () => {
    clearTimeout(resting.current)
    setIsHeld(false)
  }
  const press = (event: PointerEvent<HTMLElement>) => {
    // An inactive line lets the press bubble on to the clip beneath, so the clip can still be
    // grabbed there.
    if (!isActive || event.button !== 0) return
    event.stopPropagation()
    guardClick(event.nativeEvent, event.currentTarget)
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
      onDoubleClick={(event) => {
        event.stopPropagation()
        if (isActive) setVolume(item, 0)
      }}
    />
  )
}

/** From the top of the row; loud levels lie further apart than quiet ones. */
function volumeLineY(db: number): number {
  // Levels outside the range sit at its ends. For -24 dB, halfway between -60 and 12, the height
  // is 0.5 squared, so the line lies at 75 percent from the top.
  const held = Math.max(QUIETEST_DB, Math.min(LOUDEST_DB, db))
  return 100 * (1 - ((held - QUIETEST_DB) / (LOUDEST_DB - QUIETEST_DB)) ** 2)
}

/**
 * The inverse of volumeLineY, rounded to a tenth of a decibel: 75 percent gives a height of 0.25,
 * its root 0.5, and so -24 dB. Change both together, or the line jumps when grabbed.
 */
function volumeAtLine(percent: number): number {
  const height = Math.max(0, Math.min(1, 1 - percent / 100))
  return Math.round((QUIETEST_DB + (LOUDEST_DB - QUIETEST_DB) * Math.sqrt(height)) * 10) / 10
}

/** The clip sounds with the new volume at once. */
function startVolumeDrag(press: PointerEvent, item: TimelineItem, shownDb: number): void {
  const row = parentOf(press.currentTarget).getBoundingClientRect()
  const startY = volumeLineY(shownDb)
  let volume = shownDb
  startEditDrag(press, {
    show(_frames, { clientY }) {
      volume = volumeAtLine(startY + (100 * (clientY - press.clientY)) / row.height)
      tryValues(item.id, { volume })
      // The gain is relative to the volume at the press: going from -6 to 0 dB gives about 2. A
      // gain of 1 in leave() therefore means no change.
      setItemGainOverrides(GAIN_OWNER, [{ itemId: item.id, gain: 10 ** ((volume - shownDb) / 20) }])
    },
    commit: () => setVolume(item, volume),
    leave() {
      setItemGainOverrides(GAIN_OWNER, [{ itemId: item.id, gain: 1 }])
      endTrial(item.id)
    },
  })
}

function setVolume(item: TimelineItem, db: number): void {
  const { currentFrame } = PlaybackStore.getState()
  HistoryStore.getState().group({ type: 'SET_PROPERTY' }, () =>
    writePropertyAtFrame(item, 'volume', db, currentFrame),
  )
}
