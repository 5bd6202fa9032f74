/*
 * Draws small timelines in a real browser and reads back pixels, digests and call counts, to check
 * compositing, transitions, nesting, workers and the loss of a GPU device from end to end.
 * Renderers opened through `openRenderer` go on a shared list, which is emptied and disposed after
 * each test, before the spies are restored. The built-in effects have to be registered before the
 * first frame. Several tests spy on browser prototypes or destroy the cached device that others
 * use too, so whatever they change has to be undone or replaced before the next one runs.
 */
import { afterEach, beforeAll, describe, expect, it, onTestFinished, vi } from 'vitest'
import { CanvasPool } from '@/base/canvas-pool'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import { registerBuiltInEffects } from '@/effects/catalogue'
import { EffectsPipeline } from '@/effects/pipeline'
import { confirmGpuWork, requestCachedDevice } from '@/gpu/device'
import type { ExportComposition } from '@/media/records'
import {
  makeComposition,
  makeCompoundClip,
  makeKeys,
  makeNested,
  makeSolid,
  makeTransition,
} from './frame-fixture'
import { openTestRenderer, type TestRenderer } from './renderer-fixture'
import { renderFrameDigests, renderStillImage } from './stills'

beforeAll(registerBuiltInEffects)

const open: TestRenderer[] = []

async function openRenderer(...request: Parameters<typeof openTestRenderer>): Promise<TestRenderer> {
  const renderer = await openTestRenderer(...request)
  open.push(renderer)
  return renderer
}

afterEach(() => {
  // `splice(0)` empties the list as it hands the renderers over, so a later test does not dispose
  // them a second time.
  for (const { orchestrator } of open.splice(0)) orchestrator.dispose()
  vi.restoreAllMocks()
})

function expectColor(
  actual: readonly number[] | undefined,
  expected: readonly number[],
  tolerance = 2,
): void {
  // The channel that is furthest off decides. A missing pixel or channel counts as -1000, which
  // gives a large distance in the message instead of NaN.
  const distance = Math.max(...expected.map((part, at) => Math.abs(part - (actual?.[at] ?? -1000))))
  expect(distance, `${actual} instead of ${expected}`).toBeLessThanOrEqual(tolerance)
}

it('mixes a red half over blue as light, or as the project asks in encoded colour', async () => {
  // The red solid is 160 wide and moved 80 to the left of the middle, so it covers x from 0 to
  // 160: the point at 40 is mixed, the one at 280 is plain blue.
  const layers = [
    makeSolid('blue', '#0000ff'),
    makeSolid('red', '#ff0000', { trackId: 'V2', transform: { width: 160, x: -80, opacity: 0.5 } }),
  ]
  const linear = await openRenderer(makeComposition(layers, { colorBlending: 'linear' }))
  const [mixed, plain] = await linear.pixelsAt(0, [40, 90], [280, 90])
  // Half of the light is 0.5 in linear values, which sRGB encodes as about 188.
  expectColor(mixed, [188, 0, 188, 255])
  expectColor(plain, [0, 0, 255, 255])

  const encoded = await openRenderer(makeComposition(layers, { colorBlending: 'srgb' }))
  // Mixed in encoded values, half of 255 is 127.5, so both channels land next to 128 instead of
  // 188.
  expectColor((await encoded.pixelsAt(0, [40, 90]))[0], [128, 0, 127, 255])
})

it('lies on black where the canvas names no colour, with all that shows through', async () => {
  const red = makeSolid('red', '#ff0000', { transform: { width: 160, opacity: 0.5 } })
  // No colour and black must give the same pixels. Half red in light over black is 188 again, and
  // the alpha of 255 shows that the frame is opaque even where no layer lies.
  for (const backgroundColor of [undefined, '#000000']) {
    const renderer = await openRenderer(makeComposition([red], { colorBlending: 'linear', backgroundColor }))
    const [mixed, empty] = await renderer.pixelsAt(0, [160, 90], [10, 90])
    expectColor(mixed, [188, 0, 0, 255])
    expectColor(empty, [0, 0, 0, 255])
  }
})

it('plays a nested composition at its own rate, inside the box of its clip', async () => {
  const inner = makeNested(
    'inner',
    [
      makeSolid('first', '#ff0000', { durationInFrames: 10 }),
      makeSolid('second', '#00ff00', { from: 10, durationInFrames: 20 }),
    ],
    { fps: 15, durationInFrames: 30 },
  )
  const composition = makeComposition(
    [
      makeSolid('below', '#0000ff'),
      makeCompoundClip('clip', 'inner', { trackId: 'V2', transform: { x: -80, width: 160, height: 90 } }),
    ],
    { compositionById: new Map([['inner', inner]]) },
  )
  const { pixelsAt } = await openRenderer(composition)
  // The clip's box is 160 by 90 and moved 80 to the left, so it spans x from 0 to 160 and y from
  // 45 to 135. The first point lies in it, the second above it and the third to its right.
  const places = [
    [80, 90],
    [80, 30],
    [200, 90],
  ] as const
  // Two outer frames pass for each inner one, at 30 and 15 frames a second. Frame 19 falls on 9.5
  // inside, before the green solid starts at 10; frame 20 falls on 10 exactly.
  const [inside, above, beside] = await pixelsAt(19, ...places.map(([x, y]): [number, number] => [x, y]))
  expectColor(inside, [255, 0, 0, 255])
  expectColor(above, [0, 0, 255, 255])
  expectColor(beside, [0, 0, 255, 255])
  expectColor((await pixelsAt(20, [80, 90]))[0], [0, 255, 0, 255])
})

/**
 * Two clips that meet at frame 30, shared by the transition tests. These must copy the clips
 * rather than change them.
 */
const cut = [
  makeSolid('left', '#ff0000', { durationInFrames: 30 }),
  makeSolid('right', '#0000ff', { from: 30, durationInFrames: 30 }),
]

// The expected colours belong to a transition from frame 20 to 40. At 25 a quarter is done, so red
// keeps 0.75 of its light, encoded as 225, and blue has 0.25, encoded as 137. At 30 both have
// half, which is 188.
it.each([
  [25, [225, 0, 137, 255]],
  [30, [188, 0, 188, 255]],
  [35, [137, 0, 225, 255]],
])('crossfades two clips in light at frame %i', async (frame, expected) => {
  const transitions = [makeTransition('left', 'right', { presentation: 'dissolve' })]
  const { pixelsAt } = await openRenderer(makeComposition(cut, { transitions }))
  expectColor((await pixelsAt(frame, [160, 90]))[0], expected)
})

// The edge runs across the 320 pixels with the progress: at frame 25 it stands at x = 80, at 30 at
// 160 and at 35 at 240. The four points lie 40 pixels away from these edges or further, so a soft
// edge would not upset them.
it.each([
  [25, 'blue red red red'],
  [30, 'blue blue red red'],
  [35, 'blue blue blue red'],
])('wipes from the left at frame %i', async (frame, expected) => {
  const transitions = [makeTransition('left', 'right', { presentation: 'wipe', direction: 'from-left' })]
  const { pixelsAt } = await openRenderer(makeComposition(cut, { transitions }))
  const pixels = await pixelsAt(frame, [40, 90], [120, 90], [200, 90], [280, 90])
  expect(pixels.map(([red, , blue]) => (red > blue ? 'red' : 'blue')).join(' ')).toBe(expected)
})

it.each(['linear', 'srgb'] as const)(
  'lets clips blend with what lies below them through a transition, in %s',
  async (colorBlending) => {
    const clips = cut.map((clip, at) => ({
      ...clip,
      trackId: 'V2',
      blendMode: at === 0 ? 'multiply' : 'vivid-light',
    }))
    const composition = makeComposition([makeSolid('below', '#8090a0'), ...(clips as TimelineItem[])], {
      colorBlending,
      transitions: [makeTransition('left', 'right', { trackId: 'V2', presentation: 'dissolve' })],
    })
    const { pixelsAt } = await openRenderer(composition)
    const colorAt = async (frame: number) => (await pixelsAt(frame, [160, 90]))[0]!
    // Frame 19 is the last one before the transition, 20 its first and 40 the first one after it.
    const [before, start, middle, after] = [
      await colorAt(19),
      await colorAt(20),
      await colorAt(30),
      await colorAt(40),
    ]
    // At its first frame the transition shows nothing of the incoming clip yet, so the colour must
    // not jump when it takes over the drawing of the outgoing one.
    expectColor(start, before, 3)
    for (const channel of [0, 1, 2]) {
      // Sorted because a channel may rise or fall from one clip to the next. Bounds instead of
      // exact colours let one check serve both ways of blending.
      const [low, high] = [before[channel]!, after[channel]!].sort((a, b) => a - b)
      expect(middle[channel]).toBeGreaterThanOrEqual(low! - 2)
      expect(middle[channel]).toBeLessThanOrEqual(high! + 2)
    }
    // The bounds alone would also be met by a transition that never gets going.
    expect(middle).not.toEqual(before)
  },
)

it('plays a composition as a transition, whose layers show both clips', async () => {
  // Each solid covers one half of the frame and names the clip whose picture it shows. Its own
  // white must not appear in the result.
  const half = (id: string, transitionSource: string, x: number, trackId: string) =>
    makeSolid(id, '#ffffff', { transitionSource, trackId, transform: { width: 160, x } })
  const split = makeNested('split', [half('old', 'outgoing', -80, 'V1'), half('new', 'incoming', 80, 'V2')])
  const transition = makeTransition('left', 'right', { presentation: 'composition', compositionId: 'split' })
  const { pixelsAt } = await openRenderer(
    makeComposition(cut, { transitions: [transition], compositionById: new Map([['split', split]]) }),
  )
  const [old, next] = await pixelsAt(30, [80, 90], [240, 90])
  expectColor(old, [255, 0, 0, 255])
  expectColor(next, [0, 0, 255, 255])
})

it('moves a mask while it is dragged, though the frame stays the same', async () => {
  const mask = makeSolid('mask', '#ffffff', { trackId: 'V2', isMask: true, transform: { width: 160 } })
  // The override reads this variable whenever it is asked, so an assignment moves the mask without
  // any new composition or frame number.
  let x = -80
  const { pixelsAt } = await openRenderer(makeComposition([makeSolid('red', '#ff0000'), mask]), {
    mode: 'preview',
    getPreviewTransformOverride: (itemId) => (itemId === 'mask' ? { x } : undefined),
  })
  const shown = async () => (await pixelsAt(5, [40, 90], [280, 90])).map(([red]) => red)
  expect(await shown()).toEqual([255, 0])
  // The second call asks for frame 5 again. A preview that reused its picture by frame number
  // alone would still give 255 and 0 here.
  x = 80
  expect(await shown()).toEqual([0, 255])
})

/**
 * The handlers are replaced on each call, so an answer has to be awaited before the same worker is
 * asked again.
 */
function renderIn(worker: Worker, composition: ExportComposition): Promise<unknown> {
  return new Promise((resolve, reject) => {
    // A refusal to draw arrives as an ordinary message holding a string and resolves too; an
    // uncaught error in the worker rejects.
    worker.onmessage = ({ data }) => resolve(data)
    worker.onerror = ({ message }) => reject(new Error(message))
    worker.postMessage(composition)
  })
}

it('draws in a worker, and refuses there by name what only the page can draw', async () => {
  // An SVG needs an image element to decode it, and a worker has none.
  const svg =
    '<svg xmlns="http://www.w3.org/2000/svg" width="320" height="180"><rect width="320" height="180" fill="#00ff00"/></svg>'
  const src = URL.createObjectURL(new Blob([svg], { type: 'image/svg+xml' }))
  const drawing = makeSolid('drawing', '', { type: 'image', src, mediaId: 'drawing' })
  const lottie = makeSolid('lottie', '', { type: 'lottie', src, frameRate: 30, totalFrames: 60 })
  // The Lottie layer lies inside a compound clip, so the worker finds it only if it also looks
  // into nested compositions.
  const compositionById = new Map([['inner', makeNested('inner', [lottie])]])
  const compound = makeComposition([makeCompoundClip('clip', 'inner')], { compositionById })

  const worker = new Worker(new URL('./render.test-worker.ts', import.meta.url), { type: 'module' })
  onTestFinished(() => worker.terminate())
  const [middle] = (await renderIn(worker, makeComposition([makeSolid('red', '#ff0000')]))) as number[][]
  expectColor(middle, [255, 0, 0, 255])
  expect(await renderIn(worker, makeComposition([drawing]))).toBe('WORKER_REQUIRES_MAIN_THREAD:imagebitmap')
  expect(await renderIn(worker, compound)).toBe('WORKER_REQUIRES_MAIN_THREAD:lottie')

  // The same drawing comes out on the page, so the refusal above was about the worker and not
  // about the picture.
  const { pixelsAt } = await openRenderer(makeComposition([drawing]))
  expectColor((await pixelsAt(0, [160, 90]))[0], [0, 255, 0, 255])
  URL.revokeObjectURL(src)
})

it('gives the same frame the same digest, with or without a GPU, and every canvas back', async () => {
  // Spies without an implementation call through, so the pool works as usual while its loans and
  // returns are recorded.
  const acquire = vi.spyOn(CanvasPool.prototype, 'acquire')
  const release = vi.spyOn(CanvasPool.prototype, 'release')
  const blur = {
    id: 'blur',
    effect: { type: 'gpu-effect', gpuEffectType: 'gpu-gaussian-blur', params: { radius: 6 } },
  }
  const composition = makeComposition(
    [
      makeSolid('below', '#4488cc'),
      makeSolid('soft', '#ff8800', {
        trackId: 'V2',
        effects: [blur],
        transform: { width: 100, rotation: 20 },
      }),
      makeSolid('lit', '#ffffff', { trackId: 'V3', blendMode: 'soft-light', transform: { height: 60 } }),
    ],
    {
      keyframes: [
        makeKeys('soft', {
          x: [
            [0, -80],
            [30, 80],
          ],
        }),
      ],
    },
  )
  // Frame 5 is drawn before and after frame 12, so anything left over from 12 would change the
  // last digest. The keys of `soft` move it between the two frames, which is why 12 has to differ.
  const { sha256 } = await renderFrameDigests({ composition, frames: [5, 12, 5] })
  expect(sha256[0]).toBe(sha256[2])
  expect(sha256[0]).not.toBe(sha256[1])

  // Without a pipeline the frames are drawn with no GPU. These digests are compared with each
  // other, not with the ones above.
  vi.spyOn(EffectsPipeline, 'create').mockResolvedValue(null)
  const plain = await renderFrameDigests({ composition, frames: [5, 5] })
  expect(plain.sha256[0]).toBe(plain.sha256[1])

  // The same canvas may be lent several times, so sets are compared: each one lent must have come
  // back at least once, from the renders with a GPU and from those without.
  const lent = new Set(acquire.mock.results.map(({ value }) => value.canvas))
  const returned = new Set(release.mock.calls.map(([canvas]) => canvas))
  expect([...lent].filter((canvas) => !returned.has(canvas))).toEqual([])
})

it('draws a still anew when the browser loses its canvas, also where no GPU device tells of it', async () => {
  const request = { composition: makeComposition([makeSolid('alone', '#224466')]), frame: 0 }
  const read = vi.spyOn(OffscreenCanvas.prototype, 'convertToBlob')
  // The first check finds the context intact and the second finds it lost; later ones ask the real
  // method. The still has to be drawn and read once more, hence two reads.
  vi.spyOn(OffscreenCanvasRenderingContext2D.prototype, 'isContextLost')
    .mockReturnValueOnce(false)
    .mockReturnValueOnce(true)
  await renderStillImage(request)
  expect(read).toHaveBeenCalledTimes(2)
  // A readback that fails once must lead to another attempt as well, which then reaches the real
  // method.
  read.mockRejectedValueOnce(new DOMException('Readback of the source image has failed.', 'NotReadableError'))
  expect((await renderStillImage(request)).size).toBeGreaterThan(0)
})

it('needs few pipelines for a first frame, none for the next render, and nothing new once it runs', async () => {
  // The cached device may already hold pipelines from earlier tests, which would make the counts
  // too low. It is destroyed, and its loss awaited, before any spy counts.
  const device = await requestCachedDevice()
  device?.destroy()
  await device?.lost
  // Others are made in the background and hold up no frame.
  const pipelines = [vi.spyOn(GPUDevice.prototype, 'createRenderPipeline')]
  const resources = [
    vi.spyOn(GPUDevice.prototype, 'createTexture'),
    vi.spyOn(GPUDevice.prototype, 'createBuffer'),
  ]
  const count = (spies: readonly { mock: { calls: unknown[] } }[]) =>
    spies.reduce((sum, { mock }) => sum + mock.calls.length, 0)

  const single = await openRenderer(makeComposition([makeSolid('alone', '#224466')]))
  await single.pixelsAt(0)
  // A lone solid that fills the frame gets by without a pipeline; the count starts to rise with
  // the second layer below.
  expect(count(pipelines)).toBe(0)
  const simple = makeComposition([
    makeSolid('below', '#224466'),
    makeSolid('title', '#ffffff', { trackId: 'V2', transform: { width: 200 } }),
  ])
  await (await openRenderer(simple)).pixelsAt(0)
  const needed = count(pipelines)
  expect(needed).toBeGreaterThan(0)
  expect(needed).toBeLessThan(5)
  // A second renderer for the same composition adds nothing, so pipelines must outlive the
  // renderer that first needed them.
  await (await openRenderer(simple)).pixelsAt(0)
  expect(count(pipelines)).toBe(needed)

  const blur = {
    id: 'blur',
    effect: { type: 'gpu-effect', gpuEffectType: 'gpu-gaussian-blur', params: { radius: 4 } },
  }
  const inner = makeNested(
    'inner',
    [
      makeSolid('card', '#ffffff', { transform: { width: 200 } }),
      makeSolid('dot', '#ff0000', { trackId: 'V2', blendMode: 'multiply' }),
    ],
    { width: 200, height: 100 },
  )
  const rich = await openRenderer(
    makeComposition(
      [
        ...cut,
        makeSolid('soft', '#ff8800', { trackId: 'V2', effects: [blur], transform: { width: 90 } }),
        makeCompoundClip('clip', 'inner', { trackId: 'V3' }),
      ],
      {
        compositionById: new Map([['inner', inner]]),
        transitions: [makeTransition('left', 'right', { presentation: 'dissolve' })],
      },
    ),
  )
  // How many layers are drawn side by side, each with textures of its own, depends on the machine.
  let framesAlike = 0
  // Frames 22 to 37 all lie within the dissolve, so each asks for the same kinds of work. The loop
  // stops after four frames in a row that create nothing, and any new resource sets the count back
  // to 0. If it never settles, the loop runs out and the check below fails.
  for (let frame = 22; frame < 38 && framesAlike < 4; frame++) {
    const before = count(resources) + count(pipelines)
    await rich.pixelsAt(frame)
    framesAlike = count(resources) + count(pipelines) === before ? framesAlike + 1 : 0
  }
  expect(framesAlike).toBe(4)
})

it('names what it cannot draw, inside compound clips too, or fails where a gap would mislead', async () => {
  // No effect is registered under this type. On `unknown` it is active and must be reported; on
  // `held` it is disabled and must not be.
  const lost = { id: 'e', effect: { type: 'gpu-effect', gpuEffectType: 'gpu-of-tomorrow', params: {} } }
  const held = { id: 'p', effect: { type: 'gpu-effect', gpuEffectType: 'gpu-posterize-time', params: {} } }
  // The map of compositions has no entry for `missing`, so the clip `empty` has nothing to show,
  // one level below the main timeline.
  const inner = makeNested('inner', [makeCompoundClip('empty', 'missing')])
  const composition = makeComposition(
    [
      makeSolid('unknown', '#0000ff', { effects: [lost] }),
      makeSolid('held', '#ff0000', { trackId: 'V2', effects: [held, { ...lost, enabled: false }] }),
      makeCompoundClip('clip', 'inner', { trackId: 'V3' }),
    ],
    { compositionById: new Map([['inner', inner]]) },
  )
  const { orchestrator } = await openRenderer(composition)
  await orchestrator.renderFrame(0)
  const leftOut = orchestrator.getLeftOut().map(({ itemId }) => itemId)
  expect(leftOut.sort()).toEqual(['empty', 'unknown'])

  // With strict media the same composition rejects. Either message will do, since it depends on
  // which gap is met first.
  const strict = await openRenderer(composition, { strictMedia: true })
  await expect(strict.orchestrator.renderFrame(0)).rejects.toThrow(/cannot be drawn|is missing/)
})

it('steps springs on from frame to frame in the preview, and anew after an edit', async () => {
  // The lead is tiny and sits 80 above the middle, away from the row that is measured, so red
  // there can come only from the spring.
  const layers = [
    makeSolid('lead', '#0000ff', { transform: { width: 2, height: 2, y: -80 } }),
    makeSolid('spring', '#ff0000', { trackId: 'V2', transform: { width: 40, height: 40 } }),
  ]
  // With a stiffness of 400 and a mass of 1, a damping of 40 is critical (2 × √400), so the spring
  // settles on its lead without swinging past it.
  const follow = { type: 'spring-follow', sourceItemId: 'lead', stiffness: 400, damping: 40, mass: 1 }
  const springing = {
    itemId: 'spring',
    properties: [],
    behaviours: [{ ...follow, id: 'follow', enabled: true, targetProperty: 'x' }],
  } as ItemKeyframes
  let lead = makeKeys('lead', { x: [[0, 100]] })
  let [revision, readings] = [0, 0]
  const { pixelsAt } = await openRenderer(makeComposition(layers, { keyframes: [lead, springing] }), {
    mode: 'preview',
    getRevision: () => revision,
    getLiveKeyframes(itemId) {
      readings++
      return itemId === 'lead' ? lead : undefined
    },
  })
  // The lead rests at x = 100, which is pixel 260 from the left; the spring, 40 wide, then covers
  // 240 to 280.
  expectColor((await pixelsAt(58, [260, 90]))[0], [255, 0, 0, 255])
  // Counting starts anew for a single frame. Stepping the spring from the beginning would read the
  // lead's keys for every frame up to 59; fewer readings show that the state of frame 58 was
  // carried on.
  readings = 0
  await pixelsAt(59)
  expect(readings).toBeLessThan(59)

  lead = makeKeys('lead', { x: [[0, -100]] })
  // The new revision tells the preview that its kept state is out of date. Calculated from the
  // start with the new keys, the spring has settled at 160 - 100 = 60; carried on from frame 58,
  // it would still be near 260.
  revision++
  expectColor((await pixelsAt(59, [60, 90]))[0], [255, 0, 0, 255])
})

describe('when the GPU goes away', () => {
  it.each([
    ['work', GPUQueue.prototype, 'onSubmittedWorkDone'],
    ['pixels', GPUBuffer.prototype, 'mapAsync'],
  ] as const)('draws on a new device when the old one never answers: %s', async (_, owner, question) => {
    const layers = [makeSolid('blue', '#0000ff'), makeSolid('red', '#ff0000', { trackId: 'V2' })]
    const { pixelsAt } = await openRenderer(makeComposition(layers))
    const silent = await requestCachedDevice()
    const asked = vi.spyOn(owner as GPUQueue & GPUBuffer, question)
    // The first question gets a promise that never settles, as from a device that hangs without
    // reporting its loss. Later questions reach the real method.
    asked.mockReturnValueOnce(new Promise(() => {}))
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    onTestFinished(() => void vi.useRealTimers())
    const drawn = pixelsAt(0, [160, 90])
    // The clock may move only once the question has been asked; before that there is no wait that
    // could run out.
    await vi.waitFor(() => expect(asked).toHaveBeenCalled())
    vi.advanceTimersByTime(180_000)
    // Real timers have to be back before the drawing is awaited, as the fake clock no longer moves
    // and a timeout set on it would never fire.
    vi.useRealTimers()
    expectColor((await drawn)[0], [255, 0, 0, 255])
    expect(await requestCachedDevice()).not.toBe(silent)
  })

  /** The losses that the frames meet, one for each device; the real one takes over after them. */
  async function openLosing(losses: number): Promise<TestRenderer> {
    const device = (await requestCachedDevice())!
    // Taken before the spy replaces the method, so that the mock can still open a real engine.
    const openEngine = EffectsPipeline.create
    let opened = 0
    // Does nothing until a device has been given a loss, so an early call from the snapshot below
    // is harmless.
    let lose = (_: GPUDeviceLostInfo) => {}
    vi.spyOn(EffectsPipeline, 'create').mockImplementation(() => {
      // `lost` is a getter on the prototype. Deleting the device's own property uncovers it again,
      // so once the planned losses are used up the engine sees the real promise.
      Reflect.deleteProperty(device, 'lost')
      if (opened++ < losses) {
        const lost = new Promise<GPUDeviceLostInfo>((resolve) => {
          lose = resolve
        })
        Object.defineProperty(device, 'lost', { configurable: true, value: lost })
      }
      return openEngine.call(EffectsPipeline)
    })
    onTestFinished(() => void Reflect.deleteProperty(device, 'lost'))
    const layers = [makeSolid('blue', '#0000ff'), makeSolid('red', '#ff0000', { trackId: 'V2' })]
    return openRenderer(makeComposition(layers), {
      // The renderer asks for this while it works on a frame, so the loss falls in the middle of
      // the drawing and not between two frames.
      getLiveItemSnapshot() {
        lose({ reason: 'unknown', message: '' } as GPUDeviceLostInfo)
        return undefined
      },
    })
  }

  it('draws the frame again', async () => {
    const { pixelsAt } = await openLosing(1)
    expect((await pixelsAt(0, [160, 90]))[0]).toEqual([255, 0, 0, 255])
    // One engine for the device that was lost and one for the frame drawn again.
    expect(EffectsPipeline.create).toHaveBeenCalledTimes(2)
  })

  it('gives the next device nothing that a resting preview kept of the last one', async () => {
    const layers = [
      makeSolid('blue', '#0000ff'),
      makeSolid('red', '#ff0000', { trackId: 'V2', transform: { width: 200 } }),
      makeSolid('moving', '#00ff00', { trackId: 'V3', transform: { width: 20 } }),
    ]
    const keyframes = [
      makeKeys('moving', {
        x: [
          [0, -150],
          [10, -100],
        ],
      }),
    ]
    const { pixelsAt } = await openRenderer(makeComposition(layers, { keyframes }), { mode: 'preview' })
    // Only `moving` changes over these frames, so the preview has time to keep what it made of the
    // two resting layers on the first device.
    for (const frame of [0, 1, 2]) await pixelsAt(frame)
    const device = (await requestCachedDevice())!
    device.destroy()
    await device.lost
    await new Promise((resolve) => setTimeout(resolve, 20))
    // Red spans 60 to 260 and the green solid is near x = 25, so the points show one resting layer
    // each. A picture kept from the lost device would leave them blank or fail.
    expect(await pixelsAt(3, [160, 90], [300, 90])).toEqual([
      [255, 0, 0, 255],
      [0, 0, 255, 255],
    ])
    await confirmGpuWork((await requestCachedDevice())!)
  })

  it('fails an export instead of giving it a blank frame, and goes on when asked again', async () => {
    // Three losses in a row make the first call give up. The same renderer must then draw when
    // asked again, so the failure may not stay with it.
    const { pixelsAt } = await openLosing(3)
    await expect(pixelsAt(0)).rejects.toMatchObject({ code: 'device_lost' })
    expect((await pixelsAt(0, [160, 90]))[0]).toEqual([255, 0, 0, 255])
  })
})
