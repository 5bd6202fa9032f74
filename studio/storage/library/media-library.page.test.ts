/*
 * Drives the media library store, its service and the blob address cache through whole user
 * actions, from import to relinking, deletion and download. One workspace with two projects is
 * opened once and shared, so media stored by one test are still on disk in the next, and
 * expectations either compare relative order or a listing taken beforehand. Probing of media is
 * replaced by a stub that is set anew before each test. Data is checked both in the store's
 * current state and in what the service reads back from the workspace.
 */
import { act, createElement } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { createCompositeComposition } from '@/document/compositions/compositions'
import { AssetOrganizationStore } from '@/document/core/asset-organization-store'
import { ItemsStore } from '@/document/core/items-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { libraryPorts } from '../ports'
import type { Workspace } from '../records'
import { updateMedia } from '../workspace/media-records'
import { breakWriteAtStep, openTestWorkspace } from '../workspace/private-folder-fixture'
import { createProject } from '../workspace/project-list'
import { listWorkspaceEntries, removeEntry, writeWorkspaceFile } from '../workspace/workspace-files'
import { computeContentHash } from './import-file'
import { mediaLibraryService } from './media-library-service'
import { MediaLibraryStore, mediaAlphaSettings } from './media-library-store'
import { getMediaIdByUrl, mediaBlobUrls, resolveMediaUrl, resolveMediaUrls } from './media-urls'
import { ObjectUrlRegistry } from './object-urls'
import { useMediaBlobUrl } from './use-media-blob-url'

/**
 * Taken once at load and used for its actions only. Data has to be read through a fresh
 * MediaLibraryStore.getState(), because this object keeps the values it had when it was taken.
 */
const library = MediaLibraryStore.getState()

let workspace: Workspace

beforeAll(async () => {
  workspace = await openTestWorkspace()
  for (const id of ['film', 'other']) {
    // The second argument fixes the project's id, which lets the tests switch to 'film' or 'other'
    // by name.
    await createProject({ name: id, description: '', width: 1920, height: 1080, fps: 30 }, id)
  }
})

beforeEach(() => {
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {})
  const metadata = { type: 'video', duration: 4, width: 64, height: 36, fps: 50, codec: 'avc' } as const
  // A plain assignment, which restoreAllMocks does not undo. Tests that swap in their own stub
  // rely on this line to put the usual one back for the next test.
  libraryPorts.processMedia = async () => ({ metadata })
  library.setCurrentProject('film')
})

afterEach(() => {
  vi.restoreAllMocks()
})

/**
 * Written on every render of View, so a test can read the hook's latest result from outside React.
 */
let viewState: ReturnType<typeof useMediaBlobUrl>

function View({ mediaId }: { mediaId: string }) {
  viewState = useMediaBlobUrl(mediaId)
  return null
}

/**
 * Goes into the content of each imported film. Without it every import would hold the same bytes
 * and could be taken for a duplicate of an earlier one.
 */
let fileCount = 0

async function importFilm(name = 'film.mp4') {
  const [media] = await library.importMediaFromFile(new File([`film ${fileCount++}`], name))
  return media!
}

it('gives a medium one address, which workers can follow to its file', async () => {
  const { id, fileSize } = await importFilm()
  // Both calls start before either has finished, so the second must share the first one's work
  // instead of making another address.
  const [url, same] = await Promise.all([resolveMediaUrl(id), resolveMediaUrl(id)])
  expect(same).toBe(url)
  expect(getMediaIdByUrl(url!)).toBe(id)
  expect((await (await fetch(url!)).blob()).size).toBe(fileSize)
  const { fileHandle } = ObjectUrlRegistry.factsOf(url!)!
  expect((await fileHandle!.getFile()).size).toBe(fileSize)
  // Ids that lead to no medium, even one shaped like a path to the parent folder, are left out of
  // the result and do not make the whole batch fail.
  expect(await resolveMediaUrls([id, 'unknown', '..'])).toEqual({ [id]: url })

  const version = mediaBlobUrls.version
  mediaBlobUrls.invalidate(id)
  expect([mediaBlobUrls.version > version, getMediaIdByUrl(url!)]).toEqual([true, undefined])
  expect(await resolveMediaUrl(id)).not.toBe(url)
})

it('gives a view the address of its own medium, and a new one after the file has changed', async () => {
  const [first, second] = [await importFilm(), await importFilm()]
  // Resolving beforehand matters: show renders inside a synchronous act, and the address is
  // expected right after it, with no wait for loading.
  const urls = [await resolveMediaUrl(first.id), await resolveMediaUrl(second.id)]
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
  const root = createRoot(document.createElement('div'))
  const show = (mediaId: string) => act(() => root.render(createElement(View, { mediaId })))
  show(first.id)
  expect(viewState.blobUrl).toBe(urls[0])
  show(second.id)
  expect(viewState.blobUrl).toBe(urls[1])
  // Set by hand so that the reset to false after invalidation can be seen.
  viewState.hasStartedLoadingRef.current = true
  act(() => mediaBlobUrls.invalidate(second.id))
  expect(viewState).toMatchObject({ blobUrl: null, hasStartedLoadingRef: { current: false } })
  act(() => viewState.setBlobUrl('blob:new'))
  expect(viewState.blobUrl).toBe('blob:new')
  act(() => root.unmount())
})

it('puts back what could not be deleted, and nothing into another project', async () => {
  const media = await importFilm()
  const kept = await importFilm()
  // Returns the pending assertion without awaiting it, which gives the caller a chance to look at
  // or change the store before the rejection is handled.
  const failToDelete = () => {
    vi.spyOn(mediaLibraryService, 'deleteMediaBatchFromProject').mockRejectedValueOnce(new Error('full'))
    return expect(library.deleteMedia(media.id)).rejects.toThrow('full')
  }
  const failing = failToDelete()
  // The medium leaves the list at once, before the service has answered.
  expect(MediaLibraryStore.getState().mediaItems.map(({ id }) => id)).toEqual([kept.id])
  // An import during the failing deletion must survive the rollback. Putting back the whole
  // earlier list would lose it, so only the deleted medium may be returned.
  const added = await importFilm()
  await failing
  const listed = Object.keys(MediaLibraryStore.getState().mediaById)
  expect(new Set(listed)).toEqual(new Set([media.id, kept.id, added.id]))

  const late = failToDelete()
  // The project changes before the failure arrives. The rollback must then add neither the medium
  // nor an error to the project now open.
  library.setCurrentProject('other')
  await late
  expect(MediaLibraryStore.getState()).toMatchObject({ mediaItems: [], error: null })
})

it('loads a project with its media, newest first, and finds those without a file', async () => {
  const first = await importFilm()
  const second = await importFilm()
  // Removes only the media file, so the medium is still listed but has nothing to read.
  await removeEntry(workspace.root, ['media', first.id, first.fileName])
  library.setCurrentProject(null)
  library.setCurrentProject('film')
  await library.loadMediaItems()
  const ids = MediaLibraryStore.getState().mediaItems.map(({ id }) => id)
  expect(ids.indexOf(second.id)).toBeLessThan(ids.indexOf(first.id))
  // The check for missing files may finish after loadMediaItems has resolved, hence the wait.
  await vi.waitFor(() => expect(MediaLibraryStore.getState().brokenMediaIds).toEqual([first.id]))
  library.setCurrentProject('other')
  expect(MediaLibraryStore.getState().brokenMediaIds).toEqual([])
})

it('relinks a clip that lost its medium together with its sound, whatever timeline is open', async () => {
  const media = await importFilm()
  // The clip covers 25 to 50 at 25 fps, which is second 1 to second 2. The stubbed medium runs at
  // 50 fps, so the same stretch becomes 50 to 100 after relinking.
  const lost = { mediaId: 'gone', src: 'blob:old', sourceStart: 25, sourceEnd: 50, sourceFps: 25 }
  const linked = { ...lost, linkedGroupId: 'l' }
  fillTimeline({
    items: [
      makeClip('v', 'V1', 0, 30, linked),
      makeClip('a', 'A1', 0, 30, linked),
      makeClip('x', 'V1', 40, 70, lost),
    ],
  })
  library.setOrphanedClips(['v', 'a', 'x'].map((itemId) => ({ itemId, mediaId: 'gone' })))
  // Opens another timeline, so the clips being relinked are not in the one on show. leaveTo(0)
  // returns to their timeline before the items are read.
  CompositionNavigationStore.getState().enterComposition(createCompositeComposition())
  expect(await library.relinkOrphanedClip('v', media.id)).toBe(true)
  CompositionNavigationStore.getState().leaveTo(0)
  const { itemById } = ItemsStore.getState()
  for (const id of ['v', 'a']) {
    expect(itemById.get(id)).toMatchObject({
      mediaId: media.id,
      sourceStart: 50,
      sourceEnd: 100,
      sourceFps: 50,
    })
    expect(itemById.get(id)).not.toHaveProperty('src')
  }
  // Lost the same medium, but shares no linkedGroupId with 'v', so it stays orphaned.
  expect(itemById.get('x')?.mediaId).toBe('gone')
  expect(MediaLibraryStore.getState().orphanedClips).toEqual([{ itemId: 'x', mediaId: 'gone' }])
  library.removeOrphanedClips(['x'])
  expect(ItemsStore.getState().items.map(({ id }) => id)).toEqual(['v', 'a'])
})

it('puts back how the alpha of a medium is read', async () => {
  const media = await importFilm()
  const before = mediaAlphaSettings.read()
  library.replaceMediaItems([{ ...media, alphaInterpretation: 'premultiplied', alphaMatteColor: '#ffffff' }])
  const set = { [media.id]: { interpretation: 'premultiplied', matteColor: '#ffffff' } }
  expect(mediaAlphaSettings.read()).toEqual(set)
  // Unchanged settings must come back as the same object, so a comparison by identity sees no
  // change.
  expect(mediaAlphaSettings.read()).toBe(mediaAlphaSettings.read())
  mediaAlphaSettings.restore(before)
  expect(mediaAlphaSettings.read()).toEqual({})
  mediaAlphaSettings.restore(set)
  // The restored settings reach the stored record some time after restore returns, so it is
  // polled.
  await vi.waitFor(async () =>
    expect(await mediaLibraryService.getMedia(media.id)).toMatchObject({ alphaMatteColor: '#ffffff' }),
  )
})

it('gives a stored medium the content of the file it is relinked to', async () => {
  const media = await importFilm()
  const handle = await workspace.root.getFileHandle('better.mp4', { create: true })
  const stream = await handle.createWritable()
  await stream.write('the better film')
  await stream.close()
  expect(await library.relinkMedia(media.id, handle)).toBe(true)
  const relinked = (await mediaLibraryService.getMedia(media.id))!
  expect(relinked).toMatchObject({ storageType: 'workspace', fileName: 'better.mp4', fileSize: 15 })
  // A hash of the former content would make a later import match the wrong film.
  expect(relinked).not.toHaveProperty('contentHash')
  expect(await (await mediaLibraryService.getMediaFile(media.id))!.text()).toBe('the better film')
})

it('gives a linked medium whose file is gone a copy when the same film is imported again', async () => {
  const film = new File(['the only copy'], 'linked.mp4')
  await writeWorkspaceFile(workspace.root, [film.name], film)
  const [media] = await library.importHandles([await workspace.root.getFileHandle(film.name)])
  // Stored by hand while the bytes are still at hand; the later import can recognise the film by
  // it once the linked file is gone.
  await updateMedia(media!.id, { contentHash: await computeContentHash(film) })
  await removeEntry(workspace.root, [film.name])
  await library.scanMediaHealth()
  expect(MediaLibraryStore.getState().brokenMediaIds).toEqual([media!.id])

  const [again] = await library.importMediaFromFile(film)
  expect(again).toMatchObject({ id: media!.id, isDuplicate: true })
  expect(MediaLibraryStore.getState().brokenMediaIds).toEqual([])
  expect(await (await mediaLibraryService.getMediaFile(media!.id))?.text()).toBe('the only copy')
})

it('leaves nothing of a generated picture whose storing fails at any step', async () => {
  const file = new File(['picture'], 'still.png', { type: 'image/png' })
  const store = () => mediaLibraryService.importGeneratedImage(file, 'film', { width: 8, height: 4 })
  const before = await listWorkspaceEntries(workspace.root, ['media'])
  // Breaks the write at step 0, then 1, and so on, until a run finishes without reaching the
  // broken step. That run has to succeed and ends the loop.
  for (let step = 0; ; step++) {
    const broken = breakWriteAtStep(step, 'fail')
    const outcome = await store().catch(() => null)
    broken.restore()
    if (!broken.wasReached()) {
      expect(outcome).toMatchObject({ width: 8, height: 4, codec: 'png' })
      // Shows that at least steps 0 to 8 were really broken, so the loop cannot pass by injecting
      // nothing.
      expect(step).toBeGreaterThan(8)
      break
    }
    // The step is part of the compared value only so that a failing assertion tells which write
    // left something behind.
    expect([step, outcome, await listWorkspaceEntries(workspace.root, ['media'])]).toEqual([
      step,
      null,
      before,
    ])
  }
})

it('draws a thumbnail for a medium that came in without one', async () => {
  const media = await importFilm()
  expect(await mediaLibraryService.getThumbnailBlobUrl(media.id)).toBe(null)
  // Borrows the metadata of the usual stub, which ignores its arguments, and then adds a thumbnail
  // to it.
  const { metadata } = await libraryPorts.processMedia(new Blob(), 'video/mp4')
  libraryPorts.processMedia = async () => ({ metadata, thumbnail: new Blob(['picture']) })
  const { thumbnailId } = (await mediaLibraryService.addThumbnail(media))!
  const url = await mediaLibraryService.getThumbnailBlobUrl(media.id, thumbnailId)
  expect(await (await fetch(url!)).text()).toBe('picture')
})

it('takes the length of a recording from its recorder when nothing else tells it', async () => {
  // A duration of 0 stands for an unknown length, so the fallback of 1500 ms becomes 1.5 seconds.
  // The type given as video/webm with a codec is stored as plain audio/webm.
  libraryPorts.processMedia = async () => ({ metadata: { type: 'audio', duration: 0, codec: 'opus' } })
  const take = new File(['noise'], 'take', { type: 'video/webm;codecs=opus' })
  const media = await mediaLibraryService.importRecordedAudio(take, 'film', { fallbackDurationMs: 1500 })
  expect(media).toMatchObject({ duration: 1.5, mimeType: 'audio/webm', tags: ['voiceover'] })
})

it('hashes a large file in a worker, and stops when it is told to', async () => {
  const large = new Blob(Array.from({ length: 9 }, () => new Uint8Array(1024 * 1024)))
  expect(await computeContentHash(large)).toBe(
    'd2ee4703cd9698945ca7b9fe1689ea3095597eac1a0afd8dba00cac7894fdc43',
  )
  const controller = new AbortController()
  // Not awaited, so the abort arrives while hashing is under way. The promise must reject with the
  // reason given to abort.
  const hashing = computeContentHash(large, controller.signal)
  controller.abort(new Error('left'))
  await expect(hashing).rejects.toThrow('left')
})

// Each row holds a label, an address, the answer of fetch and a part of the expected message. Null
// makes fetch itself reject, yet the first row expects a different sentence from the second, so
// the scheme has to be judged apart from the download. The two page rows get the same kind of
// answer and differ by address alone.
it.each<[string, string, Response | null, string]>([
  ['another scheme', 'file:///etc/passwd', null, 'Paste a web address'],
  ['an unreachable site', 'https://x.test/a.mp4', null, 'Could not download that URL.'],
  [
    'a missing file',
    'https://x.test/a',
    new Response('', { status: 404, statusText: 'Not Found' }),
    '(404 Not Found).',
  ],
  ['a web page', 'https://x.test/a', page(), 'That URL points to a web page'],
  ['a video page', 'https://www.youtube.com/watch?v=1', page(), 'YouTube and similar page URLs'],
  ['an empty file', 'https://x.test/a', new Response(''), 'The downloaded file was empty.'],
])('refuses %s in a sentence', async (_what, address, response, sentence) => {
  answerFetch(address, response)
  await expect(mediaLibraryService.fetchMediaFromUrl(address)).rejects.toThrow(sentence)
})

// The path gives the name when it has one, decoded and without its query. For /get, which has no
// extension, the name comes from content-disposition, or the extension from the content type, as
// in get.png.
it.each<[string, Record<string, string>, string]>([
  ['https://x.test/files/a%20film.mp4?sig=1', {}, 'a film.mp4'],
  ['https://x.test/get', { 'content-disposition': 'attachment; filename="../up/clip.mov"' }, 'clip.mov'],
  ['https://x.test/get', { 'content-type': 'image/png; q=1' }, 'get.png'],
])('names what it downloads from %s', async (address, headers, name) => {
  answerFetch(address, new Response('bytes', { headers }))
  expect((await mediaLibraryService.fetchMediaFromUrl(address)).name).toMatch(new RegExp(`${name}$`))
})

it('drops the folder entries of deleted media', async () => {
  const { id } = await importFilm()
  // Only the first entry belongs to the deleted medium; 'b' must stay as it was.
  const assets = [id, 'b'].map((assetId) => ({ assetId, folderId: null, label: 'x', tags: [] }))
  AssetOrganizationStore.setState({ projectId: 'film', organization: { folders: [], assets } })
  await library.deleteMedia(id)
  expect(AssetOrganizationStore.getState().organization.assets).toEqual([assets[1]])
})

function page(): Response {
  return new Response('<html>', { headers: { 'content-type': 'text/html; charset=utf-8' } })
}

/**
 * Replaces fetch for any address until afterEach restores it. A constructed Response has an empty,
 * read-only url, so the address is defined on the object itself, as if the download had come from
 * there. The TypeError imitates how fetch reports a network failure.
 */
function answerFetch(address: string, response: Response | null): void {
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => {
    if (!response) throw new TypeError('Failed to fetch')
    Object.defineProperty(response, 'url', { value: address })
    return response
  })
}
