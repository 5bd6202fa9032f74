/*
 * Cuts the primary audio track of a file to a span and writes it to memory as WAV. The times are
 * checked first, then shifted to the file's own clock and clamped by `trimWithin` before the
 * conversion runs.
 */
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
import { mediaStartOf } from '@/assets/media-start'
import { newReason, TextError } from '@/base/text-error'
import { sampleStartAt } from '@/text/speech/speech-audio'

/** The sound of a file between two times, in seconds, as a WAV file. Rejects with a `TextError`. */
export async function trimVoiceSample(file: Blob, start: number, end: number): Promise<File> {
  const input = new Input({ source: new BlobSource(file), formats: ALL_FORMATS })
  const target = new BufferTarget()
  try {
    if (!Number.isFinite(start) || !Number.isFinite(end)) fail('errors.trimNotFinite')
    const track = (await input.getPrimaryAudioTrack()) ?? fail('errors.trimSilent')
    // Callers count from the start of the media, which need not be zero: if it is 2, a span of 1
    // to 3 becomes 3 to 5.
    const begin = await mediaStartOf(input)
    const conversion = await Conversion.init({
      input,
      output: new Output({ format: new WavOutputFormat(), target }),
      tracks: 'primary',
      video: { discard: true },
      trim: await trimWithin(track, begin + start, begin + end),
      showWarnings: false,
    })
    if (!conversion.isValid) fail('errors.trimFailed')
    await conversion.execute()
  } finally {
    input.dispose()
  }
  if (!target.buffer?.byteLength) return fail('errors.trimFailed')
  return new File([target.buffer], 'voice-sample.wav', { type: 'audio/wav' })
}

async function trimWithin(track: InputAudioTrack, start: number, end: number) {
  const [duration, sampleRate, firstTimestamp] = await Promise.all([
    track.computeDuration(),
    track.getSampleRate(),
    track.getFirstTimestamp(),
  ])
  const from = Math.min(duration, Math.max(0, start))
  // Never before `from`, so a reversed span or one past the end shrinks to nothing: 30 to 40 in a
  // track that ends at 2 gives 2 and 2, which is refused.
  const until = Math.min(duration, Math.max(from, end))
  if (until <= from || !(sampleRate > 0)) fail('errors.trimEmpty')
  const isInside = from > firstTimestamp
  return {
    start: isInside ? Math.max(0, sampleStartAt(from, { firstTimestamp, sampleRate })) : from,
    end: until,
  }
}

/**
 * Typed as `never`, so the compiler knows that `track` is not null after `?? fail(…)`.
 */
function fail(
  key: 'errors.trimNotFinite' | 'errors.trimSilent' | 'errors.trimEmpty' | 'errors.trimFailed',
): never {
  throw new TextError(newReason(key))
}
