/*
 * Holds the design checks to small tables of layers, with the expected findings in the last
 * column. Layers come from the shared fixture and go straight into the checks, except for media,
 * which first pass through mediaDraws so that the drawn scale is worked out as in a real review.
 */
import { expect, it } from 'vitest'
import type { ItemPatch } from '@/document/core/item-patch'
import { makeLayer, makeView } from '../review-fixture'
import {
  checkBrandColours,
  checkFixedData,
  checkGenericLabels,
  checkMediaResolution,
  mediaDraws,
} from './design-checks'

function shapes(...colors: string[]) {
  return colors.map((fillColor, index) => makeLayer(`layer-${index}`, 'shape', { fillColor }))
}

// The two reds differ in case and in alpha, yet count as one colour on 2 layers. A brand of greys
// has no hue to keep to, so a blue is a stray there; a name that is no hex colour leaves nothing
// to compare with.
it.each<[string, string[], string[], string[]]>([
  ['shades, tints and greys', ['#0055ff'], ['#002a80', '#99bbff', '#808080'], []],
  ['another hue', ['#0055ff'], ['#FF0000', '#ff0000cc'], ['#ff0000 on 2 layers']],
  ['any hue beside greys', ['#111111'], ['#0055ff'], ['#0055ff on one layer']],
  ['a brief that names no colour', ['blue'], ['#ff0000'], []],
])('holds %s against the brand', (_, brand, colors, expected) => {
  const found = checkBrandColours(shapes(...colors), brand)
  expect(found.map(({ message }) => message.split(' is ΔE')[0])).toEqual(expected)
  expect(found.every(({ itemId, message }) => (itemId !== undefined) === message.includes('one layer'))).toBe(
    true,
  )
})

// Four are under the minimum of five, 5 of 20 is a share of 0.25, and 6 of 20 just reaches 0.3.
it.each([
  [4, 6, 0],
  [5, 20, 0],
  [6, 20, 1],
])('finds %d of %d layers without a name of their own', (generic, total, count) => {
  // The space after “Text” shows that labels are trimmed before they are looked up.
  const layers = Array.from({ length: total }, (_, index) =>
    makeLayer(`${index}`, 'text', { label: index < generic ? 'Text ' : `Price ${index}` }),
  )
  expect(checkGenericLabels(layers)).toHaveLength(count)
})

it('asks for a recipe where several numbers count', () => {
  const numbers = ['a', 'b'].map((id) => makeLayer(id, 'text', { textCounter: { value: 3 } }))
  expect(checkFixedData(numbers)).toHaveLength(1)
  const recipe = makeLayer('group', 'controller', { recipe: {} } as ItemPatch)
  expect(checkFixedData([...numbers, recipe])).toEqual([])
})

// A source of 200 px drawn at 320 is scaled 1.6 times and fails as the main picture. The picture
// in the corner is scaled 1.5 times but covers little of the frame, so it warns. The logo is sharp
// at 1 time its size, yet has less than twice the drawn width.
it.each<[string, ItemPatch, string[]]>([
  ['a sharp film', { sourceWidth: 320 }, []],
  ['a soft film', { sourceWidth: 200 }, ['fail upscaled']],
  ['a soft copy behind', { sourceWidth: 200, effects: [blur()] }, []],
  [
    'a film that is zoomed into',
    { sourceWidth: 320, transform: { ...fullFrame(), layerScale: 1.5 } },
    ['fail upscaled'],
  ],
  [
    'a soft picture in a corner',
    { sourceWidth: 40, transform: { ...fullFrame(), width: 60, height: 30 } },
    ['warn upscaled'],
  ],
  ['a small logo', { type: 'image', label: 'Logo', sourceWidth: 320 }, ['warn raster_logo']],
])('judges %s', (_, fields, expected) => {
  const clip = makeLayer('clip', 'video', { transform: fullFrame(), ...fields })
  const found = mediaDraws(makeView([clip])).flatMap(checkMediaResolution)
  expect(found.map(({ severity, code }) => `${severity} ${code}`)).toEqual(expected)
})

function fullFrame() {
  return { x: 0, y: 0, width: 320, height: 180, rotation: 0, opacity: 1 }
}

function blur() {
  return { id: 'b', effect: { type: 'gpu-effect' as const, gpuEffectType: 'gaussian-blur', params: {} } }
}
