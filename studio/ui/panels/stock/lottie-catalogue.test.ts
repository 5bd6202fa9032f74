/*
 * Checks `fetchLottieBrowsePage` against a stubbed global `fetch`, so nothing goes over the
 * network. A test sets one response with `answer`, calls the function and compares the page it
 * returns or the message it throws. Where the request matters too, `sent` parses the body of the
 * last call.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { fetchLottieBrowsePage } from './lottie-catalogue'

const fetched = vi.fn<(url: string, init: { body: string }) => Promise<Response>>()
vi.stubGlobal('fetch', fetched)
afterEach(() => fetched.mockReset())

const sent = () => JSON.parse(fetched.mock.lastCall![1].body)
/**
 * The Response is built once and its body can be read only once, so one `answer` serves one
 * request.
 */
const answer = (body: unknown, status = 200) => fetched.mockResolvedValue(Response.json(body, { status }))
const animation = { id: 7, name: 'Gull', lottieUrl: 'https://files.example/gull.lottie' }

test('a search is paged by the cursor; what cannot be used is left out', async () => {
  // Only the first edge survives: node 8 has no file link and the last node is null. The total
  // stays 40, as the service gave it.
  const edges = [{ node: animation }, { node: { id: 8, name: 'No file' } }, { node: null }]
  const pageInfo = { hasNextPage: true, endCursor: 'next' }
  answer({ data: { searchPublicAnimations: { totalCount: 40, pageInfo, edges } } })
  const page = await fetchLottieBrowsePage({ category: 'recent', query: ' gull ', after: 'here' })
  expect(page).toEqual({
    items: [{ id: '7', name: 'Gull', author: '', url: 'https://files.example/gull.lottie' }],
    endCursor: 'next',
    hasNextPage: true,
    totalCount: 40,
  })
  expect(sent().variables).toEqual({ first: 30, after: 'here', query: 'gull' })
  expect(sent().query).toMatch(/^query LottieBrowse\(\$first: Int!, \$after: String, \$query: String!\)/)
})

test('blanks alone browse the category', async () => {
  answer({ data: {} })
  const page = await fetchLottieBrowsePage({ category: 'popular', query: '  ' })
  expect(page).toEqual({ items: [], hasNextPage: false, totalCount: 0 })
  expect(sent().variables).toEqual({ first: 30, after: null })
  expect(sent().query).toContain('popularPublicAnimations(first: $first, after: $after)')
})

// A bad status, an error with a message under status 200, and an error without one.
test.each([
  [{}, 429, 'LottieFiles request failed (429)'],
  [{ errors: [{ message: 'Slow down' }], data: {} }, 200, 'Slow down'],
  [{ errors: [{}] }, 200, 'LottieFiles returned an error'],
])('%j with status %i fails', async (body, status, message) => {
  answer(body, status)
  await expect(fetchLottieBrowsePage({ category: 'featured' })).rejects.toThrow(message)
})
