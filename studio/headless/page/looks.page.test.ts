/*
 * Runs the installed harness in a real page against one small project of three stacked layers. The
 * tests cover the text snapshot, solo pictures, filmstrips, the background, recovery from a lost
 * GPU device, and the layout and project checks. The expected numbers follow from the canvas size,
 * the span and the boxes in makeProject, so changing one of those changes the assertions too.
 */
import { beforeAll, expect, it, onTestFinished, vi } from 'vitest'
import { createTrack } from '@/document/core/tracks'
import type { Project, TimelineItem } from '@/document/records'
import { requestCachedDevice } from '@/gpu/device'
import { RenderOrchestrator } from '@/render/frame/orchestrator'
import { installHarness } from './install'

const CANVAS = { width: 320, height: 180, backgroundColor: '#203040' }
const SPAN = { from: 0, durationInFrames: 120 }

beforeAll(installHarness)

/** White words on a light plate, and a spot that the plate hides. */
function makeProject(): Project {
  const tracks = [0, 1, 2].map((order) => createTrack({ tracks: [], kind: 'video', order }))
  // These hold only the span and the track id. The layer called hidden has no hidden flag: it is
  // visible to the timeline and merely covered by the plate, whose track has a lower order.
  const [words, plate, hidden] = tracks.map((track) => ({ ...SPAN, trackId: track.id }))
  const box = { x: 0, y: 0, rotation: 0, opacity: 1 }
  const shape = { type: 'shape', shapeType: 'rectangle' }
  const items = [
    {
      ...words,
      id: 'words',
      type: 'text',
      label: 'Words',
      text: 'Hello there',
      fontSize: 24,
      color: '#ffffff',
    },
    { ...plate, ...shape, id: 'plate', fillColor: '#eeeeee', transform: { ...box, width: 200, height: 80 } },
    { ...hidden, ...shape, id: 'hidden', fillColor: '#ff0000', transform: { ...box, width: 40, height: 20 } },
  ] as TimelineItem[]
  return { ...window.quobrix.createProject({ name: 'A film', ...CANVAS }), timeline: { tracks, items } }
}

it('describes a timeline, and draws layers alone or frames side by side', async () => {
  const project = makeProject()
  const { text } = (await window.quobrix.projectSnapshot({ project })) as { text: string }
  expect(text.split('\n').slice(3)).toEqual([
    'words txt "Words" 0,0 320x180 T1',
    'plate shp 0,0 200x80 T2',
    'hidden shp 0,0 40x20 T3',
  ])
  // Positions count from the middle of the canvas, so a 40x20 box at 0,0 begins at (320 - 40) / 2
  // = 140 and (180 - 20) / 2 = 80.
  const solo = await window.quobrix.soloRender({ project, itemIds: ['hidden'], padding: 0 })
  expect(solo).toMatchObject({ crop: { left: 140, top: 80, width: 40, height: 20 } })
  expect(await window.quobrix.soloRender({ project, itemIds: ['gone'] })).toMatchObject({ ok: false })
  const strip = await window.quobrix.filmstrip({ project, count: 4, cellSize: 96 })
  // Four frames are spread evenly over 0 to 119, in steps of 119 / 3: 0, 39.67, 79.33 and 119,
  // which round to the listed ones.
  expect(strip).toMatchObject({ frames: [0, 40, 79, 119], columns: 2, rows: 2 })
})

it('shows black where nothing is drawn, as the film does', async () => {
  const project = makeProject()
  project.metadata.backgroundColor = undefined
  const { png } = (await window.quobrix.frameImage({ project, frame: 0 })) as { png: string }
  const picture = new Image()
  picture.src = png
  await picture.decode()
  const context = new OffscreenCanvas(CANVAS.width, CANVAS.height).getContext('2d')!
  context.drawImage(picture, 0, 0)
  // The pixel at 2,2 lies outside the plate, which begins at 60,50, so only the background can
  // colour it. It has to be opaque black and not transparent.
  expect([...context.getImageData(2, 2, 1, 1).data]).toEqual([0, 0, 0, 255])
})

it('draws all pictures again when the GPU goes away on the way', async () => {
  const project = makeProject()
  const strip = () => window.quobrix.filmstrip({ project, count: 4, cellSize: 96 })
  const untouched = await strip()
  // The original method is kept before the spy replaces it, so the mock can still draw. The
  // untouched strip is made earlier, so its frames aren't counted.
  const { renderFrame } = RenderOrchestrator.prototype
  const frames = vi.spyOn(RenderOrchestrator.prototype, 'renderFrame')
  onTestFinished(() => frames.mockRestore())
  frames.mockImplementation(async function (this: RenderOrchestrator, frame) {
    await renderFrame.call(this, frame)
    // The device is destroyed once, after the third frame. The calls of the repeated run count
    // from 4 upwards and don't meet this condition again.
    if (frames.mock.calls.length === 3) (await requestCachedDevice())!.destroy()
  })
  expect(await strip()).toEqual(untouched)
  // The last four calls are the complete strip, so the frames drawn before the loss were drawn
  // again and not reused.
  expect(frames.mock.calls.map(([frame]) => frame).slice(-4)).toEqual([0, 40, 79, 119])
  expect(frames.mock.calls.length).toBeGreaterThan(4)
})

it('judges what can be seen, in one frame and in the whole video', async () => {
  const project = makeProject()
  const { text } = (await window.quobrix.layoutReport({ project, frame: 10 })) as { text: string }
  expect(text).toMatch(/^layout at frame 10 · 320x180 · title safe area · 3 layers · 2 issues\n/)
  // White on #eeeeee has a contrast of 1.05 / 0.905, about 1.16, which is reported as 1.2.
  expect(text).toMatch(/words text "Hello there" low_contrast: contrast is 1\.2:1/)

  const waivers = ['low_contrast', 'occluded'].map((code) => ({ code, reason: 'a test' }))
  const report = await window.quobrix.verifyProject({ project, brief: { durationSeconds: 4 }, waivers })
  // Four findings are listed but only two count as warnings, since the reasons given for
  // low_contrast and occluded waive the other two.
  expect(report).toMatchObject({ passed: true, failures: 0, warnings: 2 })
  expect(report).toMatchObject({
    skipped: [],
    findings: [{ code: 'no_audio' }, { code: 'long_final_hold' }, {}, {}],
  })
  // The same film is too short for a brief of 9 seconds. The length finding comes first, ahead of
  // the four from before.
  const short = await window.quobrix.verifyProject({ project, brief: { durationSeconds: 9 }, waivers })
  expect(short).toMatchObject({ passed: false, findings: [{ code: 'length' }, {}, {}, {}, {}] })
})
