/*
 * Follows a text to its finished WAV file over a tiny stored model, whose speech has one sample
 * for each prompt row and a known loudness. One test compares duration, sound and a failure; the
 * other reads the reported stages to tell whether a cancelled request left the loaded model in
 * place.
 */
import { beforeAll, expect, it } from 'vitest'
import { storeTinyVoiceModel, TINY_RATE } from './tiny-voice-model-fixture'
import { generateCloneSpeechFile, listCloneVoices } from './voice-clone-speech'

beforeAll(async () => {
  await storeTinyVoiceModel()
})

it('speaks in a voice of the model', async () => {
  expect(await listCloneVoices()).toEqual([{ id: 'anna', label: 'Anna' }])
  const stages: string[] = []
  const speech = { text: 'hello', voice: 'anna', onProgress: (stage: string) => stages.push(stage) }
  const { file, duration } = await generateCloneSpeechFile(speech)
  // The prompt has six rows, two of the voice, and a token for the space, for each letter and for the mark.
  expect(duration * TINY_RATE).toBeCloseTo(15)
  // Skips the 44-byte WAV header to reach the 32-bit floats; 0.15 is the mean of 0.1 and 0.2, the
  // levels of the two channels.
  const samples = new Float32Array((await file.arrayBuffer()).slice(44))
  expect(Array.from(samples, (sample) => Math.round(sample * 100))).toEqual(new Array(15).fill(15))
  expect(stages.at(-1)).toBe('Decoded audio chunk 1...')

  const unknown = generateCloneSpeechFile({ text: 'hello', voice: 'nobody' })
  // Asked before the first has failed, to show that a failing request does not spoil the next.
  const next = generateCloneSpeechFile({ text: 'hi', voice: 'anna' })
  await expect(unknown).rejects.toThrow('Voice preset not found or empty: nobody')
  expect((await next).duration * TINY_RATE).toBeCloseTo(12)
})

it('keeps the model for the next text when speech is cancelled', async () => {
  const cancelling = new AbortController()
  const onProgress = (stage: string) => stage.startsWith('Preparing the') && cancelling.abort()
  const cancelled = generateCloneSpeechFile({
    text: 'hello there. '.repeat(50),
    voice: 'anna',
    signal: cancelling.signal,
    onProgress,
  })
  await expect(cancelled).rejects.toThrow(/aborted/)
  const stages: string[] = []
  await generateCloneSpeechFile({ text: 'hi', voice: 'anna', onProgress: (stage) => stages.push(stage) })
  // No loading stage among them, so the model was still in memory.
  expect(stages).toEqual(['Preparing the text...', 'Decoded audio chunk 1...'])
})
