import { describe, expect, it } from 'vitest'
import { splitClip } from '@/document/core/clip-pieces'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import type { AudioDecoderPool } from './decoder-pool'
import { compositionOf, soundClip } from './mix-fixture'
import { MIX_RATE } from './mix-format'
import { openSegment, segmentSamples } from './segment-stream'
import { planSound } from './sound-plan'

const TONE_HZ = 440
const PIECES = 50
const SOURCE_RATES = [24_000 / 1001, 25, 30, 60_000 / 1001]

/** A file that holds an endless tone. */
function toneFile(sampleRate: number) {
  return {
    sampleRateOf: async () => sampleRate,
    async read(_address: unknown, first: number, left: Float32Array, right: Float32Array) {
      for (let i = 0; i < left.length; i++) {
        left[i] = Math.sin((2 * Math.PI * TONE_HZ * (first + i)) / sampleRate)
      }
      right.set(left)
    },
  } as unknown as AudioDecoderPool
}

/** Cuts of uneven lengths, from the start on. */
function cutUp(clip: TimelineItem, fps: number): TimelineItem[] {
  const pieces: TimelineItem[] = []
  let rest = clip
  for (let cut = 1; cut < PIECES; cut++) {
    const parts = splitClip(rest, rest.from + 3 + (cut % 5), fps)!
    pieces.push(parts.left)
    rest = parts.right
  }
  return [...pieces, rest]
}

async function mixOf(
  items: TimelineItem[],
  fps: number,
  sampleRate: number,
  keyframes: ItemKeyframes[] = [],
): Promise<Float32Array> {
  const composition = compositionOf(items, { fps, keyframes })
  const mix = new Float32Array(Math.ceil((composition.durationInFrames * MIX_RATE) / fps))
  for (const segment of planSound(composition).segments) {
    const { start, end } = segmentSamples(segment, fps)
    const left = new Float32Array(end - start)
    await (await openSegment(segment, toneFile(sampleRate), [], fps))(left, left.slice())
    for (let i = 0; i < left.length; i++) mix[start + i]! += left[i]!
  }
  return mix
}

/** A sine's curve is its own value, turned over: what is left over is a click. */
function largestClick(tone: Float32Array): number {
  const turn = 2 * Math.cos((2 * Math.PI * TONE_HZ) / MIX_RATE)
  let largest = 0
  for (let i = 1; i < tone.length - 2; i++) {
    largest = Math.max(largest, Math.abs(tone[i - 1]! + tone[i + 1]! - turn * tone[i]!))
  }
  return largest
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
      expect(largestClick(sound), `source of ${sourceFps} fps`).toBeLessThan(1e-3)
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
  expect(largestClick(mix)).toBeLessThan(0.02)
  for (let at = 0; at < mix.length; at += 480) {
    const level = Math.max(...mix.subarray(at, at + 480))
    expect(level, `at ${at / MIX_RATE} s`).toBeGreaterThan(0.7)
    expect(level, `at ${at / MIX_RATE} s`).toBeLessThan(1.1)
  }
})
