/*
 * Times the drawing of a preview frame whose upper layer carries nothing, an effect, a mask, layer
 * styles or all of these, first as one clip and then as two in a dissolve. For each row of ROADS,
 * `openFrames` builds a composition with its own renderer and returns a function that draws the
 * next frame at each call. Two benches share that function: one stops when the frame call is done,
 * the other also waits for the GPU's queue. The photo is made once at load and is the source of
 * every image layer.
 */
import { bench, describe } from 'vitest'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import { registerBuiltInEffects } from '@/effects/catalogue'
import { requestCachedDevice } from '@/gpu/device'
import { makeComposition, makeKeys, makeSolid, makeTransition } from '@/render/frame/frame-fixture'
import { openTestRenderer } from '@/render/frame/renderer-fixture'

registerBuiltInEffects()

/** Small enough for a GPU that is only software. */
const SIZE = { width: 640, height: 360 }

const photo = await makePhoto()
const grade = {
  id: 'grade',
  effect: { type: 'gpu-effect', gpuEffectType: 'gpu-saturation', params: { amount: 1.3 } },
}
const oval = [
  [0.5, 0],
  [1, 0.5],
  [0.5, 1],
  [0, 0.5],
].map(([x, y]) => ({ position: [x, y], inHandle: [0, 0], outHandle: [0, 0] }))
const shadow = { color: '#000000', opacity: 0.6, size: 10, spread: 0, distance: 4, angle: 90 }
const bevel = {
  style: 'inner',
  technique: 'smooth',
  direction: 'up',
  depth: 100,
  size: 4,
  soften: 1,
  angle: 120,
  altitude: 30,
  highlightColor: '#ffffff',
  highlightOpacity: 0.75,
  highlightMode: 'screen',
  shadowColor: '#000000',
  shadowOpacity: 0.75,
  shadowMode: 'multiply',
}

/** A photo behind one that moves, which carries what each row names. */
const ROADS: Record<string, Record<string, unknown>> = {
  'a photo': {},
  'with an effect': { effects: [grade] },
  'with a mask': { masks: [{ path: oval, feather: 0 }] },
  'with a shadow and a bevel': { layerStyles: { dropShadow: shadow, bevel } },
  'with all of them': {
    effects: [grade],
    masks: [{ path: oval, feather: 0 }],
    layerStyles: { dropShadow: shadow, bevel },
  },
}

async function openFrames(fields: Record<string, unknown>, joined: boolean) {
  const box = { width: 400, height: 225 }
  // `more` comes last, so that the times of a joined clip win over the fields of the row.
  const layer = (id: string, more = {}) =>
    makeSolid(id, '', {
      type: 'image',
      src: photo,
      mediaId: 'photo',
      trackId: 'V2',
      transform: box,
      ...fields,
      ...more,
    })
  const layers: TimelineItem[] = joined
    ? [layer('left', { durationInFrames: 30 }), layer('right', { from: 30, durationInFrames: 30 })]
    : [layer('left')]
  // A layer that moves gives the renderer something new to draw from frame to frame.
  const keyframes: ItemKeyframes[] = layers.map(({ id }) =>
    makeKeys(id, {
      x: [
        [0, -60],
        [60, 60],
      ],
    }),
  )
  const behind = makeSolid('behind', '', { type: 'image', src: photo, mediaId: 'photo', transform: SIZE })
  const composition = makeComposition([behind, ...layers], {
    ...SIZE,
    keyframes,
    transitions: joined
      ? [makeTransition('left', 'right', { trackId: 'V2', presentation: 'dissolve', durationInFrames: 40 })]
      : [],
  })
  const { orchestrator } = await openTestRenderer(composition, { mode: 'preview' })
  let step = 0
  // Draws frames 11 to 48 and then starts again: call 39 has step 38, and 38 % 38 is 0. Each lies
  // less than 20 frames, half the dissolve, from the right clip's start at 30.
  return () => orchestrator.renderFrame(11 + (step++ % 38))
}

for (const joined of [false, true]) {
  describe(`640 × 360, ${joined ? 'two clips in a dissolve' : 'one clip'}`, async () => {
    const device = await requestCachedDevice()
    for (const [name, fields] of Object.entries(ROADS)) {
      const drawFrame = await openFrames(fields, joined)
      // With a time of 0 the counts alone decide: two runs to warm up, then four that are timed.
      const options = { iterations: 4, time: 0, warmupIterations: 2, warmupTime: 0 }
      // What the page itself is busy with, then also what the GPU has left to do.
      bench(`${name}: script`, drawFrame, {
        ...options,
        // Work that the bench before left on the GPU could otherwise slow the first frames.
        setup: () => device?.queue.onSubmittedWorkDone(),
      })
      bench(
        `${name}: until the GPU is done`,
        async () => {
          await drawFrame()
          // Asked after the frame, since the promise covers what was submitted up to the call.
          // Without a device there is nothing to wait for.
          await device?.queue.onSubmittedWorkDone()
        },
        options,
      )
    }
  })
}

/** Soft colours with fine detail, as a file that the renderer has to decode. */
async function makePhoto(): Promise<string> {
  const canvas = new OffscreenCanvas(SIZE.width, SIZE.height)
  const context = canvas.getContext('2d')!
  const sky = context.createLinearGradient(0, 0, SIZE.width, SIZE.height)
  sky.addColorStop(0, '#f4b860')
  sky.addColorStop(1, '#274060')
  context.fillStyle = sky
  context.fillRect(0, 0, SIZE.width, SIZE.height)
  for (let at = 0; at < 400; at++) {
    // The factors spread the 400 specks: number 10 has hue 70 and stands at 970 % 640 = 330 and
    // 610 % 360 = 250.
    context.fillStyle = `hsl(${at * 7} 60% 50% / 0.5)`
    context.fillRect((at * 97) % SIZE.width, (at * 61) % SIZE.height, 13, 4)
  }
  return URL.createObjectURL(await canvas.convertToBlob())
}
