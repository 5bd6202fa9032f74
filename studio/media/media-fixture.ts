/*
 * Makes small films, sounds, pictures and GIFs in memory for tests. Films and sounds go through an
 * output that writes to a buffer: tracks are added first, then the output starts, takes samples
 * and is finalized before the buffer becomes a file. Film frames carry their number as light and
 * dark blocks, and the reader samples the same block centres, so a test can tell which frame it
 * got. The GIF is put together byte by byte.
 */
import {
  AudioSample,
  AudioSampleSource,
  BufferTarget,
  CanvasSource,
  canEncodeAudio,
  Mp3OutputFormat,
  Mp4OutputFormat,
  Output,
  QUALITY_HIGH,
  WavOutputFormat,
  WebMOutputFormat,
} from 'mediabunny'
import { context2D } from '@/base/canvas-pool'

const SOUND_RATE = 48_000
const BEEP_HZ = 1_000
const BEEP_SECONDS = 0.1
const BLOCKS_A_SIDE = 4

const MIME_TYPES = {
  mp4: 'video/mp4',
  webm: 'video/webm',
  mp3: 'audio/mpeg',
  wav: 'audio/wav',
}

const SOUND_FORMATS = {
  wav: { makeContainer: () => new WavOutputFormat(), codec: 'pcm-s16' },
  mp3: { makeContainer: () => new Mp3OutputFormat(), codec: 'mp3' },
  webm: { makeContainer: () => new WebMOutputFormat(), codec: 'opus' },
} as const

/**
 * For tests: a film whose frames show their own number as 4 × 4 blocks, which `readFrameNumber` reads back. Its
 * sound beeps at the start of each second.
 */
export async function makeTestVideo(options: {
  width: number
  height: number
  fps: number
  frames: number
  format: 'mp4' | 'webm'
  sound?: boolean
  /** Another picture than the number; WebM keeps its transparency. */
  draw?(context: OffscreenCanvasRenderingContext2D, frame: number): void
}): Promise<File> {
  const { width, height, fps, frames, format, sound, draw = drawFrameNumber } = options
  const target = new BufferTarget()
  const output = new Output({
    format: format === 'mp4' ? new Mp4OutputFormat() : new WebMOutputFormat(),
    target,
  })
  const canvas = new OffscreenCanvas(width, height)
  const context = context2D(canvas)
  const codec = format === 'mp4' ? 'avc' : 'vp9'
  // Transparency is kept just for a custom drawing in WebM; the number blocks cover the whole
  // frame anyway.
  const alpha = options.draw && format === 'webm' ? 'keep' : 'discard'
  const picture = new CanvasSource(canvas, { codec, quality: QUALITY_HIGH, keyFrameInterval: 1, alpha })
  output.addVideoTrack(picture, { frameRate: fps })
  const soundSource = sound ? await addSoundTrack(output, format === 'mp4' ? 'aac' : 'opus') : null
  await output.start()
  // The sound is added whole and its source closed before the first picture, with the length of
  // the film: 20 frames at 10 fps make 2 s.
  if (soundSource) await addBeeps(soundSource, frames / fps)
  for (let frame = 0; frame < frames; frame++) {
    draw(context, frame)
    await picture.add(frame / fps, 1 / fps)
  }
  await output.finalize()
  return toFile(target, format)
}

/** A beep at the start of each second, in mono. */
export async function makeTestSound(options: {
  seconds: number
  format: keyof typeof SOUND_FORMATS
}): Promise<File> {
  const { seconds, format } = options
  const target = new BufferTarget()
  const { makeContainer, codec } = SOUND_FORMATS[format]
  const output = new Output({ format: makeContainer(), target })
  const source = await addSoundTrack(output, codec)
  await output.start()
  await addBeeps(source, seconds)
  await output.finalize()
  return toFile(target, format)
}

export async function makeTestPicture(width: number, height: number, type = 'image/png'): Promise<File> {
  const canvas = new OffscreenCanvas(width, height)
  drawFrameNumber(context2D(canvas), 1)
  // Cuts off "image/", so "image/png" gives "picture.png".
  return new File([await canvas.convertToBlob({ type })], `picture.${type.slice(6)}`, { type })
}

/** A GIF that shows one colour a frame; each frame lasts `delayMs`. */
export function makeTestGif(width: number, height: number, colors: readonly string[], delayMs = 100): File {
  // GIF stores numbers of two bytes with the low one first: 300 becomes 44, 1.
  const word = (value: number) => [value & 255, value >> 8]
  // The header announces a table of four colours, so missing ones are filled with black. More than
  // four cannot be shown, as index 4 is the clear code of the pixel data.
  const table = Array.from({ length: 4 }, (_, index) => hexBytes(colors[index] ?? '#000000')).flat()
  // A loop count of 0 repeats the animation without end.
  const loop = [0x21, 0xff, 11, ...ascii('NETSCAPE2.0'), 3, 1, 0, 0, 0]
  // Frame delays count in hundredths of a second, so 100 ms is written as 10.
  const frames = colors.flatMap((_, index) => [
    ...[0x21, 0xf9, 4, 0, ...word(delayMs / 10), 0, 0],
    ...[0x2c, ...word(0), ...word(0), ...word(width), ...word(height), 0],
    ...plainLzw(width * height, index),
  ])
  const bytes = [
    ...ascii('GIF89a'),
    ...word(width),
    ...word(height),
    0x91,
    0,
    0,
    ...table,
    ...loop,
    ...frames,
  ]
  return new File([new Uint8Array([...bytes, 0x3b])], 'animation.gif', { type: 'image/gif' })
}

/** The number that a frame of `makeTestVideo` shows, at whatever size; null when it is no such frame. */
export function readFrameNumber(picture: CanvasImageSource): number | null {
  const blockSize = 8
  const side = BLOCKS_A_SIDE * blockSize
  const context = context2D(new OffscreenCanvas(side, side))
  context.drawImage(picture, 0, 0, side, side)
  // Reading block centres avoids edges blurred by scaling or compression. Green is 232 in light
  // blocks and 32 in dark ones, far from the limit on both sides.
  const bits = blockCentres(side, side).map(([x, y]) => context.getImageData(x, y, 1, 1).data[1]! > 127)
  // A dark first block means that this is no numbered frame. The other 15 bits follow with the
  // highest first: an ending of 1, 0, 1 after zeros reads as 5.
  return bits[0] ? bits.slice(1).reduce((number, bit) => number * 2 + (bit ? 1 : 0), 0) : null
}

/** The first block is always light; the others are the bits of the number. */
function drawFrameNumber(context: OffscreenCanvasRenderingContext2D, number: number): void {
  const { width, height } = context.canvas
  const blockWidth = width / BLOCKS_A_SIDE
  const blockHeight = height / BLOCKS_A_SIDE
  // Block 1 holds bit 14 and block 15 holds bit 0, so numbers up to 32767 fit. For 5, blocks 0, 13
  // and 15 are light.
  const lastBit = BLOCKS_A_SIDE ** 2 - 1
  blockCentres(width, height).forEach(([x, y], index) => {
    const isLight = index === 0 || ((number >> (lastBit - index)) & 1) === 1
    context.fillStyle = isLight ? '#e8e8e8' : '#202020'
    context.fillRect(x - blockWidth / 2, y - blockHeight / 2, blockWidth, blockHeight)
  })
}

/**
 * Goes row by row from the top left; drawing and reading rely on the same order. A width of 64
 * gives centres at 8, 24, 40 and 56.
 */
function blockCentres(width: number, height: number): [x: number, y: number][] {
  return Array.from({ length: BLOCKS_A_SIDE ** 2 }, (_, index) => [
    ((index % BLOCKS_A_SIDE) + 0.5) * (width / BLOCKS_A_SIDE),
    (Math.floor(index / BLOCKS_A_SIDE) + 0.5) * (height / BLOCKS_A_SIDE),
  ])
}

async function addSoundTrack(
  output: Output,
  codec: 'aac' | 'opus' | 'mp3' | 'pcm-s16',
): Promise<AudioSampleSource> {
  // The extra encoder is loaded and registered where the browser has none of its own, and this
  // must happen before the source is used.
  if (codec === 'aac' && !(await canEncodeAudio('aac'))) {
    const { registerAacEncoder } = await import('@mediabunny/aac-encoder')
    registerAacEncoder()
  }
  if (codec === 'mp3' && !(await canEncodeAudio('mp3'))) {
    const { registerMp3Encoder } = await import('@mediabunny/mp3-encoder')
    registerMp3Encoder()
  }
  const source = new AudioSampleSource({ codec, quality: QUALITY_HIGH })
  output.addAudioTrack(source)
  return source
}

async function addBeeps(source: AudioSampleSource, seconds: number): Promise<void> {
  const samples = Float32Array.from({ length: Math.round(seconds * SOUND_RATE) }, (_, index) => {
    const time = index / SOUND_RATE
    // The first 4800 samples of a second sound and the rest are silent. The cosine starts at its
    // peak, so the beep is at full strength from its first sample.
    return time % 1 < BEEP_SECONDS ? 0.5 * Math.cos(2 * Math.PI * BEEP_HZ * time) : 0
  })
  const sample = new AudioSample({
    data: samples,
    format: 'f32-planar',
    numberOfChannels: 1,
    sampleRate: SOUND_RATE,
    timestamp: 0,
  })
  await source.add(sample)
  sample.close()
  source.close()
}

function toFile(target: BufferTarget, format: keyof typeof MIME_TYPES): File {
  return new File([target.buffer!], `test.${format}`, { type: MIME_TYPES[format] })
}

/** Codes of 3 bits, with a clear code often enough that they never grow. */
function plainLzw(pixelCount: number, color: number): number[] {
  const clearCode = 4
  const codes: number[] = []
  for (let pixel = 0; pixel < pixelCount; pixel++) {
    // A decoder adds at most one entry after two pixels, code 6, before the clear code empties its
    // table. Codes therefore stay at 3 bits.
    if (pixel % 2 === 0) codes.push(clearCode)
    codes.push(color)
  }
  codes.push(clearCode + 1)
  const bytes = new Uint8Array(Math.ceil((codes.length * 3) / 8))
  codes.forEach((code, index) => {
    for (let bit = 0; bit < 3; bit++) {
      const at = index * 3 + bit
      // Bits fill each byte from the lowest, and a code may cross into the next byte: the third
      // takes bits 6 and 7 of one and bit 0 of the following.
      bytes[at >> 3]! |= ((code >> bit) & 1) << (at & 7)
    }
  })
  // The minimum code size of 2 makes codes start at 3 bits. The data follows in blocks of up to
  // 255 bytes, each after its length, and a 0 ends them.
  const blocks: number[] = [2]
  for (let at = 0; at < bytes.length; at += 255) {
    const block = bytes.subarray(at, at + 255)
    blocks.push(block.length, ...block)
  }
  return [...blocks, 0]
}

function hexBytes(color: string): number[] {
  // Skips the "#" and reads two digits a channel: "#ff8000" gives 255, 128, 0.
  return [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16))
}

function ascii(text: string): number[] {
  return [...text].map((letter) => letter.charCodeAt(0))
}
