/*
 * Runs convert_to_shapes and trace_into_layers against a test workspace with a project and a media
 * library, and checks the resulting items, the approval wording and the refusals. One setup
 * imports a PNG and an SVG and keeps their media ids. Before each test the timeline is filled anew
 * with five layers built on those ids, so the edits of one test do not reach the next. Each test
 * starts its own run, calls a tool by name and then looks at the tool result, the approvals asked
 * for and the stores.
 */
import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { CompositionsStore } from '@/document/core/compositions-store'
import { stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { fillTimeline } from '@/document/core/timeline-fixture'
import type { TimelineItem } from '@/document/records'
import { generateThumbnail, processMedia } from '@/media/workers/media-processor'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { libraryPorts } from '@/storage/ports'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { createProject } from '@/storage/workspace/project-list'
import { startRun } from '../../core/editor-fixture'

/**
 * Holds a square, a circle and a text element in 80×40 units. The first two become shapes; the
 * text is there to be reported as not kept.
 */
const SVG = `<svg xmlns="http://www.w3.org/2000/svg" width="80" height="40">
  <rect width="40" height="40" fill="#e02030"/><circle cx="60" cy="20" r="15" fill="#2040d0"/><text>a</text></svg>`

/**
 * Filled by beforeAll, so it can be read in beforeEach and in test bodies, but not in the it.each
 * table, which is built before any setup runs.
 */
let mediaIds: Record<'svg' | 'png', string>

beforeAll(async () => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  // Set before the first import, so that the library has its media processor when the files come
  // in.
  Object.assign(libraryPorts, { processMedia, generateThumbnail })
  await openTestWorkspace()
  const settings = { name: 'Film', description: '', width: 320, height: 180, fps: 30 }
  const { project } = await createProject(settings, 'film')
  CurrentProjectStore.setState({ currentProject: project! })
  MediaLibraryStore.getState().setCurrentProject('film')
  MediaLibraryStore.setState({ isLoading: false })
  const canvas = new OffscreenCanvas(80, 40)
  const context = canvas.getContext('2d')!
  // Red covers x 0 to 50. White starts at 50 and is clipped by the canvas at 80, so it is 30 wide
  // with its centre at 65. The trace test below counts on these numbers.
  for (const [at, color] of ['#e02030', '#ffffff'].entries()) {
    context.fillStyle = color
    context.fillRect(at * 50, 0, 50, 40)
  }
  const { importMediaFromFile } = MediaLibraryStore.getState()
  const add = async (data: BlobPart, name: string, type: string) =>
    (await importMediaFromFile(new File([data], name, { type })))[0]!.id
  const png = await add(await canvas.convertToBlob(), 'logo.png', 'image/png')
  const svg = await add(SVG, 'badge.svg', 'image/svg+xml')
  mediaIds = { png, svg }
})

beforeEach(() => {
  // The box is twice the size of the 80×40 sources, so a source length of 40 shows as 80. The
  // extra fields are spread last and override the base, which is how the same helper makes a video
  // and a shape.
  const layer = (id: string, mediaId: string, fields: object = {}) => {
    const transform = { x: 0, y: 0, width: 160, height: 80, rotation: 0, opacity: 0.5 }
    const base = { id, type: 'image', mediaId, label: id, trackId: id, from: 10, durationInFrames: 60 }
    return { ...base, sourceStart: 0, transform, ...fields } as TimelineItem
  }
  fillTimeline({
    items: [
      layer('svg', mediaIds.svg),
      layer('png', mediaIds.png),
      layer('cropped', mediaIds.png, { crop: { left: 0.5 } }),
      layer('film', mediaIds.png, { type: 'video' }),
      layer('filled', '', { type: 'shape', shapeType: 'rectangle', strokeColor: '#ffffff', strokeWidth: 4 }),
    ],
  })
  for (const level of ['info', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})

const item = (id: string) => ItemsStore.getState().itemById.get(id)

it('turns an SVG and a picture into shapes that the person approved', async () => {
  const { call, asked } = startRun()
  const badge = await call('convert_to_shapes', { itemId: 'svg' })
  expect(badge).toMatchObject({ status: 'success', data: { notKept: ['text'] } })
  // Arrays in toMatchObject must agree in length too, so this holds the approval to exactly three
  // detail lines in this order.
  expect(asked[0]).toMatchObject({
    summary: 'Turn svg into 2 shape layers',
    details: [expect.stringContaining('holding 2 shape layers'), 'Not kept: text.', expect.any(String)],
  })
  // The first id belongs to the controller, which takes over the id, start and opacity of the
  // replaced layer; the shapes follow it.
  const [root, rect, disc] = (badge.data as { itemIds: string[] }).itemIds.map(item)
  expect(root).toMatchObject({ id: 'svg', type: 'controller', from: 10, transform: { opacity: 0.5 } })
  // Positions are offsets from the middle of the box at twice the source scale. The square's
  // centre is at 20, 20 left of the middle at 40, hence -40. The circle's centre at 60 gives 40,
  // and its diameter of 30 gives 60.
  expect(rect).toMatchObject({ fillColor: '#e02030', transform: { x: -40, y: 0, width: 80, height: 80 } })
  expect(disc).toMatchObject({ fillColor: '#2040d0', transform: { x: 40, width: 60 } })

  const half = await call('convert_to_shapes', { itemId: 'cropped', trace: { colors: 2 } })
  expect(half).toMatchObject({ status: 'success' })
  // Each tool call is one undo step, so two steps bring back both images.
  stepEditorHistory('undo')
  stepEditorHistory('undo')
  expect([item('svg')?.type, item('cropped')?.type]).toEqual(['image', 'image'])
})

it('traces a clip into a composition in its place, and a picture beside it', async () => {
  const { call, asked } = startRun()
  const clip = await call('trace_into_layers', { itemId: 'png' })
  expect(clip).toMatchObject({
    status: 'success',
    data: { kind: 'vector', itemId: 'png', layers: { shapes: 2, texts: 0 }, colors: ['#e02030', '#ffffff'] },
  })
  const { compositionId } = clip.data as { compositionId: string }
  expect(item('png')).toMatchObject({
    type: 'composition',
    compositionId,
    from: 10,
    transform: { opacity: 0.5 },
  })
  // Needs its own check, since toMatchObject passes over fields that it does not name.
  expect(item('png')).not.toHaveProperty('mediaId')
  // The composition has the picture's own size, not the clip's 160×80 box: white's centre at 65 is
  // 25 right of the middle at 40. Its items run top first, the reverse of the colours reported
  // above.
  expect(CompositionsStore.getState().getComposition(compositionId)).toMatchObject({
    name: 'logo',
    width: 80,
    height: 40,
    durationInFrames: 60,
    items: [
      { fillColor: '#ffffff', transform: { x: expect.closeTo(25), width: expect.closeTo(30) } },
      { fillColor: '#e02030' },
    ],
  })
  expect(asked[0]!.details).toContainEqual(expect.stringContaining('Quobrix Mac app'))

  // An asset has no clip whose 60 frames could be taken over; the composition gets 90, which is
  // three seconds at the project's 30 fps.
  const picture = await call('trace_into_layers', { assetId: mediaIds.png, as: 'picture' })
  expect(picture).toMatchObject({ data: { kind: 'picture', layers: { pictures: 1 } } })
  const { compositionId: beside } = picture.data as { compositionId: string }
  const made = CompositionsStore.getState().getComposition(beside)!
  expect(made).toMatchObject({ durationInFrames: 90, items: [{ mediaId: mediaIds.png }] })
})

// A refusal comes back as a result with the status invalid instead of a thrown error, so each row
// needs only the call and a part of the expected summary.
it.each([
  ['convert_to_shapes', { itemId: 'film' }, 'Choose a text layer or a still image layer'],
  ['convert_to_shapes', { itemId: 'png', mode: 'outline_stroke' }, 'Choose one stroked shape layer'],
  ['convert_to_shapes', { itemId: 'filled', mode: 'outline_stroke' }, 'Turn the fill of this shape off'],
  ['trace_into_layers', { itemId: 'svg' }, 'An SVG is already vectors: use Convert to shapes.'],
  ['trace_into_layers', { itemId: 'film' }, 'Choose an image clip to trace into layers.'],
  ['trace_into_layers', { itemId: 'cropped' }, 'Remove the crop before tracing'],
] as const)('%s refuses %o', async (tool, args, reason) => {
  const refused = await startRun().call(tool, args)
  expect(refused).toMatchObject({ status: 'invalid', summary: expect.stringContaining(reason) })
})
