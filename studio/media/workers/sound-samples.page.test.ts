/*
 * Checks that sound keeps its place when a recording has a break or a film's sound begins late.
 * Beeps at known seconds are decoded, and the times at which loud samples set in are compared. The
 * broken recordings are copies of encoded packets with moved time stamps.
 */
import {
  ALL_FORMATS,
  BlobSource,
  BufferTarget,
  EncodedAudioPacketSource,
  EncodedPacketSink,
  Input,
  Output,
  WebMOutputFormat,
} from 'mediabunny'
import { beforeAll, expect, it } from 'vitest'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { extractTranscriptionAudio } from '@/text/speech/speech-audio'
import { retimeFilm } from '../frames/retimed-film-fixture'
import { makeTestSound, makeTestVideo } from '../media-fixture'
import { soundSamples } from './sound-samples'

const BREAK_SECONDS = 0.5

beforeAll(async () => {
  await openTestWorkspace()
})

async function openSound(file: Blob) {
  const input = new Input({ source: new BlobSource(file), formats: ALL_FORMATS })
  return (await input.getPrimaryAudioTrack())!
}

/** Beeps at 0, 1 and 2 s, the later ones held up by a break. */
async function recordWithBreak(seconds: number): Promise<Blob> {
  const track = await openSound(await makeTestSound({ seconds: 3, format: 'webm' }))
  const target = new BufferTarget()
  const output = new Output({ format: new WebMOutputFormat(), target })
  const source = new EncodedAudioPacketSource('opus')
  output.addAudioTrack(source)
  await output.start()
  const decoderConfig = (await track.getDecoderConfig())!
  for await (const packet of new EncodedPacketSink(track).packets()) {
    // Packets from 0.5 s on are moved, so the beep at 0 stays while 1 and 2 become 1.3 and 2.3. A
    // negative break pushes packets together.
    const late = packet.timestamp >= BREAK_SECONDS ? seconds : 0
    await source.add(packet.clone({ timestamp: packet.timestamp + late }), { decoderConfig })
  }
  await output.finalize()
  return new Blob([target.buffer!])
}

// In the last row the beeps lie at 0.98 and 1.98, which beepsIn rounds to 1 and 2.
it.each([
  { seconds: 0.3, start: 0, beeps: [0, 1.3, 2.3] },
  { seconds: 0.3, start: 1, beeps: [1.3, 2.3] },
  { seconds: -0.02, start: 0.52, beeps: [1, 2] },
])('keeps sound in its place behind a break of $seconds s, read from $start s on', async (row) => {
  const { seconds: late, start, beeps } = row
  expect(await beepsIn(await recordWithBreak(late), start)).toEqual(beeps)
})

// Beeps at 0 and 1 s come 0.7 s late; a range from 0.5 on takes that much off, leaving 0.2 and
// 1.2.
it.each([
  { range: undefined, beeps: [0.7, 1.7] },
  { range: { start: 0.5, end: 2 }, beeps: [0.2, 1.2] },
])('hands speech on in step with a film whose sound begins late: $range', async ({ range, beeps }) => {
  const film = await makeTestVideo({ width: 64, height: 36, fps: 10, frames: 20, format: 'mp4', sound: true })
  const { blob } = await extractTranscriptionAudio(await retimeFilm(film, { soundDelay: 0.7 }), 2, range)
  expect(await beepsIn(blob)).toEqual(beeps)
})

async function beepsIn(sound: Blob, start = 0): Promise<number[]> {
  const heard: number[] = []
  let quietSince = Number.NEGATIVE_INFINITY
  for await (const sample of soundSamples(await openSound(sound), start)) {
    const plane = new Float32Array(sample.numberOfFrames)
    sample.copyTo(plane, { planeIndex: 0, format: 'f32-planar' })
    plane.forEach((value, at) => {
      if (Math.abs(value) < 0.1) return
      const seconds = sample.timestamp + at / sample.sampleRate
      // A tone crosses zero many times, so only a loud sample more than 0.2 s after the last one
      // opens a new beep. Math.abs turns -0 into 0, which toEqual tells apart.
      if (seconds - quietSince > 0.2) heard.push(Math.abs(Number(seconds.toFixed(1))))
      quietSince = seconds
    })
    sample.close()
  }
  return heard
}
