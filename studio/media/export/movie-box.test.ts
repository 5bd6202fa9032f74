/*
 * Tests edits to the movie box of an MP4 file by muxing a small movie, changing its box and
 * reading the file back. `makeMovie` catches the box as it is written and returns it with a
 * function that puts an edited one in its place. Every sound packet starts with its own number, so
 * wrong offsets into the media show up as wrong data. Some header fields are also read straight
 * from the bytes.
 */
import {
  ALL_FORMATS,
  BufferSource,
  BufferTarget,
  EncodedAudioPacketSource,
  EncodedPacket,
  EncodedPacketSink,
  EncodedVideoPacketSource,
  Input,
  Mp4OutputFormat,
  Output,
} from 'mediabunny'
import { describe, expect, it } from 'vitest'
import { rewriteMovieEditList, shortenSoundEdit } from './movie-box'

const RATE = 48_000
/**
 * The length of one sound packet in seconds: 1024 samples, about 0.0213.
 */
const FRAME = 1024 / RATE
const AVC_RECORD = '0164000affe1001b6764000aacd9447f9f016a02020280000003008000000a078912cb01000668ebe3cb22c0'

/** A second of picture and 50 packets of sound that begin at `soundStart`, and its movie box. */
async function makeMovie(isBeforeMedia: boolean, soundStart = 0) {
  const target = new BufferTarget()
  let box = { bytes: new Uint8Array(), position: 0 }
  const onMoov = (bytes: Uint8Array, position: number) => {
    // A copy, so the box stays as it was written even if the muxer uses its buffer again.
    box = { bytes: bytes.slice(), position }
  }
  const format = new Mp4OutputFormat({ fastStart: isBeforeMedia ? 'in-memory' : false, onMoov })
  const output = new Output({ format, target })
  const picture = new EncodedVideoPacketSource('avc')
  const sound = new EncodedAudioPacketSource('aac')
  output.addVideoTrack(picture, { frameRate: 10 })
  output.addAudioTrack(sound)
  await output.start()
  const description = new Uint8Array(Buffer.from(AVC_RECORD, 'hex'))
  const videoConfig = { codec: 'avc1.64000a', codedWidth: 64, codedHeight: 36, description }
  for (let frame = 0; frame < 10; frame++) {
    // A length of 1 in four bytes, then a single byte of content.
    const packet = new EncodedPacket(new Uint8Array([0, 0, 0, 1, frame]), 'key', frame / 10, 0.1)
    await picture.add(packet, { decoderConfig: videoConfig })
  }
  const audioConfig = {
    codec: 'mp4a.40.2',
    sampleRate: RATE,
    numberOfChannels: 2,
    description: new Uint8Array([0x11, 0x90]),
  }
  for (let index = 0; index < 50; index++) {
    const packet = new EncodedPacket(new Uint8Array([index, 99]), 'key', soundStart + index * FRAME, FRAME)
    await sound.add(packet, { decoderConfig: audioConfig })
  }
  await output.finalize()
  const file = new Uint8Array(target.buffer!)
  // Puts the edited box where the old one was. If it is longer and stands before the media, the
  // media moves back by the difference, and offsets in the box must follow.
  const withBox = (edited: Uint8Array) => {
    const { bytes, position } = box
    return new Blob([
      file.subarray(0, position),
      edited as Uint8Array<ArrayBuffer>,
      file.subarray(position + bytes.length),
    ]).arrayBuffer()
  }
  return { box: box.bytes, withBox }
}

async function readSound(file: ArrayBuffer) {
  const input = new Input({ source: new BufferSource(file), formats: ALL_FORMATS })
  const packets: EncodedPacket[] = []
  // Packets come in decoding order, so `data` can be compared with the order in which they were
  // added.
  for await (const packet of new EncodedPacketSink((await input.getPrimaryAudioTrack())!).packets()) {
    packets.push(packet)
  }
  return { starts: packets[0]!.timestamp, data: packets.map(({ data }) => data[0]) }
}

/** The big-endian number behind a box's name. */
function fieldOf(movie: Uint8Array, type: string, offset: number): number {
  // Finds the first box of that name; `offset` counts from the first letter of the name, not from
  // the size before it.
  const at = Buffer.from(movie).indexOf(type)
  return new DataView(movie.buffer, movie.byteOffset).getUint32(at + offset)
}

/**
 * 50 packets hold 51,200 samples. After 1024 of priming and 48,000 of content, 2176 are left over
 * at the end.
 */
const priming = { primingSamples: 1024, contentSamples: RATE, sampleRate: RATE }
const order = Array.from({ length: 50 }, (_, index) => index)

describe.each([
  ['behind the media', false],
  ['before the media', true],
])('a movie box %s', (_, isBeforeMedia) => {
  it('lets the sound start after its priming, with every packet where it was', async () => {
    const { box, withBox } = await makeMovie(isBeforeMedia)
    const edited = rewriteMovieEditList(box, priming, isBeforeMedia)!
    // An `edts` header of 8 bytes and an `elst` box of 28 with a single entry.
    expect(edited.length - box.length).toBe(36)
    const { starts, data } = await readSound(await withBox(edited))
    // The edit makes the content start at zero, so the priming packet lies one packet length
    // before it.
    expect(starts).toBeCloseTo(-FRAME, 6)
    expect(data).toEqual(order)
    const movieScale = fieldOf(edited, 'mvhd', 16)
    // 16 and 20 are the time scale and the duration in `mvhd`. The movie lasts 1 second, not the
    // 1.067 of all the packets.
    expect(fieldOf(edited, 'mvhd', 20) / movieScale).toBe(1)
  })
})

it('ends sound whose start the encoder told with its content', async () => {
  const { box, withBox } = await makeMovie(false, -FRAME)
  // The sound already starts one packet before zero here, so no edit list is added and the
  // existing one is shortened instead.
  expect(rewriteMovieEditList(box, priming, false)).toBeNull()
  const edited = shortenSoundEdit(box, 1)!
  expect(edited.length).toBe(box.length)
  // The first entry's duration stands 12 bytes in, in units of the movie's time scale.
  expect(fieldOf(edited, 'elst', 12) / fieldOf(edited, 'mvhd', 16)).toBe(1)
  expect((await readSound(await withBox(edited))).data).toEqual(order)
  // 100 seconds are far more than the sound has, so there is nothing to shorten.
  expect(shortenSoundEdit(box, 100)).toBeNull()
})

it('leaves a box that it cannot read', () => {
  // A `moov` header that claims 99 bytes, of which only 8 are there.
  expect(rewriteMovieEditList(new Uint8Array([0, 0, 0, 99, 109, 111, 111, 118]), priming, false)).toBeNull()
  expect(rewriteMovieEditList(new Uint8Array(), priming, false)).toBeNull()
})
