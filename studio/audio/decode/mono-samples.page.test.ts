/*
 * Checks the mono decoding used for listening models, from the plain arithmetic to the worker with
 * its port. The sounds are generated with loud or silent parts at known seconds, so each test can
 * tell whether samples and timestamps still match the source.
 */
import { expect, it } from 'vitest'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import { levelAt, sine, soundFileUrl } from '../signals-fixture'
import type { MonoDecoderRequest } from './mono-decoder.worker'
import {
  decodeMono,
  decodeMonoChunks,
  downmixToMono,
  MONO_SAMPLE_RATE,
  type MonoChunk,
  resampleLinear,
} from './mono-samples'
import { measureSoundLevels } from './sound-levels'

const soundFile = async (channels: Float32Array[], rate: number) =>
  (await fetch(soundFileUrl(channels, rate))).blob()

it('mixes and resamples as speech models take it', () => {
  // The second channel lacks a sample, which counts as 0: (1 - 1) / 2 = 0 and (0.5 + 0) / 2 =
  // 0.25.
  expect([...downmixToMono([Float32Array.of(1, 0.5), Float32Array.of(-1)])]).toEqual([0, 0.25])
  // From 48,000 to 16,000 Hz each third sample is met: 7 / 3 rounds to 2 samples, taken at places
  // 0 and 3.
  expect([...resampleLinear(Float32Array.of(0, 9, 9, 3, 9, 9, 6), 48_000)]).toEqual([0, 3])
})

it('reads one range of a file', async () => {
  const sound = new Float32Array(3 * 44_100)
  // Loud from 2 to 2.5 s. A range from 1.75 s must therefore turn loud after 0.25 s, at sample
  // 4,000.
  sound.fill(0.5, 2 * 44_100, 2.5 * 44_100)
  const range = await decodeMono(await soundFile([sound], 44_100), 1.75, 1)
  expect(range!.rate).toBe(MONO_SAMPLE_RATE)
  expect(range!.samples.length).toBe(MONO_SAMPLE_RATE)
  expect(Math.abs(range!.samples.findIndex((x) => x > 0.25) - 0.25 * MONO_SAMPLE_RATE)).toBeLessThan(2)
})

it('measures a long stretch in a worker, once for all who ask', async () => {
  const sound = sine(440, -6, 150, 8000)
  sound.fill(0, 70 * 8000, 72 * 8000)
  const url = soundFileUrl([sound], 8000)
  ObjectUrlRegistry.register(url, await (await fetch(url)).blob())
  // The tone also sounds at 5 s, but that lies outside the span and reads -100 below, as does the
  // silence at 71 s.
  const spans = [{ start: 10, end: 140 }]
  const level = (await measureSoundLevels(url, spans))!
  const { db, hopSeconds } = level
  const at = (second: number) => Math.round(db[Math.round(second / hopSeconds)]!)
  // A sine lies 3 dB below its peak.
  expect([5, 20, 69.9, 69.76, 71, 72.1, 130].map(at)).toEqual([-100, -9, -9, -9, -100, -9, -9])
  // The very same object comes back, so the second request did not measure again.
  expect(await measureSoundLevels(url, spans)).toBe(level)
})

it('reads a range in chunks that know their time', async () => {
  const sound = new Float32Array(200 * 8000)
  sound.fill(0.5, 150 * 8000, 151 * 8000)
  const file = await soundFile([sound], 8000)
  const chunks: MonoChunk[] = []
  // 134.5 s are asked for: one full chunk of 120 s, then 14.5 s that start at 25.5 + 120 = 145.5.
  for await (const chunk of decodeMonoChunks(file, { start: 25.5, end: 160 })) chunks.push(chunk)
  expect(chunks.map(({ samples, timestamp }) => [timestamp, samples.length / MONO_SAMPLE_RATE])).toEqual([
    [25.5, 120],
    [145.5, 14.5],
  ])
  // The loud second begins at 150 s of the file, 4.5 s into the second chunk.
  const loudFrom = chunks[1]!.samples.findIndex((x) => x > 0.25) / MONO_SAMPLE_RATE
  expect(loudFrom).toBeCloseTo(4.5, 2)
})

it('sends a long file in chunks that wait for their reader', async () => {
  const seconds = 500
  const file = await soundFile([sine(440, -6, seconds, 11_025)], 11_025)
  const worker = new Worker(new URL('./mono-decoder.worker.ts', import.meta.url), { type: 'module' })
  const { port1, port2 } = new MessageChannel()
  const tell = (request: MonoDecoderRequest, transfer: Transferable[] = []) =>
    worker.postMessage(request, transfer)
  const chunks: MonoChunk[] = []
  const finished = new Promise<void>((resolve) => {
    port1.onmessage = ({ data }: MessageEvent<MonoChunk>) => {
      chunks.push(data)
      if (data.isLast) resolve()
    }
  })
  // Tells of a full backlog before the worker has the port. The message waits in the channel, so
  // the decode finds it before sending its first chunk.
  port1.postMessage(3)
  tell({ type: 'port', port: port2 }, [port2])
  tell({ type: 'init', file })
  await new Promise((resolve) => setTimeout(resolve, 1000))
  expect(chunks).toEqual([])
  // One report of an empty backlog is enough: no higher number follows, so all five chunks come.
  port1.postMessage(0)
  await finished
  worker.terminate()
  expect(chunks.map(({ samples }) => samples.length / MONO_SAMPLE_RATE)).toEqual([120, 120, 120, 120, 20])
  expect(levelAt(chunks[4]!.samples, 440, 1, 19, MONO_SAMPLE_RATE)).toBeCloseTo(-6, 0)
})
