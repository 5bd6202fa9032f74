/*
 * Takes a project through the whole round in a browser page: import a media file, put a clip of it
 * on the timeline, export the bundle and import that into another folder. The setup opens a test
 * workspace and creates the project that the test then fills.
 */
import { beforeAll, expect, it } from 'vitest'
import { makeClip } from '@/document/core/timeline-fixture'
import { loadProjectIntoStores } from '@/document/load/load-project'
import { documentPorts } from '@/document/load/ports'
import type { StoredTimeline } from '@/document/records'
import { mediaLibraryService } from '@/storage/library/media-library-service'
import { importProjectBundle } from '@/storage/library/project-bundle'
import { libraryPorts } from '@/storage/ports'
import type { Workspace } from '@/storage/records'
import { makeTestFolder, openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { createProject } from '@/storage/workspace/project-list'
import { getProject, updateProject } from '@/storage/workspace/projects'
import { readWorkspaceFile } from '@/storage/workspace/workspace-files'
import { runHandCommand } from '../core/hand-commands'

let workspace: Workspace

beforeAll(async () => {
  workspace = await openTestWorkspace()
  // The document code reaches storage through these ports, so they are filled before a project is
  // loaded or saved.
  Object.assign(documentPorts, { getProject, updateProject })
  const metadata = { type: 'video', duration: 4, width: 64, height: 36, fps: 30, codec: 'avc' } as const
  // Answers fixed metadata, so the file imported below can hold plain text instead of a real
  // video.
  libraryPorts.processMedia = async () => ({ metadata })
  await createProject({ name: 'Film', description: '', width: 64, height: 36, fps: 30 }, 'film')
})

it('saves the open project as one file that opens again', async () => {
  const { id } = await mediaLibraryService.importMediaFile(new File(['pictures'], 'take.mp4'), 'film')
  const tracks = [{ id: 'V1', name: 'V1', kind: 'video', height: 60, order: 0, items: [] }]
  const items = [makeClip('a', 'V1', 0, 30, { mediaId: id })]
  const timeline = { tracks, items } as unknown as StoredTimeline
  // The timeline is stored first and the stored project then loaded, because the export saves the
  // project that is open in the stores.
  await loadProjectIntoStores(await updateProject('film', { timeline }))

  const receipt = await runHandCommand('project bundle', { fileName: 'For Ada.zip' })
  expect(receipt).toMatchObject({ status: 'success', data: { verification: 'passed', mediaCount: 1 } })
  // The .zip ending that was asked for has been replaced by the bundle's own.
  const path = ['projects', 'film', 'exports', 'For Ada.quobrix.zip']
  const file = await readWorkspaceFile(workspace.root, path)
  // A fresh folder, so the project has to come out of the bundle and not from the workspace that
  // wrote it.
  const { project } = await importProjectBundle(file!, await makeTestFolder(), {}, () => {})
  expect(project).toMatchObject({ name: 'Film', timeline: { items: [{ id: 'a', from: 0 }] } })
})
