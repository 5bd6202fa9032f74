import { expect, it } from 'vitest'
import { readSvgSize } from './media-probe'
import { readMp3EncoderDelay } from './mp3-delay'

it.each<[string, [number, number] | null]>([
  ['<svg width="100.4" height=\'50px\' viewBox="0 0 1 1">', [100, 50]],
  ['<?xml?><!-- x --><svg viewBox="0,0 30.6 20"><svg width="1" height="1"/>', [31, 20]],
  ['<svg width="100%" height="50" viewBox="0 0 30 20">', [30, 20]],
  ['<svg stroke-width="3" height="5">', null],
])('reads the size of %s', (text, size) => {
  expect(readSvgSize(text)).toEqual(size && { width: size[0], height: size[1] })
})

/** The first frame of an MP3 in 44,100 Hz stereo with its tag. */
function mp3Start(encoder: string, flags: number): Uint8Array {
  const bytes = new Uint8Array(200)
  bytes.set([0xff, 0xfb, 0x90, 0x00])
  bytes.set(new TextEncoder().encode('Info'), 36)
  bytes[43] = flags
  const skipped = [4, 4, 100, 4].reduce((sum, size, bit) => sum + (flags & (1 << bit) ? size : 0), 0)
  const at = 44 + skipped
  bytes.set(new TextEncoder().encode(encoder), at)
  bytes.set([0x24, 0x05, 0x4c], at + 21)
  return bytes
}

it('reads what an encoder put around the sound of an MP3', () => {
  const delay = { encoderDelay: 576, padding: 1356, sampleRate: 44_100 }
  expect(readMp3EncoderDelay(mp3Start('LAME', 15))).toEqual(delay)
  expect(readMp3EncoderDelay(mp3Start('Lavc', 1 | 2 | 8))).toEqual(delay)
  expect(readMp3EncoderDelay(mp3Start('????', 15))).toBeNull()
  expect(readMp3EncoderDelay(mp3Start('LAME', 15).subarray(0, 170))).toBeNull()
  const otherLayer = mp3Start('LAME', 15)
  otherLayer[1] = 0xfd
  expect(readMp3EncoderDelay(otherLayer)).toBeNull()
})
