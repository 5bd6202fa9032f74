/*
 * Runs import_assets from the call to the library, with a workspace in memory and a mock in place
 * of the desktop program. The mock writes its files into the folder named in the request, and the
 * import code reads them back from there. Media processing is not mocked, so the tests need a
 * browser that can draw and encode. Bridge, host and library are shared by all tests; the last one
 * removes the toolbelt from the bridge, so a test that needs it has to come earlier.
 */
import type { DesktopBridge } from '@quobrix/desktop-bridge/bridge'
import type { TextMap, ToolbeltJobAnswer, ToolbeltJobRequest } from '@quobrix/desktop-bridge/toolbelt'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { makeTestVideo } from '@/media/media-fixture'
import { generateThumbnail, processMedia } from '@/media/workers/media-processor'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { libraryPorts } from '@/storage/ports'
import { openAccount, openWorkspace } from '@/storage/session'
import { MemoryHost } from '@/storage/workspace/memory-host-fixture'
import { handleOfEntry } from '@/storage/workspace/native-storage'
import { openEditor, startRun } from '../../core/editor-fixture'

/**
 * Part of the mock's answers for links and pages; the site and author are expected again in the
 * attribution of the asset.
 */
const provenance = {
  sourceUrl: 'https://news.example/a',
  site: 'news.example',
  title: 'Boats',
  author: 'Mara',
  fetchedAt: '2026-01-01T00:00:00Z',
  via: 'test',
}
const url = provenance.sourceUrl

const host = new MemoryHost()
const toolbelt = vi.fn<(request: ToolbeltJobRequest) => Promise<ToolbeltJobAnswer>>()

beforeAll(() => {
  // Fills the library's ports with the actual processing functions, so imported files have to be
  // readable media.
  Object.assign(libraryPorts, { processMedia, generateThumbnail })
  openEditor()
  // The cast is needed because only the two parts of the bridge that these tests use are given.
  const bridge = { storage: host.storage.bind(host), toolbelt } as unknown as DesktopBridge
  globalThis.quobrixDesktop = bridge
  openAccount(host.account)
  const root = handleOfEntry(host.root) as FileSystemDirectoryHandle
  openWorkspace({ root, workspaceId: 'w', name: 'W' })
  MediaLibraryStore.getState().setCurrentProject('film')
  MediaLibraryStore.setState({ isLoading: false })
})

beforeEach(() => {
  // Clears calls as well as answers, since the tests count calls and read them by position.
  toolbelt.mockReset()
})

afterAll(() => {
  globalThis.quobrixDesktop = undefined
})

/** The host's program writes into the folder that it was given. */
async function put(request: ToolbeltJobRequest, name: string, content: Blob): Promise<void> {
  // A cancel request carries no output folder, so there is nowhere to write; the check also
  // narrows the type.
  if (request.op === 'cancel') throw new Error('No folder')
  const bytes = new Uint8Array(await content.arrayBuffer())
  const path = [...request.out.path, ...name.split('/')]
  // A name such as scroll/frame-00001.jpg needs its folder entered too, not only the file.
  host.folders.add(path.slice(0, -1).join('/'))
  host.files.set(path.join('/'), { bytes, lastModified: 1 })
}

function picture(color: string, type: string): Promise<Blob> {
  const canvas = new OffscreenCanvas(64, 36)
  const context = canvas.getContext('2d')!
  context.fillStyle = color
  context.fillRect(0, 0, 64, 36)
  return canvas.convertToBlob({ type })
}

it('downloads a link into the library with its source, once the person has agreed', async () => {
  toolbelt.mockImplementation(async (request) => {
    const film = await makeTestVideo({ width: 64, height: 36, fps: 30, frames: 10, format: 'mp4' })
    await put(request, 'boats.mp4', film)
    return { op: 'fetch', file: 'boats.mp4', provenance }
  })
  // A refused approval has to stop the call before any job is sent.
  const no = startRun({ approve: async () => false })
  expect(await no.call('import_assets', { link: { url } })).toMatchObject({ status: 'denied' })
  expect(toolbelt).not.toHaveBeenCalled()

  const { call, asked } = startRun()
  const receipt = await call('import_assets', { link: { url, maxHeight: 720 } })
  expect(receipt).toMatchObject({
    status: 'success',
    summary: expect.stringContaining('news.example states no licence'),
    data: { asset: { fileName: 'boats.mp4' }, provenance },
  })
  expect(asked[0]).toMatchObject({
    kind: 'asset',
    details: [expect.stringContaining(url), expect.anything()],
  })
  // The library isn't emptied between tests; this runs first and its refused call imported
  // nothing, so the first item is the download.
  const [media] = MediaLibraryStore.getState().mediaItems
  expect(media).toMatchObject({
    fileName: 'boats.mp4',
    attribution: { provider: 'news.example', author: 'Mara' },
  })
  // The download's working folder has to be gone once the asset is in the library.
  expect([...host.files.keys()].filter((path) => path.includes('/fetch/'))).toEqual([])
})

it('brings a page in as screenshots and a scroll video, in the shape of the canvas', async () => {
  toolbelt.mockImplementation(async (request) => {
    await put(request, 'screen-01.png', await picture('navy', 'image/png'))
    // Gives three different reds, 60, 120 and 180, with names that sort in the order of the
    // frames.
    for (const frame of [1, 2, 3]) {
      await put(
        request,
        `scroll/frame-0000${frame}.jpg`,
        await picture(`rgb(${frame * 60} 0 0)`, 'image/jpeg'),
      )
    }
    const textMap: TextMap = {
      url,
      title: 'Boats',
      meta: {},
      viewport: { width: 64, height: 36 },
      page: { width: 64, height: 90 },
      blocks: [{ kind: 'heading', text: 'Boats', box: [0, 9, 50, 10], region: 'main', level: 1 }],
      images: [],
      screens: [{ file: 'screen-01.png', scrollY: 0 }],
      scroll: { folder: 'scroll', fps: 30, frames: 3 },
    }
    return { op: 'capture', textMap, provenance }
  })
  const { call } = startRun()
  // 0.1 s at 30 frames a second matches the three frames that the mock writes.
  const receipt = await call('import_assets', { page: { url, maxScreens: 3, scrollSeconds: 0.1 } })
  expect(receipt).toMatchObject({
    status: 'success',
    summary: expect.stringMatching(/^Captured "Boats": 1 screenshot and a scroll video/),
    data: {
      textMap: expect.stringMatching(/^authoring\/captures\/news-example-a-.{6}\/text-map\.json$/),
      headings: [{ level: 1, text: 'Boats', y: 9 }],
      screens: [{ file: 'screen-01.png', scrollY: 0, assetId: expect.any(String) }],
      scrollVideo: { assetId: expect.any(String) },
    },
  })
  // The call names no size, so the request carries that of the canvas, not the 64 by 36 of the
  // mock's pictures.
  expect(toolbelt.mock.calls[0]![0]).toMatchObject({
    op: 'capture',
    width: 1920,
    height: 1080,
    maxScreens: 3,
  })
})

it('stops the job with the run, and passes on why something was refused', async () => {
  const { call, controller } = startRun()
  toolbelt.mockImplementation(async (request) => {
    if (request.op === 'cancel') return { op: 'cancel', cancelled: true }
    // Aborting runs the listener at once, so the cancel request reaches the mock before the job
    // has answered. The call must then end as cancelled, although the job answers with an error.
    controller.abort()
    return { op: 'error', refused: false, message: 'The fetch was stopped.' }
  })
  expect(await call('import_assets', { link: { url } })).toMatchObject({ status: 'cancelled' })
  // The cancel request finds its job by the key, so both have to carry the same one.
  const [[job], [cancel]] = toolbelt.mock.calls as [[ToolbeltJobRequest], [ToolbeltJobRequest]]
  expect(cancel).toEqual({ op: 'cancel', key: job.key })

  // An answer marked as refused becomes an invalid call and keeps its message.
  toolbelt.mockResolvedValue({ op: 'error', refused: true, message: 'Behind a paywall.' })
  expect(await startRun().call('import_assets', { page: { url } })).toMatchObject({
    status: 'invalid',
    summary: 'Behind a paywall.',
    data: { refused: true },
  })
  globalThis.quobrixDesktop!.toolbelt = undefined
  expect(await startRun().call('import_assets', { link: { url } })).toMatchObject({
    status: 'denied',
    summary: 'Fetching links and capturing pages need the Quobrix Mac app.',
  })
})
