/*
 * Drives a broker against real folders and symbolic links in a temporary directory that is new for
 * each test. `pickFilms` connects, queues a path in `picks` as the answer of the next folder
 * dialog, and returns `ask`, which adds the session to a request and passes it to `handle`.
 * Addresses of files are fetched through `broker.read`. The registry lies in the same `home`, so a
 * second broker started there sees the same records.
 */
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type {
  NativeEntry,
  NativeFileAddress,
  NativeStorageRequest,
} from '@quobrix/desktop-bridge/native-storage'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { startBroker } from './desktop-fixture'
import type { WorkspaceBroker } from './workspace-broker'

/**
 * One expectation shared by the refusals, so a case that reveals more than another fails.
 */
const REFUSAL = { name: 'NotAllowedError', message: 'This folder is not open to this account.' }

let home: string
let films: string

beforeEach(() => {
  // The temporary directory can itself lie behind a link, as on macOS, and would then differ from
  // the real paths that the broker works with.
  home = realpathSync(mkdtempSync(join(tmpdir(), 'quobrix-broker-')))
  films = join(home, 'Films')
  mkdirSync(films)
})

afterEach(() => rmSync(home, { recursive: true }))

it('opens one scope for the person whom the host knows, and none of what was open before it', async () => {
  const { broker } = startBroker(home)
  // The second call comes while the first is still opening, so both must end with the same id.
  const [one, other] = await Promise.all([broker.connect('local'), broker.connect('local')])
  expect(other).toEqual(one)
  expect(one.account.key).toMatch(/^[0-9a-f]{64}$/)
  await expect(broker.connect('somebody')).rejects.toMatchObject(REFUSAL)
  await broker.reset()
  // With nothing open, 'local' comes first and owns the opening; 'somebody' waits for its end and
  // is refused.
  const [first, second] = await Promise.allSettled([broker.connect('local'), broker.connect('somebody')])
  expect([first.status, second.status]).toEqual(['fulfilled', 'rejected'])
  expect((await broker.connect('local')).id).not.toBe(one.id)

  let verify = (_userId: string) => {}
  // Each check of the user replaces `verify` with its own resolver, so the test decides when the
  // answer arrives.
  const slow = startBroker(home, { verifyUser: () => new Promise((resolve) => (verify = resolve)) }).broker
  const stale = slow.connect('local')
  // One turn of the microtask queue brings the opening as far as `verifyUser`; before that,
  // `verify` would still be the empty function.
  await Promise.resolve()
  await slow.reset()
  // The right user is confirmed, but only after the reset, so the opening has to fail all the
  // same.
  verify('local')
  await expect(stale).rejects.toMatchObject(REFUSAL)
  const renewed = slow.connect('local')
  await new Promise(setImmediate)
  verify('local')
  expect(await renewed).toMatchObject({ account: { userId: 'local' } })
})

it('refuses whatever leads out of a granted folder', async () => {
  const secret = join(home, 'secret.txt')
  writeFileSync(secret, 'secret')
  writeFileSync(join(films, 'a.txt'), 'a')
  symlinkSync(home, join(films, 'out'))
  symlinkSync(secret, join(films, 'out.txt'))
  // Leads to a place that does not exist. Creating a file through this link would make `nothing`
  // outside the folder.
  symlinkSync(join(home, 'nothing'), join(films, 'nowhere'))
  const { broker, folder, ask } = await pickFilms()
  expect((await ask<NativeEntry[]>({ op: 'list', entry: folder })).map(({ name }) => name)).toEqual(['a.txt'])
  // Keeps the valid grant and session, so that only `path` can be the cause of a refusal.
  const file = { ...folder, kind: 'file' as const }
  const outside = [
    ['..', 'secret.txt'],
    ['out', 'secret.txt'],
    ['out', 'new.txt'],
    ['out.txt'],
    ['a/../../secret.txt'],
    [''],
  ]
  for (const path of outside) {
    await expect(ask({ op: 'read', entry: { ...file, path } })).rejects.toMatchObject(REFUSAL)
    await expect(
      ask({ op: 'write-open', entry: { ...file, path }, keepExistingData: false }),
    ).rejects.toMatchObject(REFUSAL)
  }
  for (const name of ['nowhere', 'out', '..']) {
    await expect(ask({ op: 'child', entry: folder, name, kind: 'file', create: true })).rejects.toMatchObject(
      REFUSAL,
    )
    await expect(ask({ op: 'remove', entry: folder, name, recursive: true })).rejects.toMatchObject(REFUSAL)
  }
  // The refused requests left no trace: neither 'new.txt' nor 'nothing' was created, and
  // 'secret.txt' was not removed.
  expect(readdirSync(home).sort()).toEqual(['Films', 'registry', 'secret.txt'])
  const address = await ask<NativeFileAddress>({ op: 'read', entry: { ...file, path: ['a.txt'] } })
  // Keeps session and grant in the address and cuts off the file name. The encoded separators
  // survive the parsing of the URL, whereas a plain '../' would be resolved there already; the
  // lone '%' cannot be decoded.
  const begin = address.url.slice(0, -'a.txt'.length)
  for (const path of ['..%2Fsecret.txt', 'out/secret.txt', '%2e%2e%5csecret.txt', 'out.txt', '%']) {
    expect((await broker.read(new Request(begin + path))).status).toBe(403)
  }
})

it('serves parts of a file, until its scope closes', async () => {
  writeFileSync(join(films, 'ten bytes'), '0123456789')
  // Stays within the folder and still gets 403 below, so it is not only links leading out that are
  // refused.
  symlinkSync('ten bytes', join(films, 'link'))
  const { broker, folder, ask } = await pickFilms()
  const entry: NativeEntry = { ...folder, kind: 'file', path: ['ten bytes'] }
  const { url, size } = await ask<NativeFileAddress>({ op: 'read', entry })
  expect(size).toBe(10)
  const get = async (range?: string, method = 'GET', address = url) => {
    const response = await broker.read(new Request(address, { method, headers: range ? { range } : {} }))
    const { headers, status } = response
    return [status, headers.get('content-length'), headers.get('content-range'), await response.text()]
  }
  expect(await get()).toEqual([200, '10', null, '0123456789'])
  expect(await get(undefined, 'HEAD')).toEqual([200, '10', null, ''])
  // Both ends of a range count, so 2-5 is four bytes.
  expect(await get('bytes=2-5')).toEqual([206, '4', 'bytes 2-5/10', '2345'])
  expect(await get('bytes=20-')).toEqual([416, null, 'bytes */10', ''])
  expect((await get(undefined, 'POST'))[0]).toBe(405)
  expect((await get(undefined, 'GET', url.replace('ten%20bytes', 'link')))[0]).toBe(403)
  // Large enough that much of it is still unread when the scope closes after the first chunk.
  writeFileSync(join(films, 'film'), Buffer.alloc(8_000_000))
  const film = await ask<NativeFileAddress>({ op: 'read', entry: { ...entry, path: ['film'] } })
  const stream = (await broker.read(new Request(film.url))).body!.getReader()
  expect((await stream.read()).done).toBe(false)
  const gone = new Request(film.url, { signal: AbortSignal.abort() })
  expect((await broker.read(gone)).ok).toBe(false)
  await broker.reset()
  // Would end normally if the stream only stopped early; the reset has to make it fail, so that
  // nobody takes a part for the whole.
  const readOn = async () => {
    while (!(await stream.read()).done);
  }
  await expect(readOn()).rejects.toThrow()
  expect(await get()).toEqual([403, null, null, expect.stringContaining(REFUSAL.message)])
  await expect(ask({ op: 'read', entry })).rejects.toMatchObject(REFUSAL)
})

it('shows an agent the folders of a project in the open workspace, and nothing of another account', async () => {
  const { broker, picks, account, ask } = await pickFilms()
  picks.push(films)
  const question = { mode: 'readwrite', title: '', multiple: false } as const
  const [handle] = await ask<NativeEntry[]>({ op: 'pick', kind: 'workspace', ...question })
  const root = join(films, 'Quobrix Studio', 'accounts', account.key)
  const { workspaceId } = JSON.parse(
    await (await broker.read(new Request(await addressOf(handle!, '.quobrix-studio-workspace.json')))).text(),
  )
  const scope = { accountKey: account.key, workspaceId, projectId: 'boat' }
  const record = { kind: 'workspace', id: workspaceId, workspaceId, name: 'Films', pickedAt: 1 } as const
  await ask({ op: 'registry-save', record: { ...record, handle: handle! } })
  // Picked and saved is not enough: the workspace opens to agents when its record is fetched as
  // 'current', which the next request does.
  await expect(broker.agentWorkspace(scope)).rejects.toMatchObject(REFUSAL)
  await ask({ op: 'registry-get', kind: 'workspace', id: 'current' })
  // The workspace is open by now; what fails is the project, whose folder does not exist yet.
  await expect(broker.agentWorkspace(scope)).rejects.toThrow()

  const project = join(root, 'projects', 'boat')
  mkdirSync(project, { recursive: true })
  writeFileSync(join(project, 'project.json'), '{}')
  const authoring = join(project, 'authoring')
  const folders = { cwd: project, writableRoots: [authoring], readableRoots: [join(root, 'media')] }
  expect(await broker.agentWorkspace(scope)).toEqual(folders)
  // The call itself created this folder. The mask drops the bits for the file type and leaves the
  // permissions.
  expect(statSync(authoring).mode & 0o777).toBe(0o700)
  // Each case changes one part of a scope that was accepted just before.
  for (const other of [
    { accountKey: 'b'.repeat(64) },
    { workspaceId: account.key },
    { projectId: '../boat' },
  ]) {
    await expect(broker.agentWorkspace({ ...scope, ...other })).rejects.toMatchObject(REFUSAL)
  }
  const signal = broker.authorizeAgent(account.key, workspaceId)
  await broker.reset()
  expect(signal.aborted).toBe(true)

  // Shares the registry directory with the first broker but signs in as another user.
  const stranger = startBroker(home, { verifyUser: async () => 'stranger' }).broker
  const { id: session } = await stranger.connect('stranger')
  expect(await stranger.handle({ op: 'registry-list', session })).toEqual([])
  await expect(stranger.handle({ op: 'list', session, entry: handle })).rejects.toMatchObject(REFUSAL)

  async function addressOf(folder: NativeEntry, name: string): Promise<string> {
    const entry: NativeEntry = { ...folder, kind: 'file', path: [name] }
    return (await ask<NativeFileAddress>({ op: 'read', entry })).url
  }
})

it('lists the other workspaces when the folder of one holds something else by now', async () => {
  const { picks, account, ask } = await pickFilms()
  const question = { kind: 'workspace', mode: 'readwrite', title: '', multiple: false } as const
  const marker = (folder: string) =>
    join(folder, 'Quobrix Studio', 'accounts', account.key, '.quobrix-studio-workspace.json')
  const stick = join(home, 'Stick')
  // The stick is registered and erased twice at the same path. Its second record has to replace
  // the first, which is why 'Stick' shows once below, although its folder is gone.
  for (const folder of [films, stick, stick]) {
    mkdirSync(folder, { recursive: true })
    picks.push(folder)
    const [handle] = await ask<NativeEntry[]>({ op: 'pick', ...question })
    const { workspaceId, name } = JSON.parse(readFileSync(marker(folder), 'utf8'))
    const record = { kind: 'workspace', id: workspaceId, workspaceId, name, pickedAt: 1 } as const
    await ask({ op: 'registry-save', record: { ...record, handle: handle! } })
    if (folder === stick) rmSync(stick, { recursive: true })
  }
  const names = async () => (await ask<{ name: string }[]>({ op: 'registry-list' })).map(({ name }) => name)
  expect(await names()).toEqual(['Films', 'Stick'])
  mkdirSync(stick)
  picks.push(stick)
  // Puts a new workspace on the stick without saving a record. The old record now meets a manifest
  // with another id and drops out of the list, while 'Films' stays.
  await ask({ op: 'pick', ...question })
  expect(await names()).toEqual(['Films'])
})

/**
 * The condition is applied to each member of the union, so each `op` keeps its own fields; a plain
 * Omit would leave only the common ones. 'connect' has no session and drops out.
 */
type Unsigned<Request> = Request extends { session: string } ? Omit<Request, 'session'> : never

/**
 * Films is granted here as a plain directory. A test that needs a workspace picks once more.
 */
async function pickFilms() {
  const { broker, picks } = startBroker(home)
  const { id: session, account } = await broker.connect('local')
  const ask = async <Answer = unknown>(request: Unsigned<NativeStorageRequest>) =>
    (await broker.handle({ session, ...request })) as Answer
  picks.push(films)
  const question = { kind: 'directory', mode: 'readwrite', title: 'Films', multiple: false } as const
  const [folder] = await ask<NativeEntry[]>({ op: 'pick', ...question })
  return { broker: broker as WorkspaceBroker, picks, account, folder: folder!, ask }
}
