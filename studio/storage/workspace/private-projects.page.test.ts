/*
 * Runs the move and the copy of projects against real folders of the browser's private storage.
 * The tests first fill the private workspace with the same small stock, then open a workspace in a
 * fresh folder as the target, since the functions under test write into whichever workspace is
 * open. After that they compare both sides: what arrived, what stayed, and that nothing is missing
 * from both. The order of the `openWorkspace` calls therefore decides what each later read refers
 * to.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { Project } from '@/document/records'
import { describeFile } from '../library/media-description'
import type { Account, Workspace } from '../records'
import { accountRootScope, openAccount, openWorkspace } from '../session'
import { findPrivateWorkspace } from './active-workspace'
import { addMediaLinks } from './media-links'
import {
  createMediaRecord,
  getMedia,
  getMediaForProject,
  workspaceMediaFile,
  writeMediaSource,
} from './media-records'
import { projectPath } from './paths'
import { initializePersonalWorkspace } from './personal-workspace'
import { breakWriteAtStep, makeTestFolder } from './private-folder-fixture'
import { copyProjectsOfFolder, countPrivateProjects, movePrivateProjects } from './private-projects'
import { withProjectHeld } from './project-hold'
import { createProject } from './project-list'
import { listTrashedProjects, softDeleteProject } from './project-trash'
import { getAllProjects, getProject } from './projects'
import { listWorkspaceEntries, readJson, writeJsonAtomic } from './workspace-files'

const CANVAS = { width: 1920, height: 1080, fps: 30 }
/** A full run takes more steps than are worth trying one by one. */
const TRY_EACH_NTH_STEP = 17

let account: Account

beforeEach(() => {
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  account = openAccount({ userId: 'mover', realm: 'local', key: 'd'.repeat(64) })
})

it('brings projects and media into a folder without loss, wherever it is cut off', async () => {
  // Has no upper bound, as the number of steps is only known once a run gets through. With 40
  // steps, say, the runs break at 0, 17 and 34, and the one at 51 ends the loop.
  for (let step = 0; ; step += TRY_EACH_NTH_STEP) {
    await fillPrivateWorkspace()
    openWorkspace(await initializePersonalWorkspace(await makeTestFolder(), account))
    const fault = breakWriteAtStep(step, 'fail')
    // A fault within one project is returned as `failure`, but one while lists, series or media
    // are handled rejects the whole move. Both count as being cut off here.
    const first = await movePrivateProjects(() => {}).catch(() => null)
    fault.restore()
    // Cut off between copy and removal, a project exists on both sides and is counted twice, so
    // the sum may exceed the two live projects but must not fall below them.
    expect((await getAllProjects()).length + (await countPrivateProjects(account))).toBeGreaterThanOrEqual(2)

    const shares: number[] = []
    // The second run has no fault and must finish what the first one left, whatever state that
    // was.
    expect(await movePrivateProjects((share) => shares.push(share))).toMatchObject({ left: 0, failure: null })
    // Progress may repeat a value but not go back. For the second of three projects, the second of
    // its two media reports (1 + 1/2) / 3 = 0.5.
    expect(shares).toEqual(shares.toSorted((one, other) => one - other))
    expect((await getAllProjects()).map(({ name }) => name).sort()).toEqual(['harbour', 'lake'])
    expect((await listTrashedProjects()).map(({ id }) => id)).toEqual(['thrown-away'])
    expect((await getMediaForProject('lake')).map(({ id }) => id)).toEqual(['shared', 'linked'])
    expect(await (await (await workspaceMediaFile('shared'))?.getFile())?.text()).toBe('film')
    // This medium has no bytes in the workspace, so what has to survive the move is its file
    // handle.
    expect((await getMedia('linked'))?.fileHandle?.name).toBe('outside.mp4')

    const { root } = await findPrivateWorkspace(account)
    // The source may be emptied only after everything has arrived, which the lines above have
    // established.
    expect(await listWorkspaceEntries(root, ['projects'])).toEqual([])
    expect(await listWorkspaceEntries(root, ['media'])).toEqual([])
    // Both conditions are needed: a fault while the leftover private files are removed is only
    // logged, so a run can succeed although its step was reached.
    if (first && !first.failure && !fault.wasReached()) break
  }
})

it('brings the looks, templates and series of the person, to those that the folder has', async () => {
  const { root } = await fillPrivateWorkspace()
  const lists = [
    'presets',
    'effect-presets',
    'transition-presets',
    'easing-presets',
    'caption-styles',
    'blueprints',
  ]
  const write = (folder: FileSystemDirectoryHandle, ids: string[]) =>
    Promise.all(
      lists.map((list) => {
        const entries = ids.map((id) => ({ id, name: id }))
        // Blueprints are stored as a bare list, the other lists under `presets`; the merge has to
        // cope with both shapes.
        return writeJsonAtomic(
          folder,
          ['app', `${list}.json`],
          list === 'blueprints' ? entries : { presets: entries },
        )
      }),
    )
  await write(root, ['house look', 'shared'])
  await writeJsonAtomic(root, ['series', 'weekly', 'series.json'], { id: 'weekly' })
  await writeJsonAtomic(root, ['series', 'weekly', 'style-1', 'colors.json'], ['red'])

  const folder = await makeTestFolder()
  const workspace = openWorkspace(await initializePersonalWorkspace(folder, account))
  // `shared` is on both sides and must not appear twice afterwards.
  await write(workspace.root, ['shared', 'here before'])
  await movePrivateProjects(() => {})
  // Opening this one makes it the target of the copy, whose source is the folder just filled by
  // the move.
  const copy = openWorkspace(await initializePersonalWorkspace(await makeTestFolder(), account))
  await copyProjectsOfFolder(folder, () => {})
  for (const { root: target } of [workspace, copy]) {
    for (const list of lists) {
      const stored = (await readJson(target, ['app', `${list}.json`])) as { presets?: { id: string }[] }
      const entries = (stored.presets ?? stored) as { id: string }[]
      // Entries of the target keep their place and new ones follow. The copy into an empty
      // workspace yields the same order.
      expect(entries.map(({ id }) => id)).toEqual(['shared', 'here before', 'house look'])
    }
    expect(await readJson(target, ['series', 'weekly', 'series.json'])).toEqual({ id: 'weekly' })
    expect(await readJson(target, ['series', 'weekly', 'style-1', 'colors.json'])).toEqual(['red'])
  }
})

it('leaves a project of which the folder holds another version, with its media', async () => {
  await fillPrivateWorkspace()
  openWorkspace(await initializePersonalWorkspace(await makeTestFolder(), account))
  // Same id, different record: the move compares the two `project.json` files and refuses to
  // overwrite.
  await createProject({ name: 'another lake', description: '', ...CANVAS }, 'lake')
  const { moved, left, failure } = await movePrivateProjects(() => {})
  // The trashed project counts as well, so `harbour` and `thrown-away` make two.
  expect([moved, left]).toEqual([2, 1])
  expect(failure).toBeInstanceOf(Error)
  expect((await getAllProjects()).map(({ name }) => name).sort()).toEqual(['another lake', 'harbour'])

  // Back to the source: `shared` has gone along with `harbour`, yet must stay here too, because
  // `lake` still uses it.
  openWorkspace(await findPrivateWorkspace(account))
  expect((await getMediaForProject('lake')).map(({ id }) => id)).toEqual(['shared', 'linked'])
})

it('waits for the last save of a tab that still shows the project', async () => {
  await fillPrivateWorkspace()
  openWorkspace(await initializePersonalWorkspace(await makeTestFolder(), account))
  // Declared outside so that it can be awaited after the hold ends. Awaited inside, the move would
  // wait for the very hold that waits for it, until its time limit.
  let move = Promise.resolve({})
  await withProjectHeld('lake', async () => {
    move = movePrivateProjects(() => {})
    const isWaiting = new Promise((resolve) => setTimeout(resolve, 1_000, 'waiting'))
    expect(await Promise.race([move, isWaiting])).toBe('waiting')
    const { root } = await findPrivateWorkspace(account)
    const path = projectPath('lake', 'project.json')
    // Saved while the move is already waiting. It arrives only if the project is read after the
    // hold is released, not before.
    const saved = { ...((await readJson(root, path)) as Project), description: 'saved last' }
    await accountRootScope(root, account, () => writeJsonAtomic(root, path, saved))
  })
  expect(await move).toMatchObject({ moved: 3, left: 0 })
  expect((await getProject('lake'))?.description).toBe('saved last')
})

it('copies the projects of a folder, which keeps its own', async () => {
  await fillPrivateWorkspace()
  const browserFolder = await makeTestFolder()
  openWorkspace(await initializePersonalWorkspace(browserFolder, account))
  // The copy needs a folder with a personal workspace in it, and this move makes one.
  await movePrivateProjects(() => {})
  const folder = await makeTestFolder()
  openWorkspace(await initializePersonalWorkspace(folder, account))
  // The folder of the open workspace cannot be its own source, and a fresh folder holds no
  // workspace to copy from.
  await expect(copyProjectsOfFolder(folder, () => {})).rejects.toThrow()
  await expect(copyProjectsOfFolder(await makeTestFolder(), () => {})).rejects.toThrow()
  // The second round finds equal records in place and still reports three: `moved` counts projects
  // that are there, not files written.
  for (const _again of [1, 2]) {
    const copied = await copyProjectsOfFolder(browserFolder, () => {})
    expect(copied).toEqual({ moved: 3, left: 0, failure: null })
  }
  for (const picked of [folder, browserFolder]) {
    openWorkspace(await initializePersonalWorkspace(picked, account))
    expect((await getAllProjects()).map(({ name }) => name).sort()).toEqual(['harbour', 'lake'])
    expect(await (await (await workspaceMediaFile('shared'))?.getFile())?.text()).toBe('film')
  }
})

/**
 * Leaves the private workspace open, so a test must open its target afterwards. `shared` belongs
 * to both live projects and may leave only with the last of them, while `linked` belongs to `lake`
 * alone.
 */
async function fillPrivateWorkspace(): Promise<Workspace> {
  const workspace = openWorkspace(await findPrivateWorkspace(account))
  const { root } = workspace
  for (const name of ['harbour', 'lake', 'thrown-away']) {
    await createProject({ name, description: '', ...CANVAS }, name)
  }
  await softDeleteProject('thrown-away')
  const film = new File(['film'], 'film.mp4')
  await writeMediaSource('shared', film.name, film)
  await createMediaRecord({ ...describeFile(film, 'video/mp4'), id: 'shared' })
  // Lies beside the `media` folder, not in it, so removing moved media does not touch the linked
  // file.
  const fileHandle = await root.getFileHandle('outside.mp4', { create: true })
  const outside = describeFile(await fileHandle.getFile(), 'video/mp4')
  await createMediaRecord({ ...outside, id: 'linked', storageType: 'handle', fileHandle })
  await addMediaLinks('harbour', ['shared'])
  await addMediaLinks('lake', ['shared', 'linked'])
  return workspace
}
