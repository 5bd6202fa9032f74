/*
 * Runs the review tools against a real project in a test workspace, from sound and pacing to
 * scopes and reference pictures. The project, the stores and the ports are set up once and shared,
 * so the cases fill the timeline anew before they call a tool. Tools are called by name through a
 * fresh run, and their receipts are checked for findings, numbers and wording.
 */
import type { ToolReceipt } from '@quobrix/agent-core/records'
import type { ToolName } from '@quobrix/agent-core/tools/names'
import { beforeAll, expect, it, vi } from 'vitest'
import { ItemsStore } from '@/document/core/items-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { fillTimeline } from '@/document/core/timeline-fixture'
import { documentPorts } from '@/document/load/ports'
import { generateThumbnail, processMedia } from '@/media/workers/media-processor'
import { mediaLibraryService } from '@/storage/library/media-library-service'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { libraryPorts } from '@/storage/ports'
import type { MediaMetadata } from '@/storage/records'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { createProject } from '@/storage/workspace/project-list'
import { startRun } from '../core/editor-fixture'
import type { CheckSummary, ReviewFinding } from '../records'
import { makeLayer } from '../review-fixture'
import type { MixReport } from './mix/mix-report'

const PROJECT = 'film'
const CANVAS = { width: 320, height: 180 }
/**
 * The position is an offset from the canvas centre, so 0,0 at canvas size fills the frame.
 */
const FULL = { x: 0, y: 0, ...CANVAS, rotation: 0, opacity: 1 }
const shape = { shapeType: 'rectangle', fillColor: '#203040' } as const

beforeAll(async () => {
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {})
  // The ports get the real media functions here, which the import of a picture below depends on.
  Object.assign(libraryPorts, { processMedia, generateThumbnail })
  documentPorts.resolveMediaUrl = async () => 'blob:sound'
  await openTestWorkspace()
  const settings = { name: PROJECT, description: '', ...CANVAS, fps: 30 }
  const { project } = await createProject(settings, PROJECT)
  // The stores are told of the project by hand, since no editor opens it here.
  CurrentProjectStore.setState({ currentProject: project! })
  MediaLibraryStore.getState().setCurrentProject(PROJECT)
  MediaLibraryStore.setState({ isLoading: false })
})

/**
 * Calls a tool that must succeed. The summary is passed as the message, so a failure shows what
 * the tool said. Calls that should end otherwise go to startRun directly.
 */
async function use<Data>(tool: ToolName, args: object): Promise<ToolReceipt & { data: Data }> {
  const receipt = await startRun().call(tool, args)
  expect(receipt, receipt.summary).toMatchObject({ status: 'success' })
  return receipt as ToolReceipt & { data: Data }
}

it('hears the mix of a film as it is exported', async () => {
  // A shape without sound, 180 frames long: 6 seconds at 30 fps, as long as the music made below.
  fillTimeline({
    items: [makeLayer('back', 'shape', { ...shape, durationInFrames: 180 })],
    tracks: { A1: {} },
  })
  expect((await use('measure_mix', {})).summary).toMatch(/^Frames 0–180 are silent/)
  const { data } = await use<{ asset: { assetId: string } }>('make_music', {
    style: 'launch',
    durationSeconds: 6,
  })
  await use('fit_music', { assetId: data.asset.assetId })
  const { summary, data: mix } = await use<{ report: MixReport }>('measure_mix', { target: 'social' })
  // Zero digits allow a deviation of less than 0.5, which is why the summary may begin with -13 or
  // -14.
  expect(mix.report.integratedLufs).toBeCloseTo(-14, 0)
  expect(mix.report).toMatchObject({ discontinuityCount: 0, dropouts: [], musicSpans: [{}] })
  expect(summary).toMatch(/^Mix -1[34]\.\d LUFS.*0 clicks; every check passes/)

  // The music is the only audio item, so the type is enough to find it.
  const [music] = ItemsStore.getState().items.filter(({ type }) => type === 'audio')
  const itemIds = [music!.id]
  const quiet = await use<{ levelled: object[] }>('normalize_audio', { itemIds, targetLufs: -30 })
  expect(quiet.data.levelled).toMatchObject([{ itemId: music!.id, isCapped: false }])
  // Measured with the target off, to see the level that the clip itself was given.
  const { report } = (await use<{ report: MixReport }>('measure_mix', { target: 'off' })).data
  expect(Math.abs(report.integratedLufs! + 30)).toBeLessThan(1)
  // A second pass to the same target has nothing left to change. It can't go through `use`, which
  // accepts only success.
  const again = await startRun().call('normalize_audio', { itemIds, targetLufs: -30 })
  expect(again.status).toBe('no-op')
})

it('holds effects against the entrance that they sound with', async () => {
  // Starts at frame 30 and fades in for 0.5 s, 15 frames, so the entrance lands at frame 45.
  const title = makeLayer('title', 'text', { text: 'Ready', from: 30, durationInFrames: 120, fadeIn: 0.5 })
  const codesAt = async (frame: number) => {
    // Refilling removes the click of the call before, so one effect is judged at a time.
    fillTimeline({ items: [title], tracks: { A1: {} } })
    await use('generate_sfx', { kind: 'click', atFrames: [frame] })
    const { data } = await use<{ findings: ReviewFinding[] }>('measure_mix', {})
    // One click alone can't be brought to the loudness of a film.
    return data.findings.map(({ code }) => code).filter((code) => !/^(loudness|master)/.test(code))
  }
  expect(await codesAt(45)).toEqual([])
  // Seven frames after the landing is too far off to pass as sounding with it.
  expect(await codesAt(52)).toEqual(['sfx_off_landing'])
})

it('tells a film that stops, flashes and shows nothing from one that flows', async () => {
  const title = {
    text: 'Ready',
    fontSize: 30,
    color: '#ffffff',
    transform: { ...FULL, width: 240, height: 90 },
  }
  // Spans all 150 frames, so that the cases differ in their titles and not in the ground behind
  // them.
  const back = makeLayer('backdrop', 'shape', {
    ...shape,
    transform: FULL,
    trackId: 'V9',
    durationInFrames: 150,
  })
  // `end` is exclusive and the track is named after the beat, so beats may overlap in time.
  const beat = (id: string, from: number, end: number, fields = {}) =>
    makeLayer(id, 'text', { ...title, trackId: id, from, durationInFrames: end - from, ...fields })
  const codesOf = async (items: ReturnType<typeof makeLayer>[]) => {
    fillTimeline({ items })
    const { data } = await use<CheckSummary>('verify_video', {
      brief: { kind: 'promo', colors: ['#203040'] },
    })
    // A skipped check would also give no findings, so an empty list below means something only if
    // all ran.
    expect(data.skipped).toEqual([])
    // The films here have no audio clips, and what is said about sound is left aside.
    return data.findings.flatMap(({ code, category }) => (category === 'audio' ? [] : [code]))
  }
  // The first title fades over frames 66 to 78 and the second over 70 to 82, so they cross without
  // a gap.
  const good = [beat('hook', 0, 78, { fadeOut: 0.4 }), beat('offer', 70, 150, { fadeIn: 0.4 })]
  expect(await codesOf([...good, back])).toEqual([])
  // A white frame for two frames, 30 and 31, enough for a flash.
  const white = makeLayer('flare', 'shape', {
    ...shape,
    fillColor: '#ffffff',
    transform: FULL,
    from: 30,
    durationInFrames: 2,
  })
  // The titles cut in and out without fades, leave frames 60 to 79 with the backdrop alone, and
  // the second has a colour that the brief doesn't name.
  const bad = [beat('hook', 0, 60), beat('offer', 80, 150, { color: '#ff0000' })]
  // Further findings are allowed; only these five must be among them.
  expect(await codesOf([white, ...bad, back])).toEqual(
    expect.arrayContaining(['flash', 'pops_in', 'pops_out', 'empty_frames', 'off_brand_colour']),
  )
})

it('reviews a film of many files without its pictures', async () => {
  // Bare records with an id and a type, without stored files. The count alone should make the
  // frame check step aside.
  const photos = Array.from({ length: 41 }, (_, at) => ({ id: `photo-${at}`, mimeType: 'image/png' }))
  MediaLibraryStore.getState().replaceMediaItems(photos as MediaMetadata[])
  fillTimeline({
    items: photos.map(({ id }, at) => makeLayer(id, 'image', { mediaId: id, from: at * 30, trackId: 'V1' })),
  })
  const { data } = await use<CheckSummary>('verify_video', {})
  // The checks that need no rendered frames still run.
  expect(data.checked).toEqual(expect.arrayContaining(['pacing', 'technical']))
  expect(data.skipped).toContainEqual({
    category: 'rendered frames',
    reason: expect.stringContaining('too many source assets'),
  })
  expect((await use('inspect_layout', { frame: 0 })).summary).toContain('Inspected')
  // The library store outlives the case, so the made-up records are taken out again.
  MediaLibraryStore.getState().replaceMediaItems([])
})

it('reads a frame by its scopes', async () => {
  fillTimeline({ items: [makeLayer('red', 'shape', { ...shape, fillColor: '#c04040', transform: FULL })] })
  const { summary, data } = await use('read_scopes', { frame: 0 })
  // The red channel is c0, 192 of 255, which is 75.3%.
  expect(data).toMatchObject({ frame: 0, crushed: 0, cast: { toward: 'red' }, channels: { red: 75.3 } })
  expect(summary).toMatch(
    /^Read the scopes of frame 0: luma .* a \d+(\.\d)?% cast toward red\. No pixels were shared\.$/,
  )
})

it('holds a frame against a reference layer, which is not part of it', async () => {
  const canvas = new OffscreenCanvas(CANVAS.width, CANVAS.height)
  const context = canvas.getContext('2d')!
  // A new context fills in black, which gives the reference an opaque ground all over.
  context.fillRect(0, 0, CANVAS.width, CANVAS.height)
  context.fillStyle = shape.fillColor
  // Starts at 130, while the card is drawn at 110 with the same size of 100x50; hence the move of
  // +20,0 below.
  context.fillRect(130, 65, 100, 50)
  const file = new File([await canvas.convertToBlob()], 'wanted.png', { type: 'image/png' })
  const { id: mediaId } = await mediaLibraryService.importMediaFile(file, PROJECT)
  // The import writes to storage; the store has to load it before the timeline can use the
  // picture.
  await MediaLibraryStore.getState().loadMediaItems()
  const reference = makeLayer('reference', 'image', { mediaId, trackId: 'V0', transform: FULL })
  // The reference lies on a guide track and covers the whole frame. That the summary counts one
  // layer shows that it isn't scored itself.
  fillTimeline({ items: [makeLayer('card', 'shape', shape), reference], tracks: { V0: { guide: true } } })
  const wanted = { type: 'layer', itemId: 'reference' }
  const { summary, data } = await use<{ report: string }>('compare_reference', {
    frame: 0,
    reference: wanted,
  })
  expect(summary).toMatch(/^Compared frame 0 with the reference: 1 of 1 layers differ/)
  expect(data.report).toMatch(/\n- card \(shape\) 110,65 100x50: .*; move \+20,0; colours/)
})
