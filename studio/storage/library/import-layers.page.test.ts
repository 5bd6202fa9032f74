/*
 * Imports Photoshop and HDR files through the media library into a test workspace, then looks at
 * the records, the composition and the decoded pixels. The workspace and project are made once, so
 * media stored by one test are still there in the next. Different colour values keep the flattened
 * pictures from matching content that is already stored. Each test that depends on an open project
 * sets the current one itself, since that store is shared too.
 */
import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { installNoticePresenter, type Notice } from '@/base/notices'
import { CompositionsStore } from '@/document/core/compositions-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import type { Project } from '@/document/records'
import { makePsd } from '../intake/psd-fixture'
import { libraryPorts } from '../ports'
import type { Workspace } from '../records'
import { openTestWorkspace } from '../workspace/private-folder-fixture'
import { createProject } from '../workspace/project-list'
import { mediaLibraryService } from './media-library-service'
import { MediaLibraryStore } from './media-library-store'

let project: Project
let workspace: Workspace

beforeAll(async () => {
  workspace = await openTestWorkspace()
  const created = await createProject(
    { name: 'film', description: '', width: 1920, height: 1080, fps: 24 },
    'film',
  )
  project = created.project!
  // Stands in for the media processing: it decodes the picture to get its true size and reports a
  // fixed codec.
  libraryPorts.processMedia = async (file) => {
    const { width, height } = await createImageBitmap(file)
    return { metadata: { type: 'image', width, height, codec: 'png' } }
  }
})

beforeEach(() => {
  for (const level of ['info', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  // Compositions live in a global store, so those of the test before must go.
  CompositionsStore.getState().setCompositions([])
  MediaLibraryStore.getState().setCurrentProject('film')
})

/**
 * The second layer carries the awkward cases: a name of 270 characters with slashes in it,
 * half-transparent pixels, an opacity of 51 out of 255, and hidden. The red value changes the
 * flattened picture, while the green layer is the same in every document.
 */
const psd = (name: string, red: number) =>
  new File(
    [
      makePsd({
        width: 1920,
        height: 1080,
        planes: [red, 0, 0],
        layers: [
          { name: 'Sky', box: [0, 0, 1920, 1080], rgba: [red, 0, 0, 255] },
          {
            name: 'a/b'.repeat(90),
            box: [0, 0, 100, 50],
            rgba: [0, 200, 0, 128],
            opacity: 51,
            isHidden: true,
          },
        ],
      }),
    ],
    name,
  )

it('brings a Photoshop document in as a picture and as a composition of its layers', async () => {
  CurrentProjectStore.setState({ currentProject: project })
  const library = MediaLibraryStore.getState()
  const [media] = await library.importMediaFromFile(psd('poster.psd', 9))
  expect(media).toMatchObject({
    fileName: 'poster.psd.png',
    mimeType: 'image/png',
    width: 1920,
    height: 1080,
  })

  // The layer given last comes first, on track 0. Positions are measured between centres: the
  // small layer's centre is (50, 25) and the canvas has (960, 540), which gives -910 and -515. Its
  // opacity is 51 / 255 = 0.2, and 72 frames are three seconds at 24 fps.
  const composition = CompositionsStore.getState().getComposition(media!.layeredCompositionId!)!
  expect(composition).toMatchObject({
    name: 'poster.psd',
    width: 1920,
    height: 1080,
    fps: 24,
    durationInFrames: 72,
    tracks: [
      { order: 0, visible: false },
      { name: 'Sky', order: 1, visible: true },
    ],
    items: [
      { type: 'image', transform: { x: -910, y: -515, width: 100, height: 50, opacity: 0.2 } },
      { type: 'image', label: 'Sky', transform: { x: 0, y: 0, width: 1920, height: 1080, opacity: 1 } },
    ],
  })
  const { mediaById, mediaItems } = MediaLibraryStore.getState()
  const layers = composition.items.map((item) => mediaById['mediaId' in item ? item.mediaId! : '']!)
  // Both names must keep their extension, even where the long layer name was cut.
  expect(layers.map(({ fileName }) => fileName.length <= 250 && fileName.endsWith('.png'))).toEqual([
    true,
    true,
  ])
  // The flattened picture stays at the front although its layers were stored after it.
  expect(mediaItems[0]!.id).toBe(media!.id)

  const picture = await createImageBitmap((await mediaLibraryService.getMediaFile(layers[0]!.id))!)
  const context = new OffscreenCanvas(1, 1).getContext('2d')!
  context.drawImage(picture, 0, 0)
  // The alpha is still 128, so the layer's opacity was not baked into the pixels. Green comes back
  // as 199 because the canvas stores premultiplied values: 200 × 128 / 255 rounds to 100, and 100
  // × 255 / 128 rounds to 199.
  expect([...context.getImageData(0, 0, 1, 1).data]).toEqual([0, 199, 0, 128])
})

it('keeps the pictures where no timeline is open, and refuses what is no document', async () => {
  CurrentProjectStore.setState({ currentProject: null })
  const media = await mediaLibraryService.importMediaFile(psd('card.psd', 50), 'film')
  // Without an open project there is no composition, but both layers are stored as media.
  expect([media.layeredCompositionId, media.layerMedia?.length]).toEqual([undefined, 2])
  expect(media.notes).toBeUndefined()
  // The signature alone is enough to be taken for a Photoshop file, so the error comes from
  // reading on.
  const damaged = new File(['8BPS'], 'bad.psd')
  await expect(mediaLibraryService.importMediaFile(damaged, 'film')).rejects.toMatchObject({
    message: 'bad.psd: The PSD file ends early.',
  })
})

it('tells the person and the caller once what was left out, and of which layers', async () => {
  const told: Notice[] = []
  installNoticePresenter((notice) => told.push(notice))
  // Two layers share one problem and the third has another. This must give two notes, the first
  // naming both layers, and a single notice with two lines.
  const layers = [{ name: 'Sky', hasMask: true }, { name: 'Sun', hasMask: true }, { compression: 2 }]
  const file = new File([makePsd({ planes: [3, 2, 1], layers })], 'masks.psd')
  const { notes } = await mediaLibraryService.importMediaFile(file, 'film')
  expect(notes).toEqual(['layer masks are not applied: Sky, Sun', 'ZIP-compressed layers were left out: …'])
  expect(told.map(({ title, description }) => [title, description?.split('\n').length])).toEqual([
    ['Parts of masks.psd look different here.', 2],
  ])
})

it('says which layers look different in linear light', async () => {
  // Only visible layers that really mix colours are to be named: "Glow" for its blend mode and
  // "Shade" for its opacity. "Sky" is opaque and normal, and "Draft" is hidden. The names come in
  // the reverse of the order given here.
  const layers = [
    { name: 'Sky' },
    { name: 'Glow', blendKey: 'scrn' },
    { name: 'Shade', opacity: 99 },
    { name: 'Draft', blendKey: 'scrn', isHidden: true },
  ]
  const notesIn = async (colorBlending: 'linear' | 'srgb', red: number) => {
    // The blending setting is read from the open project during the import, so it has to be in
    // place before.
    CurrentProjectStore.setState({
      currentProject: { ...project, metadata: { ...project.metadata, colorBlending } },
    })
    const file = new File([makePsd({ planes: [red, 8, 1], layers })], 'light.psd')
    return (await mediaLibraryService.importMediaFile(file, 'film')).notes
  }
  expect(await notesIn('linear', 1)).toEqual([expect.stringMatching(/linear light: Shade, Glow$/)])
  expect(await notesIn('srgb', 2)).toBeUndefined()
})

it('relinks a picture to the document that it came from', async () => {
  const media = await mediaLibraryService.importMediaFile(psd('old.psd', 70), 'film')
  // The handle points at the Photoshop document itself, which has to be flattened first. The
  // medium therefore ends up as a stored copy and not as a link to the handle.
  const handle = await workspace.root.getFileHandle('new.psd', { create: true })
  const stream = await handle.createWritable()
  await stream.write(psd('new.psd', 71))
  await stream.close()
  const relinked = await mediaLibraryService.relinkMediaHandle(media.id, handle)
  expect(relinked).toMatchObject({ storageType: 'workspace', fileName: 'new.psd.png', width: 1920 })
  const file = (await mediaLibraryService.getMediaFile(media.id))!
  // Decoding proves that the stored bytes are a picture that the browser can read.
  expect((await createImageBitmap(file)).width).toBe(1920)
})

// A picture twice as wide as high stays an environment; other proportions make it an ordinary
// picture, stored as PNG.
it.each([
  [4, 3, 'image/png'],
  [4, 2, 'image/vnd.radiance'],
])('takes an HDR picture of %d × %d in as %s', async (width, height, mimeType) => {
  const head = new TextEncoder().encode(`#?RADIANCE\n\n-Y ${height} +X ${width}\n`)
  // Four bytes for each pixel, three colours and a shared exponent, without run-length coding.
  const pixels = Array.from({ length: width * height }, () => [128, 64, 0, 128]).flat()
  const file = new File([head, new Uint8Array(pixels)], 'light.hdr')
  expect(await mediaLibraryService.importMediaFile(file, 'film')).toMatchObject({ mimeType, width, height })
})
