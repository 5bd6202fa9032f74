/*
 * Runs the search and description models in a page with real workers, first without usable files
 * and then with tiny stored ones. The early tests expect refusals and rely on no verified models
 * being there. The last stores the tiny models and follows pictures, words and sentences through
 * to their vectors, and one picture to its description.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { readSceneAnswer } from '../descriptions/scene-answer'
import { loadSceneModel } from '../descriptions/scene-model'
import { loadClip } from '../search/clip-model'
import { embedSentences } from '../search/embeddings'
import { loadSentenceModel } from '../search/sentence-model'
import { LOCAL_MODEL_BY_ID } from './catalogue'
import { downloadModel } from './download-model'
import { storeTinySearchModels } from './tiny-search-models-fixture'
import { openVerifiedModels } from './verified-cache'

async function picture(color: string): Promise<Blob> {
  const canvas = new OffscreenCanvas(64, 36)
  const context = canvas.getContext('2d')!
  context.fillStyle = color
  context.fillRect(0, 0, 64, 36)
  return canvas.convertToBlob()
}

/**
 * The index of the vector with the largest dot product, which ranks by direction when the vectors
 * have the same length; a tie goes to the first.
 */
const nearest = (vector: Float32Array, others: readonly Float32Array[]) => {
  const products = others.map((other) => other.reduce((sum, value, at) => sum + value * vector[at]!, 0))
  return products.indexOf(Math.max(...products))
}

test('models that setup has not verified are never fetched', async () => {
  const fetching = vi.spyOn(globalThis, 'fetch')
  await expect(embedSentences(['a dog'])).rejects.toThrow()
  await expect(loadSentenceModel(() => {})).rejects.toThrow()
  // Only addresses with '/resolve/' count as model downloads; other fetches of the page do not
  // matter here.
  const hub = fetching.mock.calls.filter(([address]) => String(address).includes('/resolve/'))
  expect(hub).toEqual([])
})

test('a download tells what was wrong with a file', async () => {
  // The response has status 200, so the failure has to come from checking the content.
  vi.spyOn(globalThis, 'fetch').mockResolvedValueOnce(new Response('<html>'))
  const downloading = downloadModel(
    await openVerifiedModels(),
    LOCAL_MODEL_BY_ID.minilm,
    new AbortController().signal,
    () => {},
  )
  await expect(downloading).rejects.toThrow('did not pass verification')
})

test('a worker whose model failed is asked no more', async () => {
  const started: Worker[] = []
  // Held before the stub takes its place, so that the subclass extends the real class and its
  // workers still run.
  const WorkerType = Worker
  vi.stubGlobal(
    'Worker',
    class extends WorkerType {
      constructor(...request: ConstructorParameters<typeof Worker>) {
        super(...request)
        started.push(this)
      }
    },
  )
  onTestFinished(() => void vi.unstubAllGlobals())
  await expect(embedSentences(['a dog'])).rejects.toThrow()
  await expect(embedSentences(['a dog'])).rejects.toThrow()
  // One worker for each call: the second request did not go to the worker that had failed.
  expect(started).toHaveLength(2)
})

test('pictures and words meet, texts compare, and a frame is described', async () => {
  // Has to come before the loads, which are refused without verified models.
  await storeTinySearchModels()
  const reports: object[] = []
  const clip = await loadClip((report) => reports.push(report))
  expect(reports.at(-1)).toEqual({ type: 'model-ready', backend: 'wasm' })
  const pictures = await clip.embedPictures(await Promise.all(['blue', 'red'].map(picture)))
  const words = await clip.embedTexts(['red', 'blue'])
  expect(pictures.map(({ length }) => length)).toEqual([512, 512])
  // The words come in the reverse order of the pictures, so 'red' has to find index 1 and 'blue'
  // index 0.
  expect(words.map((word) => nearest(word, pictures))).toEqual([1, 0])

  const embed = await loadSentenceModel(() => {})
  const texts = await embed(['a red ball', 'a dog', 'dog'])
  expect(texts[0]).toHaveLength(384)
  // Unit length makes the dot product in `nearest` the cosine of the angle.
  expect(Math.hypot(...texts[0]!)).toBeCloseTo(1)
  // Of 'a red ball' and 'a dog', the text 'dog' has to be closer to the second.
  expect(nearest(texts[2]!, texts.slice(0, 2))).toBe(1)

  const describe = await loadSceneModel(() => {})
  expect(readSceneAnswer(await describe(await picture('red')))).toEqual({
    caption: 'Close-up of a red ball rolling.',
    sceneData: { shotType: 'close-up', subjects: ['a red ball'], action: 'Rolling', setting: null },
  })
})
