/*
 * Reads the primary audio track of a medium piece by piece and folds each piece into peaks before
 * the next is decoded, so the decoded sound needn't fit in memory at once. Times from the
 * container are shifted by the medium's start, which puts its beginning at peak 0.
 */
import { ALL_FORMATS, type AudioSample, Input } from 'mediabunny'
import { mediaLengthOf, mediaStartOf } from '@/assets/media-start'
import { isAc3Codec, registerAc3DecoderOnce } from '../workers/ac3-decoder'
import { mediaSourceOfWorker } from '../workers/media-source'
import { soundSamples } from '../workers/sound-samples'
import type { PeakRequest } from './peak-messages'
import { foldPeaks, normalizePeaks, peakWidth, type SoundPeaks } from './peaks'

/** Peaks begin at time 0, also those of a range. A film without sound is silent. Null once nobody wants them. */
export async function decodePeaks(
  { src, blob, samplesPerSecond: sampleRate, range }: PeakRequest,
  isWanted: () => boolean,
  onProgress: (percent: number) => void,
): Promise<SoundPeaks | null> {
  const source = mediaSourceOfWorker(src, { fallbackBlob: blob ?? undefined })
  const input = new Input({ source, formats: ALL_FORMATS })
  try {
    const track = await input.getPrimaryAudioTrack()
    const [lead, duration] = await Promise.all([mediaStartOf(input), mediaLengthOf(input)])
    const channels = track ? await track.getNumberOfChannels() : 1
    const start = range?.start ?? 0
    const end = Math.min(duration, range?.end ?? duration)
    // A range from 10 to 20 s at 100 a second takes 2,000 moments, not 1,000, so an index means
    // the same time with or without a range.
    const peaks = new Float32Array(Math.ceil(end * sampleRate) * peakWidth(channels))
    if (track && end > start) {
      if (isAc3Codec((await track.getCodec()) ?? '')) await registerAc3DecoderOnce()
      const planes = new PlaneReader(peakWidth(channels))
      for await (const sample of soundSamples(track, start + lead, end + lead)) {
        const time = sample.timestamp - lead
        // The position comes from the timestamp, not from a running count, so a gap in the sound
        // doesn't shift what follows.
        const firstSample = Math.round(time * sample.sampleRate)
        foldPeaks(peaks, planes.read(sample), firstSample, sample.sampleRate / sampleRate)
        // The first piece may begin before the range.
        onProgress(Math.max(0, (100 * (time - start)) / (end - start)))
        sample.close()
        // Asked after closing, so that giving up leaves no sample open.
        if (!isWanted()) return null
      }
    }
    normalizePeaks(peaks)
    return { peaks, sampleRate, duration, channels }
  } finally {
    input.dispose()
  }
}

/** Uses the same memory for each piece of sound. */
class PlaneReader {
  private readonly memory: Float32Array<ArrayBuffer>[]

  constructor(count: number) {
    this.memory = Array.from({ length: count }, () => new Float32Array(0))
  }

  /**
   * The arrays returned are valid until the next call, which overwrites them.
   */
  read(sample: AudioSample): Float32Array[] {
    const { numberOfFrames, numberOfChannels } = sample
    return this.memory.map((known, index) => {
      const plane = known.length < numberOfFrames ? new Float32Array(numberOfFrames) : known
      this.memory[index] = plane
      // A piece with fewer channels than planes repeats its last one, so mono fills both sides.
      const planeIndex = Math.min(index, numberOfChannels - 1)
      // Cuts off what a longer piece left behind.
      const samples = plane.subarray(0, numberOfFrames)
      sample.copyTo(samples, { planeIndex, format: 'f32-planar' })
      return samples
    })
  }
}
