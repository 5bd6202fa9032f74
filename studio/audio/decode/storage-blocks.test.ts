/*
 * Checks that StorageBlocks cuts, resamples and places sound correctly, and that 16-bit storage is
 * stable. Generated sines go through in decoder-sized pieces, and the blocks are joined again to
 * be compared with the signal.
 */
import { expect, it } from 'vitest'
import { largestDifference, sine } from '../signals-fixture'
import { fromPcm16, toPcm16 } from './pcm16'
import type { SoundPiece } from './sound-track'
import { joinBlocks, StorageBlocks } from './storage-blocks'

const RATE = 48_000
const BLOCK = 10_000

/** A sound in pieces of 1024 samples, as decoders give it. */
function* piecesOf(sound: Float32Array, sampleRate: number, firstTime = 0): Generator<SoundPiece> {
  for (let at = 0; at < sound.length; at += 1024) {
    const channels = [sound.slice(at, at + 1024)]
    yield { time: firstTime + at / sampleRate, sampleRate, channels }
  }
}

/**
 * `add` is a generator and does nothing until it is read, hence the spread; `finish` has to come
 * after the last piece.
 */
function blocksOf(pieces: Iterable<SoundPiece>, next = 0) {
  const blocks = new StorageBlocks(RATE, BLOCK, next)
  const full = [...pieces].flatMap((piece) => [...blocks.add(piece)])
  return { full, rest: blocks.finish() }
}

it.each([44_100, 48_000, 96_000])('cuts a sound of %i Hz into blocks of one length', (sampleRate) => {
  const { full, rest } = blocksOf(piecesOf(sine(1000, -6, 1, sampleRate), sampleRate))
  expect(full.map(([left]) => left.length)).toEqual([BLOCK, BLOCK, BLOCK, BLOCK])
  expect(rest![0].length).toBe(RATE - 4 * BLOCK)
  const [left] = joinBlocks([...full, rest!])
  // The outer 100 samples are left out, as resampling has no neighbours beyond the ends of the
  // sound.
  const inside = (samples: Float32Array) => samples.subarray(100, -100)
  expect(largestDifference(inside(left), inside(sine(1000, -6, 1)))).toBeLessThan(1e-4)
})

it('keeps every sound at its time', () => {
  const tone = sine(1000, -6, 0.1)
  const late = blocksOf(piecesOf(tone, RATE, 0.5))
  // Half a second of silence fills places 0 to 23,999, and the sine itself starts with a 0, so the
  // first other value is at 24,001.
  expect(joinBlocks([...late.full, late.rest!])[0].findIndex((sample) => sample !== 0)).toBe(24_001)
  const [first, second] = [piecesOf(tone, RATE), piecesOf(tone, RATE, 0.3)]
  const gap = blocksOf([...first, ...second])
  const joined = joinBlocks([...gap.full, gap.rest!])[0]
  expect(joined.length).toBe(0.4 * RATE)
  expect(joined.subarray(0.3 * RATE)).toEqual(tone)
  const fromLater = blocksOf(piecesOf(tone, RATE), 1000)
  expect(fromLater.rest![0]).toEqual(tone.subarray(1000))
  const long = sine(1000, -6, 0.5)
  expect(blocksOf(piecesOf(long, RATE), 1000).full[0]![0]).toEqual(long.subarray(1000, 1000 + BLOCK))
})

it('brings 16-bit samples back as they were', () => {
  const stored = toPcm16(Float32Array.of(0, 0.5, 1, -1, 1.7, -3))
  // Full scale is 32,767 on both sides: 0.5 gives 16,383.5, rounded up, while 1.7 and -3 are
  // clipped.
  expect([...stored]).toEqual([0, 16_384, 32_767, -32_767, 32_767, -32_767])
  const back = new Float32Array(6)
  fromPcm16(stored, back)
  expect(toPcm16(back)).toEqual(stored)
})
