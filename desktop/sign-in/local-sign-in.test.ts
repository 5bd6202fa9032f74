/*
 * Plays the page of a development server that posts a token, with a real socket between the
 * handler and a running app whose answer is a mock. The status tells how far a token came: 403 for
 * a wrong host or origin, 400 for a bad token or no app, 204 once the app took it.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { supportFolder } from '../../cli/engine-options'
import { becomeOnlyInstance } from '../single-instance'
import { acceptLocalSignIn } from './local-sign-in'

const folder = mkdtempSync(join(tmpdir(), 'quobrix-local-'))
afterAll(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true, force: true })
})

test('the page of a development server signs the open app in, and learns whether that did', async () => {
  vi.stubEnv('QUOBRIX_RUNTIME_DIR', folder)
  const page = 'http://localhost:5173'
  const deliver = async (token: unknown, origin = page, server = page) => {
    const init = { method: 'POST', body: JSON.stringify({ token }), headers: { origin } }
    const request = new Request(`${server}/`, init)
    return (await acceptLocalSignIn(request, { scheme: 'quobrix-test', profile: 'Test' })).status
  }
  // No app listens on the socket yet, so even a good token fails.
  expect(await deliver('good')).toBe(400)

  const open = vi.fn(async ([link]: string[]) => ({ exit: link?.endsWith('=good') ? 0 : 1, text: '' }))
  const app = await becomeOnlyInstance(supportFolder('Test'), [], open)
  expect(await deliver('good')).toBe(204)
  expect(open).toHaveBeenLastCalledWith(['quobrix-test://auth/callback#token=good'])
  expect(await deliver('bad')).toBe(400)
  expect(await deliver(7)).toBe(400)
  expect(await deliver('good', 'https://elsewhere.test')).toBe(403)
  expect(await deliver('good', 'http://studio.test', 'http://studio.test')).toBe(403)
  // Just `good` and `bad` reached the app: the number and both foreign requests were turned away
  // before the socket.
  expect(open).toHaveBeenCalledTimes(2)
  if ('release' in app) app.release()
})
