/*
 * Checks that sound read block by block stays continuous when packet times are uneven, and that it
 * starts together with a late picture. toneFilm encodes a tone once and then repacks its packets
 * beside a short picture with altered time stamps. blocksOf reads such a film through
 * openSoundFile and joins the blocks for comparison.
 */
import {
  ALL_FORMATS,
  AudioSample,
  AudioSampleSource,
  BlobSource,
  BufferTarget,
  EncodedAudioPacketSource,
  EncodedPacketSink,
  EncodedVideoPacketSource,
  Input,
  Mp4OutputFormat,
  Output,
} from 'mediabunny'
import { expect, it } from 'vitest'
import { LruCache } from '@/base/lru-cache'
import { makeTestVideo } from '@/media/media-fixture'
import { largestDifference, sine, TEST_RATE } from '../signals-fixture'
import { type ChannelSamples, openSoundFile } from './sound-files'

/** A film of a tone whose packets are late by `lateBy` of their number. */
async function toneFilm(
  seconds: number,
  lateBy: (packet: number) => number,
  pictureStart = 0,
): Promise<Blob> {
  // First an audio-only file, finished in memory, to get encoded packets whose times can be
  // changed afterwards.
  const plain = new Output({ format: new Mp4OutputFormat(), target: new BufferTarget() })
  const samples = new AudioSampleSource({ codec: 'opus', bitrate: 256_000 })
  plain.addAudioTrack(samples)
  await plain.start()
  const data = sine(440, -6, seconds)
  const shape = { format: 'f32-planar', numberOfChannels: 1, sampleRate: TEST_RATE, timestamp: 0 } as const
  await samples.add(new AudioSample({ data, ...shape }))
  await plain.finalize()

  const input = openFile(new Blob([(plain.target as BufferTarget).buffer!]))
  const track = (await input.getPrimaryAudioTrack())!
  const picture = openFile(await makeTestVideo({ width: 64, height: 36, fps: 30, frames: 3, format: 'mp4' }))
  const pictureTrack = (await picture.getPrimaryVideoTrack())!
  const film = new Output({ format: new Mp4OutputFormat(), target: new BufferTarget() })
  const sound = new EncodedAudioPacketSource('opus')
  // Packets are passed on without encoding them again, so the sound data stays as it was and only
  // the times move.
  const pictures = new EncodedVideoPacketSource((await pictureTrack.getCodec())!)
  film.addVideoTrack(pictures)
  film.addAudioTrack(sound)
  await film.start()
  const pictureConfig = { decoderConfig: (await pictureTrack.getDecoderConfig())! }
  for await (const packet of new EncodedPacketSink(pictureTrack).packets()) {
    await pictures.add(packet.clone({ timestamp: packet.timestamp + pictureStart }), pictureConfig)
  }
  const soundConfig = { decoderConfig: (await track.getDecoderConfig())! }
  let count = 0
  const first = await track.getFirstTimestamp()
  for await (const packet of new EncodedPacketSink(track).packets()) {
    // Times are counted from the first packet, so the tone starts at 0 unless `lateBy` delays it.
    const timestamp = packet.timestamp - first + lateBy(count++)
    await sound.add(packet.clone({ timestamp }), soundConfig)
  }
  await film.finalize()
  input.dispose()
  picture.dispose()
  return new Blob([(film.target as BufferTarget).buffer!])
}

function openFile(file: Blob): Input {
  return new Input({ source: new BlobSource(file), formats: ALL_FORMATS })
}

async function blocksOf(film: Blob, count: number): Promise<Float32Array> {
  // The cache holds one block, so the first is dropped once the second is decoded. What the second
  // needs to join on is kept by the opened file, not by the cache.
  const decoded = new LruCache<string, ChannelSamples>({ maxEntries: 1 })
  const file = await openSoundFile(URL.createObjectURL(film), decoded)
  const sound = new Float32Array(count * file.blockLength)
  // The order matters: reading block 0 leaves the positions by which block 1 is placed.
  for (let index = 0; index < count; index++) {
    sound.set((await file.readBlock(index))[0]!, index * file.blockLength)
  }
  file.dispose()
  return sound
}

it('goes on across blocks without a seam where time stamps are rounded', async () => {
  const exact = await blocksOf(await toneFilm(11, () => 0), 2)
  // Packets are late by 0 to 0.6 ms in a repeating pattern. A 440 Hz cycle takes about 2.3 ms, so
  // a block shifted by even 0.1 ms would differ by far more than the limit.
  const rounded = await blocksOf(await toneFilm(11, (packet) => (packet % 7) * 0.0001), 2)
  // Blocks last 5 s, so this range of 0.2 s has the join in its middle.
  const seam = [4.9 * TEST_RATE, 5.1 * TEST_RATE] as const
  expect(largestDifference(exact.subarray(...seam), rounded.subarray(...seam))).toBeLessThan(1e-3)
})

it('begins with a picture that is late by less than a frame', async () => {
  const plain = await blocksOf(await toneFilm(2, () => 0), 1)
  const late = await blocksOf(await toneFilm(2, () => 0, 0.02), 1)
  // The picture starts 20 ms late, within its frame of 33 ms. The sound is read from that moment
  // on, so sample 0 of the late film matches sample `lead` of the plain one.
  const lead = 0.02 * TEST_RATE
  expect(largestDifference(plain.subarray(lead, TEST_RATE), late.subarray(0, TEST_RATE - lead))).toBeLessThan(
    1e-3,
  )
})
