/*
 * Runs font imports against a test workspace in the browser, from the chosen files to the stored
 * project and the faces ready for drawing. Storage reaches the font code through libraryPorts, and
 * CurrentProjectStore tells which project is open, so both must be set before an import. The last
 * test calls admitFont alone, with invented records.
 */
import interUrl from '@fontsource-variable/inter/files/inter-latin-wght-normal.woff2?url'
import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { CurrentProjectStore } from '@/document/core/project-store'
import type { ImportedFontRecord } from '@/document/records'
import { admitFont, importProjectFonts, readProjectFont } from '@/storage/library/project-fonts'
import { libraryPorts } from '@/storage/ports'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { createProject } from '@/storage/workspace/project-list'
import { getProject } from '@/storage/workspace/projects'
import { TEST_FONTS } from '../test-fonts/font-fixture'
import { embeddedFontFaces, registerFontFace } from './project-faces'
import { readFontFile } from './read-font-file'

const fileAt = async (url: string, name: string) => new File([await (await fetch(url)).blob()], name)

/**
 * A guard that lets every import run to its end.
 */
const idle = { signal: new AbortController().signal, assertCurrent() {} }

/**
 * Gives each test a project of its own, as the workspace is opened once for all of them.
 */
let count = 0
let projectId: string

beforeAll(async () => {
  await openTestWorkspace()
  // One test replaces registerFontFace here and must put it back.
  Object.assign(libraryPorts, { readFontFile, registerFontFace })
})

beforeEach(async () => {
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {})
  projectId = `fonts-${count++}`
  const { project } = await createProject(
    { name: 'Fonts', description: '', width: 64, height: 36, fps: 30 },
    projectId,
  )
  // Creating a project does not open it for the import, which refuses to run without an open one.
  CurrentProjectStore.setState({ currentProject: project! })
})

it('stores good fonts with the project, draws with them at once, and tells why it refused the others', async () => {
  const inter = await fileAt(interUrl, 'Inter.woff2')
  // The first 5000 bytes keep the WOFF2 signature, so the damage shows only when the rest is read.
  const damaged = new File([inter.slice(0, 5000)], 'Damaged.woff2')
  // The third file has the bytes of the first under another name: a duplicate is known by its
  // content.
  const files = [
    inter,
    damaged,
    new File([inter], 'Again.woff2'),
    await fileAt(TEST_FONTS.thai, 'Thai.woff2'),
  ]
  const { added, failed } = await importProjectFonts(files, { projectId, guard: idle })
  // Thai comes after two refused files, so a refusal does not stop the rest.
  expect(added.map(({ fileName }) => fileName)).toEqual(['Inter.woff2', 'Thai.woff2'])
  expect(failed).toMatchObject([
    {
      fileName: 'Damaged.woff2',
      message: 'This font file is damaged or uses a format that cannot be read.',
    },
    { fileName: 'Again.woff2', message: 'This font is already in the project.' },
  ])
  // The stored project, the open one and the faces for drawing must all agree.
  expect((await getProject(projectId))!.fonts).toEqual(added)
  expect(CurrentProjectStore.getState().currentProject!.fonts).toEqual(added)
  expect(embeddedFontFaces()).toEqual(added)
  // The size is that of the chosen file: the project keeps it packed, not in its plain form.
  expect(await readProjectFont(projectId, added[0]!)).toHaveLength(inter.size)
})

it('keeps the fonts stored before the project was closed', async () => {
  const files = [await fileAt(interUrl, 'Inter.woff2'), await fileAt(TEST_FONTS.thai, 'Thai.woff2')]
  // Closes the project while the first font is being registered: Inter is stored by then, Thai is
  // not.
  libraryPorts.registerFontFace = async () => CurrentProjectStore.setState({ currentProject: null })
  await expect(importProjectFonts(files, { projectId, guard: idle })).rejects.toThrow('Project changed')
  libraryPorts.registerFontFace = registerFontFace
  expect((await getProject(projectId))!.fonts).toMatchObject([{ fileName: 'Inter.woff2' }])
  // The project is still closed, so this import is refused at the start, with a different message.
  await expect(importProjectFonts(files, { projectId, guard: idle })).rejects.toThrow(
    'Open the project before importing fonts.',
  )
})

it('admits one face for each style and weight of a family, and 64 files', () => {
  const face = {
    format: 'truetype',
    family: 'Brand',
    style: 'normal',
    license: { embedding: 'editable' },
  } as const
  // The digit fills a 64-character hash. A second font needs another digit, or it would count as
  // the same file.
  const admit = (weight: ImportedFontRecord['weight'], fonts: ImportedFontRecord[], digit = '1') =>
    admitFont({ ...face, weight }, { sha256: digit.repeat(64), size: 9, fileName: '', importedAt: 1 }, fonts)
  const regular = admit({ min: 400, max: 400 }, [])
  if (!regular.ok) throw new Error(regular.message)
  expect(regular.font.fileName).toBe('Brand.ttf')
  expect(admit({ min: 700, max: 700 }, [regular.font], '2').ok).toBe(true)
  // The range 100 to 900 includes the 400 already taken, so the two faces would compete for that
  // weight.
  expect(admit({ min: 100, max: 900 }, [regular.font], '2')).toMatchObject({
    ok: false,
    message: 'Brand 400 is already in the project.',
  })
  // Weight 700 does not clash with the 400 of these records, so only their number can be the
  // reason.
  expect(admit({ min: 700, max: 700 }, Array(64).fill(regular.font), '2')).toMatchObject({
    ok: false,
    message: 'A project holds at most 64 font files.',
  })
})
