import { afterEach, expect, test, vi } from 'vitest'
import { fetchModelCached, joinProgress, loadModelFile, readBodyWithProgress } from './model-files'

const ADDRESS = 'https://models.test/a.onnx'

function body(pieces: readonly string[]): ReadableStream {
  return new ReadableStream({
    start(controller) {
      for (const piece of pieces) controller.enqueue(new TextEncoder().encode(piece))
      controller.close()
    },
  })
}

afterEach(() => vi.unstubAllGlobals())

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
  const kept = new Map<string, Response>()
  const cache = {
    match: async (key: string) => kept.get(key)?.clone(),
    put: async (key: string, response: Response) => kept.set(key, response),
    delete: async (key: string) => kept.delete(key),
  }
  vi.stubGlobal('caches', { open: async () => cache })
  const answers = [
    new Response('gone', { status: 404, statusText: 'Not Found' }),
    new Response('<html>', { headers: { 'content-type': 'text/html; charset=utf-8' } }),
    new Response('mod', { headers: { 'content-length': '5' } }),
    new Response('other'),
    new Response('model'),
  ]
  vi.stubGlobal('fetch', async () => answers.shift())
  await expect(fetchModelCached(ADDRESS)).rejects.toThrow(`Failed to fetch ${ADDRESS} (404 Not Found)`)
  await expect(fetchModelCached(ADDRESS)).rejects.toThrow('Failed to fetch')
  await expect(fetchModelCached(ADDRESS)).rejects.toThrow('incomplete')
  const refuse = () => Promise.reject(new Error('no model'))
  await expect(loadModelFile(ADDRESS, refuse)).rejects.toThrow('no model')
  expect(kept.size).toBe(0)
  const sources: boolean[] = []
  for (let round = 0; round < 2; round++) {
    const bytes = await fetchModelCached(ADDRESS, (_received, _total, fromCache) => sources.push(fromCache))
    expect(new TextDecoder().decode(bytes)).toBe('model')
  }
  expect(sources).toEqual([false, true])
})

test('several files are told as one download', () => {
  const report = vi.fn()
  const progressOf = joinProgress(report, { model: 100, words: 0 })
  progressOf('model')(50, 0, true)
  progressOf('words')(100, 50, false)
  expect(report.mock.calls).toEqual([
    [50, 100, true],
    [150, 150, false],
  ])
})
