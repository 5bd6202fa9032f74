/*
 * Tests the pure steps around the speech networks: language detection, rewriting and tokenising,
 * chunking, noise, WAV encoding and file names. No model is loaded; small configurations and a
 * made-up character index stand in for its files.
 */
import { expect, it } from 'vitest'
import { sampleNoisyLatent } from './noisy-latent'
import { chunkSpeechText } from './speech-chunks'
import { speechFileName } from './speech-file-name'
import { detectSpeechLanguage } from './speech-language'
import { preprocessSpeechText, SupertonicTextProcessor } from './speech-text'
import { encodeWavPcm16 } from './speech-wav'

// The combining tilde counts only once NFC has joined it to its N, and the lower case of İ is an i
// with a combining dot.
it.each([
  ['Привіт', 'uk'],
  ['България е съюз', 'bg'],
  ['Привет', 'ru'],
  ['안녕', 'ko'],
  ['漢字かな', 'ja'],
  ['漢字', undefined],
  ['Hello', undefined],
  ['ESPAN\u0303A', 'es'],
  ['İSTANBUL', 'tr'],
])('hears in %s that it is %s', (text, language) => expect(detectSpeechLanguage(text)).toBe(language))

it.each([
  ['Hi 🙂  there ,\n you', 'Hi there, you.'],
  ['“Quoted” — yes', '"Quoted" - yes.'],
  ['(done)', '(done)'],
  ['mail@home, e.g., now_[x]', 'mail at home, for example, now x.'],
])('reads %j as %j', (text, read) => {
  expect(preprocessSpeechText(text, 'en')).toBe(`<en>${read}</en>`)
})

// Both rows include the language tags and the added full stop: 14 characters for `aZbZ` and 11 for
// `a`, hence three zeros of padding. An unknown character also gets id 0, but its mask stays 1.
it('gives every text a row of the same length, and names each unknown character once', () => {
  const letters = [...'<en>/ab.'].map((letter, at) => [letter.charCodeAt(0), at + 1])
  const processor = new SupertonicTextProcessor({ ...Object.fromEntries(letters), 90: -1 })
  const { textIds, textMask, unsupportedChars } = processor.call(['a', 'aZbZ'], 'en')
  expect(textIds[1]).toEqual([1, 2, 3, 4, 6, 0, 7, 0, 8, 1, 5, 2, 3, 4])
  expect(textIds[0]).toEqual([1, 2, 3, 4, 6, 8, 1, 5, 2, 3, 4, 0, 0, 0])
  expect(textMask[0]!.slice(9)).toEqual([1, 1, 0, 0, 0])
  expect(unsupportedChars).toEqual(['Z'])
})

const long = (letter: string, length: number) => letter.repeat(length)

// In the second row, 286 characters, a space and the 18 of the next sentence make 305, over the
// limit of 300. The full stops after `Dr` and `J` must not split.
it.each([
  ['One.\n \n\nTwo. Three.', ['One.', 'Two. Three.']],
  [`${long('a', 285)}. Dr. J. Smith came. Next.`, [`${long('a', 285)}.`, 'Dr. J. Smith came. Next.']],
  [`${long('a', 200)}. ${long('b', 200)}.`, [`${long('a', 200)}.`, `${long('b', 200)}.`]],
  [`Hi. ${long('a', 200)}, ${long('b', 200)}`, ['Hi.', `${long('a', 200)},`, long('b', 200)]],
  [`${long('word ', 70)}end`, [long('word ', 60).trim(), `${long('word ', 10)}end`]],
  ['  ', ['']],
])('cuts text %# where a reader would pause', (text, chunks) => {
  expect(chunkSpeechText(text, 'en')).toEqual(chunks)
})

it('makes noise for at least one frame', () => {
  const config = {
    ae: { sample_rate: 100, base_chunk_size: 5 },
    ttl: { chunk_compress_factor: 3, latent_dim: 3 },
  }
  expect(sampleNoisyLatent(config, 0).latentShape).toEqual([1, 9, 1])
  // A frame covers 5 * 3 = 15 samples, so 300 s at 100 Hz need 2000 frames of 9 values. With
  // 18,000 values the mean square of normal noise stays close to 1.
  const { latentBuffer, latentMask } = sampleNoisyLatent(config, 300)
  expect([latentBuffer.length, latentMask.length]).toEqual([18_000, 2000])
  const power = latentBuffer.reduce((sum, value) => sum + value * value, 0) / latentBuffer.length
  expect(power).toBeGreaterThan(0.9)
  expect(power).toBeLessThan(1.1)
})

it('writes samples beyond full scale as the loudest', async () => {
  // The samples start behind the 44 bytes of header; 0.5 * 32,767 = 16,383.5 rounds up.
  const file = encodeWavPcm16([Float32Array.of(1.5, -1.5), Float32Array.of(0.5)], 44_100)
  expect([...new Int16Array(await file.arrayBuffer(), 44)]).toEqual([32_767, -32_767, 16_384])
})

// A text without letters or digits leaves just the voice.
it.each([
  ['Don’t stop! / now', 'Don’t stop now - Ada.wav'],
  ['…', 'Ada.wav'],
])('names the file of %j', (text, name) => expect(speechFileName(text, 'Ada')).toBe(name))
