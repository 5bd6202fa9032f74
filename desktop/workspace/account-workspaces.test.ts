/*
 * Checks on a real temporary folder how an account's workspace is made, found again and refused,
 * and separately how a byte range is read. `ensureAccountWorkspace` builds a container in the
 * picked folder, with a folder for each account key below `accounts` and a marker file at both
 * levels. The tests watch the disk as closely as the result, since a refusal must leave what it
 * found untouched.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { ensureAccountWorkspace, readPersonalWorkspaceManifest } from './account-workspaces'
import { parseByteRange } from './file-response'
import { writeJsonFileAtomic } from './json-file'

const account = { userId: 'me', realm: 'local', key: 'a'.repeat(64) }
const LEFTOVER = '.quobrix-3f0a8a52-0c3b-4f7e-9d2a-6a5f0f6f1c11.tmp'

let picked: string
let container: string

/**
 * The last argument is the check that the account is still there; here it never objects.
 */
const ensure = (folder = picked, owner = account) => ensureAccountWorkspace(folder, owner, () => {})

beforeEach(() => {
  picked = mkdtempSync(join(tmpdir(), 'quobrix-workspaces-'))
  container = join(picked, 'Quobrix Studio')
})

afterEach(() => rmSync(picked, { recursive: true }))

it('makes one workspace an account, and finds it from the same folder and from itself', async () => {
  mkdirSync(join(container, 'accounts', account.key), { recursive: true })
  rmSync(join(container, 'accounts'), { recursive: true })
  // A write that broke off leaves such a file. It must neither count as foreign content nor
  // survive, whereas `.DS_Store` is tolerated and stays, as the listing below shows.
  writeFileSync(join(container, LEFTOVER), '{"ki')
  writeFileSync(join(container, '.DS_Store'), '')
  const { root, workspaceId } = await ensure()
  expect(root).toBe(join(container, 'accounts', account.key))
  expect(await ensure()).toMatchObject({ root, workspaceId })
  // Picking the workspace itself must lead back to it and not nest a second container inside.
  expect(await ensure(root)).toMatchObject({ root, workspaceId })
  expect(readdirSync(container).sort()).toEqual(['.DS_Store', '.quobrix-studio-container.json', 'accounts'])
  expect(readdirSync(root)).toEqual(['.quobrix-studio-workspace.json'])

  const other = await ensure(picked, { ...account, userId: 'you', key: 'b'.repeat(64) })
  expect(other.workspaceId).not.toBe(workspaceId)
  expect(readdirSync(join(container, 'accounts'))).toHaveLength(2)
})

it('adopts no folder with other content, and changes nothing in it', async () => {
  const marker = '.quobrix-studio-container.json'
  const cases: [file: string, content: string, message: RegExp][] = [
    ['notes.txt', 'mine', /already contains unmanaged files/],
    [marker, '{"kind":"quobrix-studio-account-container","version":1}', /native workspace/],
    [marker, '{"kind":', /native workspace/],
  ]
  for (const [file, content, message] of cases) {
    mkdirSync(container)
    writeFileSync(join(container, file), content)
    await expect(ensure()).rejects.toMatchObject({
      name: 'NotAllowedError',
      message: expect.stringMatching(message),
    })
    // The same single file with the same text: no marker was added beside foreign content, and a
    // cut-off marker was not repaired.
    expect(readdirSync(container)).toEqual([file])
    expect(readFileSync(join(container, file), 'utf8')).toBe(content)
    rmSync(container, { recursive: true })
  }
  // A link in the container's place would lead the writes elsewhere. `rmSync` then takes away the
  // link, not the folder it points to.
  symlinkSync(tmpdir(), container)
  await expect(ensure()).rejects.toThrow('This folder is not open to this account.')
  rmSync(container)
})

it('stops before the next change of the disk once the account has gone', async () => {
  // `steps` is how many checks pass before the account goes: with 0 the first one throws, with 1
  // the second. The folder is not emptied between rounds, so each also starts from what the last
  // one left half made. The loop ends once a round has enough passes to finish, and fails if 10
  // are not enough.
  for (let steps = 0; ; steps++) {
    let left = steps
    const ensured = ensureAccountWorkspace(picked, account, () => {
      if (left-- === 0) throw new Error('gone')
    })
    const outcome = await ensured.then(
      () => 'made',
      (error: Error) => error.message,
    )
    const names = existsSync(container) ? readdirSync(container, { recursive: true }) : []
    expect(names.filter((name) => String(name).endsWith('.tmp'))).toEqual([])
    if (outcome === 'made') break
    expect(outcome).toBe('gone')
    expect(steps).toBeLessThan(10)
  }
})

it('knows the workspace by every point of its marker', async () => {
  const { root } = await ensure()
  const file = join(root, '.quobrix-studio-workspace.json')
  const manifest = JSON.parse(readFileSync(file, 'utf8'))
  // An id in capitals is still valid, and comes back as it was written.
  const capital = { ...manifest, workspaceId: manifest.workspaceId.toUpperCase() }
  await writeJsonFileAtomic(file, capital)
  expect(await readPersonalWorkspaceManifest(root, account)).toEqual(capital)
  const others = [
    { ...manifest, schemaVersion: 2 },
    { ...manifest, host: undefined },
    { ...manifest, name: ' ' },
    { ...manifest, owner: { ...account, realm: 'elsewhere' } },
    null,
  ]
  for (const other of others) {
    await writeJsonFileAtomic(file, other)
    await expect(readPersonalWorkspaceManifest(root, account)).rejects.toThrow('native workspace')
    await expect(ensure()).rejects.toThrow('native workspace')
    // A marker that is refused is not written over either. The round trip through JSON is needed
    // because `host: undefined` leaves no key in the file.
    expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual(JSON.parse(JSON.stringify(other)))
  }
})

it('reads one byte range, or none', () => {
  // `end` is the last byte itself, so an empty file gives -1 and a length of 0. `-200` means the
  // last 200 bytes, from 800 on; what reaches past either edge is cut to the file.
  const ranges: [header: string | null, size: number, start: number, end: number][] = [
    [null, 1000, 0, 999],
    [null, 0, 0, -1],
    ['bytes=0-499', 1000, 0, 499],
    ['bytes=500-', 1000, 500, 999],
    ['bytes=-200', 1000, 800, 999],
    ['bytes=-2000', 1000, 0, 999],
    ['bytes=990-5000', 1000, 990, 999],
  ]
  for (const [header, size, start, end] of ranges)
    expect(parseByteRange(header, size)).toEqual({ start, end })
  // In turn: a start just past the last byte, an end before its start, a suffix of no bytes, no
  // number at all, two ranges, and a number above `Number.MAX_SAFE_INTEGER`, which can't be held
  // exactly.
  const none = ['1000-', '5-4', '-0', '-', '0-1,4-5', '0-9007199254740993'].map((range) => `bytes=${range}`)
  for (const header of [...none, 'items=0-1']) expect(parseByteRange(header, 1000)).toBeNull()
  // An empty file has no byte 0, so even the widest range fails, unlike a missing header.
  expect(parseByteRange('bytes=0-', 0)).toBeNull()
})
