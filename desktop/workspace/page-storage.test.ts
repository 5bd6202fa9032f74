/*
 * Tests the page's storage code, the broker and the headless commands together on a real disk.
 * Each test gets its own temporary home, fills the `picks` queue before the page opens a picker,
 * and then checks the outcome from both sides: through the page's functions and through the files
 * or the headless readers. The registry lies in the home, so a second broker on the same home
 * stands for a new start of the app, and another home for another computer.
 */
import {
  appendFileSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { realpath } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { accountKey } from '@quobrix/desktop-bridge/native-storage'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { findWorkspace, loadProjectById, resolveMediaFile } from '@/headless/lib/workspace'
import { projectToEdit } from '@/headless/project-edits'
import type { MediaMetadata } from '@/storage/records'
import { diskFiles, loadPage, startBroker } from './desktop-fixture'

const MEBIBYTE = 1024 ** 2
/**
 * How often each side edits the project in the test of simultaneous writes.
 */
const WRITES = 50

let home: string
let films: string

beforeEach(async () => {
  // The system's temporary folder can itself be a link. The tests compare with real paths, so the
  // home has to be one.
  home = await realpath(mkdtempSync(join(tmpdir(), 'quobrix-desktop-')))
  films = join(home, 'Films')
  mkdirSync(films)
})

afterEach(() => {
  // `loadPage` assigns this global directly, so `unstubAllGlobals` does not take it back.
  globalThis.quobrixDesktop = undefined
  vi.unstubAllGlobals()
  rmSync(home, { recursive: true })
})

it('keeps the projects in the picked folder and finds all of them after a new start, linked films too', async () => {
  const film = join(home, 'harbour.mp4')
  // Filled with sevens so that the last bytes can be recognised after the new start.
  writeFileSync(film, Buffer.alloc(3 * MEBIBYTE, 7))
  const first = startBroker(home, { pageFiles: () => diskFiles })
  const page = await loadPage(first.broker)
  // Nothing was picked yet, so there is no workspace, which differs from the `missing` at the end
  // of this test.
  expect(await page.openActiveWorkspace(page.account)).toEqual({ state: 'none' })

  first.picks.push(films)
  const question = { id: 'x', mode: 'readwrite', title: 'Projects', isWorkspace: true } as const
  const select = await page.initializePersonalWorkspace(await page.pickFolder(question), page.account)
  // The first call only prepares the change; the function it returns carries it out.
  await page.prepareWorkspaceHandleChange({ select })()
  expect(await page.openActiveWorkspace(page.account)).toMatchObject({ state: 'open', isPrivate: false })
  await page.createProject({ name: 'Boat', description: '', width: 1920, height: 1080, fps: 25 }, 'boat')
  first.picks.push(film)
  const [handle] = await page.pickFiles({ id: 'x', title: 'Media', multiple: false, accept: {} })
  const facts = { id: 'm1', fileName: 'harbour.mp4', fileSize: 3 * MEBIBYTE, mimeType: 'video/mp4' }
  await page.createMediaRecord({ ...facts, storageType: 'handle', fileHandle: handle } as MediaMetadata)
  // Both folders are saved as project folders and their records deleted again. The empty one goes
  // from the disk with its record, while the one with a file in it stays, as the list below shows.
  for (const name of ['Unpacked', 'With notes']) {
    mkdirSync(join(home, name))
    if (name === 'With notes') writeFileSync(join(home, name, 'notes.txt'), '')
    first.picks.push(join(home, name))
    const unpacked = await page.pickFolder({ id: 'x', mode: 'readwrite', title: name })
    await page.saveHandleRecord({ kind: 'project-folder', id: name, handle: unpacked, name, pickedAt: 1 })
    await page.deleteHandleRecord('project-folder', name)
  }
  expect(readdirSync(home).sort()).toEqual(['Films', 'With notes', 'harbour.mp4', 'registry'])
  await first.broker.reset()

  // The layout that `ensureAccountWorkspace` makes: container, `accounts`, then the account's key.
  const root = join(films, 'Quobrix Studio', 'accounts', await accountKey('local', 'local'))
  expect(readdirSync(root).sort()).toEqual(['.quobrix-studio-workspace.json', 'app', 'media', 'projects'])
  expect(findWorkspace(films)).toBe(root)
  expect(loadProjectById(root, 'boat').project.name).toBe('Boat')
  // The record leads to the film at its old place outside the workspace.
  expect(resolveMediaFile(root, 'm1')).toBe(film)

  // Same home, but nothing is queued to pick: the workspace has to come from what the first broker
  // left in the registry.
  const next = startBroker(home, { pageFiles: () => diskFiles })
  const later = await loadPage(next.broker)
  const start = await later.openActiveWorkspace(later.account)
  expect(start).toMatchObject({ state: 'open', workspace: { name: 'Films' } })
  expect((await later.getAllProjects()).map(({ name }) => name)).toEqual(['Boat'])
  const file = await later.getMediaFile('m1')
  expect(new Uint8Array(await file!.slice(-2).arrayBuffer())).toEqual(new Uint8Array([7, 7]))
  await next.broker.reset()

  // With the folder gone the registry still knows its name, so the answer is `missing` with
  // `Films` and not `none`.
  rmSync(films, { recursive: true })
  const last = await loadPage(startBroker(home).broker)
  expect(await last.openActiveWorkspace(last.account)).toEqual({ state: 'missing', name: 'Films' })
})

it('finds films that were moved together with the workspace, on another computer too', async () => {
  const shoot = join(films, 'Harbour')
  for (const card of ['A', 'B']) {
    mkdirSync(join(shoot, card), { recursive: true })
    // Both films have the same name and a size of one byte. Only the folder tells them apart, and
    // the letter inside shows a mix-up.
    writeFileSync(join(shoot, card, 'C0001.mp4'), card)
  }
  // Each computer has a home, and so a registry, of its own. `two` has never seen this workspace
  // before the second round.
  const open = async (folder: string, computer: string) => {
    const { broker, picks } = startBroker(join(home, computer), { pageFiles: () => diskFiles })
    const page = await loadPage(broker)
    picks.push(folder)
    const question = { id: 'x', mode: 'readwrite', title: 'Projects', isWorkspace: true } as const
    const select = await page.initializePersonalWorkspace(await page.pickFolder(question), page.account)
    await page.prepareWorkspaceHandleChange({ select })()
    await page.openActiveWorkspace(page.account)
    return { ...page, broker, picks }
  }
  const first = await open(films, 'one')
  for (const card of ['A', 'B']) {
    first.picks.push(join(shoot, card, 'C0001.mp4'))
    const [fileHandle] = await first.pickFiles({ id: 'x', title: 'Media', multiple: false, accept: {} })
    const facts = { id: card, fileName: 'C0001.mp4', fileSize: 1, mimeType: 'video/mp4' }
    await first.createMediaRecord({ ...facts, storageType: 'handle', fileHandle } as MediaMetadata)
  }
  await first.broker.reset()

  // Follows the workspace through the rounds: from `Films` to `Disk/Archive`, then on to `Other
  // disk/Archive`.
  let folder = films
  for (const [place, computer] of [
    ['Disk', 'one'],
    ['Other disk', 'two'],
  ] as const) {
    const before = folder
    // `renameSync` does not make the folder it moves into.
    mkdirSync(join(home, place))
    folder = join(home, place, 'Archive')
    renameSync(before, folder)
    // Checked before a page opens the new place, so the headless reader has to find the film
    // without help from the host.
    expect(resolveMediaFile(findWorkspace(folder), 'A')).toBe(join(folder, 'Harbour', 'A', 'C0001.mp4'))
    const page = await open(folder, computer)
    for (const card of ['A', 'B']) expect(await (await page.getMediaFile(card))?.text()).toBe(card)
    await page.broker.reset()
  }
})

it('keeps what page and commands write into one project without pause', async () => {
  const { broker, picks } = startBroker(home)
  const page = await loadPage(broker)
  picks.push(films)
  const question = { id: 'x', mode: 'readwrite', title: 'Projects', isWorkspace: true } as const
  const select = await page.initializePersonalWorkspace(await page.pickFolder(question), page.account)
  await page.prepareWorkspaceHandleChange({ select })()
  await page.openActiveWorkspace(page.account)
  await page.createProject({ name: 'Boat', description: '', width: 1920, height: 1080, fps: 25 }, 'boat')
  const file = join(findWorkspace(films), 'projects', 'boat', 'project.json')

  // Counts the changes by commands that reached the file, which is the number of `c` expected in
  // the end.
  let commands = 0
  const command = () => {
    const { project, write } = projectToEdit({ project: file, 'in-place': true })
    const edited = { ...project, description: `${project.description}c` }
    // The page may save between the read above and this write. The command is then refused and
    // leaves no `c`, so it is not counted; a different error fails the test.
    return write(edited).then(
      () => commands++,
      (error) => expect(error.message).toContain('was changed by somebody else'),
    )
  }
  // Adds one `p` to the description it is given. No refusal is tolerated here: each save has to
  // arrive.
  const save = () =>
    page.updateProject('boat', async ({ description }) => ({ description: `${description}p` }))
  const repeat = async (edit: () => Promise<unknown>) => {
    for (let count = 0; count < WRITES; count++) {
      await edit()
      // The pause lets the other loop get its turn between two edits.
      await delay(1)
    }
  }
  await Promise.all([repeat(save), repeat(command)])

  const lock = `${file}.lock`
  // The parent process is alive and is not this one, so the lock looks held by somebody else and
  // the save below has to wait.
  writeFileSync(lock, String(process.ppid))
  const project = JSON.parse(readFileSync(file, 'utf8'))
  const saving = save()
  // Gives the save time to start and to reach the lock before the file changes under it.
  await delay(100)
  // A change made while the save waits. Its `c` is lost if the save writes what it had read
  // earlier.
  writeFileSync(file, JSON.stringify({ ...project, description: `${project.description}c` }))
  commands++
  rmSync(lock)
  await saving

  const { description } = loadProjectById(findWorkspace(films), 'boat').project
  // Fifty saves from the loop and the one that waited make 51 letters `p`. One fewer means that a
  // command overwrote a save.
  expect(description.replaceAll('c', '')).toHaveLength(WRITES + 1)
  // Fewer letters `c` than counted would mean that a save overwrote a command.
  expect(description.replaceAll('p', '')).toHaveLength(commands)
  // Neither a lock nor another file named after the project may stay beside it.
  expect(readdirSync(dirname(file)).filter((name) => name.startsWith('project.json'))).toEqual([
    'project.json',
  ])
  await broker.reset()
})

it('leaves the old file whole until a write has ended', async () => {
  const { broker, picks } = startBroker(home)
  const page = await loadPage(broker)
  writeFileSync(join(films, 'cut.txt'), 'old')
  picks.push(films)
  const folder = await page.pickFolder({ id: 'x', mode: 'readwrite', title: 'Films' })
  const file = await folder.getFileHandle('cut.txt')

  const stream = await file.createWritable({ keepExistingData: true })
  // Right behind the three letters of `old`, so the text is appended and the result is `old and
  // new`.
  await stream.seek(3)
  await stream.write(' and new')
  // The write has been accepted, but the file on disk changes with `close`.
  expect(readFileSync(join(films, 'cut.txt'), 'utf8')).toBe('old')
  await stream.close()
  expect(await (await file.getFile()).text()).toBe('old and new')

  picks.push(films)
  const place = await page.pickSavePlace({ id: 'x', suggestedName: 'cut.txt' })
  // `cut.txt` exists, so the suggestion gets a number and the old file is not replaced.
  expect([place.file.name, place.folder?.name]).toEqual(['cut (2).txt', 'Films'])
  // The first pick leaves a file under its name, which is why the second gets a number. The number
  // stands before the whole `.quobrix.zip`, not just before `.zip`.
  for (const name of ['Cut.quobrix.zip', 'Cut (2).quobrix.zip']) {
    picks.push(films)
    const { file: bundle } = await page.pickSavePlace({ id: 'x', suggestedName: 'Cut.quobrix.zip' })
    expect(bundle.name).toBe(name)
  }
  for (const name of ['Cut.quobrix.zip', 'Cut (2).quobrix.zip']) rmSync(join(films, name))
  const full = new Error('The disk is full.')
  // The caller gets the very same error object, and the file made for the save place is removed
  // again.
  await expect(page.writeToSavePlace(place, () => Promise.reject(full))).rejects.toBe(full)
  expect(readdirSync(films)).toEqual(['cut.txt'])

  const cutOff = await file.createWritable()
  await cutOff.write('half')
  // The scope closes in the middle of a write. Closing the stream is then refused, no partial file
  // stays in the folder, and the old text is untouched.
  await broker.reset()
  await expect(cutOff.close()).rejects.toMatchObject({ name: 'NotAllowedError' })
  expect(readdirSync(films)).toEqual(['cut.txt'])
  expect(readFileSync(join(films, 'cut.txt'), 'utf8')).toBe('old and new')
})

it('reads a large file by its address where the window opens none, in the parts that are asked for', async () => {
  // Without `pageFiles` the host has no way to put a file into the page, so `source()` gives an
  // address instead.
  const { broker, picks } = startBroker(home)
  const page = await loadPage(broker)
  const film = join(home, 'long film.mp4')
  writeFileSync(film, Buffer.alloc(2 * MEBIBYTE))
  appendFileSync(film, 'end')
  picks.push(film)
  const [handle] = await page.pickFiles({ id: 'x', title: 'Media', multiple: false, accept: {} })
  const address = await (handle as InstanceType<typeof page.NativeStorageFileHandle>).source()
  // Asks for the last three bytes. Of 2097155 bytes these are 2097152 to 2097154, just the
  // appended `end` behind the zeros.
  const part = await fetch(address as string, { headers: { range: 'bytes=-3' } })
  expect([part.status, await part.text()]).toEqual([206, 'end'])
  // A film picked as media may be read but not written.
  await expect(handle!.createWritable()).rejects.toMatchObject({ name: 'NotAllowedError' })
})
