/*
 * Runs the setup against a test workspace and the shared stores, with console.warn as the one
 * thing silenced. Each test opens a new project, queues a request or writes a creation record,
 * runs the setup, and then reads the stores and the stored record. A reload is imitated by
 * resetting PendingRequestStore by hand while the record in the project's files stays as the
 * earlier try left it. The stores are global, so a test has to begin with openNewProject, which
 * points them at its own project.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { installNoticePresenter, type Notice } from '@/base/notices'
import { encodeWav } from '@/base/wav'
import type { CreationRequest } from '@/conversation/records'
import { PendingRequestStore, queuePendingRequest } from '@/conversation/requests/pending-request'
import { newCreationRecord } from '@/creation/home/creation-record'
import { ItemsStore } from '@/document/core/items-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { loadTimeline } from '@/document/load/load-project'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { makeTestFolder, openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { readCreationRecord, writeCreationRecord } from '@/storage/workspace/project-files'
import { createProject } from '@/storage/workspace/project-list'
import { getProject } from '@/storage/workspace/projects'
import { wireStudio } from '@/wire'
import { continueFromHome, runQuickstartSetup } from './quickstart-setup'

const PROJECT_CLOSED = 'Editing setup stopped because its project was closed.'

beforeAll(async () => {
  wireStudio()
  await openTestWorkspace()
})

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

test('footage from home is placed once, however often the rest has to be tried', async () => {
  const projectId = await openNewProject()
  const voice = await soundFile('voice.wav', 0.2)
  const empty = new File([], 'empty.wav')
  // The returned object is kept because it is the very one that the store holds; the second try
  // below needs it.
  const pending = queuePendingRequest(projectId, {
    source: voice,
    supporting: [await soundFile('birds.wav', 0.1), empty],
  })

  await continueFromHome(projectId)
  // birds.wav comes first and is imported; empty.wav then stops the setup. The failure also turns
  // autoSend off, so a later success does not send by itself.
  expect(PendingRequestStore.getState()).toMatchObject({
    phase: 'error',
    error: { message: 'empty.wav: File is empty' },
    autoSend: false,
  })
  const items = ItemsStore.getState().items
  expect(items.map(({ type, label, from }) => ({ type, label, from }))).toEqual([
    { type: 'audio', label: 'voice.wav', from: 0 },
  ])
  // The timeline is saved before the supporting files are imported, so their failure does not cost
  // the placed footage.
  expect((await getProject(projectId))!.timeline!.items).toHaveLength(1)
  const record = await readCreationRecord(projectId)
  expect(record).toMatchObject({ itemIds: [items[0]!.id], supportingAssetIds: [expect.any(String)] })

  // Changes the queued object in place, because the setup compares the store's pending request
  // with its own by identity. One supporting file is left and the record already counts one id, so
  // slice(1) leaves nothing to import.
  pending.supporting = pending.supporting.slice(0, 1)
  await runQuickstartSetup(pending)
  expect(PendingRequestStore.getState().pending).toBeNull()
  expect(ItemsStore.getState().items).toEqual(items)
  // voice.wav and birds.wav; a third entry would mean that the second try had imported one of them
  // again.
  expect(MediaLibraryStore.getState().mediaItems).toHaveLength(2)
})

test('a page that is loaded anew goes on with the setup, and names files that it cannot find', async () => {
  const projectId = await openNewProject()
  const source = await soundFile('shore.wav', 0.4)
  const supporting = [await soundFile('gulls.wav', 0.5), new File([], 'note.wav')]
  // Clears only what a page holds in memory. Setting pending to null also wakes the guard of a
  // running setup, which then aborts.
  const reload = () => PendingRequestStore.setState({ pending: null, phase: 'idle', autoSend: false })
  const interrupted = runQuickstartSetup(
    queuePendingRequest(projectId, { source, supporting: supporting.slice(0, 1) }),
  )
  // Waits until the setup is noted in the record. A reload before that would leave nothing to go
  // on from.
  await vi.waitFor(async () => expect(await readCreationRecord(projectId)).toHaveProperty('kept'))
  reload()
  // Resolves although the setup was aborted: once its request has left the store, the failure is
  // dropped without an error phase.
  await interrupted

  await continueFromHome(projectId)
  expect(PendingRequestStore.getState().pending).toBeNull()
  expect(ItemsStore.getState().items.map(({ label }) => label)).toEqual(['shore.wav'])
  expect(
    MediaLibraryStore.getState()
      .mediaItems.map(({ fileName }) => fileName)
      .sort(),
  ).toEqual(['gulls.wav', 'shore.wav'])
  expect(await readCreationRecord(projectId)).not.toHaveProperty('kept')

  const other = await openNewProject()
  await runQuickstartSetup(queuePendingRequest(other, { supporting }))
  reload()
  const shown: Notice[] = []
  installNoticePresenter((notice) => shown.push(notice))
  await continueFromHome(other)
  // gulls.wav came as a file handle and is not named; note.wav was a File that lived only in the
  // memory of the page.
  expect(shown).toMatchObject([{ kind: 'warning', description: 'note.wav' }])
  expect(await readCreationRecord(other)).not.toHaveProperty('kept')
})

test('a quick tool that an earlier page did not finish is begun anew, once', async () => {
  const projectId = await openNewProject()
  // A guard that never ends, since this record is written outside a setup.
  const guard = { signal: new AbortController().signal, assertCurrent() {} }
  const tool = { tool: 'music', style: 'ambient', mood: 'low', seconds: 15 } as const
  // No files and no source, so the tool is all that is left to do.
  const kept = { files: [], hasSource: false, tool }
  const request = { prompt: 'Make a teaser.' } as CreationRequest
  await writeCreationRecord(projectId, { ...newCreationRecord(request), kept }, guard)
  // Both calls start before either has finished. A second run of the tool would show as a second
  // audio item on the timeline.
  await Promise.all([continueFromHome(projectId), continueFromHome(projectId)])
  expect(ItemsStore.getState().items.map(({ type }) => type)).toEqual(['audio'])
  expect(PendingRequestStore.getState().pending).toBeNull()
  expect(await readCreationRecord(projectId)).toEqual(newCreationRecord(request))
})

test('footage that was placed but not saved is placed again', async () => {
  const projectId = await openNewProject()
  const source = await soundFile('quay.wav', 0.6)
  // The empty file makes the setup stop after the footage is placed, so the record names the
  // placed item and still has work noted.
  const empty = await (await makeTestFolder()).getFileHandle('empty.wav', { create: true })
  await runQuickstartSetup(queuePendingRequest(projectId, { source, supporting: [empty] }))
  // Empties the timeline in memory while the record keeps its item ids, as if the page had gone
  // before a save.
  fillTimeline({ items: [] })
  PendingRequestStore.setState({ pending: null, phase: 'idle', autoSend: false })
  await continueFromHome(projectId)
  expect(ItemsStore.getState().items.map(({ label }) => label)).toEqual(['quay.wav'])
})

test('a timeline that the person has begun to fill is left alone', async () => {
  const projectId = await openNewProject()
  fillTimeline({ items: [makeClip('mine', 'V1', 0, 30)] })
  await runQuickstartSetup(queuePendingRequest(projectId, { source: await soundFile('tide.wav', 0.3) }))
  expect(PendingRequestStore.getState().error?.message).toMatch(/^The timeline changed during setup/)
  expect(ItemsStore.getState().items.map(({ id }) => id)).toEqual(['mine'])
  // The source is imported before the timeline is checked, so it stays in the library although it
  // was not placed.
  expect(MediaLibraryStore.getState().mediaItems.map(({ fileName }) => fileName)).toEqual(['tide.wav'])
})

test('closing the project ends its setup', async () => {
  const projectId = await openNewProject()
  const setup = runQuickstartSetup(
    queuePendingRequest(projectId, { source: await soundFile('late.wav', 0.1) }),
  )
  // The setup has run only as far as its first await here. The guard is already subscribed, so
  // this change aborts it, and the request still in the store makes the failure visible.
  CurrentProjectStore.setState({ currentProject: null })
  await setup
  expect(PendingRequestStore.getState()).toMatchObject({ phase: 'error', error: { message: PROJECT_CLOSED } })
  expect(ItemsStore.getState().items).toEqual([])
})

async function openNewProject(): Promise<string> {
  const { project } = await createProject({
    name: 'Harbour',
    description: '',
    width: 640,
    height: 360,
    fps: 30,
  })
  CurrentProjectStore.setState({ currentProject: project! })
  MediaLibraryStore.getState().setCurrentProject(project!.id)
  // Both loads come after the stores point at the new project; the library call takes no id and
  // relies on that.
  await Promise.all([loadTimeline(project!.id), MediaLibraryStore.getState().loadMediaItems()])
  return project!.id
}

/**
 * Writes 4800 samples at 48,000 per second, which is 0.1 seconds or three frames at 30 fps. Every
 * sample has the value of `level`, so files with different levels differ in content.
 */
async function soundFile(name: string, level: number): Promise<FileSystemFileHandle> {
  const sound = new AudioBuffer({ length: 4800, sampleRate: 48_000 })
  sound.getChannelData(0).fill(level)
  const handle = await (await makeTestFolder()).getFileHandle(name, { create: true })
  const writable = await handle.createWritable()
  await writable.write(encodeWav(sound))
  await writable.close()
  return handle
}
