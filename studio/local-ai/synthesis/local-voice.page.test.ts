/*
 * Drives `generateSpeechFile` with the files of a tiny voice model and follows the runtime's state
 * in the store. The order of the tests matters: the second stores no files itself and starts from
 * what the first one left.
 */
import { expect, it } from 'vitest'
import { LocalRuntimeStore, RuntimeRegistry } from '../models/runtimes'
import { generateSpeechFile, LOCAL_VOICE_RUNTIME } from './local-voice'
import { SPEECH_MODEL_FOLDER } from './speech-model'
import { storeTinyVoice, TINY_LEVEL, TINY_RATE, TINY_SECONDS } from './tiny-voice-fixture'

/**
 * A function, since the state has to be read anew after each step.
 */
const runtime = () => LocalRuntimeStore.getState().runtimesById[LOCAL_VOICE_RUNTIME]
const REQUEST = { text: 'Good morning!\n\nHow are you?', voice: 'F1', language: 'auto' }

it('tries a failed load again, and keeps the model when a voice is missing', async () => {
  await storeTinyVoice()
  const cache = await caches.open('quobrix-model-files')
  const vocoder = new URL('onnx/vocoder.onnx', SPEECH_MODEL_FOLDER)
  // The file can be found but is no ONNX model, so it is the load that fails.
  await cache.put(vocoder, new Response('no model'))
  await expect(generateSpeechFile(REQUEST)).rejects.toThrow(
    'The voice model could not be loaded. Check the connection and try again.',
  )
  expect(runtime()).toMatchObject({ state: 'error', error: expect.anything() })
  await storeTinyVoice()
  const stages: string[] = []
  const unknown = { ...REQUEST, voice: 'M9', onProgress: (stage: string) => stages.push(stage) }
  await expect(generateSpeechFile(unknown)).rejects.toThrow(
    'The voice model could not be loaded. Check the connection and try again.',
  )
  // Four numbered stages show that the model was loaded again after the failure.
  expect(stages.filter((stage) => /\(\d\/4\)/.test(stage))).toHaveLength(4)
  // Only the voice was missing, so the model stays ready.
  expect(runtime()).toMatchObject({ state: 'ready', activeJobs: 0 })
})

it('speaks piece by piece with pauses between, twice as fast when asked', async () => {
  const stages: string[] = []
  const spoken = generateSpeechFile({ ...REQUEST, onProgress: (stage) => stages.push(stage) })
  // Asked for while the first is still under way, so it has to wait its turn.
  const faster = generateSpeechFile({ ...REQUEST, speed: 2 })
  const { file, duration } = await spoken
  // Two pieces and one pause of 0.3 seconds.
  expect(duration).toBeCloseTo(2 * TINY_SECONDS + 0.3)
  expect([file.name, file.type]).toEqual(['Good morning How are you - Female 1.wav', 'audio/wav'])
  // The samples begin after the 44 bytes of the WAV header.
  const samples = new Int16Array(await file.arrayBuffer(), 44)
  expect(samples).toHaveLength(duration * TINY_RATE)
  // Sound at the start, silence right after the first piece, and sound at the very end: no pause
  // follows the last piece.
  expect([samples[0], samples[TINY_SECONDS * TINY_RATE], samples.at(-1)]).toEqual([
    ...[Math.round(TINY_LEVEL * 32_767), 0, Math.round(TINY_LEVEL * 32_767)],
  ])
  expect(stages.slice(-3)).toEqual([
    'Loading Female 1 voice style...',
    'Generating Supertonic segment 1/2...',
    'Generating Supertonic segment 2/2...',
  ])
  // Speed halves the two pieces to the length of one, but leaves the pause as it is.
  expect((await faster).duration).toBeCloseTo(TINY_SECONDS + 0.3)
  expect(runtime()).toMatchObject({ feature: 'tts', state: 'ready', activeJobs: 0, backend: 'wasm' })
  await RuntimeRegistry.unloadRuntime(LOCAL_VOICE_RUNTIME)
  expect(runtime()).toBeUndefined()
})
