/*
 * Loads a whole sound, lets the browser decode it and folds the samples into normalized peaks, a
 * batch at a time. Cancelling is checked after each slow step, because decoding itself can't be
 * interrupted.
 */
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import { foldPeaks, normalizePeaks, peakWidth, type SoundPeaks } from './peaks'

const DECODE_RATE = 48_000
/** Worked off between two chances for the page to draw. */
const PEAKS_A_TURN = 4_096

/** The browser's own way to a sound that the container reader doesn't know. It holds the whole sound in memory. */
export async function decodePeaksOnPage(
  src: string,
  peakRate: number,
  signal: AbortSignal,
  onProgress: (percent: number) => void = () => {},
): Promise<SoundPeaks> {
  signal.throwIfAborted()
  onProgress(10)
  const file = ObjectUrlRegistry.blobOf(src) ?? (await fetch(src, { signal }))
  const bytes = await file.arrayBuffer()
  signal.throwIfAborted()
  onProgress(30)
  // This context is there just for its decoder, which resamples to the context's rate but keeps
  // the channels of the file.
  const sound = await new OfflineAudioContext(1, 1, DECODE_RATE).decodeAudioData(bytes)
  signal.throwIfAborted()
  onProgress(60)

  const { duration, numberOfChannels: channels, length } = sound
  const width = peakWidth(channels)
  const peakCount = Math.ceil(duration * peakRate)
  // Derived from the rounded-up count, so the last peak ends with the last sample: 1.001 s at 200
  // a second gives 201 peaks of about 239.04 samples.
  const samplesPerPeak = length / peakCount
  const peaks = new Float32Array(peakCount * width)
  const planes = Array.from({ length: width }, (_, channel) => sound.getChannelData(channel))
  for (let peak = 0; peak < peakCount; peak += PEAKS_A_TURN) {
    // Batches meet at the peaks' own borders.
    const from = Math.floor(peak * samplesPerPeak)
    const to = Math.floor((peak + PEAKS_A_TURN) * samplesPerPeak)
    const pieces = planes.map((plane) => plane.subarray(from, to))
    foldPeaks(peaks, pieces, from, samplesPerPeak)
    await new Promise((resolve) => setTimeout(resolve))
    signal.throwIfAborted()
  }
  onProgress(85)
  normalizePeaks(peaks)
  return { peaks, sampleRate: peakRate, duration, channels }
}
