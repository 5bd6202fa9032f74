/*
 * Draws one frame of many small timelines by several routes and checks that the pictures agree.
 * Each case in the table becomes a composition, and its frame `AT` from the digest route serves as
 * the reference. The preview, stills of the whole and of a one-frame part, and a frame read back
 * from an encoded file are then compared with it. The media are made while the module loads,
 * because the table needs their URLs before any hook runs. The ports have to be filled before the
 * first render.
 */
import { ALL_FORMATS, BlobSource, CanvasSink, Input } from 'mediabunny'
import { beforeAll, expect, it } from 'vitest'
import { canvasAudio } from '@/audio/mixdown/canvas-audio'
import type { Composition, ItemKeyframes, TimelineItem, Transition } from '@/document/records'
import { defaultCaptionStyle } from '@/document/values/caption-box'
import { registerBuiltInEffects } from '@/effects/catalogue'
import { convertTimelineToComposition } from '@/media/export/export-composition'
import { exportPorts } from '@/media/export/ports'
import { renderComposition } from '@/media/export/render-composition'
import { makeSlidingSquare } from '@/media/frames/lottie-fixture'
import { makeTestPicture, makeTestVideo } from '@/media/media-fixture'
import type { ExportComposition, GraphicFrame, GraphicFrameRequest } from '@/media/records'
import { bindHeadlessStorage } from '@/media/workers/headless-storage'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import { renderPorts } from '../ports'
import {
  FRAME,
  makeComposition,
  makeCompoundClip,
  makeKeys,
  makeNested,
  makeSolid,
  makeTransition,
} from './frame-fixture'
import { createCompositionRenderer } from './orchestrator'
import { blocksOf, largestDifference, pixelsOf } from './picture-fixture'
import { renderFrameDigests, renderStillImage } from './stills'

/**
 * What one case adds to the timeline that the test builds around it.
 */
interface Film {
  layers: TimelineItem[]
  /** Nothing lies below them. */
  isBare?: boolean
  /**
   * A list left out here is absent from the case, so the empty default of the test stays in place.
   */
  transitions?: Transition[]
  keyframes?: ItemKeyframes[]
  compositions?: Composition[]
}

/**
 * Lies between the keys at 0 and 40 and before the cut at 25, so layers with keys are caught on
 * their way and a wrong frame number changes the picture.
 */
const AT = 21
/** Levels of 255. */
const MOST_ENCODING_LOSS = 10
/**
 * 60 frames at 30 per second make a scene of two seconds.
 */
const SCENE = { ...FRAME, fps: 30, durationFrames: 60 }
/**
 * Fills the frame without a shift or turn. The grouped layer uses it for all three of its
 * references, so they cannot disagree with each other.
 */
const still = { x: 0, y: 0, ...FRAME, rotation: 0, opacity: 1 }
/**
 * Spread first into a layer, so later fields win. A later `transform` replaces this one as a
 * whole: a case that gives its own width and height loses the turn of 10 degrees unless it repeats
 * it.
 */
const upper = { trackId: 'V2', transform: { width: 200, height: 120, rotation: 10 } }

/**
 * Two seconds of film, 60 frames at 30 per second, which is what the video case states as its
 * source duration and rate.
 */
const film = await makeTestVideo({ width: 160, height: 90, fps: 30, frames: 60, format: 'mp4' })
const animation = new File([JSON.stringify(makeSlidingSquare())], 'animation.json')
const files = [film, await makeTestPicture(160, 90), animation]
/**
 * The names follow the order of `files`; adding a file in the middle would hand the layers the
 * wrong sources.
 */
const [filmSrc, photoSrc, animationSrc] = files.map((file) => {
  const src = URL.createObjectURL(file)
  // Ties the URL to its file in the registry, so code that holds only the `src` of a layer can get
  // at the file itself.
  ObjectUrlRegistry.register(src, file)
  return src
})

/**
 * Gives the `effects` field of a layer, ready to be spread into it. The type doubles as the id,
 * which is unique as long as a layer carries one effect.
 */
const effect = (gpuEffectType: string, params: object) => ({
  effects: [{ id: gpuEffectType, effect: { type: 'gpu-effect', gpuEffectType, params } }],
})

/**
 * The first entry of each pair fills the `%s` in the test name. Order has no meaning here, since
 * each case builds its own compositions.
 */
const FILMS: [string, Film][] = [
  ['a shape that moves', { layers: [makeSolid('a', '#e05030', upper)], keyframes: [wayOf('a')] }],
  [
    'a title',
    {
      layers: [
        makeSolid('a', '', { ...upper, type: 'text', text: 'Harbour', fontSize: 48, color: '#ffee88' }),
      ],
    },
  ],
  [
    'half transparent shapes on nothing',
    {
      layers: [
        makeSolid('a', '#e05030', { transform: { width: 200, height: 120, opacity: 0.5 } }),
        makeSolid('b', '#50c080', { ...upper, transform: { width: 120, height: 160, opacity: 0.6 } }),
      ],
      isBare: true,
    },
  ],
  ['a photo', { layers: [makeSolid('a', '', { ...upper, type: 'image', src: photoSrc })] }],
  [
    'a video',
    {
      layers: [
        makeSolid('a', '', {
          ...upper,
          type: 'video',
          src: filmSrc,
          sourceStart: 6,
          sourceDuration: 60,
          sourceFps: 30,
        }),
      ],
    },
  ],
  [
    'a Lottie animation',
    {
      layers: [
        makeSolid('a', '', {
          ...upper,
          type: 'lottie',
          src: animationSrc,
          sourceWidth: 100,
          sourceHeight: 100,
          frameRate: 30,
          totalFrames: 60,
        }),
      ],
    },
  ],
  [
    'captions',
    {
      layers: [
        makeSolid('a', '', {
          ...defaultCaptionStyle(FRAME.width, FRAME.height),
          trackId: 'V2',
          type: 'subtitle',
          source: { type: 'transcript' },
          cues: [{ id: 'cue', startSeconds: 0, endSeconds: 2, text: 'Out of the harbour' }],
        }),
      ],
    },
  ],
  [
    'a track matte',
    {
      layers: [
        makeSolid('a', '#e05030', { ...upper, trackMatte: { itemId: 'm', mode: 'alpha' } }),
        makeSolid('m', '#ffffff', {
          trackId: 'V3',
          shapeType: 'circle',
          transform: { width: 90, height: 90 },
        }),
      ],
    },
  ],
  [
    'a group drawn as one',
    {
      layers: [
        makeSolid('a', '#e05030', {
          ...upper,
          transformParent: {
            parentItemId: 'g',
            childLocalReference: still,
            childWorldReference: still,
            parentReference: still,
          },
        }),
        makeSolid('g', '', {
          type: 'controller',
          controllerKind: 'group',
          trackId: 'V3',
          groupStyle: { compositeAsOne: true },
          transform: { opacity: 0.5 },
        }),
      ],
    },
  ],
  ['a tapered stroke', { layers: [tapered()] }],
  [
    'effects that blur',
    { layers: [makeSolid('a', '#e05030', { ...upper, ...effect('gpu-gaussian-blur', {}) })] },
  ],
  [
    'an effect that glows',
    { layers: [makeSolid('a', '#e05030', { ...upper, ...effect('gpu-glow', { radius: 4 }) })] },
  ],
  [
    'soft and sharp styles on a layer that moves',
    {
      layers: [
        makeSolid('a', '#e05030', {
          ...upper,
          layerStyles: {
            outerGlow: { color: '#ffee88', opacity: 0.9, size: 30, spread: 0 },
            stroke: { color: '#ffffff', size: 6, position: 'outside' },
          },
        }),
      ],
      keyframes: [wayOf('a')],
    },
  ],
  [
    'motion blur along a straight way',
    { layers: [makeSolid('a', '#e05030', { ...upper, motionBlur: true })], keyframes: [wayOf('a')] },
  ],
  [
    'motion blur of a photo that slides in',
    {
      layers: [
        makeSolid('a', '', {
          trackId: 'V2',
          transform: { width: 200, height: 120 },
          type: 'image',
          src: photoSrc,
          motionBlur: true,
        }),
      ],
      keyframes: [
        makeKeys('a', {
          x: [
            [0, -280],
            [40, -20],
          ],
          y: [
            [0, -90],
            [40, 10],
          ],
        }),
      ],
    },
  ],
  [
    'motion blur of a turn',
    {
      layers: [makeSolid('a', '#e05030', { ...upper, motionBlur: true })],
      keyframes: [
        makeKeys('a', {
          rotation: [
            [0, 0],
            [40, 400],
          ],
        }),
      ],
    },
  ],
  ['effects that move', { layers: [makeSolid('a', '#e05030', { ...upper, ...effect('gpu-grain', {}) })] }],
  [
    'an adjustment layer',
    {
      layers: [
        makeSolid('a', '#e05030', upper),
        makeSolid('b', '', { type: 'adjustment', trackId: 'V3', ...effect('gpu-hue-shift', { shift: 0.3 }) }),
      ],
    },
  ],
  ['a blend mode', { layers: [makeSolid('a', '#e05030', { ...upper, blendMode: 'overlay' })] }],
  ['a 3D layer', { layers: [makeSolid('a', '#e05030', { ...upper, threeD: { rotationY: 40 } })] }],
  [
    'a solid shape',
    {
      layers: [
        makeSolid('a', '#e05030', {
          ...upper,
          threeD: true,
          extrusion: { depth: 40 },
          transform: { width: 120, height: 90, rotationY: 40 },
        }),
      ],
    },
  ],
  [
    'a 3D model',
    {
      layers: [
        makeSolid('a', '', {
          ...upper,
          type: 'model',
          threeD: true,
          source: { kind: 'primitive', shape: 'box' },
          transform: { width: 90, height: 90, depth: 90, rotationX: 30, rotationY: 40 },
        }),
      ],
    },
  ],
  [
    'a graphic made of code',
    { layers: [makeSolid('a', '', { ...upper, type: 'graphic', values: {}, scene: SCENE })] },
  ],
  [
    'a compound clip',
    {
      layers: [makeCompoundClip('a', 'inner', upper)],
      compositions: [makeNested('inner', [makeSolid('in', '#50c080', { transform: { width: 90 } })])],
    },
  ],
  [
    'a transition',
    {
      layers: [
        makeSolid('a', '#e05030', { trackId: 'V2', durationInFrames: 25 }),
        makeSolid('b', '#50c080', { trackId: 'V2', from: 25, durationInFrames: 35 }),
      ],
      transitions: [makeTransition('a', 'b', { trackId: 'V2', presentation: 'clockWipe' })],
    },
  ],
]

// The cases look up their effects by type, and the renderers reach some of their parts through
// ports, so both must be in place before the first case runs.
beforeAll(() => {
  registerBuiltInEffects()
  Object.assign(exportPorts, { createCompositionRenderer, canvasAudio })
  // Stands in for whatever runs a graphic's code, so that case depends only on which frame number
  // each route asks for.
  renderPorts.getGraphicFrame = drawScene
})

// Inside the callback `film` is the case without `isBare`, and hides the video file of the same
// name above.
it.each(FILMS)(
  'shows %s alike in preview, film, part, file and still',
  async (_name, { isBare, ...film }) => {
    // A bare case gets no ground, so its half transparent parts keep their alpha and the routes
    // are compared on that as well.
    const layers = isBare ? film.layers : [makeSolid('ground', '#204878'), ...film.layers]
    // The case is spread last, so its transitions, keyframes and compositions replace the empty
    // lists. Tracks come from the same layers as `items`; the two must describe the same clips.
    const timeline = {
      ...FRAME,
      fps: 30,
      items: layers,
      tracks: makeComposition(layers).tracks,
      markers: [],
      transitions: [],
      keyframes: [],
      compositions: [],
      ...film,
    }
    const whole = convertTimelineToComposition(timeline)
    // One frame long, from 21 up to but not including 22, so frame 21 of the whole is frame 0
    // here. Keys, sound and media have to be shifted by the in point for the pictures to agree.
    const part = convertTimelineToComposition({ ...timeline, inPoint: AT, outPoint: AT + 1 })
    // Names no mode, unlike the preview request below. Its picture is the reference for all later
    // comparisons.
    const { png } = await renderFrameDigests({ composition: whole, frames: [AT], pngFrames: [AT] })
    const filmed = await pixelsOf(png.get(AT)!)
    // Guards against routes that agree on an empty picture. The ground #204878 alone gives four
    // values, 32, 72, 120 and an alpha of 255, so a fifth shows that something else was drawn.
    expect(new Set(filmed).size).toBeGreaterThan(4)
    // Differs from the reference request in its mode alone.
    const request = { composition: whole, frames: [AT], pngFrames: [AT], mode: 'preview' } as const
    const preview = await renderFrameDigests(request)
    // A preview at rest draws films on a canvas, which covers the corners of a turned one a little differently.
    const tolerance = layers.some(({ type }) => type === 'video') ? 32 : 1
    // The limit holds for the worst place in the picture, not for an average; one level leaves
    // room for rounding.
    expect(largestDifference(await pixelsOf(preview.png.get(AT)!), filmed)).toBeLessThanOrEqual(tolerance)
    // The same moment reached in two ways: as frame 21 of the whole and as frame 0 of the part.
    for (const [composition, frame] of [
      [whole, AT],
      [part, 0],
    ] as const) {
      // Hides the transform called `still` above; here it is the encoded picture.
      const still = await renderStillImage({ composition, frame, ...FRAME, format: 'image/png' })
      expect(largestDifference(await pixelsOf(still), filmed)).toBeLessThanOrEqual(1)
    }
    // Encoding to VP9 loses detail, so blocks are compared in place of single pixels, and under a
    // wider limit than the other routes.
    const loss = largestDifference(blocksOf(await pixelsOf(await encodedFrame(part))), blocksOf(filmed))
    expect(loss).toBeLessThan(MOST_ENCODING_LOSS)
  },
)

/** The first frame of the film as players read it. */
async function encodedFrame(composition: ExportComposition): Promise<HTMLCanvasElement | OffscreenCanvas> {
  // Runs a full export of the one-frame part. Captions are burnt in because only the picture is
  // read back, and the high bitrate keeps the loss from encoding small.
  const { blob } = await renderComposition({
    settings: {
      mode: 'video',
      codec: 'vp9',
      audioCodec: 'aac',
      container: 'mp4',
      quality: 'high',
      resolution: FRAME,
      fps: 30,
      videoBitrate: 20_000_000,
      audioBitrate: 192_000,
      subtitleMode: 'burn',
      colorSpace: 'srgb',
    },
    composition,
    // The export reports progress and can be cancelled; neither matters here, so the callback is
    // empty and the signal never fires.
    onProgress() {},
    signal: new AbortController().signal,
    scope: bindHeadlessStorage('same-picture-test'),
  })
  // Reads the finished file back through a demuxer and decoder, so the container and the codec are
  // part of what is tested.
  const input = new Input({ formats: ALL_FORMATS, source: new BlobSource(blob) })
  const sink = new CanvasSink((await input.getPrimaryVideoTrack())!)
  // The argument is a time in seconds. The part starts at `AT`, so time 0 holds the frame to
  // compare.
  return (await sink.getCanvas(0))!.canvas
}

/** Another picture at each frame of the scene. */
async function drawScene({ frame }: GraphicFrameRequest): Promise<GraphicFrame> {
  // A fresh canvas for each call, as `transferToImageBitmap` takes the pixels away from it.
  const canvas = new OffscreenCanvas(FRAME.width, FRAME.height)
  const context = canvas.getContext('2d')!
  // Both hue and place follow the frame: frame 21 gives hue 189 and a left edge at 84, frame 0
  // gives hue 0 and a left edge at 0. A route that asks for the wrong frame cannot match.
  context.fillStyle = `hsl(${frame * 9} 80% 60%)`
  context.fillRect(frame * 4, 40, 120, 80)
  return { image: canvas.transferToImageBitmap(), ...FRAME }
}

/**
 * Moves a layer 160 pixels to the right over 40 frames, passing the middle about halfway, near the
 * frame that is compared.
 */
function wayOf(itemId: string): ItemKeyframes {
  return makeKeys(itemId, {
    x: [
      [0, -80],
      [40, 80],
    ],
  })
}

/**
 * The fill is off, so the narrowing outline is all there is to see and a difference in the taper
 * cannot hide behind it.
 */
function tapered(): TimelineItem {
  const stroke = { strokeColor: '#ffffff', strokeWidth: 14, taperEndLength: 80, taperEndWidth: 10 }
  return makeSolid('a', '', { ...upper, ...stroke, shapeType: 'star', points: 5, fillEnabled: false })
}
