/*
 * Measures how many samples an audio encoder puts before the sound and corrects exported files for
 * it. A probe encodes a known sweep into an MP4 in memory, decodes it and looks how far the sweep
 * has moved. For MP4 and MOV the result goes into the edit list of the movie box; for raw AAC
 * whole frames are cut off the front. MP3 needs no probe, as its tag already holds the delay and
 * just the padding is filled in. In both editors `start` comes before `finish`.
 */
import {
  type AudioEncodingConfig,
  AudioSample,
  AudioSampleSink,
  AudioSampleSource,
  BufferSource,
  BufferTarget,
  Input,
  MP4,
  Mp4OutputFormat,
  Output,
} from 'mediabunny'
import { createLogger } from '@/base/logger'
import { type PrimingRecord, rewriteMovieEditList, shortenSoundEdit } from './movie-box'

const PROBE_SAMPLES = 8192
/**
 * The silence in front lets the search find the signal earlier as well as later than it was put
 * in.
 */
const SIGNAL_OFFSET = 4096
const SIGNAL_SAMPLES = 1024
/**
 * Twice the probe's length, which leaves room for the delay; sound decoded beyond it is ignored.
 */
const DECODED_SAMPLES = 16_384

const log = createLogger('ExportEncoding')

interface AudioFormat {
  sampleRate: number
  numberOfChannels: number
}

/** Samples a channel that an encoder puts before the sound; `untold` are those that its timestamps hide. */
interface AudioPriming {
  samples: number
  untold: number
}

/** Encodes a short signal and looks where it comes out again. */
async function probeAudioPriming(
  config: AudioEncodingConfig,
  { sampleRate, numberOfChannels }: AudioFormat,
): Promise<AudioPriming> {
  let firstTimestamp: number | null = null
  const target = new BufferTarget()
  const output = new Output({ format: new Mp4OutputFormat(), target })
  const source = new AudioSampleSource({
    ...config,
    onEncodedPacket: (packet) => {
      firstTimestamp ??= packet.timestamp
    },
  })
  output.addAudioTrack(source)
  await output.start()
  const signal = probeSignal()
  const data = new Float32Array(PROBE_SAMPLES * numberOfChannels)
  for (let channel = 0; channel < numberOfChannels; channel++) {
    // The planes lie one after another, so each channel gets the signal at the same offset within
    // its own plane.
    data.set(signal, channel * PROBE_SAMPLES + SIGNAL_OFFSET)
  }
  const sample = new AudioSample({ data, format: 'f32-planar', numberOfChannels, sampleRate, timestamp: 0 })
  await source.add(sample)
  sample.close()
  source.close()
  await output.finalize()
  if (!target.buffer) throw new Error('Priming probe produced no output')
  // At 48,000 Hz, a signal found at 5120 with a first timestamp of 0 gives 1024 untold and 0 told
  // samples. Found at 4096 with a first timestamp of -1024/48,000 s, it gives 0 untold and 1024
  // told. Either way `samples` is 1024.
  const untold = findSignal(await decodeFirstChannel(target.buffer, sampleRate), signal) - SIGNAL_OFFSET
  const told = Math.round(-(firstTimestamp ?? 0) * sampleRate)
  return { samples: Math.max(0, untold + told), untold: Math.max(0, untold) }
}

/**
 * Makes the sound of an MP4 or MOV start after its priming and end with its content. Give `onMoov` to the container,
 * and call `finish` before it is finalised.
 */
export function createMp4PrimingEditor(
  replace: (position: number, length: number, bytes: Uint8Array<ArrayBuffer>) => void,
  isBeforeMedia: boolean,
) {
  let probe: Promise<AudioPriming | null> = Promise.resolve(null)
  let sampleRate = 0
  let contentSeconds: number | null = null
  let record: PrimingRecord | null = null
  return {
    start(config: AudioEncodingConfig, format: AudioFormat): void {
      sampleRate = format.sampleRate
      // Not awaited, so that the export can go on while the probe runs; `finish` waits for it.
      // `probeQuietly` turns a failure into null, so this promise doesn't reject.
      probe = probeQuietly(config, format)
    },
    async finish(seconds: number): Promise<void> {
      // Set before the early return below: without a known priming, `onMoov` still needs the
      // length to shorten the sound's edit.
      contentSeconds = seconds
      const priming = await probe
      if (!priming) return
      const primingSamples = priming.untold
      const contentSamples = Math.round(seconds * sampleRate)
      log.info('AAC encoder priming', { primingSamples, contentSamples })
      if (primingSamples > 0) record = { primingSamples, contentSamples, sampleRate }
    },
    onMoov(movie: Uint8Array, position: number): void {
      // A movie box that comes before `finish` stays as it is.
      if (contentSeconds === null) return
      const edited = record
        ? rewriteMovieEditList(movie, record, isBeforeMedia)
        : shortenSoundEdit(movie, contentSeconds)
      if (edited) replace(position, movie.length, edited)
      else if (record) log.warn('Movie box left without a priming edit list')
    },
  }
}

const AAC_FRAME_SAMPLES = 1024
const LARGEST_AAC_FRAME = 8191
const MP3_FRAME_SAMPLES = 1152
const MP3_HEAD_BYTES = 2048
/** From the `Info` or `Xing` mark: flags, frames, bytes and the table of places come before the encoder's tag. */
const MP3_ENCODER_TAG = 116
const MP3_TAG_CHECKED = 34

/** Removes what an encoder put before the sound of a raw AAC file, and tells it in an MP3. */
export function createRawAudioFinisher(codec: 'aac' | 'mp3') {
  let dropped = 0
  let lead = 0
  return {
    async start(config: AudioEncodingConfig, format: AudioFormat): Promise<void> {
      const priming = codec === 'aac' ? ((await probeQuietly(config, format))?.samples ?? 0) : 0
      // Only whole frames can be cut, so the priming is filled up with silence to a frame's end. A
      // priming of 2112 samples gives 3 dropped frames and a lead of 3072 - 2112 = 960 samples.
      dropped = Math.ceil(priming / AAC_FRAME_SAMPLES)
      lead = dropped * AAC_FRAME_SAMPLES - priming
    },
    /** Silence to encode first, so that the content begins with a whole frame. */
    leadSamples: () => lead,
    async finish(file: Blob, inputSamples: number): Promise<Blob> {
      if (codec === 'mp3') {
        const head = new Uint8Array(await file.slice(0, MP3_HEAD_BYTES).arrayBuffer())
        // The head is changed in place and keeps its length, so the rest of the file follows
        // unmoved. `file` as the options hands on its type.
        if (writeMp3Padding(head, inputSamples)) return new Blob([head, file.slice(head.length)], file)
        log.warn('MP3 written without its gapless tag', { inputSamples })
        return file
      }
      if (dropped === 0) return file
      // An ADTS frame length has 13 bits, at most 8191, so this many bytes hold all the frames to
      // drop, however large they are.
      const head = new Uint8Array(await file.slice(0, dropped * LARGEST_AAC_FRAME).arrayBuffer())
      const start = adtsFrameStart(head, dropped)
      if (start === null) log.warn('ADTS written with its priming', { frames: dropped })
      return start === null ? file : file.slice(start, file.size, file.type)
    },
  }
}

/** An encoder that can't be probed counts as one without priming. */
async function probeQuietly(config: AudioEncodingConfig, format: AudioFormat): Promise<AudioPriming | null> {
  try {
    return await probeAudioPriming(config, format)
  } catch (error) {
    log.warn('Could not measure the priming of the audio encoder', error)
    return null
  }
}

export type Mp4PrimingEditor = ReturnType<typeof createMp4PrimingEditor>

/** A sweep, which matches itself at one place alone. */
function probeSignal(): Float32Array {
  // The squared sine fades both ends to zero. The pitch climbs from 8 to 88 cycles per signal
  // length, the slope of `8 * progress + 40 * progress ** 2`, so that a shifted copy matches
  // badly.
  return Float32Array.from({ length: SIGNAL_SAMPLES }, (_, index) => {
    const progress = index / SIGNAL_SAMPLES
    const window = Math.sin(Math.PI * progress) ** 2
    return 0.5 * window * Math.sin(2 * Math.PI * (8 * progress + 40 * progress ** 2))
  })
}

async function decodeFirstChannel(file: ArrayBuffer, sampleRate: number): Promise<Float32Array> {
  const decoded = new Float32Array(DECODED_SAMPLES)
  const input = new Input({ source: new BufferSource(file), formats: [MP4] })
  try {
    const track = await input.getPrimaryAudioTrack()
    if (!track) throw new Error('Priming probe has no audio track')
    for await (const sample of new AudioSampleSink(track).samples()) {
      const start = Math.round(sample.timestamp * sampleRate)
      // Sound before time zero is skipped. A sample of 2048 frames that starts at -1024 gives an
      // offset of 1024 and a count of 1024, written from index 0. The count also ends at the
      // array's end, and is zero or less for samples wholly outside.
      const frameOffset = Math.max(0, -start)
      const frameCount = Math.min(sample.numberOfFrames, DECODED_SAMPLES - start) - frameOffset
      if (frameCount > 0) {
        const plane = decoded.subarray(start + frameOffset, start + frameOffset + frameCount)
        sample.copyTo(plane, { planeIndex: 0, format: 'f32-planar', frameOffset, frameCount })
      }
      sample.close()
    }
  } finally {
    input.dispose()
  }
  return decoded
}

/**
 * Slides the signal over the decoded sound and keeps the start with the largest sum of products;
 * on a tie the earlier one stays. If no sum is above zero, as with silence, the result is
 * `SIGNAL_OFFSET`, which counts as no delay.
 */
function findSignal(decoded: Float32Array, signal: Float32Array): number {
  let best = 0
  let position = SIGNAL_OFFSET
  for (let start = 0; start + signal.length <= decoded.length; start++) {
    let match = 0
    for (let index = 0; index < signal.length; index++) match += decoded[start + index]! * signal[index]!
    if (match <= best) continue
    best = match
    position = start
  }
  return position
}

function adtsFrameStart(bytes: Uint8Array, frame: number): number | null {
  let at = 0
  for (let index = 0; index < frame; index++) {
    // Each frame must begin with the 12 set bits of the sync word. Past the end of the bytes the
    // comparison fails too, which gives null.
    if (bytes[at] !== 0xff || (bytes[at + 1]! & 0xf0) !== 0xf0) return null
    // The length, header included, is spread over three bytes: 2 bits, 8 bits and 3 bits. Bytes
    // 0x80, 0x2E and 0x7F give 0 + 368 + 3 = 371.
    at += ((bytes[at + 3]! & 3) << 11) | (bytes[at + 4]! << 3) | (bytes[at + 5]! >> 5)
  }
  return at
}

/** False when the file has no encoder tag. */
function writeMp3Padding(head: Uint8Array, inputSamples: number): boolean {
  // One character for each byte, so that positions in the text are also positions in `head`.
  const text = String.fromCharCode(...head.subarray(0, 256))
  const mark = Math.max(text.indexOf('Info'), text.indexOf('Xing'))
  const tag = mark + MP3_ENCODER_TAG
  if (mark < 0 || text.slice(tag, tag + 4) !== 'LAME') return false
  const view = new DataView(head.buffer)
  // Delay and padding are 12 bits each and share the middle byte, which is why its upper half is
  // kept when the padding is written.
  const delay = (head[tag + 21]! << 4) | (head[tag + 22]! >> 4)
  // What the frames hold beyond delay and content: 43 frames are 49,536 samples; less a delay of
  // 576 and 48,000 of content, 960 remain. A result that doesn't fit into 12 bits leaves the head
  // untouched.
  const padding = view.getUint32(mark + 8) * MP3_FRAME_SAMPLES - delay - inputSamples
  if (padding < 0 || padding > 0xfff) return false
  head[tag + 22] = (head[tag + 22]! & 0xf0) | (padding >> 8)
  head[tag + 23] = padding & 0xff
  // The checksum covers the bytes just changed, so it has to be written last.
  view.setUint16(tag + MP3_TAG_CHECKED, crc16(head.subarray(0, tag + MP3_TAG_CHECKED)))
  return true
}

function crc16(bytes: Uint8Array): number {
  let crc = 0
  for (const byte of bytes) {
    crc ^= byte
    for (let bit = 0; bit < 8; bit++) crc = crc & 1 ? (crc >>> 1) ^ 0xa001 : crc >>> 1
  }
  return crc
}
