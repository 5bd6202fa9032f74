import { useEffect, useState } from 'react'

/** Frames of the film that a tile plays, at 30 a second. */
export const TILE_FILM_FRAMES = 60
const FPS = 30
/** The last frame stays for a moment before the film begins again. */
const HELD_FRAMES = 18

/** The frame to show while a tile plays; null while it rests. */
export function useHoverClock(isPlaying: boolean): number | null {
  const [frame, setFrame] = useState<number | null>(null)
  useEffect(() => {
    if (!isPlaying || matchMedia('(prefers-reduced-motion: reduce)').matches) return
    let start: number | undefined
    let request = requestAnimationFrame(function step(now) {
      start ??= now
      const passed = Math.floor(((now - start) / 1000) * FPS)
      setFrame(Math.min(passed % (TILE_FILM_FRAMES + HELD_FRAMES), TILE_FILM_FRAMES - 1))
      request = requestAnimationFrame(step)
    })
    return () => {
      cancelAnimationFrame(request)
      setFrame(null)
    }
  }, [isPlaying])
  return frame
}
