/*
 * Renders a small composition and checks layer styles by the colours found along one column of
 * pixels. columnOf opens a renderer, reads five places and turns them into a five-letter string,
 * so each case states its whole expected picture in one word. The renderers collect in a list that
 * the tests share and that is emptied after each of them.
 */
import { afterEach, expect, it } from 'vitest'
import type { LayerStyles } from '@/document/records'
import { makeComposition, makeSolid } from '../frame/frame-fixture'
import { openTestRenderer, type TestRenderer } from '../frame/renderer-fixture'

const open: TestRenderer[] = []

afterEach(() => {
  // splice(0) empties the list as it hands the renderers over, so none is disposed twice.
  for (const { orchestrator } of open.splice(0)) orchestrator.dispose()
})

const black = { color: '#000000', opacity: 1, size: 0, spread: 0, distance: 20, angle: 90 }

/** A red box of 100 × 60 px in the middle of a white frame, read on the way down from its centre. */
async function columnOf(
  layerStyles: LayerStyles,
  { colorBlending = 'linear', turns = 1, ...fields }: Record<string, unknown> = {},
): Promise<string> {
  // A transform passed in `fields` replaces this one whole, so it has to bring its own width and
  // height.
  const box = makeSolid('box', '#ff0000', {
    trackId: 'V2',
    layerStyles,
    transform: { width: 100, height: 60 },
    ...fields,
  })
  const renderer = await openTestRenderer(
    makeComposition([makeSolid('below', '#ffffff'), box], {
      colorBlending: colorBlending as 'linear' | 'srgb',
    }),
  )
  open.push(renderer)
  // The box spans y 60 to 120: two places lie in it, three lie 5, 15 and 25 px below it, away from
  // blended edge pixels. A shadow moved down by 20 px ends at 140, so 125 and 135 are black and
  // 145 stays white.
  const places = [90, 115, 125, 135, 145].map((y): [number, number] => [160, y])
  let pixels = await renderer.pixelsAt(0, ...places)
  // Only the last reading is returned, so with three turns the string shows what a repeated render
  // of the same frame gives.
  for (let turn = 1; turn < Number(turns); turn++) pixels = await renderer.pixelsAt(0, ...places)
  const letters = { '255,0,0': 'R', '0,0,0': 'K', '255,255,255': '.', '0,0,255': 'B' } as Record<
    string,
    string
  >
  // A colour outside the table is spelled out in numbers, so a failed comparison shows what was
  // there.
  return pixels.map(([r, g, b]) => letters[`${r},${g},${b}`] ?? `(${r} ${g} ${b})`).join('')
}

it.each<[string, LayerStyles, string]>([
  ['a shadow falls away from the light', { dropShadow: black }, 'RRKK.'],
  ['one from below falls upward', { dropShadow: { ...black, angle: 270 } }, 'RR...'],
  ['a stroke lies around the layer', { stroke: { color: '#0000ff', size: 10 } }, 'RRB..'],
  ['or within it', { stroke: { color: '#0000ff', size: 10, position: 'inside' } }, 'RB...'],
  ['a faded fill leaves the stroke', { fillOpacity: 0, stroke: { color: '#0000ff', size: 10 } }, '..B..'],
  ['and no shadow behind it', { fillOpacity: 0, dropShadow: black }, '..KK.'],
  ['unless that is asked for', { fillOpacity: 0, dropShadow: { ...black, knocksOut: false } }, 'KKKK.'],
  ['an overlay covers the layer alone', { colorOverlay: { color: '#0000ff' } }, 'BB...'],
  ['a style that is off draws nothing', { dropShadow: { ...black, enabled: false } }, 'RR...'],
])('%s', async (_, styles, expected) => {
  expect(await columnOf(styles)).toBe(expected)
  // Channels of 0 and 255 have the same value in linear light and in sRGB, so both settings must
  // give the same string.
  expect(await columnOf(styles, { colorBlending: 'srgb' })).toBe(expected)
})

it('keeps the light where it is when the layer turns, and looks the same from the cache', async () => {
  const transform = { width: 60, height: 60, rotation: 90 }
  expect(await columnOf({ dropShadow: black }, { transform, turns: 3 })).toBe('RRKK.')
})
