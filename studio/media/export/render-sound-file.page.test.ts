/*
 * Writes one second of sound to each audio container, decodes the file again and checks that a
 * burst in the middle has not moved and that the length fits. The canvas audio is replaced by a
 * generator that yields the burst in a single window, so the test measures what encoding and the
 * correction of its delay do to the timing.
 */
import { EXPORT_CONTAINERS } from '@quobrix/agent-core/export-formats'
import { ALL_FORMATS, AudioSampleSink, BlobSource, Input } from 'mediabunny'
import { expect, it } from 'vitest'
import type { TimelineItem } from '@/document/records'
import type { CanvasAudio, RenderSettings } from '../records'
import { bindHeadlessStorage } from '../workers/headless-storage'
import { convertTimelineToComposition } from './export-composition'
import { readMp3EncoderDelay } from './mp3-delay-fixture'
import { discardExportOutput } from './output'
import { exportPorts } from './ports'
import { renderAudioOnly } from './render-sound-file'

const RATE = 48_000
const BURST_AT = 0.5

/** One second with a short burst in its middle, which even lossy codecs keep in its place. */
function makeBurst(): Float32Array {
  return Float32Array.from({ length: RATE }, (_, index) => {
    // The bell is centred on sample 24000 and falls to about a third within 400 samples, roughly 8
    // ms, so nearly all energy lies close to the middle.
    const distance = (index - BURST_AT * RATE) / 400
    return 0.8 * Math.exp(-(distance ** 2)) * Math.cos((2 * Math.PI * 1500 * index) / RATE)
  })
}

async function readBurst(file: Blob): Promise<{ seconds: number; at: number }> {
  const input = new Input({ source: new BlobSource(file), formats: ALL_FORMATS })
  const track = (await input.getPrimaryAudioTrack())!
  let energy = 0
  let moment = 0
  let seconds = 0
  for await (const sample of new AudioSampleSink(track).samples()) {
    const plane = new Float32Array(sample.numberOfFrames)
    sample.copyTo(plane, { planeIndex: 0, format: 'f32-planar' })
    plane.forEach((value, index) => {
      energy += value ** 2
      // Weighting each moment by its energy gives the centre of the burst, which small coding
      // errors hardly shift. A silent file would give NaN and fail the check.
      moment += value ** 2 * (sample.timestamp + index / RATE)
    })
    // Overwritten by each sample, so the end of the last one remains as the length.
    seconds = sample.timestamp + sample.duration
    sample.close()
  }
  return { seconds, at: moment / energy }
}

const scope = bindHeadlessStorage('sound-file')

// The number is how many seconds the file may run beyond the sound.
it.each([
  ['wav', 0],
  ['mp4', 0.045],
  // The others end with whole frames.
  ['mp3', 0.025],
  ['aac', 0.045],
] as const)('writes %s with its sound in place', async (container, tail) => {
  const burst = makeBurst()
  exportPorts.canvasAudio = {
    async *processAudioWindows() {
      yield { samples: [burst, burst], sampleRate: RATE, channels: 2 }
    },
  } as Partial<CanvasAudio> as CanvasAudio
  // Its 30 frames at 30 fps last one second, exactly as long as the burst data.
  const item = { id: 'a', type: 'audio', trackId: 'A1', from: 0, durationInFrames: 30, label: 'a', src: 'a' }
  const composition = convertTimelineToComposition({
    fps: 30,
    width: 16,
    height: 16,
    tracks: [],
    transitions: [],
    keyframes: [],
    compositions: [],
    items: [item as TimelineItem],
  })
  const settings = {
    mode: 'audio',
    container,
    audioCodec: EXPORT_CONTAINERS[container].audioCodec,
    audioBitrate: 192_000,
  } as RenderSettings
  const result = await renderAudioOnly({ settings, composition, signal: new AbortController().signal, scope })
  const { seconds, at } = await readBurst(result.blob)
  // Read before the output is discarded, as the blob may depend on it.
  const head = new Uint8Array(await result.blob.slice(0, 2048).arrayBuffer())
  await discardExportOutput(result)
  expect(Math.abs(at - BURST_AT)).toBeLessThan(0.001)
  expect(seconds).toBeGreaterThanOrEqual(1 - 1e-6)
  expect(seconds).toBeLessThanOrEqual(1 + tail + 1e-6)
  if (container !== 'mp3') return
  const { encoderDelay, padding } = readMp3EncoderDelay(head)!
  // An MP3 frame here holds 1152 samples, and delay, sound and padding together must fill whole
  // frames: 576 + 48000 + 960 = 49536, which is 43 frames.
  expect([encoderDelay, (encoderDelay + RATE + padding) % 1152]).toEqual([576, 0])
})
