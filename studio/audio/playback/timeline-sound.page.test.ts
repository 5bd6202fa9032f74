/*
 * Runs `playTimelineSound` on the page's real stores and running audio context, with a clock moved
 * by hand. A worklet beside the output reports when a beep begins in the context's seconds, the
 * same scale in which `atOneTime` notes when the clock was told something, so the two can be
 * subtracted. Context, listener and the list of beeps are shared by the tests; clock, timeline and
 * sound are made anew before each and the sound is ended after it.
 */
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { patchItem } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { fillTimeline } from '@/document/core/timeline-fixture'
import type { TimelineItem } from '@/document/records'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import { getDecodedAudioWindow, releasePreviewAudio } from '../decode/preview-audio'
import { soundClip } from '../mixdown/mix-fixture'
import { sine, TEST_RATE } from '../signals-fixture'
import { outputLevels, playbackOutput } from './playback-graph'
import { playTimelineSound } from './timeline-sound'

const FPS = 30

/** Tells when a beep begins, however late the page looks. */
const BEEP_LISTENER = `registerProcessor('beep-listener', class extends AudioWorkletProcessor {
  loudAt = -1
  process([[samples = []]]) {
    const first = samples.findIndex((sample) => Math.abs(sample) > 0.1)
    if (first < 0) return true
    if (currentTime > this.loudAt + 0.1) this.port.postMessage(currentTime + first / sampleRate)
    this.loudAt = currentTime
    return true
  }
})`

/** A clock that is only told what happens; its time is the context's. */
function makeClock() {
  // One listener per name is kept; a second one for the same name would replace the first.
  const listeners = new Map<string, () => void>()
  return {
    fps: FPS,
    isPlaying: false,
    playbackRate: 1,
    currentFrame: 0,
    addEventListener: (name: string, listener: () => void) => void listeners.set(name, listener),
    removeEventListener: (name: string) => void listeners.delete(name),
    // Changes nothing on the clock itself, so a test sets frame and rate before it emits.
    emit: (name: string) => listeners.get(name)?.(),
  }
}

const output = playbackOutput()!
const { context } = output
const beeps: number[] = []

const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds))

/** The context's second of the work; repeats it when that has moved on meanwhile. */
function atOneTime(work: () => void): number {
  // The work may run more than once, so it must be something that can be repeated, as a start that
  // replaces the one before.
  for (;;) {
    const time = context.currentTime
    work()
    if (context.currentTime === time) return time
  }
}

/** The context's second. */
const nextBeep = () =>
  vi.waitFor(() => {
    expect(beeps).not.toEqual([])
    return beeps[0]!
  })

beforeAll(async () => {
  await context.audioWorklet.addModule(
    URL.createObjectURL(new Blob([BEEP_LISTENER], { type: 'text/javascript' })),
  )
  const listener = new AudioWorkletNode(context, 'beep-listener')
  listener.port.onmessage = ({ data }) => beeps.push(data)
  // The listener writes no output, so its path to the destination adds no sound.
  output.input.connect(listener).connect(context.destination)
})

let clock: ReturnType<typeof makeClock>
let endSound = () => {}

beforeEach(async () => {
  await context.resume()
  const sound = new Float32Array(4 * TEST_RATE)
  sound.set(sine(1000, -3, 1), 2 * TEST_RATE)
  const clip = soundClip('beep', sound)
  const file = await (await fetch(clip.src!)).blob()
  const src = mediaBlobUrls.acquire(clip.mediaId!, file)
  fillTimeline({ items: [{ ...clip, src }], fps: FPS })
  // Decoded beforehand, so that the wait for a decoder does not delay the beep.
  await getDecodedAudioWindow(clip.mediaId!, src)
  clock = makeClock()
  endSound = playTimelineSound(clock)
  // Emptied in place, because the listener's port goes on pushing into this same array.
  beeps.length = 0
})

afterEach(() => endSound())

function play(frame: number, rate: number): number {
  clock.isPlaying = true
  clock.currentFrame = frame
  clock.playbackRate = rate
  return atOneTime(() => clock.emit('play'))
}

// The tone fills frames 60 to 90. From 30 it is 30 frames away; from 0 at double rate, 60 frames
// pass in one second; backward from 120 its end at 90 comes first, again after 30 frames.
it.each([
  { rate: 1, from: 30, after: 1 },
  { rate: 2, from: 0, after: 1 },
  { rate: -1, from: 120, after: 1 },
])('a beep is heard at its frame at rate $rate', async ({ rate, from, after }) => {
  const expected = play(from, rate) + after
  expect(Math.abs((await nextBeep()) - expected)).toBeLessThan(0.005)
})

it('follows a seek, a change of rate and a busy page', async () => {
  play(0, 1)
  await pause(100)
  let sought = 0
  let changed = 0
  // Repeated until the rate change falls within one reading of the context's time, as `changed`
  // would otherwise be off.
  do {
    clock.currentFrame = 30
    clock.playbackRate = 1
    sought = atOneTime(() => clock.emit('seek'))
    await pause(100)
    clock.playbackRate = 0.5
    changed = context.currentTime
    clock.emit('ratechange')
  } while (context.currentTime !== changed)
  // After the seek the beep is one second away. If 0.1 seconds pass before the change, 0.9 are
  // left, which take 1.8 at half the rate.
  const expected = changed + (1 - (changed - sought)) * 2
  await pause(100)
  // Blocks the page on purpose: no timer can fill meanwhile, so the beep must have been planned
  // ahead.
  while (context.currentTime < expected);
  expect(Math.abs((await nextBeep()) - expected)).toBeLessThan(0.005)
})

it('hears edits while it plays, and the meter shows what is heard', async () => {
  play(30, 1)
  PlaybackStore.setState({ isPlaying: true })
  ItemsStore.getState().setItems(ItemsStore.getState().items.map((item) => patchItem(item, { audioPan: -1 })))
  const heard = { left: expect.closeTo(95, 0), right: 0, active: true }
  await vi.waitFor(() => expect(outputLevels()).toEqual(heard), { interval: 10 })
  PlaybackStore.setState({ isPlaying: false })
  expect(outputLevels().active).toBe(false)
})

it('decodes a clip that an edit brings under the resting playhead', async () => {
  // Both edits start from this first state of the clip, not from each other's result.
  const [clip] = ItemsStore.getState().items
  const edit = (changes: Partial<TimelineItem>) => ItemsStore.getState().setItems([patchItem(clip!, changes)])
  edit({ from: 300 })
  clock.emit('pause')
  // What the pause itself gets ready comes first.
  await pause(300)
  // With the decoded sound gone, bringing the clip back has to ask the worker again. The spy comes
  // after the pause's own work, so exactly one job is expected.
  releasePreviewAudio(clip!.mediaId!)
  const asked = vi.spyOn(Worker.prototype, 'postMessage')
  edit({ from: 0 })
  const job = expect.objectContaining({ type: 'decode-window', mediaId: clip!.mediaId })
  await vi.waitFor(() => expect(asked.mock.calls).toEqual([[job]]))
})
