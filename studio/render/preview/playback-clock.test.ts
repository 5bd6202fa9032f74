/*
 * Drives a playback clock with fake timers and checks the frames and events that come out. The
 * audio context is mocked as null at first, so time comes from the page's timer; tests of sound
 * return an object instead, whose `currentTime` they move themselves. Since the clock reads the
 * context anew at each step, a test can change source or state in the middle of playing.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { playbackAudioContext } from '@/audio/playback/playback-graph'
import { type ClockEvent, PlaybackClock, type PlaybackClockOptions } from './playback-clock'

// Vitest lifts this above the imports, so the clock gets the mocked function too.
vi.mock('@/audio/playback/playback-graph', () => ({ playbackAudioContext: vi.fn(() => null) }))

const FRAME_MS = 100
const EVENTS: ClockEvent[] = ['framechange', 'play', 'pause', 'seek', 'ratechange', 'ended', 'timeupdate']

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  // The mocked answer would otherwise outlast its test and put the next clock on a sound that
  // stands still.
  vi.mocked(playbackAudioContext).mockReturnValue(null)
})

/** Ten frames a second; `log` tells each event with the frame that the clock stood on. */
function openClock(options: Partial<PlaybackClockOptions> = {}) {
  const clock = new PlaybackClock({ fps: 10, durationInFrames: 5, ...options })
  const log: string[] = []
  for (const name of EVENTS) clock.addEventListener(name, () => log.push(`${name} ${clock.currentFrame}`))
  return { clock, log }
}

const play = (clock: PlaybackClock, frames: number) => {
  clock.play()
  // The clock looks at the time only in steps of about 16 ms, so the extra 20 ms let one step fall
  // behind the last frame's moment.
  vi.advanceTimersByTime(frames * FRAME_MS + 20)
}

it('tells each frame, stops on the last one and begins anew', () => {
  const onEnded = vi.fn()
  const { clock, log } = openClock({ onEnded, initialFrame: 2 })
  play(clock, 5)
  // Frame 4 comes twice: once when it is reached, and again from the end, when frame 5 would be
  // due and the clock settles on the last one.
  expect(log.filter((event) => !event.startsWith('timeupdate'))).toEqual([
    'play 2',
    'framechange 3',
    'framechange 4',
    'framechange 4',
    'ended 4',
  ])
  expect([clock.isPlaying, onEnded.mock.calls.length]).toEqual([false, 1])
  log.length = 0
  clock.play()
  // Standing on the last frame, `play` goes back to the first before it tells its event.
  expect(log).toEqual(['play 0'])
})

it('plays backwards from the first frame on from the end, rounding up', () => {
  const { clock } = openClock()
  clock.playbackRate = -1
  clock.play()
  expect(clock.currentFrame).toBe(4)
  vi.advanceTimersByTime(50)
  // After 50 ms the position is 3.5, which rounds up to 4 when playing backward; after 120 ms it
  // is 2.8, which gives 3.
  expect(clock.currentFrame).toBe(4)
  vi.advanceTimersByTime(70)
  expect(clock.currentFrame).toBe(3)
})

it('loops within its range, and counts from the wrap', () => {
  const { clock, log } = openClock({ loop: true, initialFrame: 1 })
  clock.setInPoint(1)
  // The out point is not played itself, so the range is 1 to 3 and the step that finds frame 4
  // wraps to 1.
  clock.setOutPoint(4)
  play(clock, 4)
  expect(log.filter((event) => event.startsWith('frame'))).toEqual([
    'framechange 2',
    'framechange 3',
    'framechange 1',
    'framechange 2',
  ])
})

it('keeps its place between two frames when the rate changes', () => {
  const { clock } = openClock({ durationInFrames: 100 })
  play(clock, 10)
  vi.advanceTimersByTime(50)
  clock.playbackRate = 2
  vi.advanceTimersByTime(40)
  // The rate changes at position 10.7, and 40 ms at double speed add 0.8, which makes 11.5.
  // Starting again from the whole frame 10 would give only 10.8.
  expect(clock.currentFrame).toBe(11)
})

it('tells the time no more often than every 250 ms', () => {
  const { clock, log } = openClock({ durationInFrames: 100 })
  play(clock, 20)
  const updates = log.filter((event) => event.startsWith('timeupdate'))
  expect(updates.length).toBeGreaterThan(5)
  // The first may come at once, as the last update counts from 0; 2020 ms then have room for eight
  // more.
  expect(updates.length).toBeLessThanOrEqual(9)
})

it('goes by the sound while that runs, without a jump on the way there and back', () => {
  const { clock } = openClock({ durationInFrames: 1000 })
  play(clock, 10)
  expect(clock.currentFrame).toBe(10)
  const context = { state: 'running', currentTime: 0.5 } as { state: AudioContextState; currentTime: number }
  vi.mocked(playbackAudioContext).mockReturnValue(context as AudioContext)
  vi.advanceTimersByTime(1000)
  // The sound has taken over but stands at 0.5 s, so the frame waits however long the page's timer
  // runs.
  expect(clock.currentFrame).toBe(10)
  context.currentTime = 1
  vi.advanceTimersByTime(20)
  // Half a second more of sound is five frames.
  expect(clock.currentFrame).toBe(15)
  context.currentTime = 0.2
  vi.advanceTimersByTime(500)
  // A sound that falls back does not take the clock with it; the latest time is held.
  expect(clock.currentFrame).toBe(15)
  context.state = 'suspended'
  vi.advanceTimersByTime(120)
  // Without running sound the page's timer goes on from the held time, and 120 ms bring one more
  // frame.
  expect(clock.currentFrame).toBe(16)
})

it('shows each frame when its sound is heard, however late that is', () => {
  // Latencies of 240 ms less the 40 ms that a picture takes leave a delay of 200 ms, so the sound
  // runs two frames ahead.
  const context = { state: 'running', currentTime: 7, baseLatency: 0.01, outputLatency: 0.23 }
  vi.mocked(playbackAudioContext).mockReturnValue(context as AudioContext)
  const { clock } = openClock({ durationInFrames: 100, initialFrame: 10 })
  const frames = [0.01, 0.15, 0.31, 0.45].map((seconds) => {
    if (!clock.isPlaying) clock.play()
    context.currentTime = 7 + seconds
    vi.advanceTimersByTime(20)
    return [clock.soundFrame, clock.currentFrame]
  })
  expect(frames).toEqual([
    [10, 10],
    [11, 10],
    [13, 11],
    [14, 12],
  ])
  clock.seekToFrame(50)
  expect(clock.soundFrame).toBe(50)
  context.currentTime += 0.35
  vi.advanceTimersByTime(20)
  // A seek begins a new stretch with the same delay: 350 ms later the sound is at 53.5 and the
  // picture at 51.5.
  expect([clock.soundFrame, clock.currentFrame]).toEqual([53, 51])
})

it('steps evenly though the time of the sound comes in leaps', () => {
  const STEP_MS = 16
  const LEAP_SECONDS = 0.023
  const begin = performance.now()
  const context = {
    state: 'running',
    get currentTime() {
      const seconds = (performance.now() - begin) / 1000
      // Rounds down to whole leaps: 50 ms into the test it still tells 46 ms.
      return Math.floor(seconds / LEAP_SECONDS) * LEAP_SECONDS
    },
  }
  vi.mocked(playbackAudioContext).mockReturnValue(context as AudioContext)
  const { clock } = openClock({ fps: 1000 / STEP_MS, durationInFrames: 1000 })
  clock.play()
  let uneven = 0
  for (let step = 0; step < 500; step++) {
    const before = clock.currentFrame
    vi.advanceTimersByTime(STEP_MS)
    if (clock.currentFrame !== before + 1) uneven++
  }
  // A few are allowed, since the small corrections towards the sound can carry a step over a
  // frame's edge.
  expect(uneven).toBeLessThan(5)
  // Even steps alone would not do: after 500 of them the clock must still be with the sound.
  expect(Math.abs(clock.currentFrame - 500)).toBeLessThan(3)
})
