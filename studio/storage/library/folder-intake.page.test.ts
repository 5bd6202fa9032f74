import { ALL_FORMATS, BlobSource, Input } from 'mediabunny'
import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { ItemsStore } from '@/document/core/items-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { Project } from '@/document/records'
import { libraryPorts } from '../ports'
import type { FolderIntakeRecord } from '../records'
import { SCRATCH_FOLDER } from '../workspace/paths'
import { makeTestFolder, openTestWorkspace } from '../workspace/private-folder-fixture'
import { createProject } from '../workspace/project-list'
import { currentWorkspaceScope, openScopedFolder } from '../workspace/storage-scope'
import {
  FolderIntakeStore,
  importMediaFolder,
  pauseFolderIntake,
  readFolderIntake,
  resumeFolderIntake,
  summarizeFolderIntake,
} from './folder-intake'
import { encodeImageSequence } from './image-sequences'
import { mediaLibraryService } from './media-library-service'
import { MediaLibraryStore } from './media-library-store'
import { insertRemoteMediaAtPlayhead } from './place-media'

/**
 * Four seconds at 30 frames a second, which the placement test expects to become 120 frames.
 */
const metadata = { type: 'video', duration: 4, width: 64, height: 36, fps: 30, codec: 'avc' } as const

beforeAll(async () => {
  await openTestWorkspace()
})
beforeEach(async () => {
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {})
  // Files of a byte or two can pass for films because nothing looks into them. It is set before
  // each test, as tests put their own function here.
  libraryPorts.processMedia = async () => ({ metadata })
})

/**
 * A random id keeps the intake record and the library of one test out of the next.
 */
async function openProject(): Promise<string> {
  const id = crypto.randomUUID()
  await createProject({ name: 'film', description: '', width: 1920, height: 1080, fps: 30 }, id)
  MediaLibraryStore.getState().setCurrentProject(id)
  return id
}

/**
 * The fixed time lets a test check which time the finished film carries.
 */
async function drawStill(name: string, width = 31, color = '#ff8000'): Promise<File> {
  const canvas = new OffscreenCanvas(width, 17)
  const context = canvas.getContext('2d')!
  context.fillStyle = color
  context.fillRect(0, 0, width, 17)
  return new File([await canvas.convertToBlob()], name, { type: 'image/png', lastModified: 5_000 })
}

/** What the person picks in the system's dialog. */
async function pickFolder(files: File[]): Promise<FileSystemDirectoryHandle> {
  const folder = await makeTestFolder()
  for (const file of files) await writeFile(folder, file)
  // The picker code calls this function of the window, so the import gets the folder without a
  // dialog.
  Object.assign(window, { showDirectoryPicker: async () => folder })
  return folder
}

async function writeFile(folder: FileSystemDirectoryHandle, file: File): Promise<void> {
  const writable = await (await folder.getFileHandle(file.name, { create: true })).createWritable()
  await writable.write(file)
  await writable.close()
}

/**
 * Reduces a record to name, status and message, as ids and times differ from run to run.
 */
const statesOf = ({ entries }: FolderIntakeRecord) =>
  entries.map(({ name, status, message }) => [name, status, message])
const libraryNames = () => MediaLibraryStore.getState().mediaItems.map(({ fileName }) => fileName)

// Five files make three entries, because the stills count as one under the name of the first.
it('imports a folder, numbered stills as one film, and asks for changed files again', async () => {
  const projectId = await openProject()
  const stills = await Promise.all(['s_008.png', 's_009.png', 's_010.png'].map((name) => drawStill(name)))
  const folder = await pickFolder([new File(['a'], 'a.mp4'), new File(['b'], 'b.mp4'), ...stills])
  libraryPorts.processMedia = async (file) => {
    // Replaces `b.mp4` while `a.mp4` is being imported. Its size goes from 1 byte to 5 after the
    // record was written, which the import of `b.mp4` has to notice.
    if ((file as File).name === 'a.mp4') await writeFile(folder, new File(['other'], 'b.mp4'))
    return { metadata }
  }
  const record = await importMediaFolder(projectId, new AbortController())
  const changed = 'The source file changed. Choose the folder again to import the new version.'
  expect(statesOf(record)).toEqual([
    ['a.mp4', 'ready', undefined],
    ['b.mp4', 'failed', changed],
    ['s_008.png', 'ready', undefined],
  ])
  expect([record.phase, FolderIntakeStore.getState().job]).toEqual(['paused', record])
  // The library puts the newest first, so the order is the reverse of the import.
  expect(libraryNames()).toEqual(['s_[008-010].mp4', 'a.mp4'])
  expect(summarizeFolderIntake(record)).toMatchObject({ total: 3, ready: 2, failed: 1 })

  libraryPorts.processMedia = async () => ({ metadata })
  // Picking the folder again makes a new record with the present size and time of `b.mp4`; the
  // other two are recognised as duplicates.
  const again = await importMediaFolder(projectId, new AbortController())
  expect(again.phase).toBe('complete')
  expect(again.entries.map(({ duplicate }) => duplicate)).toEqual([true, false, true])
})

it('goes on after a pause, and ends when another project opens', async () => {
  const projectId = await openProject()
  await pickFolder(['1.mp4', '2.mp4', '3.mp4'].map((name) => new File([name], name)))
  // Calls `stop` in the middle of importing the named file, when its entry is already marked as
  // importing.
  const stopAt = (name: string, stop: () => void) => {
    libraryPorts.processMedia = async (file) => {
      if ((file as File).name === name) stop()
      return { metadata }
    }
  }
  stopAt('2.mp4', () => pauseFolderIntake(projectId))
  await expect(importMediaFolder(projectId, new AbortController())).rejects.toThrow()
  // A pause makes the import reject, yet the store shows it as paused and without an error.
  expect(FolderIntakeStore.getState()).toMatchObject({ job: { phase: 'paused' }, error: null })
  const saved = (await readFolderIntake(projectId))!
  // The second file was under way when the run stopped; it reads back as pending and will be
  // started over.
  expect(saved.entries.map(({ status }) => status)).toEqual(['ready', 'pending', 'pending'])

  // The resumed run finishes `2.mp4` and is cut off within `3.mp4` by the change of project.
  stopAt('3.mp4', () => MediaLibraryStore.getState().setCurrentProject('other'))
  await expect(resumeFolderIntake(projectId, new AbortController())).rejects.toThrow('Project changed')
  // The library now belongs to the other project, and nothing of the interrupted run may show up
  // in it.
  expect(libraryNames()).toEqual([])
  MediaLibraryStore.getState().setCurrentProject(projectId)
  libraryPorts.processMedia = async () => ({ metadata })
  const done = await resumeFolderIntake(projectId, new AbortController())
  // All three are ready, but the last run had only `3.mp4` left to import and to add to the
  // library.
  expect([done.phase, summarizeFolderIntake(done).ready, libraryNames()]).toEqual(['complete', 3, ['3.mp4']])
})

it('joins picked files that belong together', async () => {
  await openProject()
  // The buffer names `cube.bin`, which ties the two files together. Of the three extensions, the
  // instancing one is expected to cause no note.
  const description = {
    asset: { version: '2.0' },
    buffers: [{ uri: 'cube.bin', byteLength: 4 }],
    extensionsUsed: ['KHR_lights_punctual', 'EXT_mesh_gpu_instancing', 'X_fur'],
  }
  const folder = await pickFolder([
    ...(await Promise.all(['s_001.png', 's_002.png', 's_003.png'].map((name) => drawStill(name, 48)))),
    new File([JSON.stringify(description)], 'cube.gltf'),
    new File([new Uint8Array(4)], 'cube.bin'),
    new File(['a'], 'a.mp4'),
  ])
  // Shuffled on purpose: the stills have to be put in order by number, and the buffer comes long
  // before the model that names it.
  const names = ['cube.bin', 's_002.png', 's_001.png', 'a.mp4', 'cube.gltf', 's_003.png']
  const handles = await Promise.all(names.map((name) => folder.getFileHandle(name)))
  const imported = await MediaLibraryStore.getState().importHandles(handles)
  // The film takes the place of the first still in the list, and `cube.bin` does not appear as an
  // import of its own.
  expect(imported.map(({ fileName }) => fileName)).toEqual(['s_[001-003].mp4', 'a.mp4', 'cube.glb'])
  expect(imported[2]!.notes).toEqual([
    'the lights in the model are ignored; light layers light it',
    'what the model asks for by these extensions is not drawn: X_fur',
  ])
})

it('writes stills as a film, with their transparency', async () => {
  // The last two digits of the colour make the stills about half transparent.
  const frames = await Promise.all(
    [1, 2, 3].map((number) => drawStill(`ghost00${number}.png`, 32, '#ff800080')),
  )
  // The film is examined inside the callback, because its scratch file is gone once the call ends.
  // Three frames at 10 a second last 0.3 seconds.
  await encodeImageSequence(frames, 10, async (film) => {
    expect([film.name, film.type, film.lastModified]).toEqual(['ghost[001-003].webm', 'video/webm', 5_000])
    const input = new Input({ source: new BlobSource(film), formats: ALL_FORMATS })
    const track = (await input.getPrimaryVideoTrack())!
    expect([await track.canBeTransparent(), await input.computeDuration()]).toEqual([true, 0.3])
    input.dispose()
  })
  // The second still is 40 wide instead of 32, which has to be refused before the film is handed
  // on.
  const mixed = [frames[0]!, await drawStill('wide.png', 40)]
  const use = vi.fn()
  await expect(encodeImageSequence(mixed, 10, use)).rejects.toThrow(
    'wide.png is 40×17; the sequence is 32×17.',
  )
  expect(use).not.toHaveBeenCalled()
  // The scratch folder has to be empty after the success as well as after the failure.
  const scratch = await openScopedFolder(currentWorkspaceScope(), SCRATCH_FOLDER)
  expect((await scratch.keys().next()).done).toBe(true)
})

it('places a medium where there is room', async () => {
  const projectId = await openProject()
  const media = await mediaLibraryService.importMediaFile(new File(['new'], 'new.mp4'), projectId)
  // Without an open project there is no timeline to place anything on.
  CurrentProjectStore.setState({ currentProject: null })
  await expect(insertRemoteMediaAtPlayhead(media, 'video', 'New')).rejects.toThrow('No active project')
  CurrentProjectStore.setState({
    currentProject: { id: projectId, metadata: { width: 640, height: 360, fps: 30 } } as Project,
  })
  // Fills the first 100 frames of `V1`, so that frame 40 is taken there and frame 300 is free.
  fillTimeline({ items: [makeClip('taken', 'V1', 0, 100)] })

  const above = await insertRemoteMediaAtPlayhead(media, 'video', 'New', { fromFrame: 40 })
  // With an audio codec the same medium yields a linked pair, a video item and an audio item.
  const speaking = { ...media, audioCodec: 'aac' }
  const { itemIds } = await insertRemoteMediaAtPlayhead(speaking, 'video', 'Speaking', { fromFrame: 500 })
  expect(itemIds.map((id) => ItemsStore.getState().itemById.get(id)!.type)).toEqual(['video', 'audio'])
  const after = await insertRemoteMediaAtPlayhead(media, 'video', 'New', { fromFrame: 300, trackId: 'V1' })
  expect([above.trackId === 'V1', after.trackId]).toEqual([false, 'V1'])
  const { tracks, itemById } = ItemsStore.getState()
  const orderOf = (id: string) => tracks.find((track) => track.id === id)!.order
  // A lower order stands for a higher track, so the new clip landed above the one in its way.
  expect(orderOf(above.trackId)).toBeLessThan(orderOf('V1'))
  expect(itemById.get(above.itemIds[0]!)).toMatchObject({
    type: 'video',
    mediaId: media.id,
    label: 'New',
    from: 40,
    durationInFrames: 120,
  })
})
