/*
 * Feeds small hand-built animations to `boundLottie` and checks what it refuses, cuts down or
 * rewrites. Bounding works in place, so the tests read the result from the animation they passed
 * in. Those about shapes go through `boundShapesOf`, which bounds a copy and hands back its
 * shapes; the others call `boundLottie` directly.
 */
import { expect, it } from 'vitest'
import { boundLottie } from './lottie-bounds'
import {
  makeLottie,
  makeLottieFill,
  makeLottieLayer,
  makeLottieRepeater,
  makeLottieSquare,
  makeLottieText,
} from './lottie-fixture'

const RED = makeLottieFill([1, 0, 0])

interface BoundShape {
  it: BoundShape[]
  c: { k: number }
  s: { k: number[] }
  o: object
  d?: object[]
}

const plays = (id: string) => makeLottieLayer([], { ty: 0, refId: id, w: 100, h: 100 })

/** The shapes of an animation's only layer, once it was bounded. */
function boundShapesOf(shapes: readonly object[], fields = {}) {
  // The same shapes go in more than once: without a copy, `inner` in the repeater test would enter
  // its second round already cut to 1.
  const animation = structuredClone(makeLottie([makeLottieLayer(shapes)], fields))
  expect(boundLottie(animation)).toBe(true)
  const [layer] = animation.layers as { shapes: BoundShape[] }[]
  return layer!.shapes
}

it('refuses compositions that play themselves, or each other too often', () => {
  const composition = (id: string, ...inner: string[]) => ({ id, layers: inner.map(plays) })
  const tenfold = (id: string, inner: string) => composition(id, ...Array(10).fill(inner))
  const accepts = (assets: readonly object[]) => boundLottie(makeLottie([plays('a')], { assets }))
  // Layers are counted as often as they play: c comes to 10, b to 10 × 11 = 110, a to 1,110, and
  // the root to 1,111. With ten more in d the root comes to 11,111, over the limit of 10,000.
  expect(accepts([tenfold('a', 'b'), tenfold('b', 'c'), tenfold('c', 'd'), composition('d')])).toBe(true)
  expect(accepts([tenfold('a', 'b'), tenfold('b', 'c'), tenfold('c', 'd'), tenfold('d', 'e')])).toBe(false)
  expect(accepts([composition('a', 'b'), composition('b', 'a')])).toBe(false)
})

it('leaves out pictures that lie in other files', () => {
  const picture = (refId: string) => makeLottieLayer([], { ty: 2, refId })
  const assets = [
    { id: 'held', p: 'data:image/png;base64,', e: 1 },
    { id: 'missing', u: 'images/', p: 'logo.png', e: 0 },
  ]
  const animation = makeLottie([picture('held'), picture('missing')], { assets })
  expect(boundLottie(animation)).toBe(true)
  expect(animation.layers).toMatchObject([{ ty: 2 }, { ty: 3 }])
})

it('keeps the copies of nested repeaters together within their limit', () => {
  const inner = { ty: 'gr', it: [makeLottieSquare(), RED, makeLottieRepeater(30)] }
  // The outer repeater takes the whole limit of 1,000, which leaves 1 for the inner one. With 10
  // outside, 1000 / 10 = 100 are left, so 30 stay.
  const [group, repeater] = boundShapesOf([inner, makeLottieRepeater(1e9)])
  expect([group!.it[2]!.c.k, repeater!.c.k]).toEqual([1, 1000])
  const [modest, tenTimes] = boundShapesOf([inner, makeLottieRepeater(10)])
  expect([modest!.it[2]!.c.k, tenTimes!.c.k]).toEqual([30, 10])
})

it('reads colours from 0 to 255, still or keyed, as those from 0 to 1', () => {
  const keys = [{ t: 0, s: [0, 51, 255, 255], e: [1, 0, 0, 255] }, { t: 9 }]
  const [still, keyed] = boundShapesOf([makeLottieFill([255, 102, 0]), { ty: 'st', c: { a: 1, k: keys } }])
  // The fixture adds an alpha of 1, which is divided along with the channels, so its value is left
  // open here.
  expect(still!.c.k).toEqual([1, 0.4, 0, expect.any(Number)])
  expect(keyed!.c.k).toEqual([{ t: 0, s: [0, 0.2, 1, 1], e: [1 / 255, 0, 0, 1] }, { t: 9 }])
  // One value of 2 or more makes all colours count as 0 to 255; a rounding error just above 1 must
  // not.
  const [modern] = boundShapesOf([makeLottieFill([1.00001, 0.5, 0])])
  expect(modern!.c.k).toEqual([1.00001, 0.5, 0, 1])
})

it.each([
  ["var $bm_rt;\n$bm_rt = loopOut('cycle', 0);", true],
  ['$bm_rt = loopIn()', true],
  ['var $bm_rt; while (true) {} $bm_rt = 1;', false],
  ["$bm_rt = loopOut('cycle'); for (;;);", false],
])('of expressions it leaves loops alone: %s', (x, stays) => {
  const [fill] = boundShapesOf([{ ...RED, o: { a: 0, k: 100, x } }])
  expect('x' in fill!.o).toBe(stays)
})

it('takes away dashes without number, and numbers without end', () => {
  const stroke = (dash: number) => ({ ty: 'st', w: { a: 0, k: 4 }, d: [{ n: 'd', v: { a: 0, k: dash } }] })
  // The square's 1000 is the furthest number, so the estimates are 4 × 1000 / 5 = 800 dashes and
  // 400,000, against a limit of 50,000.
  const [, fine, dense] = boundShapesOf([makeLottieSquare(1000), stroke(5), stroke(0.01)])
  expect([Boolean(fine!.d), Boolean(dense!.d)]).toEqual([true, false])
  const [square] = boundShapesOf([makeLottieSquare(JSON.parse('1e999'))])
  expect(square!.s.k).toEqual([0, 0])
})

it('lets letters appear in order, as the player divides by zero over a random one', () => {
  const title = makeLottieText('Hi') as { t: object }
  const range = { t: 0, b: 1, rn: 1, s: { a: 0, k: 0 }, e: { a: 0, k: 100 } }
  // Not copied, so that `range` itself is what gets changed.
  const animation = makeLottie([{ ...title, t: { ...title.t, a: [{ s: range, a: {} }] } }])
  boundLottie(animation)
  expect(range).toMatchObject({ rn: 0, b: 1 })
})
