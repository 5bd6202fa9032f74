import {
  ALL_FORMATS,
  BlobSource,
  BufferTarget,
  Conversion,
  Input,
  type InputAudioTrack,
  Output,
  WavOutputFormat,
} from 'mediabunny'
import { translate } from '@/base/translate'
import { sampleStartAt } from '@/text/speech/speech-audio'

/** The sound of a file between two times, in seconds, as a WAV file. Rejects with a sentence for the person. */
export async function trimVoiceSample(file: Blob, start: number, end: number): Promise<File> {
  const input = new Input({ source: new BlobSource(file), formats: ALL_FORMATS })
  const target = new BufferTarget()
  try {
    if (!Number.isFinite(start) || !Number.isFinite(end)) fail('notFinite')
    const track = (await input.getPrimaryAudioTrack()) ?? fail('noAudio')
    const conversion = await Conversion.init({
      input,
      output: new Output({ format: new WavOutputFormat(), target }),
      tracks: 'primary',
      video: { discard: true },
      trim: await trimWithin(track, start, end),
      showWarnings: false,
    })
    if (!conversion.isValid) fail('failed')
    await conversion.execute()
  } finally {
    input.dispose()
  }
  if (!target.buffer?.byteLength) return fail('failed')
  return new File([target.buffer], 'voice-sample.wav', { type: 'audio/wav' })
}

async function trimWithin(track: InputAudioTrack, start: number, end: number) {
  const [duration, sampleRate, firstTimestamp] = await Promise.all([
    track.computeDuration(),
    track.getSampleRate(),
    track.getFirstTimestamp(),
  ])
  const from = Math.min(duration, Math.max(0, start))
  const until = Math.min(duration, Math.max(from, end))
  if (until <= from || !(sampleRate > 0)) fail('empty')
  const isInside = from > firstTimestamp
  return {
    start: isInside ? Math.max(0, sampleStartAt(from, { firstTimestamp, sampleRate })) : from,
    end: until,
  }
}

function fail(reason: 'notFinite' | 'noAudio' | 'empty' | 'failed'): never {
  throw new Error(translate(`voiceClone.errors.${reason}`))
}
