/*
 * Checks which steps are planned for a frame, and in what order, without rendering them.
 * drawnLayers builds the outer and the inner composition, opens the stack at frame 0 and turns the
 * steps into short texts that the tests compare. They cover pictures that hide what lies below,
 * collapsed clips that split into runs, and holes cut before a layer. The built-in effects are
 * registered once, before the first test.
 */
import { beforeAll, expect, it } from 'vitest'
import type { TimelineItem } from '@/document/records'
import { registerBuiltInEffects } from '@/effects/catalogue'
import { testRenderContext } from '../layers/layer-fixture'
import { FRAME, makeComposition, makeCompoundClip, makeSolid } from './frame-fixture'
import { planFrameSteps } from './frame-steps'
import { openCompositionStack } from './layer-stack'
import { buildCompositionRenderData } from './nested-compositions'

beforeAll(registerBuiltInEffects)

/** What is drawn, the lowest first; collapsed clips with the layers of each run. */
async function drawnLayers(
  items: TimelineItem[],
  { isOpaque = true, inner = [] }: { isOpaque?: boolean; inner?: TimelineItem[] } = {},
): Promise<string[]> {
  // The steps are planned but not drawn, so an empty object can stand for the bitmap; the size and
  // `isOpaque` are given beside it.
  const still = { source: {} as ImageBitmap, ...FRAME, isOpaque }
  const { rctx } = testRenderContext(items, { pictures: { photo: { still } } })
  const subCompRenderData = new Map([['inner', buildCompositionRenderData(makeComposition(inner), 'export')]])
  const data = buildCompositionRenderData(makeComposition(items), 'export')
  const steps = await planFrameSteps(openCompositionStack(data, 0, FRAME, { ...rctx, subCompRenderData }))
  return steps.map((step) => {
    if (step.type === 'transition') return 'transition'
    if (step.type === 'scene3d') return `scene of ${step.run.members.map(({ id }) => id).join(' ')}`
    if (step.type === 'knockout') return `hole of ${step.item.id}`
    if (step.type === 'frosted') return `blur behind ${step.item.id}`
    // A collapsed clip reads as its id, the layers of the run and the blend mode unless that is
    // normal, as in `clip three multiply`.
    return [step.item.id, ...(step.collapsedLayers ?? []), step.blendMode === 'normal' ? '' : step.blendMode]
      .filter(Boolean)
      .join(' ')
  })
}

const effect = (gpuEffectType: string) => ({
  id: 'e',
  effect: { type: 'gpu-effect', gpuEffectType, params: {} },
})

const corner = { x: 0, y: 0 }
/**
 * Pins are offsets from the corners: all at 0 leave the picture where it is, while an x of 9 pulls
 * a corner away from the edge.
 */
const pins = { topLeft: corner, topRight: corner, bottomRight: corner, bottomLeft: corner }
const mask = {
  id: 'm',
  mode: 'add',
  path: [
    [0, 0],
    [1, 0],
    [0, 1],
  ].map((position) => ({ position, inHandle: [0, 0], outHandle: [0, 0] })),
}

// The last two columns tell whether the picture's pixels are opaque and whether it hides the layer
// below. Half a turn lays a rectangle back onto itself, so it still covers the frame.
it.each<[string, Record<string, unknown>, boolean, boolean]>([
  ['an opaque picture over the frame', {}, true, true],
  ['one turned upside down', { transform: { rotation: 180 } }, true, true],
  ['one that only changes its colours', { effects: [effect('gpu-saturation')] }, true, true],
  ['one with transparent pixels', {}, false, false],
  ['one that fades', { fadeIn: 1 }, true, false],
  ['one that leaves two pixels free', { transform: { width: 316, height: 178 } }, true, false],
  ['one that is blurred', { effects: [effect('gpu-gaussian-blur')] }, true, true],
  ['one that an effect moves', { effects: [effect('gpu-transform')] }, true, false],
  ['one with a mask of its own', { masks: [mask] }, true, false],
  ['one whose mask is switched off', { masks: [{ ...mask, enabled: false }] }, true, true],
  ['one whose corner is pinned elsewhere', { cornerPin: { ...pins, topLeft: { x: 9, y: 0 } } }, true, false],
  ['one whose corners are pinned where they were', { cornerPin: pins }, true, true],
  ['one that blends', { blendMode: 'screen' }, true, false],
])('draws nothing below %s only where it hides all', async (_, fields, isOpaque, hides) => {
  const photo = makeSolid('photo', '', { type: 'image', trackId: 'V2', ...fields })
  // The solid on V3 hides nothing by itself, or `below` would be missing in all cases. The first
  // name therefore depends on the photo alone.
  const [lowest] = await drawnLayers(
    [makeSolid('below', '#fff'), photo, makeSolid('above', '#fff', { trackId: 'V3' })],
    { isOpaque },
  )
  expect(lowest === 'below').toBe(!hides)
})

it('lets the layers of a collapsed clip blend with what lies below the clip', async () => {
  const inner = ['one', 'two', 'three', 'four'].map((id, at) =>
    makeSolid(id, '#fff', { trackId: `V${at}`, ...(id === 'three' && { blendMode: 'multiply' }) }),
  )
  const clip = (fields = {}) =>
    makeCompoundClip('clip', 'inner', { collapseTransformations: true, ...fields })
  // `three` multiplies and so needs a step of its own, which splits its normal neighbours into a
  // run before and a run after it.
  expect(await drawnLayers([clip()], { inner })).toEqual(['clip one two', 'clip three multiply', 'clip four'])
  // A clip with a blend mode of its own stays in one piece, as does one whose layers all blend
  // normally.
  expect(await drawnLayers([clip({ blendMode: 'screen' })], { inner })).toEqual(['clip screen'])
  expect(await drawnLayers([clip()], { inner: inner.slice(0, 2) })).toEqual(['clip'])
})

it('cuts a hole before a layer that knocks out, and leaves out what has no picture', async () => {
  const knockout = makeSolid('title', '#fff', { layerStyles: { knockout: 'shallow' } })
  // The type serves as the id too, so a layer that slipped through would show up by its kind.
  const others = ['adjustment', 'camera', 'controller'].map((type) => makeSolid(type, '', { type }))
  expect(await drawnLayers([knockout, ...others])).toEqual(['hole of title', 'title'])
})
