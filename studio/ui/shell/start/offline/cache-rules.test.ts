/*
 * Checks `chooseStrategy` and `isPublicResponse` against tables of cases, a row for each path or
 * set of headers. Both functions are called directly, with no cache and no network. Expecting
 * undefined means that the request must be left to the network.
 */
import { expect, test } from 'vitest'
import { chooseStrategy, isPublicResponse } from './cache-rules'

const ORIGIN = 'https://studio.example'
/**
 * Neither path fits a pattern in the rules: `wasm` is no extension of `HASHED_ASSET`, and the
 * picture lies outside `/assets/`. They get a strategy only because they are listed here.
 */
const BUILD_FILES = new Set(['/assets/reader-AbCd1234.wasm', '/shader-library/silk.webp'])

test.each([
  ['/', 'network-first'],
  ['/projects/', 'network-first'],
  ['/editor/a1', 'network-first'],
  ['/projects/all', undefined],
  ['/index.html/', undefined],
  ['/elsewhere', undefined],
])('the page %s is answered %s', (path, strategy) => {
  expect(chooseStrategy(request(path, { mode: 'navigate' }), ORIGIN, BUILD_FILES)).toBe(strategy)
})

test.each([
  ['/assets/main-AbCd1234.js', {}, 'cache-first'],
  ['/assets/main-AbCd123.js', {}, undefined],
  ['/assets/main-AbCd1234.js?v=2', {}, undefined],
  ['/assets/main-AbCd1234.js', { headers: new Headers({ Range: 'bytes=0-' }) }, undefined],
  ['/assets/main-AbCd1234.js', { method: 'POST' }, undefined],
  ['https://elsewhere.example/assets/main-AbCd1234.js', {}, undefined],
  ['/assets/reader-AbCd1234.wasm', {}, 'cache-first'],
  ['/shader-library/silk.webp', {}, 'stale-while-revalidate'],
  ['/fonts/junicode/Junicode-Regular.woff2', {}, 'stale-while-revalidate'],
  ['/favicon.ico', {}, 'stale-while-revalidate'],
  ['/Media/fonts-AbCd1234.woff2', {}, undefined],
  ['/code-layer.html', {}, undefined],
])('%s with %o is answered %s', (path, init, strategy) => {
  expect(chooseStrategy(request(path, init), ORIGIN, BUILD_FILES)).toBe(strategy)
})

// A constructed `Response` has status 200 and type `default`, so the headers alone decide each
// row.
test.each([
  [{ 'Cache-Control': 'public, max-age=60', Vary: 'Accept-Encoding' }, true],
  [{}, false],
  [{ 'Cache-Control': 'No-Store' }, false],
  [{ 'Cache-Control': 'public', Vary: 'Accept-Encoding, Cookie' }, false],
  [{ 'Cache-Control': 'public', 'Content-Disposition': 'attachment' }, false],
])('an answer with %o may be kept: %s', (headers, isPublic) => {
  expect(isPublicResponse(new Response('', { headers }))).toBe(isPublic)
})

/**
 * A plain object under a cast, because the `Request` constructor refuses the mode `navigate`.
 */
function request(path: string, init: Partial<Request>): Request {
  // A full address in `path` replaces `ORIGIN`, which makes the case from another origin possible.
  const url = new URL(path, ORIGIN).href
  return { method: 'GET', mode: 'cors', headers: new Headers(), ...init, url } as Request
}
