/*
 * Runs the media library against a real workspace folder, with the processing functions of the
 * page plugged into its ports. The tests make small media files, import them through the store or
 * the service, and then read back records, stored bytes and thumbnails. They also cover removal,
 * linked files that move, and refused files. The workspace and its two projects are opened once
 * and shared, so what one test imports is still there for the next; the tests use files of
 * different content.
 */
import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { writeWavHeader } from '@/base/wav'
import type { TimelineItem } from '@/document/records'
import { mediaLibraryService } from '@/storage/library/media-library-service'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { libraryPorts } from '@/storage/ports'
import type { MediaMetadata, Workspace } from '@/storage/records'
import { getThumbnailsByMediaIds } from '@/storage/workspace/media-records'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { createProject } from '@/storage/workspace/project-list'
import { updateProject } from '@/storage/workspace/projects'
import { listWorkspaceEntries, removeEntry, writeWorkspaceFile } from '@/storage/workspace/workspace-files'
import { retimeFilm } from '../frames/retimed-film-fixture'
import { makeTestGif, makeTestPicture, makeTestSound, makeTestVideo } from '../media-fixture'
import { generateThumbnail, processMedia } from './media-processor'

const SVG = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 40 20"><rect width="9" height="9"/></svg>'

let workspace: Workspace

beforeAll(async () => {
  // The library reaches the processing only through these ports, so they have to be filled before
  // the first import.
  Object.assign(libraryPorts, { processMedia, generateThumbnail })
  workspace = await openTestWorkspace()
  for (const id of ['film', 'other']) {
    await createProject({ name: id, description: '', width: 1920, height: 1080, fps: 30 }, id)
  }
})

beforeEach(() => {
  // Some tests provoke failures on purpose, and their log lines would drown the report.
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {})
  // The store's import methods take no project id, unlike those of the service.
  MediaLibraryStore.getState().setCurrentProject('film')
})

/**
 * 30 frames at 25 per second last 1.2 s, which is the length expected of the MP4 below; at
 * 30000/1001 they last about 1 s.
 */
const VIDEO = { width: 64, height: 36, fps: 25, frames: 30, sound: true }

it.each<[string, () => File | Promise<File>, number, Partial<MediaMetadata>, thumbnail: [number, number]]>([
  [
    'MP4',
    () => makeTestVideo({ ...VIDEO, format: 'mp4' }),
    1.2,
    { width: 64, height: 36, fps: 25, codec: 'avc', audioCodec: 'aac', keyframeTimestamps: [0, 1] },
    [320, 180],
  ],
  [
    'WebM',
    () => makeTestVideo({ ...VIDEO, width: 36, height: 64, fps: 30_000 / 1001, format: 'webm' }),
    1,
    { width: 36, height: 64, fps: 30_000 / 1001, codec: 'vp9', audioCodec: 'opus' },
    [180, 320],
  ],
  [
    'film of slides that was cut from a stream',
    () => makeSlides([3600, 3601, 3602]),
    3,
    { fps: 60, keyframeTimestamps: [0, 1, 2] },
    [320, 180],
  ],
  ['PNG', () => makeTestPicture(100, 50), 0, { width: 100, height: 50, codec: 'png' }, [320, 160]],
  [
    'GIF',
    () => makeTestGif(8, 8, ['#ff0000', '#0000ff']),
    0,
    { width: 8, height: 8, codec: 'gif' },
    [320, 320],
  ],
  ['SVG', () => new File([SVG], 'x.svg'), 0, { width: 40, height: 20, codec: 'svg' }, [320, 160]],
  [
    'WAV',
    () => makeTestSound({ seconds: 2.5, format: 'wav' }),
    2.5,
    { codec: 'pcm-s16', width: 0 },
    [320, 180],
  ],
  [
    'WebM without a picture',
    () => makeTestSound({ seconds: 2, format: 'webm' }),
    2,
    { codec: 'opus', mimeType: 'audio/webm', width: 0 },
    [320, 180],
  ],
  ['MP3', () => makeTestSound({ seconds: 2, format: 'mp3' }), 2, { codec: 'mp3', width: 0 }, [320, 180]],
])('knows what an imported %s holds', async (_kind, make, seconds, facts, thumbnailSize) => {
  const file = await make()
  const [imported] = await MediaLibraryStore.getState().importMediaFromFile(file)
  const media = MediaLibraryStore.getState().mediaById[imported!.id]!
  // The store must know the same size and hash as the file that went in, next to the facts of its
  // kind.
  expect(media).toMatchObject({ ...facts, fileSize: file.size, contentHash: await sha256(file) })
  // One digit means a tolerance of 0.05 s, since sound codecs work in whole packets and the length
  // need not come out exact.
  expect(media.duration).toBeCloseTo(seconds, 1)
  // Hashes the stored copy again, so a copy with the right size but wrong bytes would fail.
  expect(await sha256((await mediaLibraryService.getMediaFile(media))!)).toBe(media.contentHash)
  const thumbnail = (await getThumbnailsByMediaIds([media.id])).get(media.id)!
  const { width, height } = await createImageBitmap(thumbnail)
  // The longer side is 320 even for smaller pictures: 100x50 grows to 320x160. Sound has no
  // picture and gets a card of 320x180.
  expect([thumbnail.type, width, height]).toEqual(['image/webp', ...thumbnailSize])
})

it('shows a drawing of an old encoding that tells no size, and names the pictures that it lacks', async () => {
  // `\xcf` becomes a single byte in front of `<`, which is no valid UTF-8. The text therefore
  // differs from what a reader that ignores the declared encoding would expect.
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg"><title>\xcf</title><rect width="99" height="99"/><image href="a/logo.png"/></svg>`
  // Writes one byte for each character. `TextEncoder` would turn the `\xcf` into two bytes of
  // UTF-8 and spoil the case.
  const bytes = Uint8Array.from(`<?xml version="1.0" encoding="windows-1251"?>${drawing}`, (letter) =>
    letter.charCodeAt(0),
  )
  const imported = await mediaLibraryService.importMediaFile(new File([bytes], 'old.svg'), 'film')
  // 300x150 is the size that browsers give a drawing without width, height or view box. The note
  // holds the name `logo.png` without its folder.
  expect(imported).toMatchObject({
    fileName: 'old.svg',
    width: 300,
    height: 150,
    notes: ['pictures in other files are missing: logo.png'],
  })
  const thumbnail = (await getThumbnailsByMediaIds([imported.id])).get(imported.id)!
  const { width, height } = await createImageBitmap(thumbnail)
  // 300x150 scaled to a longer side of 320.
  expect([width, height]).toEqual([320, 160])
})

it('recognises a file by its content and heals a medium whose file was removed by hand', async () => {
  const file = await makeTestPicture(33, 33)
  const renamed = new File([file], 'another name.png', { type: file.type })
  // Both imports run at once, with the same bytes under two names and for two projects. They must
  // end in one medium instead of racing to make two.
  const [first, second] = await Promise.all([
    mediaLibraryService.importMediaFile(file, 'film'),
    mediaLibraryService.importMediaFile(renamed, 'other'),
  ])
  expect(second.id).toBe(first.id)
  expect((await mediaLibraryService.getMediaForProject('other')).map(({ id }) => id)).toEqual([first.id])

  // Takes the file away without telling the library, whose record stays.
  await removeEntry(workspace.root, ['media', first.id, first.fileName])
  expect(await mediaLibraryService.getMediaFile(first.id)).toBeNull()
  // The medium still counts as a duplicate, but the import has to write the missing file again, as
  // the next line checks.
  expect(await mediaLibraryService.importMediaFile(file, 'film')).toMatchObject({ isDuplicate: true })
  expect((await mediaLibraryService.getMediaFile(first.id))?.size).toBe(file.size)
})

it('stores a large file piece by piece', async () => {
  const MIB = 1024 * 1024
  const reads: number[] = []
  // Kept from before the spy, which would otherwise call itself without end.
  const readBytes = Blob.prototype.arrayBuffer
  // A `function` and no arrow, because the blob that is read arrives as `this`.
  vi.spyOn(Blob.prototype, 'arrayBuffer').mockImplementation(function (this: Blob) {
    reads.push(this.size)
    return readBytes.call(this)
  })
  const written = vi.spyOn(FileSystemWritableFileStream.prototype, 'write')
  const silence = new Blob([new Uint8Array(MIB)])
  // The sizes in the header are set by hand, so that no sound of 100 MiB has to be made for it.
  const head = new Uint8Array(writeWavHeader(2, 0, 48_000))
  const sizes = new DataView(head.buffer)
  // Counts what follows the first eight bytes: 36 of the 44 header bytes and the data. The field
  // at 40 counts the data alone; both are little-endian.
  sizes.setUint32(4, 100 * MIB + 36, true)
  sizes.setUint32(40, 100 * MIB, true)
  // The list repeats one blob of 1 MiB a hundred times, so the test itself needs little memory for
  // the large file.
  const film = new File([head, ...Array<Blob>(100).fill(silence)], 'long.wav')
  const media = await mediaLibraryService.importMediaFile(film, 'film')
  expect(media).toMatchObject({ fileSize: film.size, contentHash: expect.stringMatching(/^[0-9a-f]{64}$/) })
  expect((await mediaLibraryService.getMediaFile(media.id))?.size).toBe(film.size)
  // A written piece that is no blob has no `size`; the maximum would then be NaN and the
  // comparison fail.
  const pieces = written.mock.calls.map(([data]) => (data as Blob).size)
  // No single read or write may exceed 8 MiB, however long the file is.
  expect(Math.max(...reads, ...pieces)).toBeLessThanOrEqual(8 * MIB)
  // The spies sit on prototypes that the later tests use as well.
  vi.restoreAllMocks()
})

it('keeps the files of a medium as long as a project uses it', async () => {
  const file = await makeTestPicture(34, 34)
  const { id } = await mediaLibraryService.importMediaFile(file, 'film')
  // From here two projects hold the medium, and either one alone must keep its files alive.
  await mediaLibraryService.addMediaToProject('other', id)
  // The clips leave the stored project only with its next save.
  const items = [{ id: 'clip', mediaId: id }] as TimelineItem[]
  await updateProject('other', { timeline: { tracks: [], items } })
  await mediaLibraryService.deleteMediaFromProject('film', id)
  expect(await mediaLibraryService.getMediaFile(id)).not.toBeNull()
  // The second project was the last user, so the files go, although its stored timeline still
  // names the clip. An unknown id in the batch does not make the call fail.
  await mediaLibraryService.deleteMediaBatchFromProject('other', [id, 'unknown'])
  expect(await listWorkspaceEntries(workspace.root, ['media', id])).toEqual([])
  // A medium that the project no longer holds is an error when it is the only one asked for.
  await expect(mediaLibraryService.deleteMediaFromProject('other', id)).rejects.toThrow('Failed to delete 1')
})

it('links a picked file, tells when it is gone or another one, and takes it again from a new place', async () => {
  const file = await makeTestVideo({ ...VIDEO, frames: 5, sound: false, format: 'webm' })
  // Writes the data into the workspace and returns its handle: a real file handle without the
  // dialog of a file picker.
  const pick = async (name: string, data: Blob = file) => {
    await writeWorkspaceFile(workspace.root, ['picked', name], data)
    const folder = await workspace.root.getDirectoryHandle('picked')
    return folder.getFileHandle(name)
  }
  const library = MediaLibraryStore.getState()
  const picked = await pick('holiday.webm')
  const [media] = await library.importHandles([picked])
  const { id } = media!
  expect(media).toMatchObject({ storageType: 'handle', fileName: 'holiday.webm', fps: 25 })
  // Reads the list anew, so that the next check uses the handle of the listed record and not the
  // one the import just answered with.
  await library.loadMediaItems()
  const listed = MediaLibraryStore.getState().mediaById[id]!
  expect((await mediaLibraryService.getMediaFile(listed))?.size).toBe(file.size)
  // A file that is already linked adds nothing to the library, but placing it on a timeline still
  // needs its medium. Hence the two answers.
  expect(await library.importHandles([picked])).toEqual([])
  expect(await library.importHandlesForPlacement([picked])).toMatchObject([{ id, isDuplicate: true }])

  await removeEntry(workspace.root, ['picked', 'holiday.webm'])
  // A linked file has no copy to fall back on, so reading it rejects with a code of its own, while
  // a missing stored file above gives null.
  await expect(mediaLibraryService.getMediaFile(id)).rejects.toMatchObject({
    code: 'file_missing',
    message: 'File "holiday.webm" not found. It may have been moved or deleted.',
  })
  await library.scanMediaHealth()
  expect(MediaLibraryStore.getState().brokenMediaInfo).toEqual({ [id]: { reason: 'file_missing' } })

  // A picture cannot take the place of a video; the store answers false and does not throw.
  expect(await library.relinkMedia(id, await pick('photo.png', await makeTestPicture(9, 9)))).toBe(false)
  // The same film with four more bytes. With an expected hash given, the difference in size is
  // already enough to refuse it.
  const foreign = await pick('foreign.webm', new Blob([file, 'more']))
  const expectedContentHash = await sha256(file)
  await expect(mediaLibraryService.relinkMediaHandle(id, foreign, { expectedContentHash })).rejects.toThrow(
    'The selected file size does not match the original source',
  )
  // The same bytes under a new name are accepted; the medium keeps its id, takes the new file name
  // and is no longer listed as broken.
  expect(await library.relinkMedia(id, await pick('renamed.webm'))).toBe(true)
  expect(MediaLibraryStore.getState()).toMatchObject({
    brokenMediaIds: [],
    mediaById: { [id]: { fileName: 'renamed.webm', storageType: 'handle' } },
  })
  expect((await mediaLibraryService.getMediaFile(id))?.size).toBe(file.size)
})

// The third entry is only a part of the message, because the test looks for it inside the whole.
it.each<[string, () => File | Promise<File>, string]>([
  ['no bytes', () => new File([], 'a.mp4'), 'File is empty'],
  ['another type', () => new File(['x'], 'a.docx'), 'Unsupported file type: docx. Supported types: video'],
  ['noise', () => new File([noise()], 'a.mp4'), 'a.mp4: This file is damaged, or not of the kind that'],
  [
    'half a film',
    () => halfOf(makeTestVideo({ ...VIDEO, format: 'mp4' })),
    'test.mp4: This file is damaged: its end is missing.',
  ],
  ['a broken picture', () => new File([noise()], 'a.png'), 'a.png: This file is damaged'],
  ['sound alone', () => soundAsVideo(), 'a.mp4: No video track found in file'],
  ['a playlist', () => new File(['#EXTM3U\nhttp://localhost/a.ts'], 'a.mp4'), 'a.mp4: This file is damaged'],
])('refuses %s in a sentence and leaves nothing behind', async (_fault, make, sentence) => {
  // Earlier tests have left media here, so the folder is compared with its own state and not with
  // an empty one.
  const before = await listWorkspaceEntries(workspace.root, ['media'])
  const file = await make()
  await expect(mediaLibraryService.importMediaFile(file, 'film')).rejects.toMatchObject({
    code: 'unknown',
    message: expect.stringContaining(sentence),
  })
  expect(await listWorkspaceEntries(workspace.root, ['media'])).toEqual(before)
})

/**
 * Makes a film of one frame for each time, in seconds. Times from 3600 on imitate a cut from a
 * running stream: the import has to count from the first frame, giving key frames at 0, 1 and 2.
 */
async function makeSlides(times: readonly number[]): Promise<File> {
  const slides = { ...VIDEO, fps: 1, frames: times.length, sound: false, format: 'mp4' } as const
  return retimeFilm(await makeTestVideo(slides), { times })
}

/**
 * Cuts the bytes and keeps the name, since the expected sentence begins with it.
 */
async function halfOf(making: Promise<File>): Promise<File> {
  const file = await making
  return new File([file.slice(0, file.size / 2)], file.name)
}

/**
 * WAV data under the name and type of a video, so that the missing picture shows only when the
 * file is read.
 */
async function soundAsVideo(): Promise<File> {
  return new File([await makeTestSound({ seconds: 0.1, format: 'wav' })], 'a.mp4', { type: 'video/mp4' })
}

/**
 * The same bytes on each run, so a failure can be repeated. The array keeps the low eight bits:
 * index 1 gives 7919 >> 3 = 989, stored as 221.
 */
function noise(): Uint8Array<ArrayBuffer> {
  return Uint8Array.from({ length: 5_000 }, (_, index) => (index * 7919) >> 3)
}

async function sha256(file: Blob): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', await file.arrayBuffer())
  // Without the padding a byte of 10 would add `a` instead of `0a`, and the text would not match
  // the 64 digits of a content hash.
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('')
}
