/*
 * Runs `ReleaseCache` on the global `caches`, with only `fetch` replaced. `serve` answers with the
 * asked path as the body, which shows what file a kept answer came from. `ask` returns that body
 * after the storing has ended.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { ReleaseCache } from './release-cache'

const release = new ReleaseCache('one', ['/assets/engine-AbCd1234.wasm'])

afterEach(async () => {
  vi.restoreAllMocks()
  // The stored caches bear other markers than `none`, so this removes them all between tests.
  await new ReleaseCache('none', []).deleteOtherReleases()
})

test('a release works from its own files when the server has a newer one, however much else is kept', async () => {
  const server = serve()
  await release.fill()
  // One more than the 160 entries that may stay beside the shell, so storing the last one drops
  // `part-10000000`, the oldest.
  for (let index = 0; index < 161; index++) await ask(`/assets/part-${10_000_000 + index}.js`)
  server.mockRejectedValue(new TypeError('no connection'))
  await expect(ask('/assets/part-10000000.js')).rejects.toThrow('no connection')
  for (const path of ['/assets/part-10000001.js', '/assets/engine-AbCd1234.wasm', '/favicon.svg']) {
    expect(await ask(path)).toBe(path)
  }

  await new ReleaseCache('two', []).deleteOtherReleases()
  await expect(ask('/assets/engine-AbCd1234.wasm')).rejects.toThrow('no connection')
})

test('what is not meant for everybody is shown but never kept', async () => {
  const server = serve({ 'Cache-Control': 'no-store' })
  await expect(release.fill()).rejects.toThrow('Unsafe app-shell response: /')
  await ask('/assets/main-AbCd1234.js')
  await ask('/assets/main-AbCd1234.js')
  // `fill` fetches by plain path and `answer` by `Request`, so this counts the two asks: the
  // second went to the server again.
  expect(server.mock.calls.filter(([asked]) => asked instanceof Request)).toHaveLength(2)
})

function serve(headers: HeadersInit = { 'Cache-Control': 'public' }) {
  return vi.spyOn(globalThis, 'fetch').mockImplementation(async (asked) => {
    const { pathname } = new URL(asked instanceof Request ? asked.url : String(asked), location.origin)
    return new Response(pathname, { headers })
  })
}

async function ask(path: string): Promise<string> {
  const answer = release.answer(new Request(path))!
  const response = await answer.response
  await answer.completion
  return response.text()
}
