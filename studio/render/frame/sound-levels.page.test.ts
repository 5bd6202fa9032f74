/*
 * Checks that layers follow the measured sound, by reading the alpha of a white layer at a quiet
 * and at a loud frame. One test covers a nested timeline in both modes, the other edits a preview.
 */
import { expect, it } from 'vitest'
import { loadExpressionEngine } from '@/animation/drivers/expressions'
import { soundClip } from '@/audio/mixdown/mix-fixture'
import { sine } from '@/audio/signals-fixture'
import type { ItemKeyframes } from '@/document/records'
import type { ExportComposition } from '@/media/records'
import { makeComposition, makeCompoundClip, makeNested, makeSolid } from './frame-fixture'
import { openTestRenderer } from './renderer-fixture'

/**
 * No layer lies below it, so alpha 0 means hidden and 255 fully shown.
 */
const light = makeSolid('light', '#ffffff', { trackId: 'V2' })
/** Half a second of quiet, then of a loud tone. */
const beat = soundClip('beat', Float32Array.of(...new Float32Array(24_000), ...sine(440, -3, 0.5)))
/** Shows the layer only while it is loud. */
const pulse: ItemKeyframes = {
  itemId: 'light',
  properties: [],
  behaviours: [
    {
      id: 'pulse',
      type: 'audio',
      enabled: true,
      targetProperty: 'opacity',
      source: 'mix',
      band: 'full',
      lowDb: -60,
      highDb: -20,
      min: -1,
      max: 0,
      attack: 0,
      release: 0,
    },
  ],
}
/**
 * Shared by the edits below, so only the sound or the keys differ between them.
 */
const driven: Partial<ExportComposition> = { colorBlending: 'srgb', keyframes: [pulse] }

it.each(['export', 'preview'] as const)('moves layers by the sound around them (%s)', async (mode) => {
  // Sound, layer and behaviour all sit inside the nested composition, so its own tracks must be
  // measured.
  const inner = makeNested('inner', [light, beat], { keyframes: [pulse] })
  const { orchestrator, pixelsAt } = await openTestRenderer(
    makeComposition([makeCompoundClip('clip', 'inner')], { compositionById: new Map([['inner', inner]]) }),
    { mode },
  )
  // Frame 5 falls in the quiet half, frame 25 in the loud one.
  expect((await pixelsAt(5, [160, 90]))[0]![3]).toBe(0)
  expect((await pixelsAt(25, [160, 90]))[0]![3]).toBe(255)
  orchestrator.dispose()
})

it('hears an edit in the preview, and gives expressions the level', async () => {
  // Has to be loaded before a renderer evaluates the expression.
  await loadExpressionEngine()
  const { orchestrator, pixelsAt } = await openTestRenderer(makeComposition([light, beat], driven), {
    mode: 'preview',
  })
  const isLit = async () => (await pixelsAt(25, [160, 90]))[0]![3] === 255
  expect(await isLit()).toBe(true)
  // Lowers the tone from -3 to about -63 dB, under `lowDb`, so the layer goes dark.
  orchestrator.replaceComposition(makeComposition([light, { ...beat, volume: -60 }], driven))
  expect(await isLit()).toBe(false)

  const expression = { type: 'expression', targetProperty: 'opacity', enabled: true } as const
  // Reads the level of the clip by its id.
  const source = 'audioLevel("beat") > -20 ? 1 : 0'
  const reading = { itemId: 'light', properties: [], expressions: [{ ...expression, source }] }
  orchestrator.replaceComposition(makeComposition([light, beat], { ...driven, keyframes: [reading] }))
  expect(await isLit()).toBe(true)
  expect((await pixelsAt(5, [160, 90]))[0]![3]).toBe(0)
  orchestrator.dispose()
})
