/*
 * Renders a library sound to stereo samples and encodes them as an MP3 file named after its id.
 * The layers are rendered one by one, summed at their own starts and turned down together if the
 * sum is too loud. The mix then passes through the encoder as a single sample, and the finisher
 * gets the encoded bytes along with the length of the mix in samples per side.
 */
import { AudioSample, AudioSampleSource, BufferTarget, Mp3OutputFormat, Output, Quality } from 'mediabunny'
import { ensureMp3Encoder } from '@/media/export/audio-encoders'
import { createRawAudioFinisher } from '@/media/export/audio-priming'
import { decibelsToGain } from '../gains'
import { SFX_RATE } from './recipe'
import { renderSoundEffect } from './sound-effects'
import type { LibrarySound } from './sound-library'

const BITRATE = 192_000
const PEAK_DB = -1

/** The MP3 file of a library sound, which is made when somebody wants it. */
export async function makeLibraryFile(sound: LibrarySound): Promise<File> {
  const [left, right] = mixLayers(sound)
  await ensureMp3Encoder('mp3')
  const target = new BufferTarget()
  const output = new Output({ format: new Mp3OutputFormat(), target })
  const source = new AudioSampleSource({ codec: 'mp3', quality: new Quality({ bitrate: BITRATE }) })
  output.addAudioTrack(source)
  await output.start()
  // Planar data holds the whole left side first and the whole right side behind it, not
  // alternating samples.
  const data = new Float32Array(2 * left.length)
  data.set(left)
  data.set(right, left.length)
  const sample = new AudioSample({
    data,
    format: 'f32-planar',
    numberOfChannels: 2,
    sampleRate: SFX_RATE,
    timestamp: 0,
  })
  await source.add(sample)
  sample.close()
  await output.finalize()
  const encoded = new Blob([target.buffer!], { type: 'audio/mpeg' })
  const file = await createRawAudioFinisher('mp3').finish(encoded, left.length)
  return new File([file], `${sound.id}.mp3`, { type: 'audio/mpeg' })
}

function mixLayers({ layers }: LibrarySound): [left: Float32Array, right: Float32Array] {
  const sounds = layers.map(({ at = 0, gainDb = 0, ...settings }) => {
    const { channels } = renderSoundEffect(settings)
    return { start: Math.round(at * SFX_RATE), gain: decibelsToGain(gainDb), channels }
  })
  // The mix lasts until the latest end of a layer, which need not be the last one listed. There
  // must be at least one layer.
  const length = Math.max(...sounds.map(({ start, channels }) => start + channels[0]!.length))
  const mix: [Float32Array, Float32Array] = [new Float32Array(length), new Float32Array(length)]
  for (const { start, gain, channels } of sounds) {
    mix.forEach((side, index) => {
      for (const [i, sample] of channels[index]!.entries()) side[start + i]! += gain * sample
    })
  }
  const peak = mix.reduce(
    (most, side) => side.reduce((top, sample) => Math.max(top, Math.abs(sample)), most),
    0,
  )
  // The gain is at most 1, so a quiet mix keeps its level. The limit is about 0.891: a peak of 1.5
  // gives a gain of 0.594, a peak of 0.5 gives 1.
  const gain = decibelsToGain(PEAK_DB) / Math.max(peak, decibelsToGain(PEAK_DB))
  for (const side of mix) for (let i = 0; i < side.length; i++) side[i]! *= gain
  return mix
}
