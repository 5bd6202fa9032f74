/*
 * Checks the rules for timing, colours and texts on plain objects, without a player or a canvas.
 * The colour and text functions change the animation they are given, so the tests build a fresh
 * one wherever an earlier change could show. Most results are compared through the JSON, which
 * shows the values in the order they stand in the file.
 */
import { describe, expect, it } from 'vitest'
import type { Fields } from '@/document/values/stored-fields'
import {
  makeLottie,
  makeLottieFill,
  makeLottieLayer,
  makeLottieSquare,
  makeLottieText,
} from '@/media/frames/lottie-fixture'
import { enumerateLottieColorSlots, setLottieSlotColor } from './lottie-colors'
import { applyLottieTextOverrides } from './lottie-data'
import { lottieFrameAtTime } from './lottie-time'

/**
 * With both rates at 30, a local frame equals an animation frame until a row changes something.
 */
const TIME = { localFrame: 0, projectFps: 30, totalFrames: 60, frameRate: 30 }

// Ping-pong over 60 frames turns at 59 and has a period of 118, so 60 gives 118 - 60 = 58. A
// segment end of 100 is held to 59, and an end before its start leaves only the start. Fractions
// are kept: 59.5 at half speed is 29.75.
it.each([
  [{ localFrame: 59 }, 59],
  [{ localFrame: 60 }, 0],
  [{ localFrame: -1 }, 59],
  [{ localFrame: 59.5, speed: 0.5 }, 29.75],
  [{ localFrame: 10, frameRate: 60 }, 20],
  [{ localFrame: 59, loopMode: 'pingpong' }, 59],
  [{ localFrame: 60, loopMode: 'pingpong' }, 58],
  [{ localFrame: 118, loopMode: 'pingpong' }, 0],
  [{ localFrame: 200, loop: false }, 59],
  [{ localFrame: 200, loop: false, reversed: true }, 0],
  [{ localFrame: 0, segmentStart: 10, segmentEnd: 100 }, 10],
  [{ localFrame: 49, segmentStart: 10, segmentEnd: 100 }, 59],
  [{ localFrame: 5, segmentStart: 20, segmentEnd: 3 }, 20],
  [{ localFrame: 5, totalFrames: Number.NaN }, 0],
] as const)('plays %o at frame %d', (fields, frame) => {
  expect(lottieFrameAtTime({ ...TIME, ...fields })).toBe(frame)
})

describe('colours', () => {
  // Start and end values both carry an alpha of 0.5, to show that a write reaches both and leaves
  // it alone.
  const keys = [{ t: 0, s: [0, 0, 1, 0.5], e: [0, 1, 0, 0.5] }]
  const moving = makeLottieFill([0, 0, 0], { c: { a: 1, k: keys }, nm: 'Sky' })
  // The `sid` takes this fill out of the numbering, so 'c1' is the stroke of the next layer.
  const hung = makeLottieFill([0, 0, 0], { c: { sid: 'brand', a: 0, k: [0, 0, 0, 1] } })
  // Its empty name makes the label fall back on the layer: 'Front Stroke'.
  const stroke = { ty: 'st', nm: '', c: { a: 0, k: [0, 0, 0, 1] } }
  const makeAnimation = () =>
    structuredClone(
      makeLottie([
        makeLottieLayer([makeLottieSquare(), { ty: 'gr', it: [moving, hung] }], { nm: 'Back' }),
        makeLottieLayer([stroke, makeLottieFill([1, 0, 0], { nm: 'Fill 1' })], { nm: 'Front' }),
      ]),
    )

  it('are numbered through the whole file, but for those on slots', () => {
    const found: unknown[] = []
    enumerateLottieColorSlots(makeAnimation(), ({ label, named, read }, id) => {
      found.push([id, label, named, read()])
    })
    expect(found).toEqual([
      ['c0', 'Sky', true, [0, 0, 1]],
      ['c1', 'Front Stroke', false, [0, 0, 0]],
      ['c2', 'Fill 1', false, [1, 0, 0]],
    ])
  })

  it('change in all keys, and leave the alpha', () => {
    const animation = makeAnimation()
    // The `&&` keeps the write to 'c0'; the other colours are only walked past.
    enumerateLottieColorSlots(animation, ({ write }, id) => id === 'c0' && write([1, 1, 1]))
    expect(JSON.stringify(animation)).toContain('"s":[1,1,1,0.5],"e":[1,1,1,0.5]')
    expect([
      setLottieSlotColor(animation, 'brand', [0, 1, 1]),
      setLottieSlotColor(animation, 'x', [0, 0, 0]),
    ]).toEqual([true, false])
    expect(JSON.stringify(animation)).toContain('"sid":"brand","a":0,"k":[0,1,1,1]')
  })
})

it('writes texts into text layers and slots alone', () => {
  const bound = makeLottieText('bound')
  Object.assign((bound.t as Fields).d as Fields, { sid: 'title' })
  const slots = { title: { p: { k: [{ t: 0, s: { t: 'slot' } }] } } }
  const make = () =>
    structuredClone(makeLottie([makeLottieLayer([]), makeLottieText('free'), bound], { slots }))
  const changed = (overrides: Record<string, string>) => {
    const animation = make()
    const isChanged = applyLottieTextOverrides(animation, overrides)
    // Matches string values alone, so a key's time, `"t":0`, is not taken for a text.
    return isChanged && JSON.stringify(animation).match(/"t":"[^"]*"/g)
  }
  // None of these finds a text: 0 has no text, 2 is bound to a slot, 7 is past the end, 'length'
  // is no index and no slot is called 'other'.
  expect(changed({ 0: 'no', 2: 'no', 7: 'no', length: 'no', 's:other': 'no' })).toBe(false)
  expect(changed({ 1: 'new' })).toEqual(['"t":"new"', '"t":"bound"', '"t":"slot"'])
  // Both the slot's own text and the layer bound to it change.
  expect(changed({ 's:title': 'new' })).toEqual(['"t":"free"', '"t":"new"', '"t":"new"'])
})

// 'nab' needs only listed letters and the space in 'a b' needs no entry. The 'o' of 'nob' is
// listed for another family only, so the list has to go.
it.each([
  ['nab', true],
  ['a b', true],
  ['nob', false],
])('keeps the letters that a file lists only where they suffice for %s', (text, isKept) => {
  const title = { ty: 5, t: { d: { k: [{ t: 0, s: { f: 'Plain', t: 'ban' } }] } } }
  const listed = (ch: string, fFamily = 'Own') => ({ ch, fFamily, style: 'Regular' })
  const animation: Record<string, unknown> = {
    layers: [title],
    fonts: { list: [{ fName: 'Plain', fFamily: 'Own', fStyle: 'Regular' }] },
    chars: [...'ban'].map((ch) => listed(ch)).concat(listed('o', 'Other')),
  }
  applyLottieTextOverrides(animation, { 0: text })
  expect('chars' in animation).toBe(isKept)
})
