/*
 * Exercises the setup of an account's workspace, the remembered folder handles, the choice of the
 * active workspace and the clean-up of leftovers, against real directory handles. Each test starts
 * with a closed session, account `a` signed in and a new folder in `folder`. Session and account
 * are shared module state, so the order of `signIn` and `openWorkspace` calls within a test
 * decides which records the later calls see.
 */
import { beforeEach, expect, it } from 'vitest'
import type { Account } from '../records'
import { closeSession, currentWorkspace, openAccount, openWorkspace } from '../session'
import { openActiveWorkspace } from './active-workspace'
import { removeCachesOfOthers, removeOrphanedCaches } from './clean-up'
import {
  deleteHandleRecord,
  forgetWorkspaceHandle,
  getHandle,
  listWorkspaceHandles,
  prepareWorkspaceHandleChange,
  saveHandleRecord,
} from './handle-registry'
import { removeAbandonedWrites } from './leftovers'
import { temporaryFileName } from './paths'
import { initializePersonalWorkspace, readPersonalWorkspaceMarker } from './personal-workspace'
import { breakWriteAtStep, makeTestFolder } from './private-folder-fixture'
import { listWorkspaceEntries, makeFolder, readJson, writeWorkspaceFile } from './workspace-files'

const MARKER = '.quobrix-studio-workspace.json'

let account: Account
let folder: FileSystemDirectoryHandle

beforeEach(async () => {
  closeSession()
  account = signIn('a')
  folder = await makeTestFolder()
})

it('makes the workspace once, one for each account, and opens it from either folder', async () => {
  const made = await initializePersonalWorkspace(folder, account)
  expect(await initializePersonalWorkspace(folder, account)).toMatchObject({ workspaceId: made.workspaceId })
  expect(made.name).toBe(folder.name)
  expect(await folder.resolve(made.root)).toEqual(['Quobrix Studio', 'accounts', account.key])
  // The account's own folder holds the marker, so it is accepted as it is and no second container
  // is made inside it.
  expect((await initializePersonalWorkspace(made.root, account)).workspaceId).toBe(made.workspaceId)

  const other = signIn('b')
  expect((await initializePersonalWorkspace(folder, other)).workspaceId).not.toBe(made.workspaceId)
  // The marker in this folder names `a` as its owner, which is enough to refuse `b`, although `b`
  // has just got a workspace beside it in the same picked folder.
  await expect(initializePersonalWorkspace(made.root, other)).rejects.toThrow('cannot be the workspace')
  expect(
    (await listWorkspaceEntries(folder, ['Quobrix Studio', 'accounts'])).map(({ name }) => name).sort(),
  ).toEqual([account.key, other.key])
})

it('refuses folders with other content and overwrites nothing', async () => {
  // The container folder now exists without a marker but with a file in it. The count of one
  // afterwards shows that the refusal came before any marker was written.
  await writeFile(['Quobrix Studio', 'holiday.jpg'], 'mine')
  await expect(initializePersonalWorkspace(folder, account)).rejects.toThrow('cannot be the workspace')
  expect(await listWorkspaceEntries(folder, ['Quobrix Studio'])).toHaveLength(1)

  folder = await makeTestFolder()
  const { root } = await initializePersonalWorkspace(folder, account)
  const container = await folder.getDirectoryHandle('Quobrix Studio')
  // Picking the container itself is refused by its container marker; otherwise a further container
  // would be nested in it.
  await expect(initializePersonalWorkspace(container, account)).rejects.toThrow('cannot be the workspace')

  const marker = (await readJson(root, [MARKER])) as object
  // Each entry spoils one field of a valid marker, and the loop starts from the good `marker`
  // every time, so no fault hides another. The JSON passed to `expect` names the fault that was
  // wrongly accepted.
  const faults = [
    { version: 2 },
    { schemaVersion: 2 },
    { workspaceId: 'x' },
    { name: ' ' },
    { host: 'desktop' },
    { owner: null },
  ]
  for (const fault of faults) {
    await rewrite(root, MARKER, JSON.stringify({ ...marker, ...fault }))
    await expect(readPersonalWorkspaceMarker(root, account), JSON.stringify(fault)).rejects.toThrow()
  }
  // JSON that was cut off has to end in the same refusal as foreign content, not in a new marker
  // written over the old one.
  await rewrite(root, MARKER, '{"kind":')
  await expect(initializePersonalWorkspace(folder, account)).rejects.toThrow('cannot be the workspace')
})

it('can be set up again after it was cut off at any step', async () => {
  // Each round breaks the first setup one step later, in a new folder, then runs an undisturbed
  // setup that must succeed. The loop ends at the first step that lies beyond the whole setup:
  // `first` is then a real result, and the second call has to find the same workspace.
  for (let step = 0; ; step++) {
    folder = await makeTestFolder()
    const fault = breakWriteAtStep(step, 'fail')
    const first = await initializePersonalWorkspace(folder, account).catch(() => null)
    fault.restore()
    const { workspaceId } = await initializePersonalWorkspace(folder, account)
    if (first) {
      expect(workspaceId).toBe(first.workspaceId)
      break
    }
  }
})

it('remembers workspaces and files by account and workspace', async () => {
  const one = await initializePersonalWorkspace(folder, account)
  const two = await initializePersonalWorkspace(await makeTestFolder(), account)
  await prepareWorkspaceHandleChange({ select: one })()
  await prepareWorkspaceHandleChange({ select: two })()
  expect((await listWorkspaceHandles()).map(({ id }) => id).sort()).toEqual(
    [one.workspaceId, two.workspaceId].sort(),
  )
  expect(await getHandle('workspace', 'current')).toMatchObject({ activeWorkspaceId: two.workspaceId })
  // Forgetting a workspace that is not the active one leaves the `current` record alone;
  // forgetting the active one, two lines on, removes it as well.
  await forgetWorkspaceHandle(one.workspaceId)
  expect(await getHandle('workspace', 'current')).not.toBeNull()
  await prepareWorkspaceHandleChange({ forget: two.workspaceId })()
  expect(await getHandle('workspace', 'current')).toBeNull()
  // The identity is checked while the change is prepared, so this throws at once instead of
  // returning a promise that rejects.
  expect(() => prepareWorkspaceHandleChange({ forget: '../x' })).toThrow('Invalid workspace identity.')

  openWorkspace(one)
  const handle = await one.root.getFileHandle('clip.mp4', { create: true })
  await saveHandleRecord({ kind: 'media', id: 'm', handle, name: 'clip.mp4', pickedAt: 1 })
  expect((await getHandle('media', 'm'))?.name).toBe('clip.mp4')
  // Prepared while `one` is open but run only after another workspace and another account have
  // been opened, so it has to be refused instead of writing into the new session.
  const late = prepareWorkspaceHandleChange({ select: one })
  openWorkspace(two)
  // The record was saved under `one`; the same kind and id find nothing while `two` is open.
  expect(await getHandle('media', 'm')).toBeNull()
  await deleteHandleRecord('media', 'm')

  signIn('b')
  expect(await listWorkspaceHandles()).toEqual([])
  await expect(late()).rejects.toThrow('The outgoing workspace has closed.')
})

it('opens the browser’s own storage until a folder is picked, and that folder from then on', async () => {
  // No other test here signs in `c`, so none of them has picked a folder for this account.
  account = signIn('c')
  expect(await openActiveWorkspace(account)).toMatchObject({ state: 'open' })
  const first = currentWorkspace()
  const picked = await initializePersonalWorkspace(folder, account)
  await prepareWorkspaceHandleChange({ select: picked })()
  await openActiveWorkspace(account)
  expect(currentWorkspace()?.workspaceId).toBe(picked.workspaceId)
  expect(first?.signal.aborted).toBe(true)

  // The handle is still remembered but its folder is gone. The answer must name the missing folder
  // and not fall back to the browser's own storage, where the user's projects would seem to have
  // vanished.
  await folder.removeEntry('Quobrix Studio', { recursive: true })
  expect(await openActiveWorkspace(account)).toEqual({ state: 'missing', name: folder.name })
})

it('clears away what broken writes left behind a day ago, and nothing else', async () => {
  const root = await makeTestFolder()
  openWorkspace({ root, workspaceId: crypto.randomUUID(), name: 'W' })
  const project = await makeFolder(root, ['projects', 'a'])
  // Only the first name has the UUID ending of a temporary file; `notes.tmp` shares the extension
  // but belongs to the user and has to stay.
  for (const name of [temporaryFileName('project.json'), 'project.json', 'notes.tmp']) {
    await project.getFileHandle(name, { create: true })
  }
  const { signal } = new AbortController()
  expect(await removeAbandonedWrites(root, signal)).toBe(0)
  const now = Date.now
  // The files were made just now, so the clock is moved 25 hours ahead, one more than a day,
  // instead of changing their dates.
  Date.now = () => now() + 25 * 60 * 60 * 1000
  expect(await removeAbandonedWrites(root, signal)).toBe(1)
  Date.now = now
  expect((await listWorkspaceEntries(root, ['projects', 'a'])).map(({ name }) => name).sort()).toEqual([
    'notes.tmp',
    'project.json',
  ])
})

it('drops the caches of media that are gone', async () => {
  const [root, privateRoot] = [await makeTestFolder(), await makeTestFolder()]
  openWorkspace({ root, workspaceId: crypto.randomUUID(), name: 'W' })
  const record = new Blob([JSON.stringify({ id: 'kept', contentHash: 'one' })])
  await writeWorkspaceFile(root, ['media', 'kept', 'metadata.json'], record)
  // Filmstrips and reversed copies are filed under the media id, proxies here under the content
  // hash: `content-one` stays because the record of `kept` has the hash `one`.
  for (const path of ['filmstrips/kept', 'filmstrips/gone', 'reverse-conforms/gone', 'proxies/content-one']) {
    await makeFolder(privateRoot, path.split('/'))
  }
  const waveforms = await makeFolder(privateRoot, ['waveforms'])
  for (const name of ['kept.bin', 'kept.range.9-0-8.bin', 'gone.bin']) {
    await waveforms.getFileHandle(name, { create: true })
  }
  await makeFolder(root, ['proxies', 'content-other'])

  await removeOrphanedCaches(root, privateRoot)
  const left = []
  for (const folder of ['filmstrips', 'reverse-conforms', 'waveforms', 'proxies']) {
    for (const { name } of await listWorkspaceEntries(privateRoot, [folder])) left.push(`${folder}/${name}`)
  }
  expect(left.sort()).toEqual([
    'filmstrips/kept',
    'proxies/content-one',
    'waveforms/kept.bin',
    'waveforms/kept.range.9-0-8.bin',
  ])
  expect(await listWorkspaceEntries(root, ['proxies'])).toEqual([])

  // With an empty set nothing counts as owned, so even the entries of `kept` that survived the
  // first clean-up must go.
  await removeCachesOfOthers(root, privateRoot, new Set())
  for (const folder of ['filmstrips', 'waveforms', 'proxies']) {
    expect(await listWorkspaceEntries(privateRoot, [folder])).toEqual([])
  }
})

function signIn(letter: string): Account {
  // The key must be 64 hexadecimal digits for the setup to accept it, so only letters from `a` to
  // `f` work in tests that make a workspace.
  return openAccount({ userId: letter, realm: 'local', key: letter.repeat(64) })
}

async function writeFile(path: string[], text: string): Promise<void> {
  openWorkspace({ root: folder, workspaceId: crypto.randomUUID(), name: 'W' })
  await writeWorkspaceFile(folder, path, new Blob([text]))
}

/**
 * Writes straight to the file, without the JSON helpers, so that a test can put damaged text in
 * place.
 */
async function rewrite(root: FileSystemDirectoryHandle, name: string, text: string): Promise<void> {
  const stream = await (await root.getFileHandle(name, { create: true })).createWritable()
  await stream.write(text)
  await stream.close()
}
