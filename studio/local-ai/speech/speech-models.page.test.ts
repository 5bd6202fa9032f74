/*
 * Runs the Whisper and Parakeet loaders in a page on tiny models that a replaced fetch hands out.
 * The tests check the words and their times, the language, and that a damaged file leaves nothing
 * in the cache. serve has to come before the load, since it swaps fetch and changes the catalogue
 * entry that the loader reads.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { modelFileAddress, PUBLISHED_MODELS } from '../models/catalogue'
import { loadParakeet } from './parakeet-model'
import { tinyParakeet, tinyWhisper } from './tiny-speech-models-fixture'
import { loadWhisper } from './whisper-model'

const SOUND = new Float32Array(2 * 16_000)
const settings = { modelId: 'whisper-tiny', range: { start: 0, end: 2 } }

/** In the place of the hub. */
function serve(
  id: 'parakeet' | 'whisper-tiny' | 'whisper-base',
  files: ReturnType<typeof tinyWhisper>,
): void {
  const model = PUBLISHED_MODELS[id]
  // With no files listed, loadParakeet has no expected sizes to begin its progress with.
  model.files = {}
  const { fetch } = globalThis
  vi.stubGlobal('fetch', async (address: string, options?: RequestInit) => {
    // An address of this model splits into an empty start and the path of the file. Any other
    // address has no second part and goes to the real fetch.
    const [, path] = String(address).split(modelFileAddress(model, ''))
    if (path === undefined) return fetch(address, options)
    const content = files[path]
    if (content === undefined) return new Response(null, { status: 404 })
    // Bytes and text are sent as they are; other values are written as JSON.
    const isWritten = content instanceof Uint8Array || typeof content === 'string'
    return new Response(isWritten ? (content as BodyInit) : JSON.stringify(content))
  })
  onTestFinished(() => void vi.unstubAllGlobals())
}

test('Whisper tells the language and when each word is said', async () => {
  serve('whisper-tiny', tinyWhisper())
  const answers: object[] = []
  const model = await loadWhisper(settings, (answer) => answers.push(answer))
  expect(await model.hear(SOUND)).toEqual([
    { text: ' harbour', timestamp: [0.2, 0.6] },
    { text: ' lights', timestamp: [0.6, 1] },
  ])
  expect(answers).toContainEqual({ type: 'language', language: 'de' })
})

test('Parakeet tells when each word is said', async () => {
  serve('parakeet', tinyParakeet())
  const model = await loadParakeet(settings, () => {})
  expect(await model.hear(SOUND)).toEqual([
    { text: ' harbour', timestamp: [0, 0.16] },
    { text: ' lights', timestamp: [0.16, 0.48] },
  ])
})

test('files of which one is damaged are not kept', async () => {
  // Uses a model id of its own, so that files kept by the Whisper test above cannot disturb the
  // look into the cache.
  serve('whisper-base', { ...tinyWhisper(), 'onnx/decoder_model_merged_quantized.onnx': 'damaged' })
  const loading = loadWhisper({ ...settings, modelId: 'whisper-base' }, () => {})
  await expect(loading).rejects.toThrow('did not pass verification')
  const kept = await (await caches.open('transformers-cache')).keys()
  expect(kept.filter(({ url }) => url.includes('whisper-base'))).toEqual([])
})
