/*
 * Encodes three short channels and reads the resulting bytes back, first the header fields, then
 * the samples.
 */
import { expect, test } from 'vitest'
import { encodeWav } from './wav'

test('the file holds interleaved 16-bit samples behind a PCM header', async () => {
  const channels = [new Float32Array([0, 0.5, 2]), new Float32Array([-0.5, -1, -2]), new Float32Array(3)]
  const blob = encodeWav({
    sampleRate: 48_000,
    numberOfChannels: 3,
    length: 3,
    duration: 3 / 48_000,
    getChannelData: (channel) => channels[channel]!,
  })
  const file = await blob.arrayBuffer()
  const view = new DataView(file)
  const ascii = new TextDecoder().decode(file.slice(0, 16))
  expect(ascii).toMatch(/^RIFF....WAVEfmt $/s)
  expect(view.getUint32(4, true)).toBe(file.byteLength - 8)
  expect([view.getUint16(22, true), view.getUint32(24, true), view.getUint32(28, true)]).toEqual([
    2, 48_000, 192_000,
  ])
  // Three frames of two channels at 2 bytes each.
  expect(view.getUint32(40, true)).toBe(12)
  // Left and right alternate and the third channel is gone. 0.5 becomes 0.5 × 32768 = 16384, while
  // 2 and -2 are clamped to the ends of the range.
  expect(Array.from(new Int16Array(file, 44))).toEqual([0, -16_384, 16_384, -32_768, 32_767, -32_768])
})
