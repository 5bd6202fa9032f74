import { useEffect, useState } from 'react'
import { PlaybackStore } from '@/document/core/playback-store'
import { interactionModeOf, shownFrameOf } from './interaction'
import { PreviewCaptureStore } from './preview-capture-store'

/** A picture that is late by less is not worth a sign. */
const PATIENCE_MS = 400
/** While pictures still come, the sign waits longer: the preview is only slow. */
const MOVING_PATIENCE_MS = 1000
/** Playing runs a little ahead of its pictures. */
const PLAYING_LAG_FRAMES = 6

/** True while the picture stays behind the playhead long enough for a person to wonder. */
export function usePreviewSyncIndicator(isEnabled: boolean): boolean {
  const [isShown, setShown] = useState(false)
  useEffect(() => {
    if (!isEnabled) return
    let displayedAt = performance.now()
    let lagStart: number | null = null
    let timer: ReturnType<typeof setTimeout> | undefined
    const check = () => {
      clearTimeout(timer)
      if (!lagsBehind()) {
        lagStart = null
        setShown(false)
        return
      }
      const now = performance.now()
      lagStart ??= now
      const showsPictures = PreviewCaptureStore.getState().displayedFrame !== null
      const showAt = Math.max(
        lagStart + (showsPictures ? MOVING_PATIENCE_MS : PATIENCE_MS),
        displayedAt + PATIENCE_MS,
      )
      if (now >= showAt) setShown(true)
      else timer = setTimeout(check, showAt - now)
    }
    const unsubscribe = [
      PreviewCaptureStore.subscribe(({ displayedFrame }, previous) => {
        if (displayedFrame === previous.displayedFrame) return
        displayedAt = performance.now()
        check()
      }),
      PlaybackStore.subscribe(check),
    ]
    check()
    return () => {
      clearTimeout(timer)
      for (const end of unsubscribe) end()
      setShown(false)
    }
  }, [isEnabled])
  return isShown
}

function lagsBehind(): boolean {
  const { displayedFrame } = PreviewCaptureStore.getState()
  const playhead = PlaybackStore.getState()
  if (displayedFrame === null) return true
  const distance = Math.abs(displayedFrame - shownFrameOf(playhead))
  return distance > (interactionModeOf(playhead) === 'playing' ? PLAYING_LAG_FRAMES : 0)
}
