import { createHash } from 'node:crypto'
import { afterEach, expect, test, vi } from 'vitest'
import { modelFileAddress, PUBLISHED_MODELS } from './catalogue'
import { memoryCache } from './memory-cache-fixture'
import { fetchModelCached, joinProgress, loadModelFile, readBodyWithProgress } from './model-files'

const ADDRESS = 'https://models.test/a.onnx'

function body(pieces: readonly string[]): ReadableStream {
  return new ReadableStream({
    start(controller) {
      // Each piece is enqueued by itself, so the reader sees them as separate steps.
      for (const piece of pieces) controller.enqueue(new TextEncoder().encode(piece))
      controller.close()
    },
  })
}

afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

// Pieces of 2 and 4 bytes make the counts 2 and 6. The total is whatever the header says, or 0
// without one, and a wrong header doesn't make the reading fail.
test.each([
  ['as long as it says', '6', ['2/6', '6/6']],
  ['shorter than it says', '9', ['2/9', '6/9']],
  ['longer than it says', '3', ['2/3', '6/3']],
  ['of unknown length', undefined, ['2/0', '6/0']],
])('reads a body that is %s', async (_case, length, steps) => {
  const headers: Record<string, string> = length ? { 'content-length': length } : {}
  const response = new Response(body(['ab', 'cdef']), { headers })
  const progress: string[] = []
  const bytes = await readBodyWithProgress(
    response,
    (done, total) => progress.push(`${done}/${total}`),
    false,
  )
  expect(new TextDecoder().decode(bytes)).toBe('abcdef')
  expect(progress).toEqual(steps)
})

test('a file is fetched once, and only kept when it is one', async () => {
  const cache = memoryCache()
  vi.stubGlobal('caches', { open: async () => cache })
  // Handed out in this order, one for each fetch: a missing file, a sign-in page, 3 bytes of 5, a
  // file that its loader refuses, and a good one.
  const answers = [
    new Response('gone', { status: 404, statusText: 'Not Found' }),
    new Response('<html>', { headers: { 'content-type': 'text/html; charset=utf-8' } }),
    new Response('mod', { headers: { 'content-length': '5' } }),
    new Response('other'),
    new Response('model'),
  ]
  vi.stubGlobal('fetch', async () => answers.shift())
  await expect(fetchModelCached(ADDRESS)).rejects.toThrow(`Failed to fetch ${ADDRESS} (404 Not Found)`)
  await expect(fetchModelCached(ADDRESS)).rejects.toThrow('Check your connection')
  await expect(fetchModelCached(ADDRESS)).rejects.toThrow('incomplete')
  const refuse = () => Promise.reject(new Error('no model'))
  await expect(loadModelFile(ADDRESS, refuse)).rejects.toThrow('no model')
  // The refused file had arrived whole, yet it isn't kept either.
  expect(await cache.keys()).toEqual([])
  const sources: boolean[] = []
  for (let round = 0; round < 2; round++) {
    const bytes = await fetchModelCached(ADDRESS, (_received, _total, fromCache) => sources.push(fromCache))
    expect(new TextDecoder().decode(bytes)).toBe('model')
  }
  // The second round has to come from the cache, as no answer is left to fetch.
  expect(sources).toEqual([false, true])
})

test('what another revision of a model has left is taken over, or goes', async () => {
  const cache = memoryCache()
  vi.stubGlobal('caches', { open: async () => cache })
  const fetching = vi.fn(async () => new Response('words'))
  vi.stubGlobal('fetch', fetching)
  const sha256 = createHash('sha256').update('words').digest('hex')
  // Keeps the real repository and revision, but publishes one file whose digest is that of
  // `words`.
  vi.spyOn(PUBLISHED_MODELS, 'parakeet', 'get').mockReturnValue({
    ...PUBLISHED_MODELS.parakeet,
    files: { 'vocab.txt': { bytes: 5, sha256 } },
  })
  const address = modelFileAddress(PUBLISHED_MODELS.parakeet, 'vocab.txt')
  const earlier = modelFileAddress({ ...PUBLISHED_MODELS.parakeet, revision: 'main' }, 'vocab.txt')
  // `other` is also 5 bytes long, so only its digest rules it out. The calls add up over both
  // rounds: none for the first, one after the second.
  for (const [left, fetches] of [
    ['words', 0],
    ['other', 1],
  ] as const) {
    // Clears what the first round stored here, which would otherwise answer the second.
    await cache.delete(address)
    await cache.put(earlier, new Response(left))
    expect(new TextDecoder().decode(await fetchModelCached(address))).toBe('words')
    expect(fetching).toHaveBeenCalledTimes(fetches)
    // The copy under `main` is gone in both rounds, whether it was taken over or refused.
    expect(await cache.keys()).toEqual([{ url: address }])
  }
})

test('several files are told as one download', () => {
  const report = vi.fn()
  // The sizes known beforehand stand in until a file reports a total of its own.
  const progressOf = joinProgress(report, { model: 100, words: 0 })
  progressOf('model')(50, 0, true)
  progressOf('words')(100, 50, false)
  // First 50 of the expected 100, as the reported total is 0. Then `words` brings a total of 50 in
  // place of its 0: 50 + 100 done, of 100 + 50.
  expect(report.mock.calls).toEqual([
    [50, 100, true],
    [150, 150, false],
  ])
})
