/*
 * Tests the parts of the sign-in one by one, without a service or a window: the file store, the
 * reader of request bodies, the filter for sessions and the taker of links. The store tests write
 * broken or odd files by hand, and the link test counts the calls of its mocks to tell a
 * remembered link from one that is redeemed again.
 */
import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { parseAccountSession } from './account-session'
import { acceptAuthCallback } from './auth-callback'
import { readAuthRequestBody } from './auth-request-body'
import { SignInStore } from './sign-in-store'

const folder = mkdtempSync(join(tmpdir(), 'quobrix-sign-in-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

test('the store keeps texts alone, for this user alone', () => {
  const file = join(folder, 'new', 'store.json')
  const store = new SignInStore(file)
  expect(store.getItem('a')).toBeNull()
  store.setItem('a', 'x')
  // A number among the texts reads as null, and the next `setItem` drops it from the file, since
  // it writes back just what was read.
  writeFileSync(file, '{"a":"x","b":7}')
  expect([store.getItem('a'), store.getItem('b')]).toEqual(['x', null])
  // A plain assignment to this name would set the prototype and lose the text; a Map and
  // `Object.fromEntries` keep it as an ordinary entry.
  store.setItem('__proto__', 'y')
  expect(readFileSync(file, 'utf8')).toBe('{"a":"x","__proto__":"y"}')
  expect(statSync(file).mode & 0o777).toBe(0o600)
  writeFileSync(file, '[]')
  expect(store.getItem('a')).toBeNull()
})

test('a store that cannot be read is reported and stays as it is', () => {
  const file = join(folder, 'broken.json')
  writeFileSync(file, '{"a":')
  const store = new SignInStore(file)
  const message = 'Could not read the encrypted desktop sign-in store'
  expect(() => store.getItem('a')).toThrow(message)
  // Writing reads the file first, so it fails before it can replace what is there.
  expect(() => store.setItem('a', 'x')).toThrow(message)
  expect(readFileSync(file, 'utf8')).toBe('{"a":')
})

const post = (body: string, headers = {}) =>
  readAuthRequestBody(new Request('http://app.test/', { method: 'POST', body, headers }))
/**
 * The JSON around the text takes 8 bytes, so 32,768 asks for 32,760 times `x` and gives exactly
 * the largest body allowed.
 */
const objectOf = (bytes: number) => `{"a":"${'x'.repeat(bytes - 8)}"}`

test('a sign-in request has a small JSON object', async () => {
  expect(await readAuthRequestBody(new Request('http://app.test/'))).toBeUndefined()
  expect(await post('')).toEqual({})
  expect(await post(objectOf(32_768))).toHaveProperty('a')
  await expect(post(objectOf(32_769))).rejects.toThrow('Auth request too large')
  // The body has two bytes; the declared length alone is enough to refuse it.
  await expect(post('{}', { 'content-length': '40000' })).rejects.toThrow('Auth request too large')
  for (const body of ['[]', 'null', '7', '{']) await expect(post(body)).rejects.toThrow('Invalid auth body')
})

test('a session is passed on without its token', () => {
  const user = { id: 'u', name: 'Ada', role: 'admin' }
  const session = { id: 's', userId: 'u', expiresAt: 'soon', token: 'secret' }
  expect(parseAccountSession(null)).toBeNull()
  expect(parseAccountSession({ user, session })).toEqual({
    user: { id: 'u', name: 'Ada' },
    session: { id: 's', userId: 'u', expiresAt: 'soon' },
  })
  for (const odd of [undefined, {}, { user, session: { userId: 'v' } }, { user: 'u', session }, { user }]) {
    expect(() => parseAccountSession(odd)).toThrow('Invalid account session response')
  }
})

test('a sign-in link is redeemed once, one at a time, and remembered for a while', async () => {
  const authenticate = vi.fn(async (token: string) => {
    if (token === 'bad') throw new Error('refused')
  })
  const [show, onSignedIn] = [vi.fn(), vi.fn()]
  const accept = acceptAuthCallback({ authProtocol: 'app' }, { authenticate }, () => ({ show }), onSignedIn)
  const link = (token: string) => accept(`app://auth/callback#token=${token}`)

  expect(await accept('other://auth/callback#token=1')).toBe(false)
  // The second call shares the answer of the first, which is still being checked. The third is
  // another link, refused at once without being tried.
  expect(await Promise.all([link('1'), link('1'), link('2')])).toEqual([true, true, false])
  expect(await link('1')).toBe(true)
  expect(authenticate.mock.calls).toEqual([['1']])
  // The window was shown for the sign-in and again for the remembered link, but `onSignedIn` ran
  // just for the former.
  expect([show.mock.calls.length, onSignedIn.mock.calls.length]).toEqual([2, 1])

  expect(await link('bad')).toBe(false)
  // Links 2 to 33 are 32 more, as many as are remembered, so they push out link 1. The rejected
  // one took no place.
  for (let index = 2; index <= 33; index++) await link(String(index))
  authenticate.mockClear()
  await link('33')
  await link('1')
  expect(authenticate.mock.calls).toEqual([['1']])
})
