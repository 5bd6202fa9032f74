/*
 * Encodes the sound of a composition into a track and keeps the true peaks of a mastered sound
 * under its ceiling. PCM and sound without a loudness target go straight through an encoding
 * source. A lossy mastered sound is first encoded into memory while a decoder measures the result,
 * is encoded again with a lower limit if the peaks came out too high, and only then has its
 * packets added to the real track. `fill` must run to its end for the track to be complete.
 */
import {
  type AudioEncodingConfig,
  AudioSample,
  AudioSampleSource,
  type AudioSource,
  EncodedAudioPacketSource,
  type EncodedPacket,
  Mp4OutputFormat,
  NullTarget,
  Output,
} from 'mediabunny'
import { createLogger } from '@/base/logger'
import { type AudioJob, encodeCompositionAudio } from './audio-track'
import { exportPorts } from './ports'

/** By how much encoders mostly raise true peaks, in dB, and what the estimate of the limiter misses of them. */
export const LOSSY_OVERSHOOT_DB = 1.5
const EXACT_OVERSHOOT_DB = 0.2
const PEAK_TOLERANCE_DB = 0.05
/** Each goes a little further than the peaks were over, as the sound is encoded differently then. */
const CORRECTION_MARGIN_DB = 0.15
const MOST_PASSES = 4

const log = createLogger('ExportAudio')

/**
 * Leaves out what `encodeMix` supplies itself.
 */
type SoundJob = Omit<AudioJob, 'audioSource' | 'sampleType' | 'canvasAudio' | 'useWindowedAudio'>

interface EncodedSound {
  packets: { packet: EncodedPacket; meta?: EncodedAudioChunkMetadata }[]
  /**
   * What `encodeCompositionAudio` returned, handed on unchanged by `fill`.
   */
  sampleCount: number
  /** Null for silence, and where the browser can't decode what it wrote. */
  truePeakDbtp: number | null
}

/** A track for the sound of a composition, and what fills it; a mastered sound keeps its ceiling when it is decoded. */
export function createSoundTrack(
  config: AudioEncodingConfig,
  { loudness }: AudioJob['composition'],
): { source: AudioSource; fill(job: SoundJob): Promise<number> } {
  if (loudness && config.codec !== 'pcm-s16') {
    const source = new EncodedAudioPacketSource(config.codec)
    return { source, fill: (job) => fillUnderCeiling(source, config, job, loudness.truePeakDbtp) }
  }
  const source = new AudioSampleSource(config)
  // Stays without a value when there is no loudness target; `encodeMix` then uses the composition
  // as it is.
  const ceilingDbtp = loudness && loudness.truePeakDbtp - EXACT_OVERSHOOT_DB
  return { source, fill: (job) => encodeMix(source, job, ceilingDbtp) }
}

/** Only a decoder tells how far the peaks rose, so the sound is encoded whole before it goes into the file. */
async function fillUnderCeiling(
  source: EncodedAudioPacketSource,
  config: AudioEncodingConfig,
  job: SoundJob,
  ceilingDbtp: number,
): Promise<number> {
  // With a ceiling of -1 the first pass aims at -2.5. If -0.6 is measured, the excess is 0.4 and
  // the next pass aims at -2.5 - 0.4 - 0.15 = -3.05.
  let aimedDbtp = ceilingDbtp - LOSSY_OVERSHOOT_DB
  let sound = await encodeSound(config, job, aimedDbtp)
  for (let pass = 2; pass <= MOST_PASSES; pass++) {
    // A peak of null counts as infinitely low, so silence or an unmeasured sound ends the loop at
    // once.
    const excess = (sound.truePeakDbtp ?? Number.NEGATIVE_INFINITY) - ceilingDbtp
    if (excess <= PEAK_TOLERANCE_DB) break
    aimedDbtp -= excess + CORRECTION_MARGIN_DB
    log.info('Mastering again, as encoding raised the peaks', { excess, aimedDbtp })
    // The callbacks are left out here, so progress and left-out sounds are reported by the first
    // pass alone.
    sound = await encodeSound(config, { ...job, onLeftOut: undefined, onProgress: undefined }, aimedDbtp)
  }
  // Pacing belongs here, where packets enter the real file; `encodeSound` removes it from its own
  // job. An abort is checked after each wait, before the next packet is added.
  for (const { packet, meta } of sound.packets) {
    await job.pace?.(packet.timestamp + packet.duration)
    job.signal.throwIfAborted()
    await source.add(packet, meta)
  }
  return sound.sampleCount
}

async function encodeSound(
  config: AudioEncodingConfig,
  job: SoundJob,
  ceilingDbtp: number,
): Promise<EncodedSound> {
  const packets: EncodedSound['packets'] = []
  const meter = createPacketMeter()
  const source = new AudioSampleSource({
    ...config,
    // Stands after `...config`, so it replaces a callback of that name in the config. Each packet
    // is both kept and measured, in the order of encoding.
    onEncodedPacket(packet, meta) {
      packets.push({ packet, meta })
      meter.push(packet, meta)
    },
  })
  // The source needs an output to run, but its file is thrown away; the packets are caught by the
  // callback above.
  const output = new Output({ format: new Mp4OutputFormat({ fastStart: false }), target: new NullTarget() })
  output.addAudioTrack(source)
  try {
    await output.start()
    const sampleCount = await encodeMix(source, { ...job, pace: undefined }, ceilingDbtp)
    // Must come before `meter.finish()`: finalizing drains the encoder, and its last packets still
    // have to reach the meter.
    await output.finalize()
    return { packets, sampleCount, truePeakDbtp: await meter.finish() }
  } catch (error) {
    // A failure to cancel is dropped so that the caller gets the first error.
    await output.cancel().catch(() => {})
    throw error
  } finally {
    meter.close()
  }
}

/**
 * Gives the composition another ceiling in a copy, so the job's own stays intact for the next
 * pass.
 */
function encodeMix(audioSource: AudioSampleSource, job: SoundJob, ceilingDbtp?: number): Promise<number> {
  const { loudness } = job.composition
  const composition =
    loudness && ceilingDbtp !== undefined
      ? { ...job.composition, loudness: { ...loudness, truePeakDbtp: ceilingDbtp } }
      : job.composition
  const { canvasAudio } = exportPorts
  return encodeCompositionAudio({
    ...job,
    audioSource,
    composition,
    canvasAudio,
    sampleType: AudioSample,
    useWindowedAudio: true,
  })
}

/** Decodes packets while more are encoded. */
function createPacketMeter() {
  const peaks = exportPorts.canvasAudio.createPeakMeter()
  let failure: unknown = null
  const decoder = new AudioDecoder({
    output(data) {
      const { numberOfChannels, numberOfFrames } = data
      const channels = Array.from({ length: numberOfChannels }, () => new Float32Array(numberOfFrames))
      channels.forEach((channel, planeIndex) => {
        // Asking for planar floats makes the decoder's own sample format irrelevant; a plane is
        // then one channel.
        data.copyTo(channel, { planeIndex, format: 'f32-planar' })
      })
      // Frees the decoder's buffer, which can stall decoding when it is held; `channels` has its
      // own copy.
      data.close()
      peaks.push(channels)
    },
    error(error) {
      failure = error
    },
  })
  return {
    push(packet: EncodedPacket, meta?: EncodedAudioChunkMetadata): void {
      // The decoder is set up by the first packet that brings a config. After an error its state
      // is closed, and further packets are passed over.
      if (meta?.decoderConfig && decoder.state === 'unconfigured') decoder.configure(meta.decoderConfig)
      if (decoder.state === 'configured') decoder.decode(packet.toEncodedAudioChunk())
    },
    async finish(): Promise<number | null> {
      // `??=` keeps an error that the decoder reported earlier, as the flush may fail merely
      // because of it.
      if (decoder.state === 'configured') await decoder.flush().catch((error) => (failure ??= error))
      if (!failure) return peaks.truePeakDbtp()
      log.warn('The encoded sound could not be measured', failure)
      return null
    },
    close(): void {
      if (decoder.state !== 'closed') decoder.close()
    },
  }
}
