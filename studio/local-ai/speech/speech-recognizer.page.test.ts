/*
 * Checks in a page that the runtime's files come from the page's own origin, and that a
 * transcription ends with the right error when its model is unknown or the caller aborts.
 */
import { expect, it } from 'vitest'
import { encodeWav } from '@/base/wav'
import { ModelUnavailableError } from '@/text/speech/ports'
import { speechRecognizer } from './speech-recognizer'
import { loadTransformersLibrary } from './transformers-library'

function makeSound(seconds: number): Blob {
  const samples = new Float32Array(seconds * 16_000)
  // Has just the fields of an AudioBuffer that are given here, with one silent channel.
  const sound = { sampleRate: 16_000, numberOfChannels: 1, length: samples.length, duration: seconds }
  return encodeWav({ ...sound, getChannelData: () => samples })
}

it('takes the runtime from the page alone', async () => {
  const { env } = await loadTransformersLibrary()
  const { wasmPaths } = env.backends.onnx.wasm as { wasmPaths: Record<string, string> }
  for (const path of Object.values(wasmPaths)) {
    expect(new URL(path, location.href).origin).toBe(location.origin)
  }
})

it('says when a model is not to be had, and stops when asked', async () => {
  const unknown = speechRecognizer.transcribe(makeSound(1), { model: 'whisper-unknown' })
  await expect(unknown.collect()).rejects.toThrow(ModelUnavailableError)

  const stop = new AbortController()
  const stopped = speechRecognizer.transcribe(makeSound(1), { model: 'whisper-unknown', signal: stop.signal })
  // Started before the abort, so that the signal meets a run under way; the error must be the
  // signal's own reason.
  const result = stopped.collect()
  stop.abort()
  await expect(result).rejects.toThrow(stop.signal.reason)
})
