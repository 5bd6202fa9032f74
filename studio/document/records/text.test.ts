/*
 * Pins down how stored texts are repaired on loading: numbers are moved into range, unusable
 * fields vanish, and defaults are filled in or left out depending on the part. The first two tests
 * send whole items through `readItemFields`; the others call the readers of single parts directly.
 */
import { describe, expect, it } from 'vitest'
import { readItemFields } from '../load/item-fields'
import { normalizeTextCaret } from './presets'
import { normalizeTextCounter, normalizeTextMotionSlot, normalizeTextPath } from './text'
import { normalizeTextAnimators } from './text-animators'

it('leaves a sound text as it is', () => {
  const item = {
    id: 'a',
    type: 'text',
    text: 'Hi',
    fontSize: 40,
    textFit: 'shrink',
    textCombineUpright: 2,
  }
  // `toBe` asks for the same object, not an equal copy: an item with nothing to repair must come
  // back by identity.
  expect(readItemFields(item)).toBe(item)
})

it('brings style, spans and changes within their limits', () => {
  const item = {
    type: 'text',
    text: 'Hi',
    fontSize: 90_000,
    fontWeight: 'heavy',
    textDirection: 'auto',
    paragraphSpacing: -4,
    textIndent: -5000,
    fontFeatures: { liga: 0, toolong: 1, ss01: 1.5 },
    textSpans: [{ text: 'Hi', caps: 'loud', fontFamily: 7, color: {}, underline: 'yes' }, 'junk'],
    textChanges: [
      { id: 'b', frame: 30.4, text: 'b' },
      { id: 'x', text: 'no frame' },
      { id: 'a', frame: -3, text: 'a' },
    ],
    textAnimators: [{ selectors: [] }],
  }
  // Numbers are clamped, such as 90,000 to 2000, while unknown choices like `heavy` are dropped.
  // `toolong` is not four characters and 1.5 is no whole number, so `liga` alone remains. The
  // changes are rounded, sorted by frame, and lose the one without a frame. The animator without
  // selectors takes the whole field with it.
  expect(readItemFields(item)).toEqual({
    type: 'text',
    text: 'Hi',
    fontSize: 2000,
    paragraphSpacing: 0,
    textIndent: -1000,
    fontFeatures: { liga: 0 },
    textSpans: [{ text: 'Hi' }],
    textChanges: [
      { id: 'a', frame: 0, text: 'a' },
      { id: 'b', frame: 30, text: 'b' },
    ],
  })
})

describe('the parts of a text', () => {
  it('counters keep what differs from the default', () => {
    // A value of 0 and grouping that is on are the defaults and therefore left out; `en` is not
    // among the number styles. 9.2 decimals end at the limit of 6.
    expect(
      normalizeTextCounter({ value: 0, decimals: 9.2, grouping: true, prefix: '', numberStyle: 'en' }),
    ).toEqual({
      decimals: 6,
    })
    expect(normalizeTextCounter({ value: 3, suffix: 'x'.repeat(50), tabularDigits: false })).toEqual({
      value: 3,
      suffix: 'x'.repeat(40),
      tabularDigits: false,
    })
  })

  it('carets fill in what is missing', () => {
    // `toMatchObject` lets the caret carry further defaults that are not listed here.
    expect(normalizeTextCaret({ widthEm: 5, color: 'c'.repeat(100) })).toMatchObject({
      style: 'bar',
      widthEm: 1,
      color: 'c'.repeat(64),
    })
    // The bare name of a style is no short form for a caret.
    expect(normalizeTextCaret('bar')).toBeUndefined()
  })

  it('motion slots take the looks of their slot alone', () => {
    // The look exists, but not in the list passed for this slot; as `presetId` is required, the
    // whole slot goes.
    expect(normalizeTextMotionSlot({ presetId: 'pulse' }, ['rise'])).toBeUndefined()
    // A duration of 0 rises to 1, whereas the negative offset is dropped, because an offset counts
    // only above 0.
    expect(
      normalizeTextMotionSlot({ presetId: 'rise', durationFrames: 0, offsetFrames: -2, intensity: 9 }, [
        'rise',
      ]),
    ).toEqual({
      presetId: 'rise',
      durationFrames: 1,
      staggerFrames: 0,
      intensity: 2,
      order: 'forward',
      easing: 'ease-out',
      seed: 0,
    })
  })

  const vertex = (x: number, y: number) => ({ position: [x, y], inHandle: [0, 0], outHandle: [0, 0] })
  // Bend belongs to neither circles nor custom paths, and vertices to custom ones alone. A custom
  // path needs two different positions, or three when closed: two vertices at the same point count
  // as one. Missing handles become `[0, 0]`.
  it.each([
    [
      { shape: 'arc', bend: 500, vertices: [] },
      { shape: 'arc', bend: 100 },
    ],
    [
      { shape: 'circle', bend: 5, reversed: true },
      { shape: 'circle', reversed: true },
    ],
    [{ shape: 'custom', vertices: [vertex(0, 0), vertex(0, 0)] }, undefined],
    [{ shape: 'custom', vertices: [vertex(0, 0), vertex(1, 0)], closed: true }, undefined],
    [
      { shape: 'custom', vertices: [{ position: [0, 0] }, vertex(1, 0), { position: 'x' }] },
      { shape: 'custom', vertices: [vertex(0, 0), vertex(1, 0)] },
    ],
  ])('path %j', (value, path) => {
    expect(normalizeTextPath(value)).toEqual(path)
  })

  it('animators keep the selectors that they can use, under ids by their place', () => {
    const stagger = { type: 'stagger', direction: 'in', easing: 'sideways', anchor: 'start', fitWithin: 4 }
    const [animator] = normalizeTextAnimators([
      null,
      { properties: { position: [1, 2], opacity: 7, scale: [1] }, selectors: [{ type: 'nothing' }, stagger] },
    ])!
    // The null entry yields no animator but still counts as place 1, hence the 2 in the id.
    expect(animator).toMatchObject({
      id: 'text-animator-2',
      enabled: true,
      properties: { position: [1, 2], opacity: 1 },
    })
    // `toEqual` shows the full set of defaults. The unknown easing falls back to `linear`, the
    // anchor `start` is dropped, and a `fitWithin` of 4 is cut to 1.
    expect(animator?.selectors).toEqual([
      {
        id: 'selector-2',
        type: 'stagger',
        mode: 'add',
        basedOn: 'characters',
        delayFrames: 0,
        durationFrames: 1,
        startFrame: 0,
        easing: 'linear',
        order: 'forward',
        direction: 'in',
        fitWithin: 1,
      },
    ])
    // A selector without a type fits no variant, so the animator and then the list are left with
    // nothing.
    expect(normalizeTextAnimators([{ selectors: [{}] }])).toBeUndefined()
  })
})
