/*
 * Runs import_fonts in a test workspace whose authoring folder holds one real WOFF2 font and one
 * text file with a font's extension. The workspace is set up once and shared, so the second test
 * begins with the font that the first one embedded. It compares the stored fonts before and after
 * a stopped import.
 */
import interUrl from '@fontsource-variable/inter/files/inter-latin-wght-normal.woff2?url'
import { beforeAll, expect, it, vi } from 'vitest'
import { CurrentProjectStore } from '@/document/core/project-store'
import { fillTimeline } from '@/document/core/timeline-fixture'
import { libraryPorts } from '@/storage/ports'
import { currentWorkspaceRoot } from '@/storage/session'
import { projectPath } from '@/storage/workspace/paths'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { createProject } from '@/storage/workspace/project-list'
import { getProject } from '@/storage/workspace/projects'
import { writeWorkspaceFile } from '@/storage/workspace/workspace-files'
import { registerFontFace } from '@/text/fonts/project-faces'
import { readFontFile } from '@/text/fonts/read-font-file'
import { startRun } from '../../core/editor-fixture'

const store = (name: string, data: Blob) =>
  writeWorkspaceFile(currentWorkspaceRoot(), projectPath('film', 'authoring', name), data)

beforeAll(async () => {
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {})
  // The real reading and registering functions go into the ports, so the refusal of the text file
  // comes from actual parsing. The last test swaps readFontFile here to stop a run midway.
  Object.assign(libraryPorts, { readFontFile, registerFontFace })
  await openTestWorkspace()
  const settings = { name: 'film', description: '', width: 64, height: 36, fps: 30 }
  const { project } = await createProject(settings, 'film')
  CurrentProjectStore.setState({ currentProject: project! })
  fillTimeline({ items: [], tracks: { V1: {} } })
  // The bundler gives only an address for the font, so its bytes are fetched before they can be
  // stored as a project file.
  await store('brand.woff2', await (await fetch(interUrl)).blob())
  await store('notes.ttf', new Blob(['no font']))
})

it('embeds fonts of the project folder, and names each refused file with its reason', async () => {
  const { call, asked } = startRun()
  const projectFiles = ['authoring/brand.woff2', 'authoring/notes.ttf']
  expect(await call('import_fonts', { projectFiles })).toMatchObject({
    status: 'success',
    data: {
      added: [{ family: 'Inter', weight: { min: 100, max: 900 }, axes: [{ tag: 'wght' }] }],
      refused: [{ fileName: 'notes.ttf', message: expect.stringContaining('not a font file') }],
    },
  })
  expect(asked).toMatchObject([{ kind: 'asset', summary: 'Embed fonts from the project folder' }])
})

it('keeps what is embedded when the run is stopped', async () => {
  const { fonts } = (await getProject('film'))!
  const { call, controller } = startRun()
  // The abort happens during the first read, after approval was given and the files were found.
  // That is the moment at which a careless import could still embed something.
  libraryPorts.readFontFile = async (bytes) => {
    controller.abort()
    return readFontFile(bytes)
  }
  const stopped = await call('import_fonts', {
    projectFiles: ['authoring/notes.ttf', 'authoring/brand.woff2'],
  })
  expect(stopped.status).toBe('cancelled')
  // Neither file of the stopped call may show up here, and the font from before must still be
  // present.
  expect((await getProject('film'))!.fonts).toEqual(fonts)
})
