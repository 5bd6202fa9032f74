/*
 * Runs extruded text through the glyph outliner and the solid builder together. The cases cover
 * closed meshes, the flat fallback for a character without a glyph, and letters that join the
 * parts only once their entrance has begun.
 */
import { expect, it } from 'vitest'
import { makeLayer } from '@/animation/values/layer-fixture'
import type { TextItem } from '@/document/records'
import { outlineTextGlyphs } from '@/text/drawing/outlines'
import { checkLayerSolids } from './solid-checks'
import { textSolidParts } from './solid-parts'

const size = { width: 360, height: 240 }
const START = { relativeFrame: 0, fps: 30, durationInFrames: 100 }

const textLayer = (fields: object) =>
  makeLayer('text', size, {
    type: 'text',
    threeD: true,
    color: '#ffffff',
    fontSize: 60,
    extrusion: { depth: 20 },
    ...fields,
  }) as TextItem

it('makes closed solids of letters', async () => {
  // The shape outliner can be a stub, as text never calls it. Four different characters make four
  // geometry keys, hence four checks.
  const checks = await checkLayerSolids(textLayer({ text: 'B&g8' }), undefined, 30, () => [])
  expect(checks).toHaveLength(4)
  for (const check of checks as object[]) {
    expect(check).toMatchObject({ openEdges: 0, nonManifoldEdges: 0, misorientedEdges: 0 })
  }
  const { notices } = await textSolidParts(
    ...([textLayer({ text: 'a漢' }), size, { depth: 20 }, outlineTextGlyphs, START, 60_000] as const),
  )
  // One missing character flattens the whole text, so the 'a' gets no solid either.
  expect(notices).toEqual([{ code: 'missing_glyphs', flat: true, characters: '漢' }])
})

it('lets the letters enter one by one', async () => {
  const entrance = { presetId: 'typewriter', durationFrames: 1, staggerFrames: 10, intensity: 1, seed: 0 }
  const item = textLayer({
    text: 'four',
    textMotion: { in: { ...entrance, order: 'forward', easing: 'linear', unit: 'character' } },
  })
  const lettersAt = async (relativeFrame: number) => {
    const frame = { ...START, relativeFrame }
    return (await textSolidParts(item, size, { depth: 20 }, outlineTextGlyphs, frame, 60_000)).parts.length
  }
  // The letters start at frames 0, 10, 20 and 30. At frame 15 two have entered, at frame 60 all
  // four.
  expect([await lettersAt(15), await lettersAt(60)]).toEqual([2, 4])
})
