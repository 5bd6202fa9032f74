/*
 * Sends one small film project through export and import in a test workspace and compares what
 * arrives, then damages the archive in various ways and expects the import to leave nothing
 * behind. The project is set up once and shared, so the tests build on each other: imported
 * projects stay in the workspace, the first test replaces the saved presets, and a later one adds
 * a third medium to the film. Most tests make a fresh archive with pack, change its unzipped
 * files, zip them again and import the result into a new folder.
 */
import { unzipSync, zipSync } from 'fflate'
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import type { ImportedFontRecord, Project, StoredTimeline, TimelineItem } from '@/document/records'
import { libraryPorts } from '../ports'
import type { Workspace } from '../records'
import { workspaceFileScope } from '../session'
import { getMediaForProject, updateMedia } from '../workspace/media-records'
import { projectPath } from '../workspace/paths'
import { makeTestFolder, openTestWorkspace } from '../workspace/private-folder-fixture'
import { createProject, deleteProject } from '../workspace/project-list'
import { autoPurgeExpiredTrash } from '../workspace/project-trash'
import {
  findUnpackedFolder,
  getAllProjects,
  getProject,
  readProjectCover,
  saveProjectCover,
  updateProject,
} from '../workspace/projects'
import { makeScene } from '../workspace/scene-fixture'
import { readGraphicSceneRevision, storeGraphicSceneRevision } from '../workspace/scene-revisions'
import { listWorkspaceEntries, readWorkspaceFile, writeWorkspaceFile } from '../workspace/workspace-files'
import { savedPresetFile } from '../workspace/workspace-lists'
import { importMediaFile } from './import-media'
import { getMediaFile } from './media-files'
import {
  exportProjectBundleStreaming,
  importProjectBundle,
  loadBundleInputs,
  verifySavedBundle,
} from './project-bundle'
import { manifestChecksum } from './project-bundle-manifest'

/**
 * Six bytes of plain text are enough, because restoring a font compares its size and hash without
 * parsing it.
 */
const FONT_BYTES = new TextEncoder().encode('a font')

let workspace: Workspace
let film: Project
let media: { film: string; sound: string }

beforeAll(async () => {
  workspace = await openTestWorkspace()
  const metadata = { type: 'video', duration: 4, width: 64, height: 36, fps: 30, codec: 'avc' } as const
  // The media are plain text too, so the step that would inspect a video is replaced by fixed
  // metadata.
  libraryPorts.processMedia = async () => ({ metadata })
  await createProject({ name: 'Film: one', description: 'Short', width: 64, height: 36, fps: 30 }, 'film')
  const store = async (content: string, name: string) =>
    (await importMediaFile(new File([content], name), 'film')).id
  // Both files have the same name on purpose: the bundle and the unpacked folder must keep them
  // apart.
  media = { film: await store('pictures', 'take.mp4'), sound: await store('sound', 'take.mp4') }
  await updateMedia(media.film, { alphaInterpretation: 'premultiplied', tags: ['hero'] })

  const sha256 = await digestOf(FONT_BYTES)
  const font: ImportedFontRecord = {
    sha256,
    size: FONT_BYTES.length,
    format: 'woff2',
    fileName: 'Brand.woff2',
    family: 'Brand',
    style: 'normal',
    weight: { min: 400, max: 400 },
    license: { embedding: 'installable' },
    importedAt: 0,
  }
  // Written straight to the path that fontFileName gives for this record, where packFonts will
  // look for it.
  await writeWorkspaceFile(workspace.root, projectPath('film', 'fonts', `${sha256}.woff2`), FONT_BYTES)
  const picture = { name: 'logo.png', mimeType: 'image/png', bytes: Uint8Array.of(1, 2, 3) }
  // The scene's asset refers to the film's medium, so its id has to change on import, while the
  // picture's bytes travel with the scene.
  const source = makeScene({ assets: [{ name: 'logo.png', assetId: media.film }] })
  const scene = await storeGraphicSceneRevision('film', source, [picture])
  // The timeline uses only the first preset; the second must stay out of the bundle.
  await savedPresetFile.write({ presets: [preset('mine', 'Mine'), preset('other', 'Other')] })
  const thumbnailId = await saveProjectCover('film', new Blob(['cover']))
  film = await updateProject('film', { fonts: [font], timeline: timelineWith(scene), thumbnailId })
})

beforeEach(() => {
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {})
})

afterEach(() => {
  vi.restoreAllMocks()
})

it('carries a project with all that it shows into another folder', async () => {
  // The guard makes packing strict, so an absent source would throw instead of being listed.
  const guard = workspaceFileScope()
  const inputs = await loadBundleInputs('film', guard)
  const { file, ...packed } = await pack(guard)
  expect(packed.missing).toEqual([])
  expect(await verifySavedBundle(file, inputs, packed)).toMatchObject({
    verification: 'passed',
    mediaCount: 2,
  })
  // Replaces the list after packing, so that Mine can only come back from the bundle, and Kept
  // shows that the person's own presets survive.
  await savedPresetFile.write([preset('kept', 'Kept')])

  const folder = await makeTestFolder()
  const stages: string[] = []
  const { project } = await importProjectBundle(file, folder, {}, ({ stage }) => stages.push(stage))
  expect([stages[0], stages.at(-1)]).toEqual(['validating', 'project'])
  expect(project.id).not.toBe('film')
  expect(project).toMatchObject({ name: 'Film: one', description: 'Short', fonts: film.fonts })
  // The colon of the project's name is replaced by a dash in the folder's name.
  expect(await namesIn(folder)).toEqual(['Film- one'])
  // The second take.mp4 got a number. It sorts first because a space comes before a dot.
  expect(await namesIn(await folder.getDirectoryHandle('Film- one'))).toEqual(['take (2).mp4', 'take.mp4'])

  const restored = await getMediaForProject(project.id)
  const [pictures, sound] = restored
  expect(pictures).toMatchObject({
    alphaInterpretation: 'premultiplied',
    tags: ['hero'],
    storageType: 'handle',
  })
  // The second medium must hold its own content, not that of its namesake.
  expect(await (await getMediaFile(sound!.id))!.text()).toBe('sound')
  const [clip, model, graphic, group] = project.timeline!.items as [
    ...[TimelineItem, TimelineItem, TimelineItem, TimelineItem],
  ]
  // The old ids must be replaced in each form the timeline uses: a plain field, a media: address,
  // a model's source and the text of a recipe's script.
  expect(clip).toMatchObject({ type: 'video', mediaId: pictures!.id, audioSrc: `media:${sound!.id}` })
  expect(model.source).toEqual({ kind: 'gltf', mediaId: pictures!.id })
  expect(group.recipe!.source).toBe(`video("${pictures!.id}")`)
  const { source, assets } = await readGraphicSceneRevision(project.id, graphic.scene!)
  expect(source.assets).toEqual([{ name: 'logo.png', assetId: pictures!.id }])
  expect(assets[0]!.bytes).toEqual(Uint8Array.of(1, 2, 3))
  const fontPath = projectPath(project.id, 'fonts', `${film.fonts![0]!.sha256}.woff2`)
  expect(await (await readWorkspaceFile(workspace.root, fontPath))!.text()).toBe('a font')
  // Matching an array also checks its length, so this proves that Other was not carried along.
  expect(await savedPresetFile.load()).toMatchObject([{ name: 'Kept' }, { name: 'Mine' }])
  expect(project.thumbnailId).toBe(`project:${project.id}:cover`)
  expect(await (await readProjectCover(project.id))!.text()).toBe('cover')
})

it('writes archives that others read, and reads those that others write', async () => {
  const { file } = await pack()
  const files = unzipSync(new Uint8Array(await file.arrayBuffer()))
  expect(new TextDecoder().decode(files['media/1/take.mp4'])).toBe('pictures')
  const folder = await makeTestFolder()
  // Zipped again at level 9, so the import has to cope with compressed entries from another
  // writer.
  const { project } = await importProjectBundle(fileOf(zipSync(files, { level: 9 })), folder, {}, () => {})
  expect(await getProject(project.id)).toMatchObject({ name: 'Film: one' })
})

it('frees the room of an unpacked project, and leaves what the person put beside its films', async () => {
  const folder = await makeTestFolder()
  const { file } = await pack()
  // Three ways to go: deleted for good with a foreign file in the folder, deleted for good without
  // one, and moved to the trash and then purged.
  for (const [ownFile, isPurged] of [
    ['notes.txt', false],
    [null, false],
    [null, true],
  ] as const) {
    const { project } = await importProjectBundle(file, folder, {}, () => {})
    const unpacked = (await findUnpackedFolder(project.id))!
    if (ownFile) await unpacked.getFileHandle(ownFile, { create: true })
    const before = (await listWorkspaceEntries(workspace.root, ['media'])).length
    if (isPurged) {
      await deleteProject(project.id)
      await autoPurgeExpiredTrash(-1)
    } else await deleteProject(project.id, { permanent: true, deleteLocalFiles: true, unpacked })
    // The project brought two media, and both must leave the workspace. This relies on running
    // before the test that adds a third medium to the film.
    expect(await listWorkspaceEntries(workspace.root, ['media'])).toHaveLength(before - 2)
    if (ownFile) expect(await namesIn(unpacked)).toEqual([ownFile])
  }
  // Of the three unpacked folders only the first remains, because it still holds notes.txt.
  expect(await namesIn(folder)).toEqual(['Film- one'])
})

it('names what a person’s bundle lacks and refuses an incomplete one to the agent', async () => {
  const { id } = await importMediaFile(new File(['lost'], 'lost.mp4'), 'film')
  await workspace.root
    .getDirectoryHandle('media')
    .then((folder) => folder.getDirectoryHandle(id))
    .then((folder) => folder.removeEntry('lost.mp4'))
  try {
    // Without a guard the bundle is made anyway and the absent file is named; with one, the same
    // state is an error.
    expect((await pack()).missing).toEqual(['lost.mp4'])
    await expect(pack(workspaceFileScope())).rejects.toThrow(
      'A required bundle source is unavailable: lost.mp4',
    )
  } finally {
    // In a finally block, so that the file exists again for later tests even if an expectation
    // fails. Its 6 bytes instead of the imported 4 trigger the size check next.
    await writeWorkspaceFile(workspace.root, ['media', id, 'lost.mp4'], new Blob(['edited']))
  }
  await expect(pack(workspaceFileScope())).rejects.toThrow('A bundle source changed size')
  // Again 4 bytes like the original, so the size passes and only the hash can tell the difference.
  await writeWorkspaceFile(workspace.root, ['media', id, 'lost.mp4'], new Blob(['LOST']))
  await expect(pack(workspaceFileScope())).rejects.toThrow('no longer matches its imported hash')
  // A person's export takes the changed file as it is now, and the import accepts it: the third
  // medium reads LOST.
  const { project } = await importProjectBundle((await pack()).file, await makeTestFolder(), {}, () => {})
  const [, , changed] = await getMediaForProject(project.id)
  expect(await (await getMediaFile(changed!.id))!.text()).toBe('LOST')
})

type Files = Record<string, Uint8Array>

// Each row gives the damage, a part of the expected message and the change to the unzipped files.
// Manifest changes are signed again unless the checksum itself is under test; otherwise every such
// case would stop at the mismatch.
it.each<[string, string, (files: Files) => Promise<void> | void]>([
  ['without its manifest', 'Missing manifest.json', (files) => void delete files['manifest.json']],
  ['without a medium', 'Missing media file: take.mp4', (files) => void delete files['media/2/take.mp4']],
  [
    'with a changed manifest',
    'Checksum mismatch',
    (files) => changeManifest(files, ({ media }) => media.pop(), false),
  ],
  [
    'with a changed medium',
    'copy of take.mp4 is damaged',
    (files) => void files['media/2/take.mp4']!.reverse(),
  ],
  [
    'with a changed font',
    'font file checksum',
    (files) => {
      // The font's path contains its hash, so it is found by its folder.
      const name = Object.keys(files).find((path) => path.startsWith('fonts/'))!
      // Reversed bytes keep the length, so the size check passes and the checksum has to catch it.
      files[name] = files[name]!.toReversed()
    },
  ],
  [
    'whose project is none',
    'not a project record',
    (files) => void Object.assign(files, { 'project.json': new TextEncoder().encode('[]') }),
  ],
  [
    'with a medium of an unknown kind',
    'Unsupported file type',
    (files) => changeManifest(files, ({ media }) => Object.assign(media[1]!, { fileName: 'run.exe' })),
  ],
])('leaves nothing of a bundle %s', async (_name, message, change) => {
  // Packed anew for each row, so one row's damage does not reach the next.
  const files = unzipSync(new Uint8Array(await (await pack()).file.arrayBuffer()))
  await change(files)
  await expectRefusal(fileOf(zipSync(files)), message)
})

it('leaves nothing of a file that was cut off or damaged', async () => {
  const bytes = new Uint8Array(await (await pack()).file.arrayBuffer())
  // A ZIP keeps its directory at the end, so cutting there takes away what a reader needs to find
  // the entries.
  await expectRefusal(fileOf(bytes.slice(0, -30)), 'damaged')
  // This decoding gives one character per byte, so the position in the text is also the byte's
  // offset. It works because the medium's content lies uncompressed in the archive.
  const at = new TextDecoder('latin1').decode(bytes).indexOf('pictures')
  bytes[at] = 0
  await expectRefusal(fileOf(bytes), 'damaged')
})

it('keeps files with foreign names inside the folder', async () => {
  const files = unzipSync(new Uint8Array(await (await pack()).file.arrayBuffer()))
  // Only the display name changes; the path inside the archive still leads to the medium. The name
  // must not climb out of the folder, so its slashes turn into dashes.
  await changeManifest(files, ({ media }) => Object.assign(media[0]!, { fileName: '../../out.mp4' }))
  const folder = await makeTestFolder()
  await importProjectBundle(fileOf(zipSync(files)), folder, {}, () => {})
  const names = await namesIn(await folder.getDirectoryHandle('Film- one'))
  expect(names).toContain('-..-out.mp4')
})

/**
 * Takes stock of the workspace before and after the failed import. Project records are compared as
 * well as the folders, since either could keep a trace, and the target folder must end up empty.
 */
async function expectRefusal(file: File, message: string): Promise<void> {
  const folder = await makeTestFolder()
  const stored = async () => [
    await getAllProjects(),
    await listWorkspaceEntries(workspace.root, ['projects']),
    await listWorkspaceEntries(workspace.root, ['media']),
  ]
  const before = await stored()
  await expect(importProjectBundle(file, folder, {}, () => {})).rejects.toThrow(message)
  expect(await stored()).toEqual(before)
  expect(await namesIn(folder)).toEqual([])
}

async function pack(guard?: ReturnType<typeof workspaceFileScope>) {
  const { readable, writable } = new TransformStream<Uint8Array, Uint8Array<ArrayBuffer>>()
  // Reading starts before the export does. The stream holds back its writer until someone reads,
  // so waiting for the export first would hang.
  const data = new Response(readable).blob()
  // If the export fails, its own error is thrown before this promise is awaited; the empty handler
  // keeps the second rejection from being reported as unhandled. Awaiting it below still fails as
  // usual.
  data.catch(() => {})
  const result = await exportProjectBundleStreaming(await loadBundleInputs('film', guard), writable, guard)
  return { ...result, file: new File([await data], 'film.quobrix.zip') }
}

/**
 * Edits the manifest in place. With isSigned the checksum is computed after the change, so the
 * import gets past that check and meets the altered content; without it the old checksum stays and
 * no longer fits.
 */
async function changeManifest(
  files: Files,
  change: (manifest: { media: { fileName: string }[] }) => unknown,
  isSigned = true,
): Promise<void> {
  const manifest = JSON.parse(new TextDecoder().decode(files['manifest.json']))
  change(manifest)
  if (isSigned) manifest.checksum = await manifestChecksum(manifest)
  files['manifest.json'] = new TextEncoder().encode(JSON.stringify(manifest))
}

/**
 * One item for each way a timeline can refer to something in the bundle. The records are
 * incomplete, hence the cast through unknown.
 */
function timelineWith(scene: TimelineItem['scene']): StoredTimeline {
  const head = { trackId: 'track', from: 0, durationInFrames: 30 }
  // This nested presetId is what readUsedPresets has to find; it marks the preset stored as mine.
  const source = { presetId: 'saved:mine', applicationId: 'one' }
  const keyframes = [{ id: 'key', frame: 0, value: 1, easing: 'linear', source }]
  const script = `video("${media.film}")`
  const recipe = { version: 1, name: 'Card', source: script, controls: [], values: {}, layers: {} }
  return {
    tracks: [{ id: 'track', name: 'V1', kind: 'video', height: 60, order: 0, items: [] }],
    items: [
      { ...head, id: 'clip', type: 'video', mediaId: media.film, audioSrc: `media:${media.sound}` },
      { ...head, id: 'model', from: 30, type: 'model', source: { kind: 'gltf', mediaId: media.film } },
      { ...head, id: 'graphic', from: 60, type: 'graphic', scene },
      { ...head, id: 'group', from: 90, type: 'controller', controllerKind: 'null', recipe },
    ],
    keyframes: [{ itemId: 'clip', properties: [{ property: 'opacity', keyframes }] }],
  } as unknown as StoredTimeline
}

function preset(id: string, name: string): object {
  const lanes = [{ property: 'opacity', keys: [{ t: 0, value: 0, easing: 'linear' }] }]
  const content = { kind: 'motion', lanes, vectorLanes: [], discreteLanes: [], effects: [], effectLanes: [] }
  return { id, name, slot: 'in', entry: { capture: 'relative', content: { ...content, behaviours: [] } } }
}

async function namesIn(folder: FileSystemDirectoryHandle): Promise<string[]> {
  const names: string[] = []
  for await (const name of folder.keys()) names.push(name)
  // Sorted, because the order in which a folder lists its names is not fixed.
  return names.sort()
}

/**
 * Computed apart from the code under test; the import accepts the font only if its fingerprint is
 * the same SHA-256 in lowercase hex. Padding keeps leading zeros, so the byte 10 becomes 0a.
 */
async function digestOf(bytes: Uint8Array<ArrayBuffer>): Promise<string> {
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', bytes))
  return Array.from(digest, (byte) => byte.toString(16).padStart(2, '0')).join('')
}

function fileOf(bytes: Uint8Array): File {
  return new File([bytes as BlobPart], 'film.quobrix.zip')
}
