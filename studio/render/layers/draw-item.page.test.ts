/*
 * Checks, pixel by pixel, how layers come out once masks, mask layers, pictures and groups act on
 * them. Most cases build solids, render frame 0 through `redsOf` and compare the red at chosen
 * points with numbers that follow from the geometry; the rest read alpha, spy on prototypes, watch
 * the ink or draw one layer alone. Renderers gather in a shared list that is emptied after each
 * test. The numbers rest on a frame of 320 by 180 px, with the `x` and `y` of a transform counted
 * from its centre.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import { CanvasPool } from '@/base/canvas-pool'
import type { Mask, PathVertex, TimelineItem } from '@/document/records'
import { pixelAt } from '@/gpu/pixels-fixture'
import type { ExportComposition } from '@/media/records'
import { makeComposition, makeKeys, makeSolid } from '../frame/frame-fixture'
import { openTestRenderer, type TestRenderer } from '../frame/renderer-fixture'
import { observeLayerInk } from './draw-item'
import { renderLayerAlone } from './layer-alone'

/**
 * Whatever a test opens has to be pushed here, or nothing disposes of it.
 */
const open: TestRenderer[] = []

afterEach(() => {
  // `splice(0)` empties the list as it hands the renderers over, so the next test starts with none
  // and none is disposed of twice.
  for (const { orchestrator } of open.splice(0)) orchestrator.dispose()
  // The spies sit on prototypes that the whole page shares, so they would go on counting in later
  // tests.
  vi.restoreAllMocks()
})

/** The red of the pixels, over black. */
async function redsOf(
  items: readonly TimelineItem[],
  places: readonly [x: number, y: number][],
  fields: Partial<ExportComposition> = {},
): Promise<number[]> {
  // Blending in sRGB over black makes red a direct measure of coverage: a share of 0.4 reads 0.4 *
  // 255 = 102. `fields` comes last, so a test can override either setting.
  const composition = makeComposition(items, {
    colorBlending: 'srgb',
    backgroundColor: '#000000',
    ...fields,
  })
  const renderer = await openTestRenderer(composition, { strictMedia: true })
  // Listed before the pixels are read, so that a render that throws is still cleaned up.
  open.push(renderer)
  return (await renderer.pixelsAt(0, ...places)).map(([red]) => red)
}

/**
 * Pixels from `from` up to but without `to`, so index `at` in the result stands for x = from + at.
 */
const rowAt = (y: number, from: number, to: number) =>
  Array.from({ length: to - from }, (_, at): [number, number] => [from + at, y])

/**
 * Positions are shares of the layer's box, not px, and handles of zero length leave the sides
 * straight.
 */
const vertex = (x: number, y: number, fields: Partial<PathVertex> = {}): PathVertex => ({
  position: [x, y],
  inHandle: [0, 0],
  outHandle: [0, 0],
  ...fields,
})

/** From share to share of the layer's width, over its whole height and more. */
const band = (from: number, to: number, fields: Partial<Mask> = {}): Mask => ({
  id: `${from}`,
  mode: 'add',
  path: [vertex(from, -1), vertex(to, -1), vertex(to, 2), vertex(from, 2)],
  ...fields,
})

describe("a layer's own masks", () => {
  // The middle of each quarter of the frame, so a band over quarters either holds a point fully or
  // misses it by 40 px. `band(0, 0.25)` spans x from 0 to 80 and holds only the first point.
  const places: [number, number][] = [40, 120, 200, 280].map((x) => [x, 90])
  const half = { opacity: 50 }

  // Masks apply in list order. For lighten, the first band gives 0.5, 0.5, 0, 0 and the second 0,
  // 1, 1, 0; the larger of each pair is 0.5, 1, 1, 0, hence 128, 255, 255, 0. For shrink, both
  // sides of a band from 0 to 160 move in by 80 px and meet, which leaves nothing.
  it.each<[string, Mask[], number[]]>([
    ['add', [band(0, 0.25), band(0.5, 0.75)], [255, 0, 255, 0]],
    ['take away from all', [band(0, 0.5, { mode: 'subtract' })], [0, 0, 255, 255]],
    ['keep what they share', [band(0, 0.5), band(0.25, 1, { mode: 'intersect' })], [0, 255, 0, 0]],
    ['leave out what they share', [band(0, 0.5), band(0.25, 0.75, { mode: 'difference' })], [255, 0, 255, 0]],
    ['turn round', [band(0, 0.5, { inverted: true })], [0, 0, 255, 255]],
    ['grow', [band(0, 0.25, { expansion: 80 })], [255, 255, 0, 0]],
    ['shrink', [band(0, 0.5, { expansion: -80 })], [0, 0, 0, 0]],
    ['keep the lighter', [band(0, 0.5, half), band(0.25, 0.75, { mode: 'lighten' })], [128, 255, 255, 0]],
    ['keep the darker', [band(0, 0.75), band(0.25, 1, { mode: 'darken', ...half })], [0, 128, 128, 0]],
    ['count only when they are on', [band(0, 0.5), band(0.5, 1, { enabled: false })], [255, 255, 0, 0]],
  ])('%s', async (_, masks, expected) => {
    const reds = await redsOf([makeSolid('red', '#ff0000', { masks })], places)
    // A precision of -0.5 allows a difference below 10^0.5 / 2, about 1.58, so a value may be one
    // level off through rounding.
    expect(reds).toEqual(expected.map((red) => expect.closeTo(red, -0.5)))
  })

  it('fade evenly over their feather, around the outline', async () => {
    const feather = 60
    // The outline crosses the row at x = 160. The band's other side lies a whole layer's width
    // left of the frame, too far for its own feather to show.
    const reds = await redsOf(
      [makeSolid('red', '#ff0000', { masks: [band(-1, 0.5, { feather })] })],
      rowAt(90, 60, 260),
    )
    // Index 100 is x = 160, so these two pixels lie on either side of the outline, and their
    // shares must add up to a whole if the fade is centred on it.
    expect(reds[100 - 1]! + reds[100]!).toBeCloseTo(255, -1)
    expect(reds.every((red, at) => at === 0 || red <= reds[at - 1]!)).toBe(true)
    // After `slice(1)`, `reds[at]` is the left neighbour of `red`, so this is the steepest fall
    // between two pixels. A straight fade over 60 px falls by 255 / 60 = 4.25 each.
    expect(Math.max(...reds.slice(1).map((red, at) => reds[at]! - red))).toBeLessThan(6)
    expect([reds[0], reds.at(-1)]).toEqual([255, 0])
  })

  it('may be soft at one point and sharp at the next', async () => {
    // The left side at x = 80 has no feather at either end, the right side at x = 240 has 60 at
    // both.
    const path = [
      vertex(0.25, -1, { feather: 0 }),
      vertex(0.75, -1, { feather: 60 }),
      vertex(0.75, 2, { feather: 60 }),
      vertex(0.25, 2, { feather: 0 }),
    ]
    const red = makeSolid('red', '#ff0000', { masks: [{ id: 'm', mode: 'add', path }] })
    // The first two points lie 4 px outside and 6 px inside the sharp side. The third lies 15 px
    // inside the soft one, so it is partly faded but still more than half covered.
    const [sharp, inside, soft, middle] = await redsOf(
      [red],
      [
        [76, 90],
        [86, 90],
        [225, 90],
        [160, 90],
      ],
    )
    expect([sharp, inside, middle]).toEqual([0, 255, 255])
    expect(soft).toBeGreaterThan(130)
    expect(soft).toBeLessThan(220)
  })

  it('are drawn anew only when they move', async () => {
    const soft = { feather: 20 }
    const path = [vertex(0, 0, soft), vertex(0.5, 0, soft), vertex(0.5, 1, soft), vertex(0, 1, soft)]
    const red = makeSolid('red', '#ff0000', { masks: [{ id: 'm', mode: 'add', path }] })
    // Opacity changes on each frame up to 10, while the position rests until frame 8. On the early
    // frames the mask therefore keeps its shape and place, and only the layer's strength differs.
    const keys = makeKeys('red', {
      opacity: [
        [0, 0.5],
        [10, 1],
      ],
      x: [
        [8, 0],
        [10, 80],
      ],
    })
    const film = await openTestRenderer(makeComposition([red], { keyframes: [keys] }))
    open.push(film)
    // Counts the writes of pixel data to canvases and still performs them, since a spy calls
    // through. It has to be in place before the first frame is drawn.
    const feathered = vi.spyOn(OffscreenCanvasRenderingContext2D.prototype, 'putImageData')
    const alphaAt = async (frame: number, x: number) => (await film.pixelsAt(frame, [x, 90]))[0]![3]
    await alphaAt(0, 80)
    const once = feathered.mock.calls.length
    for (const frame of [1, 2, 3, 4]) await alphaAt(frame, 80)
    // Four more frames may together add only as many writes as the first frame did; drawing anew
    // on each would give five times `once`.
    expect(feathered.mock.calls.length).toBe(2 * once)
    // Halfway to frame 10 the opacity is 0.75, and 0.75 * 255 is about 191. The mask still ends at
    // x = 160, so 200 is empty.
    expect([await alphaAt(5, 80), await alphaAt(5, 200)]).toEqual([expect.closeTo(191, -0.5), 0])
    // By now the layer has moved 80 px to the right and its mask with it, to x from 80 to 240.
    expect(await alphaAt(10, 200)).toBe(255)
  })
})

describe('a mask layer', () => {
  // A width of 160 centred 80 px left of the middle covers the left half of the frame, on a track
  // above the red layer on V1.
  const mask = (fields: object) =>
    makeSolid('mask', '#ffffff', {
      trackId: 'V2',
      isMask: true,
      transform: { x: -80, width: 160 },
      ...fields,
    })
  const red = (trackId: string, fields = {}) => makeSolid(trackId, '#ff0000', { trackId, ...fields })

  it.each<[string, object, number[]]>([
    ['clips', {}, [255, 0]],
    ['clips all but itself', { maskInvert: true }, [0, 255]],
    ['lets a share through', { maskType: 'alpha', maskOpacity: 40 }, [102, 0]],
  ])('%s', async (_, fields, expected) => {
    const reds = await redsOf(
      [red('V1'), mask(fields)],
      [
        [80, 90],
        [240, 90],
      ],
    )
    expect(reds).toEqual(expected.map((value) => expect.closeTo(value, -0.5)))
  })

  it('lies where its corner pin and the keys of its path leave it', async () => {
    const corner = { x: 160, y: 0 }
    // Each corner moves 160 px to the right, the mask's own width, which puts it over the right
    // half without touching its transform.
    const corners = { topLeft: corner, topRight: corner, bottomRight: corner, bottomLeft: corner }
    const pinned = mask({ cornerPin: { ...corners, referenceWidth: 160, referenceHeight: 180 } })
    const pathVertices = [vertex(0, 0), vertex(1, 0), vertex(1, 1), vertex(0, 1)]
    const drawn = mask({ shapeType: 'path', pathVertices })
    // Each vertex gets a key at frame 0 that adds 1 to its x. One share is the mask's width of 160
    // px, so the path ends up over the right half too.
    const lanes = pathVertices.map(({ position: [x] }, at) => [`pathVertex:${at}:positionX`, [[0, x + 1]]])
    const keyframes = [makeKeys('mask', Object.fromEntries(lanes))]
    const places: [number, number][] = [
      [80, 90],
      [240, 90],
    ]
    expect(await redsOf([red('V1'), pinned], places)).toEqual([0, 255])
    expect(await redsOf([red('V1'), drawn], places, { keyframes })).toEqual([0, 255])
  })

  it('is soft as an alpha mask alone, and leaves its own track and those above it', async () => {
    // Ten pixels on either side of the mask's edge at x = 160.
    const row = rowAt(90, 150, 170)
    const softness = async (maskType: string) =>
      (await redsOf([red('V1'), mask({ maskType, maskFeather: 10 })], row)).filter(
        (value) => value > 5 && value < 250,
      )
    expect((await softness('alpha')).length).toBeGreaterThan(15)
    expect(await softness('clip')).toEqual([])
    // Covers the right half, which the mask on the same track does not. If the mask cut its own
    // track, the point (240, 20) would turn black, as the layer on V3 only reaches from y = 70 to
    // 110.
    const beside = red('V2', { transform: { x: 80, width: 160 } })
    expect(
      await redsOf(
        [mask({}), beside, red('V3', { transform: { height: 40 } })],
        [
          [240, 20],
          [240, 90],
        ],
      ),
    ).toEqual([255, 255])
  })
})

describe('pictures', () => {
  const picture = async () => {
    const canvas = new OffscreenCanvas(600, 400)
    const context = canvas.getContext('2d')!
    context.fillStyle = '#ff0000'
    context.fillRect(0, 0, 600, 400)
    return URL.createObjectURL(await canvas.convertToBlob())
  }

  it('have clean edges when they are turned', async () => {
    const transform = { width: 150, height: 100, rotation: 8 }
    const photo = makeSolid('photo', '', { type: 'image', src: await picture(), transform })
    const reds = await redsOf([photo], rowAt(90, 60, 260))
    // Pixels that are neither empty nor full; the row crosses two edges, so at most about two
    // belong to each.
    const partial = reds.filter((red) => red > 2 && red < 253)
    expect(partial.length).toBeLessThanOrEqual(4)
    // The row crosses the picture at 8 degrees.
    const width = reds.reduce((sum, red) => sum + red / 255, 0)
    // A partly covered pixel counts by its share, so the sum is the length of the cut: 150 / cos
    // 8°, about 151.5 px.
    expect(Math.abs(width - 150 / Math.cos((8 * Math.PI) / 180))).toBeLessThan(0.6)
  })

  it('fail a strict render when they are missing, which gives every canvas back', async () => {
    // On the prototype, so that the pools made inside the renderer are counted as well.
    const acquire = vi.spyOn(CanvasPool.prototype, 'acquire')
    const release = vi.spyOn(CanvasPool.prototype, 'release')
    const missing = makeSolid('photo', '', { type: 'image', src: 'blob:gone', masks: [band(0, 1)] })
    await expect(redsOf([missing], [[0, 0]])).rejects.toThrow(
      'An image could not be decoded for visual evidence.',
    )
    const returned = new Set(release.mock.calls.map(([canvas]) => canvas))
    // What remains are canvases that were taken and never handed back, matched by identity.
    expect(acquire.mock.results.filter(({ value }) => !returned.has(value.canvas))).toEqual([])
  })
})

describe('groups', () => {
  const group = (groupStyle: object, fields: Record<string, unknown> = {}) =>
    makeSolid('group', '', {
      type: 'controller',
      controllerKind: 'group',
      trackId: 'V9',
      groupStyle,
      ...fields,
    })
  const member = (id: string, fillColor: string, fields: Record<string, unknown> = {}) => {
    // The same reference for child and parent, so the parent link by itself shifts nothing.
    const still = { x: 0, y: 0, width: 320, height: 180, rotation: 0, opacity: 1 }
    const transformParent = {
      parentItemId: 'group',
      childLocalReference: still,
      childWorldReference: still,
      parentReference: still,
    }
    return makeSolid(id, fillColor, { trackId: id, transformParent, ...fields })
  }

  it('fade as one picture when they composite as one', async () => {
    const items = [member('V1', '#ff0000'), member('V2', '#00ff00', { transform: { width: 160, x: -80 } })]
    // Green hides red on the left, so red is 0 there. Faded one by one, the red layer would shine
    // through the half green one.
    const reds = await redsOf(
      [...items, group({ compositeAsOne: true }, { transform: { opacity: 0.5 } })],
      [
        [80, 90],
        [240, 90],
      ],
    )
    expect(reds).toEqual([0, expect.closeTo(128, -0.5)])
  })

  it('keep blend modes and masks to themselves', async () => {
    const lit = member('V2', '#ff0000', { blendMode: 'multiply' })
    const mask = member('V3', '#ffffff', { isMask: true, transform: { width: 160, x: -80 } })
    const below = makeSolid('below', '#ff0000', { trackId: 'V01', transform: { height: 60, y: -60 } })
    const items = [below, lit, mask, group({ compositeAsOne: true })]
    // Alone in its group the layer has nothing to multiply with.
    expect(
      await redsOf(items, [
        [80, 120],
        [240, 120],
        [240, 20],
      ]),
    ).toEqual([255, 0, 255])
  })

  it('cut off what lies outside their rounded box, inside its border', async () => {
    // Centred, the box spans x from 60 to 260 and y from 40 to 140, and its border takes the inner
    // 10 px.
    const box = { width: 200, height: 100 }
    const style = { clipContent: true, cornerRadii: [40, 0, 0, 0], strokeColor: '#000000', strokeWidth: 10 }
    const items = [member('V1', '#ff0000'), group(style, { transform: box, trackId: 'V01' })]
    // (65, 90) and (255, 90) lie in the border. (75, 55) is about 35 px from the centre (100, 80)
    // of the rounded corner, between 30 and 40, so also in the border; (245, 125) is red because
    // its corner is square.
    const reds = await redsOf(items, [
      [160, 90],
      [65, 90],
      [75, 90],
      [75, 55],
      [255, 90],
      [245, 125],
    ])
    expect(reds).toEqual([255, 0, 255, 0, 0, 255])
  })
})

it('tells the pixels that a layer keeps to', async () => {
  const claims: { id: string; spill: number }[] = []
  const items = [
    makeSolid('star', '#ff0000', {
      shapeType: 'star',
      strokeColor: '#ffffff',
      strokeWidth: 12,
      transform: { width: 80, height: 80, rotation: 30, x: 40 },
    }),
    makeSolid('copies', '#ff0000', {
      trackId: 'V2',
      shapeRepeater: { copies: 4, positionX: 30, rotation: 12 },
      transform: { width: 40, height: 40, x: -60, flipHorizontal: true },
    }),
  ]
  observeLayerInk((layer, bounds) => {
    if (!bounds) return
    const context = layer.getContext('2d')!
    // Wipes the claimed rectangle, so whatever is left was drawn outside the claim.
    context.clearRect(bounds.x, bounds.y, bounds.width, bounds.height)
    const { data } = context.getImageData(0, 0, layer.width, layer.height)
    claims.push({ id: `${claims.length}`, spill: data.filter((value) => value > 0).length })
  })
  try {
    await redsOf(items, [[0, 0]])
  } finally {
    // The observer is shared by the module and would otherwise hear the layers of later tests.
    observeLayerInk(null)
  }
  // Two entries also prove that both layers named bounds, since a null claim adds none.
  expect(claims.map(({ spill }) => spill)).toEqual([0, 0])
})

it('draws a layer alone, upright in its own box', async () => {
  // Rotation, offset, opacity and a fade at its very first frame must all leave no trace in the
  // result.
  const transform = { x: 90, width: 80, height: 40, rotation: 90, opacity: 0.2 }
  const ellipse = makeSolid('ellipse', '#ff0000', { shapeType: 'ellipse', transform, from: 10, fadeIn: 1 })
  const canvas = { width: 320, height: 180, fps: 30 }
  const picture = await renderLayerAlone(ellipse, 10, canvas, new AbortController().signal)
  expect([picture!.width, picture!.height]).toEqual([80, 40])
  // The ellipse has half axes of 40 and 20 px: (4, 20) lies just inside its left end, (4, 4)
  // outside its curve.
  expect([pixelAt(picture!, 40, 20), pixelAt(picture!, 4, 20)[3], pixelAt(picture!, 4, 4)[3]]).toEqual([
    [255, 0, 0, 255],
    255,
    0,
  ])
  await expect(renderLayerAlone(ellipse, 10, canvas, AbortSignal.abort())).rejects.toThrow('aborted')
})
