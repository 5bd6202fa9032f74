/*
 * Pins the limits of the Lottie validator from both sides, with the largest animation that passes
 * and the smallest that fails, and matches each refusal by its message.
 */
import type { LottieGraphic } from '@quobrix/agent-core/graphics/records'
import { expect, it } from 'vitest'
import { makeLottie, makeLottieFill, makeLottieLayer, makeLottieSquare } from '@/media/frames/lottie-fixture'
import { validateGeneratedLottie } from './generated-lottie'

const layer = makeLottieLayer([makeLottieSquare(), makeLottieFill([1, 0, 0])])
const size = { width: 100, height: 100, fps: 30, durationFrames: 60 }

/**
 * Returns a function because toThrow has to make the call itself. A string goes in untouched,
 * which allows JSON that stringify would never write.
 */
function check(animation: object | string, fields: Partial<LottieGraphic> = {}): () => unknown {
  const data = typeof animation === 'string' ? animation : JSON.stringify(animation)
  return () => validateGeneratedLottie({ version: 1, kind: 'lottie', name: 'a', ...size, data, ...fields })
}

/** The root is at depth 0, its layers at 2. */
function nest(depth: number): object {
  // The outermost array sits at depth 1, so for 32 the loop wraps the number 31 times and it ends
  // up at depth 32.
  let value: unknown = 1
  for (let at = depth; at > 1; at--) value = [value]
  return makeLottie([layer], { deep: value })
}

it('takes vector layers of the declared size and time', () => {
  expect(check(makeLottie(Array(128).fill(layer)))()).toMatchObject({ w: 100 })
  expect(check(nest(32))).not.toThrow()
})

// The infinite number is put in as text, since stringify would turn Infinity into null. The 40,000
// zeros go over the limit because their array and the rest of the animation count as well.
it.each([
  ['{"w":', 'must be valid JSON'],
  [makeLottie([layer], { fr: 29.97 }), 'must match the declared canvas'],
  [makeLottie([layer], { ip: 1 }), 'must match the declared canvas'],
  [makeLottie([]), 'Use 1 to 128 Lottie layers.'],
  [makeLottie(Array(129).fill(layer)), 'Use 1 to 128 Lottie layers.'],
  [nest(33), 'too complex'],
  [makeLottie([layer], { many: Array(40_000).fill(0) }), 'too complex'],
  [JSON.stringify(makeLottie([layer])).replace('"st":0', '"st":1e999'), 'must be finite'],
  [makeLottie([{ ...layer, ks: { r: { k: 0, x: 'time' } } }]), 'expressions and external fonts'],
  [makeLottie([layer], { fonts: { list: [{ fPath: '' }] } }), 'expressions and external fonts'],
  [makeLottie([layer], { assets: [{ p: 'a.png' }] }), 'raster files'],
  [makeLottie([{ ...layer, ty: 5 }]), 'raster, font-based text or audio layers'],
])('refuses %j', (animation, message) => {
  expect(check(animation)).toThrow(message)
})
