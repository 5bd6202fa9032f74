/*
 * Checks gradients, layer styles and fill presets from stored value to result. Raw stops and
 * styles go through their normalizers, which either mend a value, drop a field or reject the
 * whole. Gradient fills are then followed into byte ramps and into the matrix that places a radial
 * gradient, there and back. The last cases cover when a background blur counts as on and what a
 * preset leaves of the old fill.
 */
import { describe, expect, it } from 'vitest'
import type { ItemKeyframes, ShapeItem, TimelineItem } from '../records'
import { normalizeGradientStops } from '../records/shapes'
import { normalizeBevelStyle, normalizeGradientOverlayStyle, readLayerStyles } from '../records/styles'
import {
  applyFillPreset,
  gradientFillOf,
  gradientRamp,
  invertGradientTransform,
  isBackgroundBlurEnabled,
  radialGradientTransform,
} from './paint'

const stop = (position: number, color = '#ff0000', opacity?: number) => ({
  position,
  color,
  ...(opacity !== undefined && { opacity }),
})

// A list with fewer than two usable stops counts as none. Otherwise the stops are sorted,
// positions are held to 0 to 100 and colours are trimmed; an opacity of 1.5 ends as none at all,
// one of -0.2 as 0.
it.each([
  ['no list', 'red', undefined],
  ['one usable stop', [stop(0), stop(50, 'url(x)'), { position: 'a', color: '#000000' }], undefined],
  [
    'stops out of order and range',
    [stop(150, ' #00ff00 ', 1.5), stop(-5, '#ff0000', -0.2)],
    [stop(0, '#ff0000', 0), stop(100, '#00ff00')],
  ],
  [
    'more than 32',
    Array.from({ length: 40 }, (_, at) => stop(at)),
    Array.from({ length: 32 }, (_, at) => stop(at)),
  ],
])('cleans gradient stops: %s', (_, value, stops) => {
  expect(normalizeGradientStops(value)).toEqual(stops)
})

describe('gradients', () => {
  it('fill in their geometry, the focus following the centre', () => {
    const fill = { fillType: 'radial', gradientStops: [stop(0), stop(100, '#0000ff80', 0.5)] } as const
    // The alpha of the second stop is 128 / 255 from the colour times its opacity of 0.5, about
    // 0.251. A radius of 0 comes out as the smallest one allowed.
    expect(gradientFillOf({ ...fill, gradientCenterX: 20, gradientRadius: 0 })).toEqual({
      type: 'radial',
      stops: [
        { offset: 0, rgba: [255, 0, 0, 1] },
        { offset: 1, rgba: [0, 0, 255, expect.closeTo(0.251, 3)] },
      ],
      angle: 0,
      centerX: 0.2,
      centerY: 0.5,
      focalX: 0.2,
      focalY: 0.5,
      radius: 0.0001,
    })
    expect(gradientFillOf({ fillType: 'solid' })).toBeNull()
  })

  it('run from stop to stop, with a hard edge where two meet', () => {
    const black = { offset: 0.5, rgba: [0, 0, 0, 1] as [number, number, number, number] }
    const clear = { offset: 0.5, rgba: [255, 255, 255, 0] as [number, number, number, number] }
    const ramp = gradientRamp([black, clear])
    expect(ramp).toHaveLength(4096)
    // Entry 511 lies at 511 / 1023, just below 0.5, and entry 512 just above, so the colour flips
    // between neighbours without a mixed entry.
    expect([...ramp.subarray(511 * 4, 513 * 4)]).toEqual([0, 0, 0, 255, 255, 255, 255, 0])
    const smooth = gradientRamp(
      [
        { ...black, offset: 0 },
        { ...clear, offset: 1 },
      ],
      3,
    )
    // The middle of three entries is halfway: 127.5 rounds to 128 in colour and alpha alike.
    expect([...smooth]).toEqual([0, 0, 0, 255, 128, 128, 128, 128, 255, 255, 255, 0])
  })

  it('reach the edge of their box at full radius, whatever they are turned by', () => {
    const shape = { angle: 90, centerX: 0.5, centerY: 0.5, focalX: 0.5, focalY: 0.5, radius: 1 }
    const matrix = radialGradientTransform(shape, 200, 100)
    // The reach of 100, half the width, is turned by 90° and so points down from the centre (100,
    // 50) to (100, 150).
    expect([matrix.a + matrix.e, matrix.b + matrix.f]).toEqual([expect.closeTo(100), expect.closeTo(150)])
    const back = invertGradientTransform(matrix)!
    expect(back.a * 100 + back.c * 150 + back.e).toBeCloseTo(1)
    // Without width the matrix is flat and has no inverse.
    expect(invertGradientTransform(radialGradientTransform(shape, 0, 100))).toBeNull()
  })
})

describe('layer styles', () => {
  const shadow = { color: '#112233', opacity: 0.5, size: 10, spread: 0, distance: 5, angle: 120 }

  // A field the style doesn't know is dropped, as is `knocksOut` when true. A bad colour, a
  // missing number or an opacity above 1 costs the whole style.
  it.each([
    ['dropShadow', { ...shadow, knocksOut: false, junk: 1 }, { ...shadow, knocksOut: false }],
    ['dropShadow', { ...shadow, knocksOut: true, enabled: false }, { ...shadow, enabled: false }],
    ['dropShadow', { ...shadow, color: 'red' }, undefined],
    ['innerShadow', { ...shadow, distance: undefined }, undefined],
    ['outerGlow', shadow, { color: '#112233', opacity: 0.5, size: 10, spread: 0 }],
    ['outerGlow', { ...shadow, opacity: 2 }, undefined],
  ] as const)('%s %#', (kind, value, style) => {
    expect(readLayerStyles({ [kind]: value })?.[kind]).toEqual(style)
  })

  it('bevels point up and blend as usual unless told otherwise', () => {
    const bevel = {
      style: 'inner',
      technique: 'smooth',
      depth: 100,
      size: 5,
      soften: 0,
      angle: 120,
      altitude: 30,
      highlightColor: '#ffffff',
      highlightOpacity: 0.7,
      shadowColor: '#000000',
      shadowOpacity: 0.7,
    }
    // Unknown or missing choices fall back to defaults, while a number out of range, such as the
    // altitude of 91 below, rejects the bevel.
    expect(normalizeBevelStyle({ ...bevel, direction: 'left', highlightMode: 'shiny' })).toEqual({
      ...bevel,
      direction: 'up',
      highlightMode: 'screen',
      shadowMode: 'multiply',
    })
    expect(normalizeBevelStyle({ ...bevel, altitude: 91 })).toBeUndefined()
  })

  it('gradient overlays keep the geometry that can be used', () => {
    const overlay = {
      fillType: 'linear',
      gradientStops: [stop(0), stop(100)],
      gradientAngle: 45,
      gradientFocalX: 20,
    }
    // An unusable radius is dropped alone; an unusable blend mode discards the overlay.
    expect(normalizeGradientOverlayStyle({ ...overlay, gradientRadius: -5 })).toEqual(overlay)
    expect(normalizeGradientOverlayStyle({ ...overlay, blendMode: 'stencil-alpha' })).toBeUndefined()
  })

  // Empty objects will do as keyframes, since only their number is looked at. A count of 0 makes a
  // lane without keys, which must not switch the blur on.
  const keys = (property: string, count = 1): ItemKeyframes => ({
    itemId: 'layer',
    properties: [{ property, keyframes: Array.from({ length: count }, () => ({}) as never) }],
  })
  it.each([
    [undefined, undefined, false],
    [undefined, keys('backgroundBlurEnabled'), true],
    [{ size: 20 }, undefined, true],
    [{ size: 20, enabled: false }, undefined, false],
    [{ size: 20, enabled: false }, keys('backgroundBlurEnabled'), true],
    [{ size: 0 }, keys('backgroundBlurSize', 0), false],
    [{ size: 0 }, keys('backgroundBlurSize'), true],
  ])('background blur %j is on: %#', (backgroundBlur, keyframes, isOn) => {
    const item = { layerStyles: backgroundBlur && { backgroundBlur } } as TimelineItem
    expect(isBackgroundBlurEnabled(item, keyframes)).toBe(isOn)
  })
})

it('puts a preset in place of the whole fill', () => {
  const item = {
    type: 'shape',
    gradientAngle: 45,
    gradientStartColor: '#000000',
    strokeWidth: 3,
  } as ShapeItem
  // The old angle and start colour are gone, but the stroke stays. The second stop is white at
  // 45%: 255 × 0.45 = 114.75, which rounds to 115, or 73 in hex.
  expect(applyFillPreset(item, { color: '#ffffff', fillType: 'linear' })).toEqual({
    type: 'shape',
    strokeWidth: 3,
    fillEnabled: true,
    fillColor: '#ffffff',
    fillType: 'linear',
    gradientStops: [stop(0, '#ffffff'), stop(100, '#737373')],
  })
})
