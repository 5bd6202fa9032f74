/*
 * Wraps an audio element as a player for one stretch of a sound. The element's own play and pause
 * events set `isPlaying`, and that starts or stops a loop that follows the position on each frame
 * and pauses at the end of the stretch.
 */
import { useEffect, useRef, useState } from 'react'

export interface SoundPlayer {
  isPlaying: boolean
  /** Seconds. */
  position: number
  toggle(): void
  seek(seconds: number): void
}

/** Plays a stretch of a sound, from its start again once it is over. Another sound ends it. */
export function useSoundPlayer(sound: Blob, range: { start: number; end: number }): SoundPlayer {
  const player = useRef<HTMLAudioElement>(null!)
  const [isPlaying, setPlaying] = useState(false)
  const [position, setPosition] = useState(range.start)
  const { start, end } = range
  useEffect(() => {
    const element = new Audio(URL.createObjectURL(sound))
    player.current = element
    element.onplay = () => setPlaying(true)
    element.onpause = () => setPlaying(false)
    setPosition(0)
    return () => {
      element.pause()
      URL.revokeObjectURL(element.src)
    }
  }, [sound])
  useEffect(() => {
    if (!isPlaying) return
    let frame = requestAnimationFrame(function follow() {
      const { currentTime } = player.current
      // A frame can come late: at 5.01 s with an end of 5, the position shows 5.
      setPosition(Math.min(currentTime, end))
      if (currentTime >= end) player.current.pause()
      else frame = requestAnimationFrame(follow)
    })
    return () => cancelAnimationFrame(frame)
  }, [isPlaying, end])
  const seek = (seconds: number) => {
    player.current.currentTime = seconds
    setPosition(seconds)
  }
  return {
    isPlaying,
    position,
    seek,
    toggle() {
      const element = player.current
      if (!element.paused) return element.pause()
      // Starts over when the element stands outside the stretch or within 0.01 s of its end. For 2
      // to 5 s, a press at 4.995 goes back to 2.
      if (element.currentTime < start || element.currentTime >= end - 0.01) seek(start)
      // The play event may have come before the refusal, so the state is set back here.
      void element.play().catch(() => setPlaying(false))
    },
  }
}
