/*
 * Runs the graphic tools as an agent would call them, against an open editor and a project of 1920
 * by 1080 at 30 frames a second. Tests create a graphic, change it with further calls, then look
 * at the receipt, the items store and sometimes the drawn pixels. The workspace, project and media
 * library are shared by all the tests, while the timeline is emptied before each one.
 */
import type { GraphicScene } from '@quobrix/agent-core/graphics/records'
import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { stepEditorHistory } from '@/document/core/history'
import { updateItem } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { GraphicItem } from '@/document/records'
import { openEditor, startRun } from '@/executor/core/editor-fixture'
import { registerToolHandlers } from '@/executor/core/tool-handlers'
import { makeLottie, makeLottieFill, makeLottieLayer, makeLottieSquare } from '@/media/frames/lottie-fixture'
import { renderPorts } from '@/render/ports'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { Workspace } from '@/storage/records'
import { projectPath } from '@/storage/workspace/paths'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { createProject } from '@/storage/workspace/project-list'
import { drawSquare, makeScene } from '@/storage/workspace/scene-fixture'
import { writeWorkspaceFile } from '@/storage/workspace/workspace-files'
import { creationToolHandlers } from '../agent-tools'
import { getGraphicFrame } from './graphic-frames'

let workspace: Workspace

beforeAll(async () => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  registerToolHandlers(creationToolHandlers)
  // Reading a timeline frame has to show real scene pixels, which colorsAt depends on.
  renderPorts.getGraphicFrame = getGraphicFrame
  openEditor()
  workspace = await openTestWorkspace()
  await createProject({ name: 'film', description: '', width: 1920, height: 1080, fps: 30 }, 'film')
  MediaLibraryStore.getState().setCurrentProject('film')
})

beforeEach(() => fillTimeline({ items: [] }))

/**
 * It lasts 120 frames at 60 a second, which is two seconds or 60 project frames. The one block
 * fills the upper half in the colour of its control, so moving or recolouring it shows in two
 * sampled pixels.
 */
const banner: GraphicScene = makeScene({
  name: 'Banner',
  width: 320,
  height: 180,
  fps: 60,
  durationFrames: 120,
  html: '<div data-part="title">Hello</div>',
  css: 'div { position: absolute; width: 320px; height: 90px; background: #ff0000 }',
  javascript: `function renderGraphicFrame({ controls }) {
    document.querySelector('div').style.background = controls.color
  }`,
  controls: [{ id: 'color', label: 'Colour', kind: 'color', default: '#ff0000' }],
  storyboard: [
    { id: 'intro', frame: 0, title: 'Intro', action: 'Comes in' },
    { id: 'outro', frame: 60, title: 'Outro', action: 'Goes out' },
  ],
})

const target = { type: 'new', name: 'Titles' }
const graphics = () => ItemsStore.getState().items as GraphicItem[]

/**
 * Every call is a run of its own and asks for a new track, with the clip at frame 10. What the
 * caller passes comes last and may replace these defaults.
 */
async function create(args: object) {
  const receipt = await startRun().call('create_graphic', { summary: 'Add it', atFrame: 10, target, ...args })
  return { ...receipt, data: receipt.data as { itemId: string; itemIds: Record<string, string> } }
}

/** The middle of the upper and of the lower half, as red, green and blue, roughly. */
async function colorsAt(frame: number): Promise<string[]> {
  // At most 320 pixels wide, the 16:9 project comes back as 320 by 180, the size of the canvas
  // below.
  const { images, summary } = await startRun().call('read_timeline_frame', { frame, maxSize: 320 })
  expect(summary).toBe('Shared the requested frame image.')
  const picture = await createImageBitmap(
    await (await fetch(`data:${images![0].mimeType};base64,${images![0].data}`)).blob(),
  )
  const context = new OffscreenCanvas(320, 180).getContext('2d')!
  context.drawImage(picture, 0, 0)
  // Row 45 lies in the middle of the upper half and row 135 in that of the lower. Each channel is
  // rounded to f or 0, so small losses from encoding or scaling don't matter: 3, 250, 8 reads as
  // 0f0.
  return [45, 135].map((y) =>
    Array.from(context.getImageData(300, y, 1, 1).data.slice(0, 3), (part) => (part > 127 ? 'f' : '0')).join(
      '',
    ),
  )
}

it('places a scene, and changes its words, values, parts and beats', async () => {
  const { status, data } = await create({ source: banner, values: { color: '#00ff00' } })
  expect(status).toBe('success')
  const { itemId } = data
  expect(graphics()).toMatchObject([{ id: itemId, from: 10, durationInFrames: 60, label: 'Banner' }])
  expect(await colorsAt(20)).toEqual(['0f0', '000'])

  const { call } = startRun()
  // Moving the block 90 pixels down puts it exactly over the lower half, so the two sampled
  // colours change places.
  const title = { partId: 'title', y: 90 }
  // The outro starts at source frame 60, one second in, which is clip frame 30. The retime pulls
  // it forward to clip frame 15, and results come back in the order of the operations.
  const moved = await call('edit_graphic', {
    operations: [
      { type: 'set_parts', itemId, parts: [title] },
      { type: 'retime', itemId, beats: { outro: 15 } },
    ],
  })
  expect(moved.data).toMatchObject({
    results: [{ parts: { title: { y: 90 } } }, { beats: [{}, { clipFrame: 15 }] }],
  })
  expect(await colorsAt(20)).toEqual(['000', '0f0'])
  const again = await call('edit_graphic', { operations: [{ type: 'set_parts', itemId, parts: [title] }] })
  expect(again).toMatchObject({ status: 'no-op', summary: 'The graphics already have these edits.' })

  // The revision follows the scene's source. New values leave it alone, while an edit of the html
  // must give another one.
  const before = graphics()[0]!.scene.revision
  const recoloured = await call('revise_graphic', { summary: 'Blue', itemId, values: { color: '#0000ff' } })
  expect(recoloured.status).toBe('success')
  expect(graphics()[0]!.scene.revision).toBe(before)
  const reworded = await call('revise_graphic', {
    summary: 'Reword',
    itemId,
    sourceEdits: [{ field: 'html', find: 'Hello', replace: 'Bye' }],
  })
  // The moved part and the retimed beat both survive the new source, as the part's id and the
  // storyboard are unchanged.
  expect(reworded.data).toMatchObject({ overrides: { kept: ['part:title', 'beat:outro'] } })
  expect(await colorsAt(20)).toEqual(['000', '00f'])
  // One step takes back the rewording alone: the revision is the earlier one, and the read below
  // finds Hello again while the colour is still blue.
  stepEditorHistory('undo')
  expect(graphics()[0]!.scene.revision).toBe(before)

  // Offset 5 skips the opening bracket, div and the space, so four characters give data and the
  // next read would start at 9.
  const read = await call('read_graphic', { itemId, field: 'html', offset: 5, limit: 4 })
  expect(read.data).toMatchObject({
    graphic: { values: { color: '#0000ff' }, parts: [{ id: 'title', text: 'Hello' }], lengths: { html: 34 } },
    sourceRange: { text: 'data', nextOffset: 9, total: 34 },
  })
})

it('holds a place for a scene, which takes its own length when it is filled', async () => {
  const beats = [{ frame: 5, title: 'Logo' }]
  const { data } = await create({ placeholder: { name: 'Opener', durationFrames: 90, beats } })
  expect(graphics()[0]).toMatchObject({ durationInFrames: 90, pending: { beats } })
  const { itemId } = data
  const filled = await startRun().call('revise_graphic', { summary: 'Fill', itemId, source: banner })
  expect(filled.status).toBe('success')
  // The clip keeps its start but gives up the 90 frames it was holding. The banner's 120 source
  // frames at 60 a second come to 60 project frames.
  expect(graphics()[0]).toMatchObject({ from: 10, durationInFrames: 60, sourceEnd: 120, sourceFps: 60 })
  expect(graphics()[0]!.pending).toBeUndefined()
  // Once filled, a scene may get new source but not another length: 180 frames instead of 120 is
  // refused.
  const other = await startRun().call('revise_graphic', {
    summary: 'Longer',
    itemId,
    source: { ...banner, durationFrames: 180 },
  })
  expect(other.summary).toBe('Keep the scene source clock unchanged; edit its timeline span separately.')
})

it('carries what a person changed by hand over to the next version of a scene', async () => {
  const { data } = await create({ source: banner })
  const { itemId } = data
  // This writes to the item directly, as an edit by hand would, and marks the colour as edited so
  // that a revision has to respect it.
  updateItem(itemId, { parts: { title: { x: 7 } }, values: { color: '#123456' }, editedControls: ['color'] })
  const revised = await startRun().call('revise_graphic', {
    summary: 'Rename',
    itemId,
    sourceEdits: [{ field: 'html', find: 'data-part="title"', replace: 'data-part="headline"' }],
  })
  expect(revised.status).toBe('success')
  // The part is now called headline, and the offset stored under title has to follow it there.
  expect(graphics()[0]).toMatchObject({ parts: { headline: { x: 7 } }, values: { color: '#123456' } })
})

it('makes a clip of every scene of a sequence', async () => {
  const { html, css, javascript, ...head } = banner
  const files = { html: 'a.html', css: 'a.css', javascript: 'a.js' }
  // All scenes share the banner's three files and differ in id, track, start and length. The
  // storyboard is left out because its beat at frame 60 would lie outside the one-frame scene
  // below.
  const scene = (id: string, track: string, atFrame: number, durationFrames = 120) => ({
    ...head,
    durationFrames,
    storyboard: undefined,
    files,
    id,
    track,
    atFrame,
  })
  const write = (name: string, content: string) =>
    writeWorkspaceFile(workspace.root, projectPath('film', 'authoring', name), new Blob([content]))
  await Promise.all([write('a.html', html), write('a.css', css), write('a.js', javascript)])
  const sequence = { kind: 'sequence', fps: 60, tracks: ['Low', 'High'] }
  const scenes = [scene('one', 'Low', 0), scene('two', 'Low', 120), scene('over', 'High', 60)]
  await write('sequence.json', JSON.stringify({ ...sequence, scenes }))
  const { data } = await create({ sequenceFile: 'authoring/sequence.json' })
  const placed = ['one', 'two', 'over'].map((id) => ItemsStore.getState().itemById.get(data.itemIds[id]!)!)
  // Starts are counted in the sequence's 60 frames a second: 120 becomes 60 project frames and 60
  // becomes 30, each added to the clip start of 10.
  expect(placed.map(({ from, durationInFrames }) => [from, durationInFrames])).toEqual([
    [10, 60],
    [70, 60],
    [40, 60],
  ])
  // The scenes on Low follow each other and share one track. High, listed after Low, must end up
  // with the smaller order.
  const orders = new Map(ItemsStore.getState().tracks.map(({ id, order }) => [id, order]))
  expect(placed[0]!.trackId).toBe(placed[1]!.trackId)
  expect(orders.get(placed[2]!.trackId)).toBeLessThan(orders.get(placed[0]!.trackId)!)

  // One frame at 60 a second is half a project frame, too short to become a clip.
  await write('short.json', JSON.stringify({ ...sequence, scenes: [scene('blink', 'Low', 1, 1)] }))
  const { summary } = await create({ sequenceFile: 'authoring/short.json' })
  expect(summary).toBe('Scene blink is shorter than one project frame.')
})

it('draws with the files that a person picked for it', async () => {
  const file = new File([(await drawSquare('#00ff00')) as BlobPart], 'my square.png')
  // Stands in for the browser's file dialog, which a test cannot operate.
  vi.stubGlobal('showOpenFilePicker', async () => [{ getFile: async () => file }])
  const { data } = await startRun().call('import_graphic_resources', {})
  const { resources } = data as { resources: GraphicScene['resources'] }
  // The space in the name becomes a dash, and the html has to use the name in that form under
  // assets.
  expect(resources).toMatchObject([{ name: 'my-square.png', mimeType: 'image/png', size: file.size }])
  const html = '<img src="assets/my-square.png">'
  const css = 'img { position: absolute; width: 320px; height: 90px }'
  const made = await create({ source: makeScene({ width: 320, height: 180, html, css, resources }) })
  expect(made.status).toBe('success')
  expect(await colorsAt(20)).toEqual(['0f0', '000'])
})

it('leaves the timeline alone when a scene does not draw', async () => {
  const { status, summary } = await create({ source: { ...banner, javascript: 'throw new Error("Oops")' } })
  // The script's own error reaches the caller, who can then mend the scene, and no half-made clip
  // stays behind.
  expect([status, summary]).toEqual(['invalid', expect.stringContaining('Oops')])
  expect(graphics()).toEqual([])
})

it('places an animation and changes it, and previews a staged scene', async () => {
  const drawing = (color: [number, number, number]) => {
    const layer = makeLottieLayer([makeLottieSquare(), makeLottieFill(color)], { ip: 0, op: 60 })
    const size = { width: 100, height: 100, fps: 30, durationFrames: 60 }
    return { version: 1, kind: 'lottie', name: 'Square', ...size, data: JSON.stringify(makeLottie([layer])) }
  }
  const { data } = await create({ source: drawing([1, 0, 0]) })
  const { itemId } = data
  // Looks the item up again at each use, because the revision below changes which media it points
  // to.
  const clip = () => ItemsStore.getState().itemById.get(itemId)!
  const { mediaId } = clip()
  expect(clip()).toMatchObject({ type: 'lottie', loop: false, durationInFrames: 60 })
  const { call } = startRun()
  await call('revise_graphic', { summary: 'Blue', itemId, source: drawing([0, 0, 1]) })
  // A changed animation is imported as media of its own, and the clip is pointed at it.
  expect(clip().mediaId).not.toBe(mediaId)

  const draftId = crypto.randomUUID()
  // Larger than a source may be that stands in a call.
  const text = JSON.stringify({ ...banner, css: `${banner.css}/*${'-'.repeat(450_000)}*/` })
  let sourceHash = ''
  // The text is a little over 450,000 characters, so it takes eight chunks of up to 64,000. Only
  // the last one sets finish, and the hash from that last answer is the one the preview needs.
  for (let offset = 0; offset < text.length; offset += 64_000) {
    const chunk = {
      offset,
      text: text.slice(offset, offset + 64_000),
      finish: offset + 64_000 >= text.length,
    }
    const staged = await call('stage_graphic_source', { draftId, ...chunk })
    sourceHash = (staged.data as { sourceHash: string }).sourceHash
  }
  // Both frames are reported as samples, but they come back together in a single image.
  const preview = await call('preview_graphic', { sourceDraft: { draftId, sourceHash }, frames: [0, 60] })
  expect(preview).toMatchObject({
    status: 'success',
    images: [{}],
    data: { samples: [{ frame: 0 }, { frame: 60 }] },
  })
})

it('lets a scene read other clips', async () => {
  const { data } = await create({ source: banner })
  const { itemId } = data
  const picture = makeClip('face', 'V1', 0, 100, { type: 'image' })
  ItemsStore.getState()._addItems([picture])
  const { call } = startRun()
  const set = (inputs: object) => call('set_graphic_inputs', { itemId, ...inputs })
  expect(await set({ matte: 'face' })).toMatchObject({ data: { itemId, inputs: { matte: 'face' } } })
  // Null for an input that was not set changes nothing, so the call counts as a no-op.
  expect(await set({ matte: 'face', words: null })).toMatchObject({
    status: 'no-op',
    summary: 'The graphic already reads these inputs.',
  })
  expect((await set({ beats: 'face' })).summary).toBe('Beats come from a clip with sound.')
  await set({ matte: null })
  // Clearing the last input removes the whole property instead of leaving an empty object. The
  // item is found by id since the picture is on the timeline too.
  expect(graphics().find(({ id }) => id === itemId)).not.toHaveProperty('sceneInputs')
})
