/*
 * Tests the project storage through the functions that the studio calls, in a browser, since it
 * needs the file system streams and fetches the address of a cover. Each test starts with a
 * workspace from `openTestWorkspace` and makes its projects with `create`, which uses the id as
 * the name too. Opening a workspace again on the same root plays the next start of the studio.
 * Many tests write raw files at literal paths to play the engine, another tab or a damaged disk,
 * so the layout of the folders is part of what they check.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { Project, TimelineItem } from '@/document/records'
import { deleteMediaBatchFromProject, deleteUnusedFiles } from '../library/delete-media'
import { describeFile } from '../library/media-description'
import type { Workspace } from '../records'
import { readDeletedMedia } from './deleted-media'
import { writeExportFile } from './exports'
import { addMediaLinks, readMediaLinks } from './media-links'
import { createMediaRecord, writeMediaSource } from './media-records'
import { exportsPath } from './paths'
import { breakWriteAtStep, openTestWorkspace } from './private-folder-fixture'
import { readProjectFile, writeProjectFile } from './project-files'
import { listProjectSummaries } from './project-index'
import { createProject, deleteProject, useProjectList } from './project-list'
import {
  autoPurgeExpiredTrash,
  listTrashedProjects,
  restoreProject,
  softDeleteProject,
  sweepTrashOlderThan,
} from './project-trash'
import {
  copyProject,
  createBackupProject,
  getAllProjects,
  getProject,
  readProjectThumbnail,
  restoreLostProject,
  saveProjectCover,
  updateProject,
} from './projects'
import { listExports } from './storage-use'
import {
  findFolder,
  listWorkspaceEntries,
  readDirectoryFiles,
  readJson,
  readWorkspaceFile,
  writeWorkspaceFile,
} from './workspace-files'

/**
 * The width also serves as the value that must still be there after a refused save.
 */
const CANVAS = { width: 1920, height: 1080, fps: 30 }

/**
 * The storage takes the current workspace from the session; this one gives the tests the root for
 * their own reads and writes, and is set again by those that reopen it.
 */
let workspace: Workspace

beforeEach(async () => {
  // Damaged files and failing steps are intended here, and their messages would bury those that
  // matter.
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  workspace = await openTestWorkspace()
})

it('keeps a project whole whatever stops its save, and finds it at the next start', async () => {
  for (const way of ['fail', 'die'] as const) {
    workspace = await openTestWorkspace()
    await create('film')
    const before = await getProject('film')
    // Has no upper bound: it ends at the first step that the save doesn't reach, so it adapts when
    // a save gains or loses a write.
    for (let step = 0; ; step++) {
      const fault = breakWriteAtStep(step, way)
      // Whether the save succeeds is left open; what counts is the file that the next start finds.
      await fault.outcomeOf(updateProject('film', { description: `step ${step}` }))
      fault.restore()
      if (!fault.wasReached()) break
      workspace = await openTestWorkspace(workspace.root)
      const stored = await getProject('film')
      // At step 3 the text may be the original, "step 3" or "step 2". Finding "step 1" would fail:
      // once a fault comes late enough for the new text to land, it has to land at each later step
      // as well.
      expect([before?.description, `step ${step}`, `step ${step - 1}`]).toContain(stored?.description)
      expect(stored?.name).toBe('film')
      // An interrupted save must neither lose the project from the list nor show it twice.
      expect(await listProjectSummaries(workspace.root)).toHaveLength(1)
    }
  }
})

it('shows a cover until it is read again, also when another has been saved', async () => {
  await create('film')
  await saveProjectCover('film', new Blob(['first']))
  const address = await readProjectThumbnail('film')
  // Reads with no save in between share one address.
  expect(await readProjectThumbnail('film')).toBe(address)
  await saveProjectCover('film', new Blob(['second']))
  // Fetched before the cover is read again, because the old address is promised only until then. A
  // view that still shows it keeps its picture.
  expect(await (await fetch(address!)).text()).toBe('first')
  expect(await (await fetch((await readProjectThumbnail('film'))!)).text()).toBe('second')
})

it('keeps the work of two writers', async () => {
  await create('film')
  // Three kinds of clash at once: two changes of one record, two new projects in the shared index
  // and two additions to one list of links. Without locks or a retry the later write of each pair
  // could drop the earlier one.
  await Promise.all([
    updateProject('film', { description: 'by one tab' }),
    updateProject('film', { thumbnailId: 'by another' }),
    create('second'),
    create('third'),
    addMediaLinks('film', ['a']),
    addMediaLinks('film', ['b']),
  ])
  expect(await getProject('film')).toMatchObject({ description: 'by one tab', thumbnailId: 'by another' })
  // Sorted, because the order depends on who gets its turn first.
  expect((await listProjectSummaries(workspace.root)).map(({ id }) => id).sort()).toEqual([
    'film',
    'second',
    'third',
  ])
  expect((await readMediaLinks('film')).map(({ id }) => id).sort()).toEqual(['a', 'b'])
})

it('reads a project anew only when its file has changed, and starts again when that happens during a save', async () => {
  await create('film')
  const path = ['projects', 'film', 'project.json']
  const saved = await updateProject('film', { name: 'Saved' })
  // Compares by identity: while the file is unchanged, the very object that the save answered
  // comes back.
  expect(await getProject('film')).toBe(saved)
  const seen: string[] = []
  // The change is a function that may run more than once, each time with the record as it is then
  // stored.
  const written = await updateProject('film', async (stored) => {
    seen.push(stored.name)
    if (seen.length === 1) {
      // Goes past `updateProject`, so the file gets a new version while this save is still working
      // from the old one.
      await writeWorkspaceFile(
        workspace.root,
        path,
        new Blob([JSON.stringify({ ...stored, name: 'Outside' })]),
      )
      // Makes the outside record the remembered one. A save that compared the file with the latest
      // remembered version, not with the one it started from, would overwrite it unnoticed.
      await getProject('film') // as the editor does when it looks for such changes
    }
    return { description: `after ${stored.name}` }
  })
  // The first attempt is refused because of the changed file, and the second starts from the
  // outside record.
  expect(seen).toEqual(['Saved', 'Outside'])
  // The name from outside survives next to the description made from it.
  expect(written).toMatchObject({ name: 'Outside', description: 'after Outside' })
})

it('refuses ids and paths that lead out of their folder, and leaves everything as it was', async () => {
  await create('film')
  // Lies in the root, where a path that climbs out of `projects` could reach it.
  await writeWorkspaceFile(workspace.root, ['outside.json'], new Blob(['{"kept":true}']))
  // Steps to the parent, alone and inside a longer path, as well as separators and drive names of
  // other systems.
  for (const id of ['..', '../..', 'film/../..', '', 'a\\b', 'c:']) {
    await expect(getProject(id)).rejects.toThrow('Invalid OPFS path')
    await expect(updateProject(id, { name: 'x' })).rejects.toThrow('Invalid OPFS path')
    await expect(deleteProject(id, { permanent: true })).rejects.toThrow('Invalid OPFS path')
    await expect(writeProjectFile('film', `authoring/${id}/x.json`, {})).rejects.toThrow('Invalid OPFS path')
    // `createProject` answers a refusal where the other calls throw.
    expect(await createProject({ name: 'x', description: '', ...CANVAS }, id)).toMatchObject({
      success: false,
    })
  }
  expect(await readJson(workspace.root, ['outside.json'])).toEqual({ kept: true })
  expect(await getAllProjects()).toHaveLength(1)
})

it('refuses a record that could not be opened again and leaves the file as it was', async () => {
  await create('film')
  // The cast gets a value past the type checker that the schema refuses when the record is saved.
  const broken = { metadata: { width: -1 } } as Partial<Project>
  // The message names the place by joining the path of the first issue with dots.
  await expect(updateProject('film', broken)).rejects.toThrow('its metadata.width is invalid')
  expect((await getProject('film'))?.metadata.width).toBe(1920)
  await expect(updateProject('nobody', {})).rejects.toThrow('Project not found: nobody')
  // An id that is taken is refused, so a new project can't replace the file of another.
  expect(await createProject({ name: 'again', description: '', ...CANVAS }, 'film')).toMatchObject({
    success: false,
    error: { message: 'A project with this id exists already.' },
  })
})

it('stores equal long lists once, and a later save without the timeline keeps them', async () => {
  await create('film')
  // Two clips made by this hold equal but separate lists, nested in another field than the cues.
  const voice = (id: string) => {
    return { id, type: 'audio', audioDucking: { duckOthersDb: -9, voicedRanges: [{ start: 1, end: 2 }] } }
  }
  // Caption 2 gets a clone of this list, so equal lists have to be found by content and not by
  // identity.
  const cues = [{ id: 'c', startSeconds: 0, endSeconds: 1, text: 'hello' }]
  const caption = (id: string, list: unknown) => ({ id, type: 'subtitle', transcript: { cues: list } })
  const items = [
    caption('1', cues),
    caption('2', structuredClone(cues)),
    caption('3', []),
    voice('4'),
    voice('5'),
  ] as TimelineItem[]
  await updateProject('film', { timeline: { tracks: [], items } })
  // Changes nothing in the timeline, so the lists must pass through reading, filling in and taking
  // out once more.
  await updateProject('film', { name: 'renamed' })

  const stored = (await readJson(workspace.root, ['projects', 'film', 'project.json'])) as Project
  // The empty list counts as a list of its own, at place 1.
  expect(stored.timeline?.transcriptCues).toEqual([cues, []])
  expect(stored.timeline?.voicedRanges).toEqual([[{ start: 1, end: 2 }]])
  // Each item keeps a place instead of its list: captions 1 and 2 share cue list 0, caption 3 has
  // list 1, and both voices have list 0 of the ranges, which are counted separately.
  expect(
    stored.timeline?.items.map((item) => item.transcript?.cues ?? item.audioDucking?.voicedRanges),
  ).toEqual([0, 0, 1, 0, 0])
  // A reader gets the full lists back and sees nothing of the shared form.
  expect((await getProject('film'))?.timeline?.items).toEqual(items)
})

it('writes thousands of clips and keys as they are', async () => {
  await create('film')
  // Lists are written in pieces of 200, so 450 clips make 200, 200 and 50, and a comma missing
  // between two pieces would break the JSON. The quotes in the text have to be escaped.
  const items = Array.from({ length: 450 }, (_, at) => ({ id: `clip-${at}`, type: 'text', text: `"${at}"` }))
  // One more than a piece holds, so the entry at place 200 stands alone in the second piece. It
  // also has the 30,000 keys, a long list within a long list, whose text passes the million
  // characters at which a part of the file is closed.
  const keyframes = Array.from({ length: 201 }, (_, itemAt) => ({
    itemId: `clip-${itemAt}`,
    properties: [
      { property: 'opacity', keyframes: [] },
      {
        property: 'rotation',
        keyframes: Array.from({ length: itemAt === 200 ? 30_000 : 1 }, (_, at) => {
          // Sevenths give long fractions, which must come back as exactly the same numbers.
          return { id: `k${at}`, frame: at, value: at / 7, easing: 'linear' as const }
        }),
      },
    ],
  }))
  await updateProject('film', { timeline: { tracks: [], items: items as TimelineItem[], keyframes } })
  const stored = (await readJson(workspace.root, ['projects', 'film', 'project.json'])) as Project
  expect(stored).toMatchObject({ id: 'film', timeline: { tracks: [] } })
  expect(stored.timeline?.items).toEqual(items)
  expect(stored.timeline?.keyframes).toEqual(keyframes)
})

it('lists projects that were made or removed without the studio, and skips damaged ones', async () => {
  await create('film')
  // A full copy of a valid record under another id, as a program beside the studio might write it.
  const record = { ...(await getProject('film')), id: 'engine', name: 'From the engine' }
  await writeWorkspaceFile(
    workspace.root,
    ['projects', 'engine', 'project.json'],
    new Blob([JSON.stringify(record)]),
  )
  await writeWorkspaceFile(workspace.root, ['projects', 'damaged', 'project.json'], new Blob(['{']))
  await useProjectList.getState().loadProjects()
  // The new folder follows the one already indexed, and the damaged one is left out without
  // failing the load.
  expect(useProjectList.getState().projects.map(({ name }) => name)).toEqual(['film', 'From the engine'])
  await writeWorkspaceFile(workspace.root, ['projects', 'odd', 'project.json'], new Blob(['{}']))
  // `film`, `engine` and `odd`: an empty object is still a record and is listed with default
  // values, whereas the cut-off JSON is not.
  expect(await listProjectSummaries(workspace.root)).toHaveLength(3)
  await workspace.root
    .getDirectoryHandle('projects')
    .then((folder) => folder.removeEntry('odd', { recursive: true }))
  // Reads the records themselves, so this also shows that a damaged one doesn't stop the others.
  expect((await getAllProjects()).map(({ id }) => id)).toEqual(['film', 'engine'])

  await workspace.root
    .getDirectoryHandle('projects')
    .then((folder) => folder.removeEntry('film', { recursive: true }))
  // The index still names `film`, but its folder has gone; `engine` is left.
  expect(await listProjectSummaries(workspace.root)).toHaveLength(1)
  // Text that can't be parsed makes the index count as missing, and the same list must come from
  // the folders.
  await writeWorkspaceFile(workspace.root, ['app', 'project-index.json'], new Blob(['no index']))
  expect(await listProjectSummaries(workspace.root)).toHaveLength(1)
})

it('moves projects to the trash and back, and purges what lay there too long', async () => {
  await create('film')
  await create('old')
  const first = await deleteProject('film')
  expect(first).toMatchObject({ trashed: true, originalName: 'film', localFilesDeleted: false })
  // The second call answers the first marker, with its date unchanged.
  expect(await softDeleteProject('film')).toEqual({ deletedAt: first.deletedAt, originalName: 'film' })
  // Nothing loads the list here: the store follows the changes of the index.
  expect(useProjectList.getState().projects.map(({ id }) => id)).toEqual(['old'])
  await restoreProject('film')
  // The second call finds no marker and does nothing, without an error.
  await restoreProject('film')
  expect(await listProjectSummaries(workspace.root)).toHaveLength(2)

  await softDeleteProject('film')
  // Written directly to get a date far in the past, one second after the epoch.
  await writeWorkspaceFile(
    workspace.root,
    ['projects', 'old', 'trash.json'],
    new Blob([JSON.stringify({ deletedAt: 1000, originalName: 'old' })]),
  )
  await create('unreadable')
  await writeWorkspaceFile(workspace.root, ['projects', 'unreadable', 'trash.json'], new Blob(['{']))
  // The list runs from new to old, and the broken marker counts as made just now, so `old` comes
  // last.
  expect((await listTrashedProjects()).at(-1)).toEqual({
    id: 'old',
    marker: { deletedAt: 1000, originalName: 'old' },
  })
  // At 5000 with 4000 to keep, the limit is 1000. The marker of `old` has exactly that date, and
  // as the comparison is strict it is not purged yet.
  vi.spyOn(Date, 'now').mockReturnValue(5000)
  expect(await sweepTrashOlderThan(4000, async () => {})).toEqual([])
  // The real clock has to be back for the purge below, or `old` would seem to be four seconds in
  // the trash.
  vi.mocked(Date.now).mockRestore()
  await autoPurgeExpiredTrash()
  // The broken marker protects its project, since its date is taken anew at each read.
  expect((await listTrashedProjects()).map(({ id }) => id).sort()).toEqual(['film', 'unreadable'])
  await expect(restoreProject('old')).rejects.toThrow('Project not found (may have been purged): old')
})

it('removes media with their last project only, whether it lists them, shows them or lies in the trash', async () => {
  await create('film')
  await create('trashed')
  await create('unlisted')
  const items = [{ id: 'i', mediaId: 'shown' }] as TimelineItem[]
  // This project shows the medium in its timeline but has no link to it, so the links alone would
  // not reveal the use.
  await updateProject('unlisted', { timeline: { tracks: [], items } })
  for (const mediaId of ['own', 'shared', 'shown']) {
    await writeWorkspaceFile(
      workspace.root,
      ['media', mediaId, 'metadata.json'],
      new Blob([JSON.stringify({ id: mediaId })]),
    )
  }
  // All three media belong to `film`; `shared` is also linked by the trashed project, and `own` by
  // nobody else.
  await addMediaLinks('film', ['own', 'shared', 'shown'])
  await addMediaLinks('trashed', ['shared'])
  await softDeleteProject('trashed')
  await deleteProject('film', { permanent: true, deleteLocalFiles: true })
  // A project in the trash can be restored, so its media count as used.
  expect((await listWorkspaceEntries(workspace.root, ['media'])).map(({ name }) => name).sort()).toEqual([
    'shared',
    'shown',
  ])
})

it('throws projects and media away on a full disk', async () => {
  for (const id of ['film', 'other']) await create(id)
  // While the folder of this medium exists, the disk counts as full.
  await writeMediaSource('clip', 'clip.mp4', new Blob(['the only room']))
  await createMediaRecord({ ...describeFile(new File([], 'clip.mp4'), 'video/mp4'), id: 'clip' })
  await addMediaLinks('film', ['clip'])
  // Taken before the spy replaces it, so that the mock can still reach the real method.
  const { write } = FileSystemWritableFileStream.prototype
  const fullDisk = vi.spyOn(FileSystemWritableFileStream.prototype, 'write')
  // An ordinary function, because the real method needs the stream as its `this`.
  fullDisk.mockImplementation(async function (this: FileSystemWritableFileStream, data) {
    const isFull = await findFolder(workspace.root, ['media', 'clip'])
    if (isFull) throw new DOMException('The disk is full.', 'QuotaExceededError')
    return write.call(this, data)
  })
  // Neither the marker's content nor a new index finds room, so this goes through both fallbacks:
  // an empty marker and the removal of the index.
  await softDeleteProject('other')
  // The empty marker holds no name; it comes from the project record.
  expect((await listTrashedProjects()).map(({ marker }) => marker.originalName)).toEqual(['other'])
  // There is no index and none can be written, yet the list is still answered from the folders.
  expect((await listProjectSummaries(workspace.root)).map(({ id }) => id)).toEqual(['film'])
  // The deletion has to succeed on the full disk, as it is what makes room.
  await deleteMediaBatchFromProject('film', ['clip'])
  expect(await listWorkspaceEntries(workspace.root, ['media'])).toEqual([])
  expect(await readMediaLinks('film')).toEqual([])
  fullDisk.mockRestore()
})

it('deletes at the next start the files of media that a closed page had given up, but none that is used again', async () => {
  await create('film')
  await create('other')
  const mediaIds = ['gone', 'shown', 'shared']
  for (const id of mediaIds) {
    await writeMediaSource(id, 'clip.mp4', new Blob([id]))
    await createMediaRecord({ ...describeFile(new File([], 'clip.mp4'), 'video/mp4'), id })
  }
  await addMediaLinks('film', mediaIds)
  // Its clip left the timeline, but the page closed before the project was saved.
  const items = [{ id: 'clip', mediaId: 'shown' }] as TimelineItem[]
  // The stored timeline still shows the clip, which outweighs the wish to delete its medium.
  await updateProject('film', { timeline: { tracks: [], items } })
  // The links go at once while the files stay, so the three folders are still there below.
  await deleteMediaBatchFromProject('film', mediaIds, { leaveFiles: true })
  expect(await readMediaLinks('film')).toEqual([])
  expect(await listWorkspaceEntries(workspace.root, ['media'])).toHaveLength(3)

  workspace = await openTestWorkspace(workspace.root)
  // Linked again after it was given up and before the files are deleted, so the check must look at
  // the use as it is now.
  await addMediaLinks('other', ['shared'])
  await deleteUnusedFiles(await readDeletedMedia())
  const left = await listWorkspaceEntries(workspace.root, ['media'])
  // `shown` is kept by the timeline of `film` and `shared` by the link of `other`.
  expect(left.map(({ name }) => name).toSorted()).toEqual(['shared', 'shown'])
})

it('keeps the media of a project whose file lost its content, which the open project may fill again', async () => {
  await create('film')
  await create('emptied')
  // Read while the file is still whole, as by a page that has the project open.
  const open = (await getProject('emptied'))!
  const record = new Blob([JSON.stringify({ id: 'shown' })])
  await writeWorkspaceFile(workspace.root, ['media', 'shown', 'metadata.json'], record)
  await addMediaLinks('film', ['shown'])
  // The file is there but no longer says which media it shows, so none can be proved unused.
  await writeWorkspaceFile(workspace.root, ['projects', 'emptied', 'project.json'], new Blob([]))
  await deleteProject('film', { permanent: true, deleteLocalFiles: true })
  // `film` was the last project with a link to it, and still the medium stays.
  expect(await listWorkspaceEntries(workspace.root, ['media'])).toHaveLength(1)
  expect(await restoreLostProject(open)).toMatchObject({ name: 'emptied' })
  expect(await getProject('emptied')).toMatchObject({ name: 'emptied' })
})

it('writes an open project anew beside whatever took the place of its file', async () => {
  await create('film')
  const open = (await getProject('film'))!
  const path = ['projects', 'film', 'project.json']
  // One text that is no JSON, one that is a list and one that is an object without `metadata`:
  // each fails at another check of the reader.
  for (const content of ['{"name":', '[]', '{"scripts":{}}']) {
    await writeWorkspaceFile(workspace.root, path, new Blob([content]))
    // Even an empty change is refused, since saving over the file would lose what it holds.
    await expect(updateProject('film', {})).rejects.toMatchObject({ name: 'UnreadableProjectError' })
    expect(await restoreLostProject(open)).toMatchObject({ name: 'film' })
    // After the restoring, ordinary saves work again.
    expect(await updateProject('film', {})).toMatchObject({ name: 'film' })
  }
  // Each round must leave its own copy of the file that was replaced.
  const damaged = await readDirectoryFiles(workspace.root, path.slice(0, 2), ({ name }) =>
    name.startsWith('project.damaged-'),
  )
  const contents = await Promise.all(damaged.map(({ blob }) => blob.text()))
  expect(contents.sort()).toEqual(['[]', '{"name":', '{"scripts":{}}'])
})

it('gives exports of one name a file each, under names that every system takes', async () => {
  const data = new Blob(['film'])
  // Started together, so two equal names could both be found free. The second differs from the
  // first in case alone, which some file systems ignore; the others have separators, a colon, a
  // name that Windows reserves and a final dot, which Windows doesn't keep.
  const names = await Promise.all(
    ['My film.mp4', 'my film.mp4', '../../x:y.mp4', 'CON', 'end.'].map((name) =>
      writeExportFile('p', name, data),
    ),
  )
  expect(names.map(({ fileName }) => fileName)).toEqual([
    'My film.mp4',
    'my film (2).mp4',
    '-..-x-y.mp4',
    'file-CON',
    'end',
  ])
  expect(names[1]?.relPath).toBe('projects/p/exports/my film (2).mp4')
  expect(await listWorkspaceEntries(workspace.root, exportsPath('p'))).toHaveLength(5)
  // Without a project the file goes to the `exports` folder of the workspace.
  expect((await writeExportFile(null, 'a.wav', new Blob(['a longer sound']))).relPath).toBe('exports/a.wav')
  const stored = await listExports()
  expect(stored).toHaveLength(6)
  // The 14 bytes are the length of "a longer sound"; the other five files have 4 bytes each.
  expect(stored[0]).toEqual({ path: ['exports', 'a.wav'], name: 'a.wav', size: 14, projectId: null })
})

it('copies a project with its media, fonts and cover, or leaves no copy at all', async () => {
  await create('film')
  await addMediaLinks('film', ['clip'])
  await writeWorkspaceFile(workspace.root, ['projects', 'film', 'fonts', 'f.ttf'], new Blob(['font']))
  await writeWorkspaceFile(workspace.root, ['projects', 'film', 'cover.jpg'], new Blob(['cover']))
  const backup = await createBackupProject('film', { fromVersion: 60, toVersion: 63 })
  // The cover id carries the id of the copy, so the copy doesn't depend on the cover of its
  // source.
  expect(backup).toMatchObject({
    name: 'film (version 60, before 63)',
    thumbnailId: `project:${backup.id}:cover`,
  })
  expect((await readMediaLinks(backup.id)).map(({ id }) => id)).toEqual(['clip'])
  expect(
    await (await readWorkspaceFile(workspace.root, ['projects', backup.id, 'fonts', 'f.ttf']))?.text(),
  ).toBe('font')

  // Counts of write steps within one copy, at which the record, the links and the font are
  // reached. They depend on the order and number of writes in `copyProject`, so a change there
  // means finding them anew.
  const [recordStep, linksStep, fontStep] = [3, 12, 17]
  for (const step of [recordStep, linksStep, fontStep]) {
    const fault = breakWriteAtStep(step, 'fail')
    await expect(copyProject('film', (name) => name)).rejects.toThrow('broken')
    fault.restore()
    // `film` and its backup: the folder of the failed copy has been removed, however far it had
    // come.
    expect(await listWorkspaceEntries(workspace.root, ['projects'])).toHaveLength(2)
  }
})

it('keeps one copy of a project before an upgrade, however often it is opened until it is saved', async () => {
  // The same request serves both projects, so their backups have equal names and can't be told
  // apart by name.
  const request = { backupName: 'Film (before the update)', fromVersion: 60, toVersion: 63 }
  const backUp = async (id: string) => (await createBackupProject(id, request)).id
  await create('film')
  await create('namesake')
  const namesake = await backUp('namesake')
  const backup = await backUp('film')
  expect(backup).not.toBe(namesake)
  // The earlier backup must be recognised from what is on disk, not from memory.
  workspace = await openTestWorkspace(workspace.root)
  expect(await backUp('film')).toBe(backup)

  // A backup that has itself been changed no longer holds the earlier state, so a new one is made.
  await updateProject(backup, { schemaVersion: 1000 })
  const second = await backUp('film')
  expect(second).not.toBe(backup)
  // The source has moved on, so the second backup is out of date as well.
  await updateProject('film', { description: 'changed by an older studio' })
  expect(await backUp('film')).not.toBe(second)
})

it('reads and replaces files beside the record', async () => {
  await create('film')
  expect(await readProjectFile('film', 'authoring/notes.json')).toBeNull()
  await writeProjectFile('film', 'authoring/notes.json', { a: 1 })
  expect(await readProjectFile('film', 'authoring/notes.json', { maxBytes: 100 })).toEqual({ a: 1 })
  // The stored object takes at least the seven characters of `{"a":1}`, which is within 100 but
  // over 3.
  await expect(readProjectFile('film', 'authoring/notes.json', { maxBytes: 3 })).rejects.toThrow(
    'permitted read size',
  )
})

async function create(id: string): Promise<void> {
  // Checks the answer, because `createProject` reports an ordinary refusal without throwing, and a
  // test would otherwise fail later at a less telling place.
  expect(await createProject({ name: id, description: '', ...CANVAS }, id)).toMatchObject({ success: true })
}
