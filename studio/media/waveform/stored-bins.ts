/*
 * Stores a waveform's peaks as a run of fixed-size bin records closed by one meta record, and
 * joins them again on load. Saving clears the old records, writes the bins in order and the meta
 * record last, so a meta record tells that the bins before it were written. Loading starts from
 * the meta record and gives the sound, null when nothing is stored, or 'outdated' after removing
 * records it cannot use.
 */
import { createLogger } from '@/base/logger'
import type { WaveformBinRecord, WaveformMetaRecord } from '@/storage/records'
import {
  deleteWaveform,
  getWaveformBins,
  getWaveformMeta,
  getWaveformRecord,
  saveWaveformRecord,
} from '@/storage/workspace/waveform-records'
import { peakWidth, type SoundPeaks, WAVEFORM_STORAGE_RATE } from './peaks'

const BIN_SECONDS = 30
/** Values of a bin; half a minute of stereo. */
const BIN_SIZE = BIN_SECONDS * WAVEFORM_STORAGE_RATE * 2

const log = createLogger('WaveformBins')

/** Replaces what is stored. The signal ends it between two bins. */
export async function saveWaveformBins(
  mediaId: string,
  { peaks, sampleRate, duration, channels }: SoundPeaks,
  signal: AbortSignal,
): Promise<void> {
  await deleteWaveform(mediaId).catch((error) => log.debug('Failed to clear waveform before persist:', error))
  const createdAt = Date.now()
  const binCount = Math.ceil(peaks.length / BIN_SIZE)
  for (let binIndex = 0; binIndex < binCount; binIndex++) {
    signal.throwIfAborted()
    // `slice` copies, so the bin's buffer holds its own values alone; a `subarray` would hand over
    // the buffer of the whole sound. The last bin may be shorter.
    const slice = peaks.slice(binIndex * BIN_SIZE, (binIndex + 1) * BIN_SIZE)
    const id = `${mediaId}:bin:${binIndex}`
    const bin = { id, mediaId, binIndex, peaks: slice.buffer, samples: slice.length, createdAt }
    await saveWaveformRecord({ kind: 'bin', ...bin })
  }
  signal.throwIfAborted()
  await saveWaveformRecord({
    kind: 'meta',
    id: mediaId,
    mediaId,
    sampleRate,
    totalSamples: peaks.length,
    binCount,
    binDurationSec: BIN_SECONDS,
    duration,
    channels,
    ...(peakWidth(channels) === 2 && { stereo: true }),
    createdAt,
  })
}

/** `outdated`: what was stored is of no use and has been removed. */
export async function loadWaveformBins(mediaId: string): Promise<SoundPeaks | 'outdated' | null> {
  const discard = async (reason: string, level: 'debug' | 'warn') => {
    log[level](reason)
    await deleteWaveform(mediaId)
    return 'outdated' as const
  }
  const meta = await getWaveformMeta(mediaId)
  if (!meta) {
    // Bin 0 is written first, so finding it without a meta record tells of a save that ended
    // midway.
    if (!(await getWaveformRecord(`${mediaId}:bin:0`))) return null
    return discard(`Partial waveform bins detected without meta for ${mediaId}; regenerating`, 'warn')
  }
  const { sampleRate, duration, channels, binCount } = meta
  if (sampleRate !== WAVEFORM_STORAGE_RATE) {
    const reason = `Stale waveform sample rate for ${mediaId}; clearing ${sampleRate}Hz cache`
    return discard(reason, 'debug')
  }
  // Saving sets `stereo` when peaks come in pairs. Without it the values stand one a moment and
  // would be misread as pairs.
  if (channels >= 2 && !meta.stereo) {
    const reason = `Stale mono waveform for stereo source ${mediaId}; clearing and regenerating`
    return discard(reason, 'debug')
  }
  const peaks = joinBins(meta, await getWaveformBins(mediaId, binCount))
  if (!peaks) return discard(`Invalid waveform bins for ${mediaId}; clearing and regenerating`, 'warn')
  return { peaks, sampleRate, duration, channels }
}

/** Null when they are not the whole waveform. */
function joinBins(
  { totalSamples, binCount }: WaveformMetaRecord,
  bins: readonly WaveformBinRecord[],
): Float32Array<ArrayBuffer> | null {
  const peaks = new Float32Array(totalSamples)
  let filled = 0
  for (const [index, bin] of bins.entries()) {
    const values = new Float32Array(bin.peaks)
    // A record without a count gives all its values. The room left caps the count, as `set` throws
    // past the end.
    const count = Math.min(Math.max(0, bin.samples ?? values.length), values.length, totalSamples - filled)
    if (bin.binIndex !== index || count === 0) return null
    peaks.set(values.subarray(0, count), filled)
    filled += count
  }
  return bins.length === binCount && filled === totalSamples ? peaks : null
}
