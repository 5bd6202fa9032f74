import { describe, expect, it } from 'vitest'
import { itemSourceMomentAt } from '@/animation/values/source-time'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import { largestClick } from '../signals-fixture'
import type { AudioDecoderPool } from './decoder-pool'
import { compositionOf, cutUp, soundClip } from './mix-fixture'
import { MIX_RATE } from './mix-format'
import { openSegment, segmentSamples } from './segment-stream'
import { planSound } from './sound-plan'

const TONE_HZ = 440
const SOURCE_RATES = [24_000 / 1001, 25, 30, 60_000 / 1001]

const tone = (second: number) => Math.sin(2 * Math.PI * TONE_HZ * second)

const HITS_PER_SECOND = 7.3
const HIT_SECONDS = 0.008
/** Short bursts, each around its moment. */
function hits(second: number): number {
  const distance = second - Math.round(second * HITS_PER_SECOND) / HITS_PER_SECOND
  if (Math.abs(distance) > HIT_SECONDS / 2) return 0
  return Math.sin(2 * Math.PI * 2000 * second) * Math.cos((Math.PI * distance) / HIT_SECONDS) ** 2
}

/** A file that holds an endless sound. */
function endlessFile(sampleRate: number, valueAt: (second: number) => number) {
  return {
    sampleRateOf: async () => sampleRate,
    async read(_address: unknown, first: number, left: Float32Array, right: Float32Array) {
      for (let i = 0; i < left.length; i++) left[i] = valueAt((first + i) / sampleRate)
      right.set(left)
    },
  } as unknown as AudioDecoderPool
}

async function mixOf(
  items: TimelineItem[],
  fps: number,
  sampleRate: number,
  keyframes: ItemKeyframes[] = [],
  valueAt = tone,
): Promise<Float32Array> {
  const composition = compositionOf(items, { fps, keyframes })
  const mix = new Float32Array(Math.ceil((composition.durationInFrames * MIX_RATE) / fps))
  for (const segment of planSound(composition).segments) {
    const { start, end } = segmentSamples(segment, fps)
    const left = new Float32Array(end - start)
    const sound = await openSegment(segment, endlessFile(sampleRate, valueAt), [], fps)
    await sound(left, left.slice())
    for (let i = 0; i < left.length; i++) mix[start + i]! += left[i]!
  }
  return mix
}

describe('a tone cut into 50 pieces', () => {
  const cases = [24, 25, 30_000 / 1001, 30, 60].flatMap((fps) =>
    [44_100, 48_000].flatMap((sampleRate) =>
      (fps === 25 ? [false, true] : [false]).map((isReversed) => ({ fps, sampleRate, isReversed })),
    ),
  )
  it.each(cases)('has no click at $fps fps and $sampleRate Hz (reversed: $isReversed)', async (row) => {
    const { fps, sampleRate, isReversed } = row
    for (const sourceFps of SOURCE_RATES) {
      const source = { sourceStart: 7, sourceFps, ...(isReversed && { isReversed, sourceEnd: 2000 }) }
      const clip = soundClip('tone', new Float32Array(1), { ...source, from: 1, durationInFrames: 300 })
      const mix = await mixOf(cutUp(clip, fps), fps, sampleRate)
      const sound = mix.subarray(Math.ceil(MIX_RATE / fps) + 1)
      expect(largestClick(sound, TONE_HZ), `source of ${sourceFps} fps`).toBeLessThan(1e-3)
    }
  })
})

it('keeps a tone whole while speed keys make it faster', async () => {
  const clip = soundClip('tone', new Float32Array(1), { durationInFrames: 300 })
  const speeds = [
    { id: 'a', frame: 0, value: 1, easing: 'linear' as const },
    { id: 'b', frame: 300, value: 2, easing: 'linear' as const },
  ]
  const keyframes = [{ itemId: 'tone', properties: [{ property: 'speedRamp', keyframes: speeds }] }]
  const mix = await mixOf([clip], 30, 48_000, keyframes)
  expect(largestClick(mix, TONE_HZ)).toBeLessThan(0.02)
  for (let at = 0; at < mix.length; at += 480) {
    const level = Math.max(...mix.subarray(at, at + 480))
    expect(level, `at ${at / MIX_RATE} s`).toBeGreaterThan(0.7)
    expect(level, `at ${at / MIX_RATE} s`).toBeLessThan(1.1)
  }
})

it.each<{ property: string; values: Record<number, number> }>([
  { property: 'speedRamp', values: { 0: 1, 300: 3 } },
  { property: 'speedRamp', values: { 0: 0.5, 120: 1.8, 300: 0.5 } },
  { property: 'timeRemap', values: { 0: 2, 200: 9, 300: 4 } },
])('keeps each hit of a drum with its picture: $property $values', async ({ property, values }) => {
  const clip = soundClip('drum', new Float32Array(1), { durationInFrames: 300 })
  const keys = Object.entries(values).map(([frame, value]) => ({
    id: frame,
    frame: Number(frame),
    value,
    easing: 'ease-in-out' as const,
  }))
  const keyframes = { itemId: 'drum', properties: [{ property, keyframes: keys }] }
  const mix = await mixOf([clip], 30, MIX_RATE, [keyframes], hits)
  const momentAt = (frame: number) => itemSourceMomentAt(clip, frame, 30, undefined, keyframes)
  const hitNumber = (frame: number) => {
    const [moment, next] = [momentAt(frame), momentAt(frame + 0.01)]
    // Backward, the sound of the frame that shows begins at its end.
    return Math.floor((next < moment ? moment + 1 / 30 : moment) * HITS_PER_SECOND)
  }

  const lateness: number[] = []
  for (let frame = 2; frame < 298; frame += 0.01) {
    if (hitNumber(frame) === hitNumber(frame + 0.01)) continue
    const due = Math.round((frame * MIX_RATE) / 30)
    const reach = 0.04 * MIX_RATE
    const near = mix.subarray(due - reach, due + reach)
    const energy = near.reduce((sum, sample) => sum + sample ** 2, 0)
    const middle = near.reduce((sum, sample, i) => sum + i * sample ** 2, 0) / energy
    // A lost hit has no middle.
    lateness.push(energy < 1 ? Number.POSITIVE_INFINITY : Math.abs(middle - reach) / MIX_RATE)
  }
  lateness.sort((a, b) => a - b)
  expect(lateness[Math.floor(lateness.length * 0.9)]! * 30, 'in frames').toBeLessThan(0.5)
  expect(lateness.at(-1)! * 30, 'the worst, in frames').toBeLessThan(0.8)
})
