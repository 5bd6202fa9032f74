/*
 * Spreads the first drawing of many clips over several frames. Each render admits a share of those
 * not yet drawn and asks for another render until none is held back.
 */
import { useEffect, useLayoutEffect, useReducer, useRef } from 'react'
import { itemEnd } from '@/document/core/item-rules'
import type { TimelineItem } from '@/document/records'
import type { FrameRange } from '@/editing/records'

/** Of all lanes together; more would show as a hitch. */
const NEW_CLIPS_A_FRAME = 24

/** Lets new clips into a lane a few a frame, from the middle of the view outwards. */
export function useGradualClips(
  clips: readonly TimelineItem[],
  shown: FrameRange,
  laneCount: number,
): readonly TimelineItem[] {
  const drawnIds = useRef<ReadonlySet<string>>(new Set())
  const [, drawMore] = useReducer((count: number) => count + 1, 0)
  // Five lanes get round(4.8) = 5 each; thirty would get 1, so the floor of 2 applies.
  const share = Math.max(2, Math.round(NEW_CLIPS_A_FRAME / laneCount))
  const waiting = clips.filter((clip) => !drawnIds.current.has(clip.id))
  // The nearest stand at the end: of 10 waiting with a share of 4, the first 6 are held back.
  const left = waiting.length > share ? farthestFirst(waiting, shown).slice(0, -share) : []
  const drawn = left.length > 0 ? clips.filter((clip) => !left.includes(clip)) : clips

  useLayoutEffect(() => {
    drawnIds.current = new Set(drawn.map((clip) => clip.id))
  }, [drawn])
  useEffect(() => {
    if (drawn === clips) return
    const request = requestAnimationFrame(drawMore)
    return () => cancelAnimationFrame(request)
  }, [drawn, clips])
  return drawn
}

function farthestFirst(clips: readonly TimelineItem[], { start, end }: FrameRange): TimelineItem[] {
  const middle = (start + end) / 2
  // Negative when the clip covers the middle, which ranks it nearest.
  const distance = (clip: TimelineItem) => Math.max(clip.from - middle, middle - itemEnd(clip))
  return clips.toSorted((a, b) => distance(b) - distance(a))
}
