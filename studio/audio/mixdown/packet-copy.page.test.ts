/*
 * Exports a one-second film's sound through the real mixdown and compares the encoded packets with
 * those of the source. An untouched clip must yield the same packets at the same times, while a
 * change of volume must yield others. filmSoundOf writes the film into memory and soundPacketsOf
 * reads a file back in a form that can be compared.
 */
import {
  ALL_FORMATS,
  BlobSource,
  BufferTarget,
  EncodedPacketSink,
  Input,
  Mp4OutputFormat,
  Output,
} from 'mediabunny'
import { expect, it } from 'vitest'
import type { VideoItem } from '@/document/records'
import { createMp4PrimingEditor } from '@/media/export/audio-priming'
import { addFilmSound } from '@/media/export/film-sound'
import { exportPorts } from '@/media/export/ports'
import { makeTestVideo } from '@/media/media-fixture'
import type { RenderSettings } from '@/media/records'
import { bindHeadlessStorage } from '@/media/workers/headless-storage'
import { canvasAudio } from './canvas-audio'
import { compositionOf, FIXTURE_FPS as fps } from './mix-fixture'

const source = await makeTestVideo({ width: 64, height: 36, fps, frames: 30, format: 'mp4', sound: true })
/**
 * Starts at 0 in both timeline and source and lasts the film's full 30 frames; a shifted or
 * trimmed clip would not qualify for copying.
 */
const clip = {
  id: 'a',
  type: 'video',
  trackId: 'V1',
  from: 0,
  durationInFrames: 30,
  label: 'a',
  src: URL.createObjectURL(source),
  sourceStart: 0,
  sourceFps: fps,
} as VideoItem

async function soundPacketsOf(file: Blob): Promise<{ time: number; data: string }[]> {
  const input = new Input({ source: new BlobSource(file), formats: ALL_FORMATS })
  const packets: { time: number; data: string }[] = []
  for await (const packet of new EncodedPacketSink((await input.getPrimaryAudioTrack())!).packets()) {
    // Times are rounded to steps of 1/48,000 s, so tiny floating-point differences do not count.
    // The bytes become one string that toEqual can compare.
    packets.push({ time: Math.round(packet.timestamp * 48_000), data: packet.data.join() })
  }
  input.dispose()
  return packets
}

async function filmSoundOf(item: VideoItem): Promise<Blob> {
  // Has to be set before addFilmSound runs, so that the export finds a mixdown behind its port.
  exportPorts.canvasAudio = canvasAudio
  const target = new BufferTarget()
  const film = new Output({ format: new Mp4OutputFormat(), target })
  const fill = await addFilmSound(film, {
    settings: { audioCodec: 'aac', audioBitrate: 192_000 } as RenderSettings,
    composition: compositionOf([item]),
    signal: new AbortController().signal,
    scope: bindHeadlessStorage('packet-copy'),
    isHeard: Promise.resolve(true),
    priming: createMp4PrimingEditor(() => {}, true),
    onLeftOut: () => {},
  })
  // The sound track is added before the output starts, and its packets are written only after
  // that.
  await film.start()
  await fill!(async () => {})
  await film.finalize()
  return new Blob([target.buffer!])
}

it('takes over the sound of an untouched clip packet by packet, and encodes one that was changed', async () => {
  const packets = await soundPacketsOf(source)
  const copied = await soundPacketsOf(await filmSoundOf(clip))
  // Without a lower bound, an empty list would pass the comparison with the equally short slice
  // below.
  expect(copied.length).toBeGreaterThan(40)
  expect(copied).toEqual(packets.slice(0, copied.length))
  expect(await soundPacketsOf(await filmSoundOf({ ...clip, volume: -3 }))).not.toEqual(copied)
})
