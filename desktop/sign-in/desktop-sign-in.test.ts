/*
 * Tests the sign-in as one piece, against a small HTTP service on this machine. A started app
 * collects the addresses it would open; a test reads the challenge and the state from there, puts
 * the challenge into the shared variable and builds the link with the state. The challenge has to
 * be stored before the link is accepted, or the service refuses the code. The apps also share one
 * file, so a second start finds what the first one kept.
 */
import { createHash } from 'node:crypto'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import type { BuildInfo } from '@quobrix/desktop-bridge/bridge'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { openSignIn } from './desktop-sign-in'

const folder = mkdtempSync(join(tmpdir(), 'quobrix-sign-in-'))
const file = join(folder, 'sign-in.json')
/**
 * Holds a dot, like the one that sets off the state in a link, and a slash, which the link carries
 * as %2F.
 */
const CODE = 'one.time/code'
const SESSION_TOKEN = 'token-of-the-session'
let challenge = ''

/** Knows one person, and hands out a session for the code and the verifier that belongs to the challenge. */
const service = createServer(async (request, response) => {
  const answer = await serve(request)
  response.writeHead(answer === undefined ? 401 : 200, { 'content-type': 'application/json' })
  response.end(JSON.stringify(answer ?? {}))
})

async function serve(request: IncomingMessage): Promise<object | undefined> {
  if (request.headers.origin !== 'quobrix-test:/') return undefined
  if (request.url === '/api/auth/desktop/token') {
    const { code, code_verifier } = JSON.parse(await text(request))
    // The S256 rule of PKCE: the challenge is the base64url form of the verifier's SHA-256 hash,
    // so a code without its verifier is worth nothing.
    const isKnown = createHash('sha256').update(code_verifier).digest('base64url') === challenge
    return isKnown && code === CODE ? { token: SESSION_TOKEN } : undefined
  }
  if (request.headers.authorization !== `Bearer ${SESSION_TOKEN}`) return undefined
  // The token is in the answer on purpose: the first test checks that the page gets the session
  // without it.
  return { user: { id: 'ada' }, session: { userId: 'ada', token: SESSION_TOKEN } }
}

beforeAll(async () => {
  // Port 0 lets the system pick a free one. `startApp` reads it from the service, so no app can
  // start before this is done.
  await new Promise<void>((listening) => void service.listen(0, '127.0.0.1', listening))
})
afterAll(() => {
  service.close()
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true, force: true })
})

async function startApp(changes: Partial<BuildInfo> = {}) {
  const opened: URL[] = []
  const build: BuildInfo = {
    environment: 'test',
    apiOrigin: `http://127.0.0.1:${(service.address() as AddressInfo).port}`,
    studioOrigin: 'https://studio.test',
    marketingOrigin: '',
    authRealm: 'realm',
    authProtocol: 'quobrix-test',
    rendererDevOrigin: null,
    updateOrigin: '',
    updateKey: '',
    copyright: '',
    profileName: 'Quobrix test',
    ...changes,
  }
  const shell = { openLink: (url: string) => void opened.push(new URL(url)) }
  const onSignedOut = vi.fn(async () => {})
  const signIn = await openSignIn(build, { file, shell, onSignedOut, getWindow: () => null, onSignedIn() {} })
  const ask = (method: string, path: string, init: RequestInit = {}, origin = 'http://quobrix.localhost') =>
    signIn.answer(path, new Request(origin + path, { method, ...init }))
  return { signIn, opened, ask, onSignedOut }
}

const link = (state: string | null) =>
  `quobrix-test://auth/callback#token=${encodeURIComponent(CODE)}.${state}`

test('only a sign-in that the app began signs somebody in', async () => {
  vi.stubEnv('PATH', '')
  const { signIn, opened, ask, onSignedOut } = await startApp()
  const foreign = 'f'.repeat(32)
  expect(await signIn.acceptLink(link(foreign))).toBe(false)

  await ask('POST', '/api/auth/sign-in/social')
  const query = opened[0]!.searchParams
  challenge = query.get('code_challenge')!
  // The same link as before, now while a sign-in is pending. It is refused for its state and must
  // not use up the pending sign-in, which the right state completes below.
  expect(await signIn.acceptLink(link(foreign))).toBe(false)
  expect(await signIn.verifyUser()).toBeNull()
  expect(await signIn.acceptLink(link(query.get('state')))).toBe(true)
  expect(await signIn.verifyUser()).toBe('ada')
  const session = await ask('GET', '/api/auth/get-session')
  expect(await session?.text()).toBe('{"user":{"id":"ada"},"session":{"userId":"ada"}}')

  // Without a secret storage of the system nothing is on the disk.
  expect(() => readFileSync(file)).toThrow('ENOENT')
  await ask('POST', '/api/auth/sign-out')
  expect(onSignedOut).toHaveBeenCalledOnce()
  expect(await signIn.verifyUser()).toBeNull()
  // Other paths below `/api/auth/` are answered with 404 by the host itself, while a path outside
  // gets null and is left to the caller.
  expect((await ask('GET', '/api/auth/list-sessions'))?.status).toBe(404)
  expect(await ask('GET', '/api/projects')).toBeNull()
})

test.runIf(process.platform === 'linux')(
  'a sign-in outlives the app where the system keeps its key',
  async () => {
    const key = join(folder, 'key')
    // Plays the system's secret storage with shell builtins alone, as PATH will hold just this
    // folder. `store` takes the key from the standard input and `echo` ends it with a newline,
    // without which the later `read` would report failure. Before the first `store` there is no
    // key file, so the lookup fails and the app makes a key.
    const program = `#!/bin/sh\nif [ "$1" = store ]; then read -r key; echo "$key" > '${key}'; else read -r key < '${key}' && echo "$key"; fi\n`
    writeFileSync(join(folder, 'secret-tool'), program, { mode: 0o755 })
    vi.stubEnv('PATH', folder)
    const { signIn, opened, ask } = await startApp()
    await ask('POST', '/api/auth/sign-in/social')
    challenge = opened[0]!.searchParams.get('code_challenge')!
    await signIn.acceptLink(link(opened[0]!.searchParams.get('state')))

    expect(readFileSync(file, 'utf8')).not.toContain(SESSION_TOKEN)
    expect(await (await startApp()).signIn.verifyUser()).toBe('ada')
    // Another key of the right length: 64 hex digits give the 32 bytes that `keyOf` wants. The GCM
    // tag of the stored values no longer fits it, so they read as null and nobody is signed in.
    writeFileSync(key, '00'.repeat(32))
    expect(await (await startApp()).signIn.verifyUser()).toBeNull()
  },
)

// `openSignIn` returns its fixed local sign-in here, before it opens a store or makes a client.
test('a build without an account service knows the local person', async () => {
  const { signIn } = await startApp({ apiOrigin: '' })
  expect([signIn.realm, await signIn.verifyUser()]).toEqual(['local', 'local'])
})
