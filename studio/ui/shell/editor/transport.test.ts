/*
 * Runs the transport commands through the transportHotkeys table and reads the results from
 * PlaybackStore. The store lives on between commands, so each expected value builds on the ones
 * before it.
 */
import { expect, test } from 'vitest'
import { PlaybackStore } from '@/document/core/playback-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { transportHotkeys } from './transport'

const at = () => PlaybackStore.getState().currentFrame

test('the playhead goes by frames, seconds and cuts, and never before the start', () => {
  // The clips share the cut at 40, which must be visited once; past the last cut at 60 the
  // playhead stays.
  fillTimeline({ items: [makeClip('a', 'V1', 10, 40), makeClip('b', 'V1', 40, 60)], fps: 25 })
  const visited = (['NEXT_CUT', 'NEXT_CUT', 'NEXT_CUT', 'NEXT_CUT', 'PREVIOUS_CUT'] as const).map(
    (command) => {
      transportHotkeys[command]!()
      return at()
    },
  )
  expect(visited).toEqual([10, 40, 60, 60, 40])
  // At 25 fps two jumps from 40 lead to 15 and then to -10, which has to end as 0.
  transportHotkeys.JUMP_BACKWARD!()
  transportHotkeys.JUMP_BACKWARD!()
  expect(at()).toBe(0)
  transportHotkeys.GO_TO_END!()
  transportHotkeys.PREVIOUS_FRAME!()
  expect(at()).toBe(59)
})

test('shuttling gets faster with each press and turns round at the usual speed', () => {
  const rates = (
    ['FORWARD', 'FORWARD', 'FORWARD', 'FORWARD', 'FORWARD', 'BACKWARD', 'BACKWARD'] as const
  ).map((way) => {
    transportHotkeys[`SHUTTLE_${way}`]!()
    return PlaybackStore.getState().playbackRate
  })
  expect(rates).toEqual([1, 2, 4, 8, 8, -1, -2])
  transportHotkeys.SHUTTLE_STOP!()
  transportHotkeys.PLAY_PAUSE!()
  expect(PlaybackStore.getState()).toMatchObject({ isPlaying: true, playbackRate: 1 })
  // Leaves the shared store paused.
  transportHotkeys.PLAY_PAUSE!()
})
