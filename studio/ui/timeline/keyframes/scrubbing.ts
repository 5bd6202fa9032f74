import { useEffect, useRef, useState } from 'react'
import { createMoveQueue } from '@/base/pointer-drag'

/** How far a scrub has come. */
interface ScrubState {
  lastPointerX: number
  lastPointerTimeMs: number
  lastCommittedFrame: number
  lastCommittedTimeMs: number
}

interface ScrubPlace {
  frame: number
  pointerX: number
  pixelsPerSecond: number
}

const LONGEST_INTERVAL_MS = 18
/** Slow pointers ask for every frame, quick ones for fewer. */
const INTERVAL_MS_PER_SPEED = 4
/** Where a pixel is many frames, each move asks for another picture. */
const FULL_DETAIL_PIXELS_PER_SECOND = 100
const COARSE_INTERVAL_MS = 8

/** At most one call an animation frame, with the last value. */
export function useRafQueue<Value>(callback: (value: Value) => void) {
  const latest = useRef(callback)
  latest.current = callback
  const [queue] = useState(() => createMoveQueue<Value>((value) => latest.current(value)))
  useEffect(() => queue.cancel, [queue])
  return { queue: queue.queue, flushNow: queue.flush, cancel: queue.cancel }
}

/** The playhead follows the pointer as fast as pictures can be asked for. */
export function useScrubQueue(scrub: (frame: number) => void) {
  const state = useRef<ScrubState | null>(null)
  const isForced = useRef(false)
  const { queue, flushNow, cancel } = useRafQueue<ScrubPlace>(({ frame, pointerX, pixelsPerSecond }) => {
    const isDue =
      state.current === null ||
      shouldCommitScrubFrame({
        state: state.current,
        pointerX,
        targetFrame: frame,
        pixelsPerSecond,
        nowMs: performance.now(),
      })
    if (isDue || isForced.current) scrub(frame)
  })
  return {
    startScrub({ pointerX, frame }: { pointerX: number; frame: number }) {
      cancel()
      const nowMs = performance.now()
      state.current = {
        lastPointerX: pointerX,
        lastPointerTimeMs: nowMs,
        lastCommittedFrame: Math.round(frame),
        lastCommittedTimeMs: nowMs,
      }
      scrub(frame)
    },
    queueScrub: queue,
    flushPendingScrub(force: boolean) {
      isForced.current = force
      flushNow()
      isForced.current = false
    },
    cancelPendingScrub: cancel,
  }
}

/** Updates the state, too. */
export function shouldCommitScrubFrame({
  state,
  pointerX,
  targetFrame,
  pixelsPerSecond,
  nowMs,
}: {
  state: ScrubState
  pointerX: number
  targetFrame: number
  pixelsPerSecond: number
  nowMs: number
}): boolean {
  const frame = Math.round(targetFrame)
  const speed = Math.abs(pointerX - state.lastPointerX) / Math.max(1, nowMs - state.lastPointerTimeMs)
  state.lastPointerX = pointerX
  state.lastPointerTimeMs = nowMs
  if (frame === state.lastCommittedFrame) return false
  const coarseness = Math.max(0, 1 - pixelsPerSecond / FULL_DETAIL_PIXELS_PER_SECOND)
  const interval = Math.min(
    LONGEST_INTERVAL_MS,
    speed * INTERVAL_MS_PER_SPEED + coarseness * COARSE_INTERVAL_MS,
  )
  if (nowMs - state.lastCommittedTimeMs < interval) return false
  state.lastCommittedFrame = frame
  state.lastCommittedTimeMs = nowMs
  return true
}
