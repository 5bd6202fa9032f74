/*
 * Checks how layers in space cover, cut, light and blur each other by reading a few pixels of a
 * rendered frame. Most tests build solids, cards or models, add the shared camera, and let
 * `colorsAt` turn the chosen pixels into a string of letters. Each renderer opened goes into a
 * shared list that is emptied after the test. Places are in pixels of the frame, whose middle is
 * at 160, 90, while the `x` and `y` of a layer count from that middle.
 */
import { afterEach, beforeAll, expect, it } from 'vitest'
import { encodeGlb } from '@/assets/glb'
import type { TimelineItem } from '@/document/records'
import { registerBuiltInEffects } from '@/effects/catalogue'
import type { ExportComposition } from '@/media/records'
import {
  greenPanorama,
  makeComposition,
  makeCompoundClip,
  makeKeys,
  makeNested,
  makeSolid,
} from './frame-fixture'
import type { RenderOptions } from './orchestrator'
import { openTestRenderer, type TestRenderer } from './renderer-fixture'

/**
 * Kept outside the tests so that a renderer is disposed of even when an expectation throws.
 */
const open: TestRenderer[] = []

beforeAll(registerBuiltInEffects)

afterEach(() => {
  // `splice(0)` empties the list while handing over its entries, so no renderer is disposed of
  // twice.
  for (const { orchestrator } of open.splice(0)) orchestrator.dispose()
})

/** `R`, `G` and `B` where such a layer shows, `.` over white. */
async function colorsAt(
  items: readonly TimelineItem[],
  places: readonly [x: number, y: number][],
  fields: Partial<ExportComposition> = {},
  options: RenderOptions = {},
): Promise<string> {
  // Lies on the lowest track, so a place that no tested layer covers reads as white and gives `.`.
  const below = makeSolid('below', '#ffffff', { trackId: 'V0' })
  const renderer = await openTestRenderer(makeComposition([below, ...items], fields), options)
  open.push(renderer)
  const pixels = await renderer.pixelsAt(0, ...places)
  return pixels
    .map(([red, green, blue]) => {
      // White needs all three channels above 200, which tolerates slight shading. Yellow, 255,
      // 255, 0, is therefore not white.
      if (Math.min(red, green, blue) > 200) return '.'
      // Red must beat both others, and green must beat blue; ties fall through to `B`. Yellow
      // gives `G`, and so black gives `B` as well.
      return red > Math.max(green, blue) ? 'R' : green > blue ? 'G' : 'B'
    })
    .join('')
}

/**
 * The id is also the track, so `V1` lies under `V2` in track order. `transform` comes after
 * `fields`, so a transform has to be passed as the third argument.
 */
const card = (id: string, color: string, transform = {}, fields = {}) =>
  makeSolid(id, color, {
    trackId: id,
    threeD: true,
    ...fields,
    transform: { width: 160, height: 100, ...transform },
  })
/**
 * Stands 400 in front of the picture plane with a zoom of 400, so a layer at `z` 0 keeps its size,
 * 400 / 400 = 1, and its pixels can be worked out by hand.
 */
const camera = makeSolid('camera', '', {
  type: 'camera',
  trackId: 'V8',
  camera: { kind: 'one-node', zoom: 400 },
  transform: { x: 0, y: 0, z: -400 },
})
/**
 * Sixty pixels to the left and right of the middle, inside a card of 160 even when it is turned by
 * 40 degrees.
 */
const middle: [number, number][] = [
  [100, 90],
  [220, 90],
]

// Runs once by the route the renderer picks and once with the 3D engine forced; both have to give
// the same picture.
it.each([false, true])(
  'draws planes that cut through each other, by the 3D engine: %s',
  async (force3dRoute) => {
    // Turned in opposite ways, each card is nearer on one side. Drawing one wholly over the other
    // would give the same letter twice.
    const cards = [card('V1', '#ff0000', { rotationY: 40 }), card('V2', '#0000ff', { rotationY: -40 })]
    expect(await colorsAt([...cards, camera], middle, {}, { force3dRoute })).toBe('RB')
  },
)

it('keeps the effects of a layer that turns through the picture plane', async () => {
  const effects = [
    { id: 'i', enabled: true, effect: { type: 'gpu-effect', gpuEffectType: 'gpu-invert', params: {} } },
  ]
  // Inverted yellow is blue, `B`. Were the effect dropped, the yellow itself would read as `G`.
  const turned = (rotationY: number) => card('V1', '#ffff00', { rotationY }, { effects })
  // At 0 degrees the card lies in the picture plane; at 10 it leaves it. The effect must survive
  // the change.
  expect(await colorsAt([turned(0)], [[160, 90]])).toBe('B')
  expect(await colorsAt([turned(10)], [[160, 90]])).toBe('B')
})

it('blurs a layer neither with the time before it is there nor with another camera', async () => {
  // The layer and the main camera both begin at frame 10, the frame that is read, so any blur
  // sample from before it would find neither.
  const from = { from: 10, durationInFrames: 20 }
  const moving = card('V1', '#ff0000', {}, { ...from, motionBlur: true })
  const keyframes = [
    makeKeys('V1', {
      x: [
        [0, 0],
        [10, 40],
      ],
    }),
  ]
  // Another camera, far to the side, for the frames 0 to 9. A sample taken from its time would
  // show the layer somewhere else.
  const aside = {
    ...camera,
    id: 'aside',
    durationInFrames: 10,
    transform: { x: 400, y: 0, z: -400 },
  } as TimelineItem
  const fields = { keyframes, motionBlur: { shutterAngle: 180 } }
  const renderer = await openTestRenderer(
    makeComposition(
      [makeSolid('below', '#0000ff', { trackId: 'V0' }), moving, aside, { ...camera, ...from }],
      fields,
    ),
  )
  open.push(renderer)
  // Exact colours are compared because a single stray sample would already mix red and blue. The
  // card covers 80 to 240 across, so 10 lies well outside it.
  expect(await renderer.pixelsAt(10, [160, 90], [10, 90])).toEqual([
    [255, 0, 0, 255],
    [0, 0, 255, 255],
  ])
})

it('paints two bodies of one shape in their own colours before the surroundings of the scene', async () => {
  // Both boxes share shape and size and differ in colour and place alone, so a mix-up between them
  // shows in the letters.
  const box = (id: string, color: string, x: number) =>
    makeSolid(id, '', {
      type: 'model',
      trackId: id,
      threeD: true,
      source: { kind: 'primitive', shape: 'box' },
      model: { surface: { color, roughness: 1 } },
      transform: { width: 60, height: 60, depth: 60, x },
    })
  const flat = makeSolid('flat', '#0000ff', { trackId: 'V2', transform: { width: 20, height: 20, y: -70 } })
  // In order: the left box at 160 - 60, the right box at 160 + 60, the flat square at 90 - 70 from
  // the top, and a corner that only the surroundings reach.
  const places: [number, number][] = [
    [100, 90],
    [220, 90],
    [160, 20],
    [10, 10],
  ]
  const scene3d = {
    environment: { source: { kind: 'asset', mediaId: 'sky' }, background: 'visible' },
  } as const
  const sceneAssets = new Map([['sky', URL.createObjectURL(greenPanorama())]])
  const boxes = [box('V1', '#ff0000', -60), flat, box('V3', '#0000ff', 60)]
  // The corner reads `G` and not `.`, so the panorama covers the white layer below, yet none of
  // the bodies or the flat layer.
  expect(await colorsAt([...boxes, camera], places, { scene3d, sceneAssets })).toBe('RBBG')
})

it('lets a nearer layer cover a higher one, unless a flat layer lies between them', async () => {
  // Lowest track but nearest to the camera, at a distance of 350. It shows 160 × 400 / 350, about
  // 183 pixels wide, and so covers 160 but not 40.
  const near = card('V1', '#ff0000', { z: -50 })
  const far = card('V3', '#0000ff', { z: 50, width: 300 })
  const places: [number, number][] = [
    [160, 90],
    [40, 90],
  ]
  // With no flat layer between them, depth decides: near wins in the middle, and the wider far
  // card shows beside it.
  expect(await colorsAt([near, far, camera], places)).toBe('RB')
  // Small and off both places, so it changes the outcome only by splitting the cards into two
  // scenes, which are then stacked by track.
  const flat = makeSolid('flat', '#00ff00', { trackId: 'V2', transform: { width: 20, height: 20, y: -70 } })
  expect(await colorsAt([near, flat, far, camera], places)).toBe('BB')
})

it('lights a body, and cuts the scene by the masks above it', async () => {
  const box = makeSolid('box', '', {
    type: 'model',
    trackId: 'V1',
    threeD: true,
    source: { kind: 'primitive', shape: 'box' },
    model: { surface: { color: '#00ff00' } },
    transform: { width: 100, height: 100, depth: 100 },
  })
  // Centred at 160 + 80 and 160 wide, it spans 160 to 320: the place at 180 lies inside, the one
  // at 140 outside.
  const mask = makeSolid('mask', '#fff', { trackId: 'V2', isMask: true, transform: { width: 160, x: 80 } })
  const places: [number, number][] = [
    [140, 90],
    [180, 90],
  ]
  expect(await colorsAt([box, camera], places)).toBe('GG')
  // Without anything below, the masked part shows the white frame.
  expect(await colorsAt([box, mask, camera], places, { backgroundColor: '#ffffff' })).toBe('.G')
})

it('draws a body by itself where it blends, or cuts another layer', async () => {
  const box = (fields: object) =>
    makeSolid('box', '', {
      type: 'model',
      trackId: 'V2',
      threeD: true,
      source: { kind: 'primitive', shape: 'box' },
      model: { surface: { color: '#ff0000' } },
      transform: { width: 100, height: 100, depth: 100, rotationY: 30 },
      ...fields,
    })
  const places: [number, number][] = [
    [160, 90],
    [30, 90],
  ]
  // Red multiplied with the white below stays red, and the place beside the box stays white.
  expect(await colorsAt([box({ blendMode: 'multiply' }), camera], places)).toBe('R.')
  const film = makeSolid('film', '#0000ff', { trackId: 'V1', trackMatte: { itemId: 'box', mode: 'alpha' } })
  // The box lends its alpha only. `R` in the middle would mean that it was drawn as a layer too.
  expect(await colorsAt([film, box({}), camera], places)).toBe('B.')
})

it('shows a composition upright on the screen of a model', async () => {
  const half = (id: string, color: string, y: number) =>
    makeSolid(id, color, { trackId: id, transform: { width: 320, height: 90, y } })
  // Red above and blue below, so an upside-down picture would give `BR`.
  const inner = makeNested('inner', [half('V1', '#ff0000', -45), half('V2', '#0000ff', 45)])
  const phone = makeSolid('phone', '', {
    type: 'model',
    trackId: 'V2',
    threeD: true,
    mediaId: 'phone',
    source: { kind: 'gltf', mediaId: 'phone' },
    model: { materials: { Glass: { baseColorFrom: 'clip' } } },
    transform: { width: 100, height: 100, depth: 100 },
  })
  // Small, turned and in a corner on purpose: the screen has to show the composition itself,
  // without the place or turn of its clip.
  const aside = { width: 32, height: 18, x: -140, y: -80, rotation: 90 }
  const clip = makeCompoundClip('clip', 'inner', { trackId: 'V1', transform: aside })
  const places: [number, number][] = [
    [160, 65],
    [160, 115],
  ]
  const phoneUrl = URL.createObjectURL(new Blob([screenGlb() as BlobPart]))
  const fields = {
    compositionById: new Map([['inner', inner]]),
    sceneAssets: new Map([['phone', phoneUrl]]),
  }
  expect(await colorsAt([clip, phone, camera], places, fields)).toBe('RB')
})

it('draws a scene inside a nested composition, whose clip may stand in another one', async () => {
  const inner = makeNested('inner', [
    card('V1', '#ff0000', { rotationY: 40 }),
    card('V2', '#0000ff', { rotationY: -40 }),
  ])
  const fields = { compositionById: new Map([['inner', inner]]) }
  // Here the clip is flat and there is no camera inside or outside.
  expect(await colorsAt([makeCompoundClip('clip', 'inner', { trackId: 'V1' })], middle, fields)).toBe('RB')
  // Half a turn shows the nested picture from behind, so left and right change places and `RB`
  // becomes `BR`.
  const turned = { width: 320, height: 180, rotationY: 180 }
  const clip = makeCompoundClip('clip', 'inner', { trackId: 'V1', threeD: true, transform: turned })
  expect(await colorsAt([clip, camera], middle, fields)).toBe('BR')
})

it('gives letters a body: turned to the side they still show', async () => {
  // A quarter turn puts the red face edge-on, so what remains visible is the green side of the
  // body.
  const letter = makeSolid('letter', '', {
    type: 'text',
    trackId: 'V1',
    threeD: true,
    text: 'I',
    fontFamily: 'Inter',
    fontWeight: 900,
    fontSize: 120,
    color: '#ff0000',
    textAlign: 'center',
    verticalAlign: 'middle',
    extrusion: { depth: 60, sideColor: '#00ff00' },
    transform: { width: 160, height: 160, rotationY: 90 },
  })
  const places: [number, number][] = [
    [130, 90],
    [190, 90],
  ]
  // One hit is enough, since the body need not reach both places.
  expect(await colorsAt([letter, camera], places)).toContain('G')
})

/** A square of black glass that faces the viewer, its picture the right way up. */
function screenGlb(): Uint8Array {
  // Four corners of three floats, 48 bytes, clockwise from the top left.
  const corners = new Float32Array([-1, 1, 0, 1, 1, 0, 1, -1, 0, -1, -1, 0])
  // In the same order as the corners. In glTF the picture's origin is its top left, so the top
  // corners get 0 as their second value.
  const places = new Float32Array([0, 0, 1, 0, 1, 1, 0, 1])
  // Both triangles run counterclockwise as seen by the viewer, which glTF takes as the front.
  const indices = new Uint16Array([0, 3, 2, 0, 2, 1])
  // 48 bytes of corners, 32 of picture places and 12 of indices. The offsets below and the buffer
  // views must change together with these sizes.
  const bin = new Uint8Array(92)
  bin.set(new Uint8Array(corners.buffer))
  bin.set(new Uint8Array(places.buffer), 48)
  bin.set(new Uint8Array(indices.buffer), 80)
  const attributes = { POSITION: 0, TEXCOORD_0: 1 }
  // Black of its own, so red on the screen can come only from the clip.
  const glass = { name: 'Glass', pbrMetallicRoughness: { baseColorFactor: [0, 0, 0, 1], metallicFactor: 0 } }
  return encodeGlb(
    {
      asset: { version: '2.0' },
      buffers: [{ byteLength: 92 }],
      bufferViews: [
        { buffer: 0, byteLength: 48 },
        { buffer: 0, byteOffset: 48, byteLength: 32 },
        { buffer: 0, byteOffset: 80, byteLength: 12 },
      ],
      accessors: [
        { bufferView: 0, componentType: 5126, count: 4, type: 'VEC3', min: [-1, -1, 0], max: [1, 1, 0] },
        { bufferView: 1, componentType: 5126, count: 4, type: 'VEC2' },
        { bufferView: 2, componentType: 5123, count: 6, type: 'SCALAR' },
      ],
      materials: [glass],
      meshes: [{ primitives: [{ attributes, indices: 2, material: 0 }] }],
      nodes: [{ mesh: 0 }],
      scenes: [{ nodes: [0] }],
    },
    bin,
  )
}
