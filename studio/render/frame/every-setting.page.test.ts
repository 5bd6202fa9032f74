/*
 * Draws one frame of a layer with one setting after the other and compares the ways to show it.
 * For each kind of layer, an export renderer on an ordinary canvas gives the reference; the
 * preview and an export in memory have to come close to it. Where a setting visibly changes the
 * picture, smart copy has to refuse the film, as copied packets would not show it. Differences are
 * gathered by name and checked at the end, so one run lists them all.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { context2D } from '@/base/canvas-pool'
import { gpuEffectRegistry } from '@/document/core/effect-registry'
import type { ItemTransform, Mask, PictureFields, TimelineItem } from '@/document/records'
import { registerBuiltInEffects, tileParams } from '@/effects/catalogue'
import { exportPorts } from '@/media/export/ports'
import { planSmartCopy } from '@/media/export/smart-copy'
import { framePorts } from '@/media/frames/ports'
import { mattesOfItem, receiveMattes } from '@/media/frames/stored-mattes'
import { makeTestVideo } from '@/media/media-fixture'
import type { ExportComposition, RenderSettings } from '@/media/records'
import { encodeMatteChunk, storedResultId } from '@/storage/workspace/vision-format'
import { ensureAsciiMonospaceFontLoaded } from '@/text/fonts/ascii-face'
import { makeComposition, makeKeys, makeNested, makeSolid } from './frame-fixture'
import { createCompositionRenderer, type RenderOrchestrator } from './orchestrator'
import { blocksOf, largestDifference, pixelsOf } from './picture-fixture'
import { makeTaker } from './renderer-fixture'

/** Small, as hundreds of pictures are drawn. */
const SIZE = { width: 160, height: 90 }
/**
 * At 30 frames a second this is 0.7 seconds into the film.
 */
const AT = 21
const FPS = 30
/** Levels of 255. Sorted pixels change places for a single one. */
const MOST_LOSS = { preview: 8, export: 12 }
/**
 * A setting counts as visible when it moves the picture by more than this from the untouched one.
 */
const SEEN = 6
/** Hundreds of pictures each. */
const MOST_MS = 120_000

/**
 * Made while the module loads, since `KINDS` needs its address and the tests are listed from
 * `KINDS`.
 */
const film = await makeTestVideo({ ...SIZE, fps: FPS, frames: 60, format: 'mp4', draw: drawColors })
const still = new OffscreenCanvas(SIZE.width, SIZE.height)
// The photo shows what the film shows at the tested frame, so both kinds start from nearly the
// same picture.
drawColors(context2D(still), AT)
const photo = {
  type: 'image',
  src: URL.createObjectURL(await still.convertToBlob({ type: 'image/jpeg' })),
  mediaId: 'photo',
}

/**
 * The transform may be partial because `makeLayer` lays it over a full-frame one.
 */
type Changes = Partial<Omit<TimelineItem, 'type' | 'transform'>> & { transform?: Partial<ItemTransform> }

const KINDS = {
  film: {
    type: 'video',
    src: URL.createObjectURL(film),
    mediaId: 'film',
    sourceStart: 0,
    sourceDuration: 60,
    sourceFps: FPS,
  },
  photo,
  title: { type: 'text', text: 'Harbour', fontSize: 36, color: '#ffee88' },
  'compound clip': { type: 'composition', compositionId: 'inner', sourceStart: 0 },
}
type Kind = keyof typeof KINDS

const corner = { x: 0, y: 0 }
const eye = { cx: 40, cy: 30, rx: 20, ry: 15, angle: 0, px: 50, py: 35 }
const glow = { color: '#40ff80', opacity: 0.8, size: 20, spread: 10 }
const shadow = { ...glow, color: '#c00000', distance: 8, angle: 120 }
const vertices: [number, number][] = [
  [0.1, 0.1],
  [0.8, 0.2],
  [0.5, 0.9],
]
const mask: Mask = {
  id: 'mask',
  mode: 'add',
  path: vertices.map((position) => ({ position, inHandle: [0, 0], outHandle: [0, 0] })),
}

/** What any picture may carry. */
const FIELDS: Required<PictureFields> = {
  threeD: true,
  motionBlur: true,
  collapseTransformations: true,
  fadeIn: 1,
  fadeOut: 1.8,
  crop: { left: 0.3, softness: 0.2 },
  cornerPin: {
    ...{ topLeft: { x: 30, y: 15 }, topRight: corner, bottomRight: corner, bottomLeft: corner },
    ...{ referenceWidth: SIZE.width, referenceHeight: SIZE.height },
  },
  masks: [mask],
  trackMatte: { itemId: 'matte', mode: 'alpha' },
  occlusion: { mode: 'behind' },
  layerStyles: { colorOverlay: { color: '#4080ff', opacity: 0.6 } },
  puppet: { pins: [0.2, 0.8].map((x) => ({ id: `${x}`, x, y: 0.5 })) },
  material: { ambient: 1 },
  extrusion: { depth: 20 },
  perCharacter3D: true,
  depth: { mode: 'fog' },
  stabilization: {
    ...{ strength: 100, mode: 'locked', crop: 'none', mediaId: 'film', fps: FPS },
    ...{ sourceWidth: SIZE.width, sourceHeight: SIZE.height },
    path: Array.from({ length: 60 }, (_, frame) => ({ frame, x: frame, y: 0, angle: 0, scale: 1 })),
  },
  eyeContact: {
    ...{ sourceWidth: SIZE.width, sourceHeight: SIZE.height, strength: 100 },
    samples: Array.from({ length: 30 }, (_, at) => ({
      t: at / 10,
      eyes: [eye, { ...eye, cx: 120, px: 110 }],
    })),
  },
}

/**
 * `Required` makes the type check ask for a value here as soon as the transform gains a field, so
 * a new one can't go untested; `FIELDS` does the same for pictures.
 */
const PLACES: Required<Omit<ItemTransform, 'sourceWarp'>> = {
  ...{ x: 20, y: -15, width: 100, height: 50, rotation: 20, opacity: 0.5, layerScale: 0.7 },
  ...{ cornerRadius: 25, skew: 20, skewAxis: 30, anchorX: 10, anchorY: 10 },
  ...{ flipHorizontal: true, flipVertical: true, aspectRatioLocked: true },
  ...{ z: 100, depth: 20, anchorZ: 50, rotationX: 40, rotationY: 40 },
  ...{ orientationX: 30, orientationY: 30, orientationZ: 30 },
  ...{ pointOfInterestX: 30, pointOfInterestY: 30, pointOfInterestZ: 30 },
}
/**
 * Matches `z`, names that end in `Z` such as `anchorZ`, the turns around X and Y and all
 * orientations, but not the plain `rotation`. These are tested with `threeD` on, as a flat layer
 * has no depth to turn or move in.
 */
const ACTS_IN_3D = /^z$|Z$|^rotation[XY]$|^orientation/

/**
 * Each entry changes one thing on an otherwise plain layer, so a difference can be put down to its
 * name.
 */
const SETTINGS: [name: string, Changes][] = [
  ...Object.entries(FIELDS).map(([field, value]): [string, Changes] => [field, { [field]: value }]),
  ...Object.entries(PLACES).map(([field, value]): [string, Changes] => [
    field,
    { transform: { [field]: value }, ...(ACTS_IN_3D.test(field) && { threeD: true }) },
  ]),
  ['blendMode', { blendMode: 'multiply' }],
  [
    'styles around it',
    { layerStyles: { dropShadow: shadow, outerGlow: glow, stroke: { color: '#ffffff' } } },
  ],
  ['subjectMatte', { subjectMatte: { kind: 'person', cutOut: true } }],
]

const renderers: RenderOrchestrator[] = []

// Effects have to be registered before a test runs, because `effectsFor` reads the registry inside
// the test.
beforeAll(async () => {
  registerBuiltInEffects()
  await ensureAsciiMonospaceFontLoaded()
  framePorts.mediaAlpha = () => undefined
  // Answers that there is no sound, so that whether a film can be copied depends on its picture.
  Object.assign(exportPorts.canvasAudio, {
    getAudioPacketPassthroughPlan: () => null,
    hasCompositionAudio: async () => false,
  })
  await receiveVision()
})

afterAll(() => {
  for (const renderer of renderers) renderer.dispose()
})

it.each(Object.keys(KINDS) as Kind[])(
  'shows all that can be set on a %s alike in preview, look, export and copy',
  { timeout: MOST_MS },
  async (kind) => {
    const plain = filmOf(kind)
    // The reference also goes through export mode; what sets it apart from the `export` road is
    // the canvas and how the picture is taken from it.
    const look = await openRoad(plain, 'export')
    const roads = {
      preview: await openRoad(plain, 'preview'),
      export: await openRoad(plain, 'export', true),
    }
    const untouched = await look(plain)
    const differing: string[] = []
    for (const [name, changes] of [...SETTINGS, ...effectsFor(kind)]) {
      const state = filmOf(kind, changes)
      const seen = await look(state)
      for (const road of ['preview', 'export'] as const) {
        // Both roads are measured against the reference and not against each other, each with its
        // own limit.
        const loss = largestDifference(await roads[road](state), seen)
        if (loss > MOST_LOSS[road]) differing.push(`${name}: ${road} by ${loss}`)
      }
      const isSeen = largestDifference(seen, untouched) > SEEN
      // Copying is asked about only for visible changes. A setting that alters nothing at this
      // frame may be copied without harm to the picture.
      if (isSeen && (await canCopy(state))) differing.push(`${name}: copied without it`)
    }
    expect(differing).toEqual([])
  },
)

/** All that films take without a canvas, also on top of each other field; the other effects are shared out. */
function effectsFor(kind: Kind): [string, Changes][] {
  const kinds = Object.keys(KINDS)
  // Effects are dealt out in turn over the four kinds: number 5 goes to the photo, as 5 % 4 is 1.
  // The film takes its own share and the quick ones of the others too, so a quick number 5 is
  // tested on both.
  const alone = [...gpuEffectRegistry.values()].flatMap((definition, at): [string, Changes][] => {
    const { id, pointwise, keepsCover, category } = definition
    const isQuick = keepsCover || (pointwise && category === 'color')
    if (!(isQuick && kind === 'film') && kinds[at % kinds.length] !== kind) return []
    const effect = { type: 'gpu-effect', gpuEffectType: id, params: tileParams(definition) } as const
    return [[id, { effects: [{ id, effect }] }]]
  })
  if (kind !== 'film') return alone
  // Effect number 0 falls to the film whatever its sort, so there is a first entry once effects
  // are registered. It serves as the grade for all pairs.
  const [, grade] = alone[0]!
  const pairs = SETTINGS.map(([name, changes]): [string, Changes] => [
    `${name} with a grade`,
    { ...changes, ...grade },
  ])
  // The changes of the setting come last and win over the flip: when `x` itself is tested, it is
  // 20 and not 60.
  const flipped = SETTINGS.map(([name, changes]): [string, Changes] => [
    `${name} on a layer that a flip brings into the frame`,
    { ...changes, transform: { x: 60, flipHorizontal: true, ...changes.transform } },
  ])
  return [...alone, ...pairs, ...flipped]
}

function filmOf(kind: Kind, changes: Changes = {}): ExportComposition {
  const layer = makeLayer('layer', { ...KINDS[kind], ...changes })
  // Only 75 of the 160 pixels wide, so that the matte hides part of the layer. It joins the film
  // only when a track matte is set, since it would otherwise lie over the layer as a white block.
  const matte = makeLayer('matte', { fillColor: '#ffffff', trackId: 'V2', transform: { width: 75 } })
  // Some settings show nothing at rest. Motion blur gets a move of 500 pixels in 60 frames, over 8
  // a frame on average, and the puppet gets its pin `0.2` pulled from 0.5 down to 0.8.
  const way = makeKeys('layer', {
    ...(changes.motionBlur && {
      x: [
        [0, -200],
        [60, 300],
      ],
    }),
    ...(changes.puppet && { 'puppetPin:0.2:y': [[0, 0.8]] }),
  })
  const inner = [
    makeLayer('ground', { fillColor: '#d0a040', transform: { width: 80, x: -20 } }),
    makeLayer('picture', { ...photo, trackId: 'V2', transform: { width: 100 } }),
  ]
  return makeComposition(changes.trackMatte ? [layer, matte] : [layer], {
    ...SIZE,
    backgroundColor: '#306090',
    keyframes: [way],
    compositionById: new Map([['inner', makeNested('inner', inner, SIZE)]]),
  })
}

/**
 * Layers fill the frame unless told otherwise: with `width: 100` alone the height stays 90.
 */
function makeLayer(id: string, { transform, ...fields }: Record<string, unknown>): TimelineItem {
  return makeSolid(id, '', { ...fields, transform: { ...SIZE, ...(transform as object) } })
}

/** Draws one state after the other, and answers its squares. */
async function openRoad(
  opened: ExportComposition,
  mode: 'preview' | 'export',
  /** As without a graphics card. */
  isInMemory = false,
): Promise<(state: ExportComposition) => Promise<Uint8ClampedArray>> {
  const canvas = new OffscreenCanvas(SIZE.width, SIZE.height)
  // `willReadFrequently` asks the browser to keep the canvas in main memory.
  const context = context2D(canvas, { willReadFrequently: isInMemory })
  const renderer = await createCompositionRenderer(opened, canvas, context, { mode })
  renderers.push(renderer)
  await renderer.preload()
  return async (state) => {
    let taken: VideoFrame | undefined
    // In memory the picture is handed over as a video frame; on the other roads this stays unset
    // and the canvas is read.
    const taker = makeTaker((frame) => {
      taken = frame
    })
    // One renderer serves all states of its road, so a state that left something behind would show
    // in the next picture.
    renderer.replaceComposition(state)
    await renderer.renderFrame(AT, isInMemory ? taker : undefined)
    const pixels = await pixelsOf(taken ?? canvas)
    // Closed only after its pixels are read, since a closed frame has none; left open, hundreds of
    // them would hold on to their memory.
    taken?.close()
    return blocksOf(pixels)
  }
}

async function canCopy(state: ExportComposition): Promise<boolean> {
  // Size and rate are those of the film, so neither gives a reason to refuse. A plan of `null`
  // means that it can't be copied.
  const settings = { smartCopy: true, colorSpace: 'srgb', codec: 'avc', fps: FPS, resolution: SIZE }
  return (await planSmartCopy(state, settings as RenderSettings)) !== null
}

/** The subject of the film is its left half, which is also nearer. */
async function receiveVision(): Promise<void> {
  const clip = makeLayer('layer', { ...KINDS.film, subjectMatte: { kind: 'person' }, depth: FIELDS.depth })
  const manifest = {
    ...{ start: 0, end: 2, fps: 10, frames: 20, chunkFrames: 20, width: 2, height: 1 },
    ...{ sourceWidth: SIZE.width, sourceHeight: SIZE.height },
  }
  // 20 frames of 2 by 1 pixels make 40 bytes: even places are the left half, 255, and odd ones the
  // right, 0. The tested 0.7 seconds is matte frame 7, bytes 14 and 15.
  const chunk = await encodeMatteChunk(Uint8Array.from({ length: 40 }, (_, at) => (at % 2 ? 0 : 255)))
  const matte = { manifest, chunks: [new Blob([chunk])] }
  // The same matte is stored under each id that the clip asks for, with both subject and depth set
  // on it.
  receiveMattes(new Map(mattesOfItem(clip, FPS).map((place) => [storedResultId(place), matte])))
}

function drawColors(context: OffscreenCanvasRenderingContext2D, frame: number): void {
  const { width, height } = context.canvas
  const colors = context.createLinearGradient(0, 0, width, height)
  // The hues turn by one degree a frame and the square below moves by one pixel: at frame 21 they
  // start at 21 degrees and the square at x = 61. A wrong frame or a flip therefore changes the
  // picture.
  for (const part of [0, 1, 2, 3]) colors.addColorStop(part / 3, `hsl(${part * 80 + frame} 60% 55%)`)
  context.fillStyle = colors
  context.fillRect(0, 0, width, height)
  context.fillStyle = '#f0f0e0'
  context.fillRect(width / 4 + frame, height / 4, 30, 30)
}
