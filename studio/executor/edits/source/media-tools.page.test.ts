/*
 * Runs the tools that import, freeze, reverse and relink media against a test workspace, with a
 * video made for it: 60 frames at 30 a second, so two seconds. Workspace and library are set up
 * once and shared by the tests, while the timeline is emptied before each one. Tests that need a
 * clip get it through placeFilm, which runs the import and insertion tools themselves.
 */
import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { fillTimeline, spansOnTrack } from '@/document/core/timeline-fixture'
import { documentPorts } from '@/document/load/ports'
import { exportPorts } from '@/media/export/ports'
import { createSquareRenderer } from '@/media/export/renderer-fixture'
import { makeTestVideo } from '@/media/media-fixture'
import { generateThumbnail, processMedia } from '@/media/workers/media-processor'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { libraryPorts } from '@/storage/ports'
import { currentWorkspaceRoot } from '@/storage/session'
import { mediaPath, projectPath } from '@/storage/workspace/paths'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { createProject } from '@/storage/workspace/project-list'
import { removeEntry, writeWorkspaceFile } from '@/storage/workspace/workspace-files'
import { startRun } from '../../core/editor-fixture'

const PROJECT = 'film'

beforeAll(async () => {
  Object.assign(libraryPorts, { processMedia, generateThumbnail })
  documentPorts.resolveMediaUrl = async () => 'blob:film'
  exportPorts.createCompositionRenderer = createSquareRenderer
  await openTestWorkspace()
  const settings = { name: PROJECT, description: '', width: 64, height: 36, fps: 30 }
  const { project } = await createProject(settings, PROJECT)
  // The project store and the library store each keep their own current project, so both have to
  // be set.
  CurrentProjectStore.setState({ currentProject: project! })
  MediaLibraryStore.getState().setCurrentProject(PROJECT)
  MediaLibraryStore.setState({ isLoading: false })
  const film = await makeTestVideo({ width: 64, height: 36, fps: 30, frames: 60, format: 'mp4' })
  // The film is stored as an authored project file and not as a library asset; getting it into the
  // library is left to the import under test.
  await writeWorkspaceFile(currentWorkspaceRoot(), projectPath(PROJECT, 'authoring', 'shot.mp4'), film)
})

beforeEach(() => {
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {})
  fillTimeline({ items: [], tracks: { V1: {} } })
})

/** The film on the timeline, imported from the project's own folder. */
async function placeFilm(call: ReturnType<typeof startRun>['call']): Promise<string> {
  const imported = await call('import_assets', { projectFiles: ['authoring/shot.mp4'] })
  // The id is taken from the import's answer, so this works whether the file is imported now or
  // was already in the library from an earlier test.
  const [{ assetId }] = (imported.data as { files: [{ assetId: string }] }).files
  const target = { type: 'existing', trackId: 'V1' }
  const sourceRange = { startSeconds: 0, endSeconds: 2 }
  // No audio option is given. That is accepted only because the generated film has no recorded
  // audio codec; otherwise the insertion would ask for a decision about the sound.
  const placed = await call('insert_media', { assetId, mode: 'append', target, sourceRange })
  expect(placed).toMatchObject({ status: 'success' })
  return placed.changedItemIds[0]!
}

// This test has to come first: it expects the film to be new to the library, and each later test
// imports it through placeFilm.
it('imports a file of the project once, and tells of those that fail', async () => {
  const { call, asked } = startRun()
  const missing = await call('import_assets', { projectFiles: ['authoring/none.mp4'] })
  // A name without a file refuses the whole call, unlike a file that exists but cannot be
  // processed, which is reported on its own beside the good ones.
  expect(missing).toMatchObject({
    status: 'invalid',
    summary: expect.stringContaining('missing: authoring/none.mp4'),
  })
  const text = new Blob(['no film'])
  await writeWorkspaceFile(currentWorkspaceRoot(), projectPath(PROJECT, 'authoring', 'broken.mp4'), text)
  const projectFiles = ['authoring/shot.mp4', 'authoring/broken.mp4']
  expect((await call('import_assets', { projectFiles })).data).toMatchObject({
    files: [{ fileName: 'shot.mp4', status: 'imported' }, { status: 'failed-or-unverified' }],
  })
  expect(asked.at(-1)).toMatchObject({ kind: 'asset', summary: 'Import authored project files' })
  // The same path a second time yields the asset that is already there instead of a second copy.
  const again = await call('import_assets', { projectFiles: projectFiles.slice(0, 1) })
  expect(again.data).toMatchObject({ files: [{ status: 'existing' }] })
})

it('holds a frame of a clip as one undo step', async () => {
  const { call } = startRun()
  const itemId = await placeFilm(call)
  const frozen = await call('freeze_frame', { itemId, atFrame: 20, durationFrames: 15 })
  expect(frozen).toMatchObject({ status: 'success', data: { leftItemId: itemId } })
  // The clip of 60 frames is split at 20, the still takes 20–35, and the remaining 40 frames move
  // to 35–75. The left part keeps the id of the original clip.
  expect(spansOnTrack('V1')).toEqual([
    [0, 20],
    [20, 35],
    [35, 75],
  ])
  // Split, still and shift must go back together in one step.
  stepEditorHistory('undo')
  expect(spansOnTrack('V1')).toEqual([[0, 60]])
})

it('gives the still back when the person declines the freeze', async () => {
  // The film is placed by a run of its own, because the run below declines every approval.
  const itemId = await placeFilm(startRun().call)
  // Counted after the placement, so only a still left behind by the freeze could change the
  // number.
  const before = MediaLibraryStore.getState().mediaItems.length
  const { call } = startRun({ approve: async () => false })
  const declined = await call('freeze_frame', { itemId, atFrame: 20, durationFrames: 15 })
  expect(declined).toMatchObject({ status: 'denied' })
  expect(MediaLibraryStore.getState().mediaItems).toHaveLength(before)
})

it('plays a video backwards from a copy made for it, and forwards again without', async () => {
  const { call } = startRun()
  const itemId = await placeFilm(call)
  // Read through a function, since the item has to be fetched from the store again after each
  // edit.
  const item = () => ItemsStore.getState().itemById.get(itemId)!
  const reversed = await call('reverse_clips', { itemIds: [itemId], reversed: true })
  expect(reversed).toMatchObject({ status: 'success' })
  // The status is already ready when the call returns, so the caller need not wait for the
  // backward copy.
  expect(item()).toMatchObject({ isReversed: true, reverseConformStatus: 'ready' })
  expect(item().reverseConformKey).toContain('export')
  await call('reverse_clips', { itemIds: [itemId], reversed: false })
  // The keys are listed instead of the values compared, so that a field left behind as undefined
  // would fail the test too.
  expect(Object.keys(item()).filter((field) => field.startsWith('reverseConform'))).toEqual([])
})

it('gives a missing asset its file back, and takes no other', async () => {
  const { call, asked } = startRun()
  await placeFilm(call)
  const [media] = MediaLibraryStore.getState().mediaItems.filter(({ fileName }) => fileName === 'shot.mp4')
  const relink = () => call('relink_asset', { assetId: media!.id })
  // As long as the file is in its place the call is refused; no picker is stubbed yet at this
  // point.
  expect((await relink()).summary).toContain('is not missing')

  const root = currentWorkspaceRoot()
  // Only the library's copy is removed. The asset's record stays, and the authored file of the
  // same content serves later as the one to choose.
  await removeEntry(root, mediaPath(media!.id, 'shot.mp4'))
  const authored = await root.getDirectoryHandle('projects')
  const folder = await (await authored.getDirectoryHandle(PROJECT)).getDirectoryHandle('authoring')
  // Returns an array of handles, the shape in which the browser's file picker answers.
  const pick = async (name: string) => [await folder.getFileHandle(name)]
  const picker = vi.fn()
  vi.stubGlobal('showOpenFilePicker', picker)
  await writeWorkspaceFile(root, projectPath(PROJECT, 'authoring', 'other.mp4'), new Blob(['other']))
  // A file with other content is offered first. Its refusal must leave the asset missing, or the
  // next call would be turned down as not missing.
  picker.mockImplementationOnce(() => pick('other.mp4'))
  expect(await relink()).toMatchObject({ status: 'invalid' })
  picker.mockImplementationOnce(() => pick('shot.mp4'))
  expect(await relink()).toMatchObject({ status: 'success', data: { assetId: media!.id } })
  expect(asked.at(-1)).toMatchObject({ kind: 'asset', summary: 'Choose the missing file of “shot.mp4”' })
  // Puts the global picker back, so that the stub does not last beyond this test.
  vi.unstubAllGlobals()
})
