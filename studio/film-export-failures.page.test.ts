/*
 * Exports films under conditions that spoil them and checks what the caller is told and, in
 * several cases, that the output folder is empty afterwards. Media that cannot be read are named
 * in `leftOut`, or fail the export under `strictMedia`. A missing encoder, a full disk and a
 * cancelled run reject the promise. Faults are staged by replacing shared methods and ports for
 * the length of a test.
 */
import { expect, it, vi } from 'vitest'
import { newReason } from '@/base/text-error'
import { documentPorts } from '@/document/load/ports'
import { exportFailure } from '@/media/export/failures'
import { exportPorts } from '@/media/export/ports'
import { renderExport } from '@/media/export/render-export'
import {
  discardExports,
  exportFilm,
  makeClipAlone,
  makeSettings,
  openFilm,
  storeExportsIn,
  withoutWorker,
} from './film-export-fixture'

const STORAGE = 'film-export-failures'

storeExportsIn(STORAGE)

/** Files that an export left behind. */
async function leftovers(): Promise<string[]> {
  // Walks down the browser's private file system to the output folder. `create` makes a missing
  // folder instead of throwing, so the list is empty too when no export has written yet.
  let folder = await navigator.storage.getDirectory()
  for (const name of ['quobrix-studio-headless', STORAGE, 'export-output']) {
    folder = await folder.getDirectoryHandle(name, { create: true })
  }
  const names: string[] = []
  for await (const name of folder.keys()) names.push(name)
  return names
}

it('names what could not be decoded, or fails when everything must be shown', async () => {
  // 5000 zero bytes with a video type: the address loads, but there is nothing in it to decode.
  // Sound and picture of the one clip are then reported separately.
  const broken = URL.createObjectURL(new Blob([new Uint8Array(5000)], { type: 'video/mp4' }))
  const composition = makeClipAlone(broken, 5)
  const { result, renderPath } = await exportFilm(composition)
  expect(renderPath).toBe('main-thread')
  expect(result.leftOut).toEqual([
    { itemId: 'clip', reason: newReason('errors.itsSoundUndecoded') },
    { itemId: 'clip', reason: newReason('errors.videoFrameUndecoded') },
  ])
  // The first export succeeded and its file still exists. Unless it is discarded here, the last
  // check would find it and say nothing about the failed export.
  await discardExports()
  await expect(exportFilm(composition, { strictMedia: true })).rejects.toThrow()
  expect(await leftovers()).toEqual([])
})

it('goes on in the worker without a file that is gone, and names its clip', async () => {
  const composition = makeClipAlone('', 5)
  Object.assign(composition.tracks[0]!.items[0]!, { mediaId: 'gone' })
  const search = vi.spyOn(documentPorts, 'resolveMediaUrl').mockResolvedValue(null)
  const { result, renderPath } = await exportFilm(composition)
  // Restored ahead of the checks, so that a failing one does not leave the stub to later tests.
  search.mockRestore()
  expect(renderPath).toBe('worker')
  expect(result.leftOut.map(({ itemId }) => itemId)).toEqual(['clip'])
})

it('tells which format this browser lacks', async () => {
  const { composition } = await openFilm(30)
  // Holds only in a browser without an encoder for this format. The size in the message is `SIZE`
  // of the fixture.
  await expect(exportFilm(composition, { codec: 'hevc' })).rejects.toThrow(
    'This browser cannot write H.265 video of 160 × 90. Choose another format or size.',
  )
  expect(await leftovers()).toEqual([])
})

it('tells of a full disk and leaves no half file', async () => {
  const { composition } = await openFilm(30)
  // The stub changes the prototype of the page alone, as a worker has globals of its own. The
  // export therefore has to run without a worker to meet it.
  const write = vi
    .spyOn(FileSystemWritableFileStream.prototype, 'write')
    .mockRejectedValue(new DOMException('Full', 'QuotaExceededError'))
  await expect(withoutWorker(() => exportFilm(composition))).rejects.toThrow('There is not enough free space')
  write.mockRestore()
  expect(await leftovers()).toEqual([])
})

it('does not draw the film anew when the disk was full for the worker', async () => {
  const { composition } = await openFilm(30)
  const { createWorker } = exportPorts
  // Here the failure is a full disk, unlike the plain error of `withoutWorker`, after which the
  // export goes on in the main thread. The promise has to reject with it instead.
  exportPorts.createWorker = () => {
    throw exportFailure(new DOMException('Full', 'QuotaExceededError'))
  }
  await expect(exportFilm(composition)).rejects.toThrow('There is not enough free space')
  exportPorts.createWorker = createWorker
})

it('ends with its worker and its file when it is cancelled', async () => {
  const { composition } = await openFilm(30)
  const terminate = vi.spyOn(Worker.prototype, 'terminate')
  const ending = new AbortController()
  const exporting = renderExport({
    clientSettings: makeSettings('mp4', 30),
    exportMode: 'video',
    composition,
    signal: ending.signal,
    // Cancels at the first progress, when the export is under way and has a worker to end.
    onProgress: () => ending.abort(),
  })
  await expect(exporting).rejects.toMatchObject({ name: 'AbortError' })
  expect(terminate).toHaveBeenCalled()
  expect(await leftovers()).toEqual([])
})
