/*
 * Checks which frame sizes planOrderCheck() picks for compute passes, given the steps that
 * passPlan() makes of them.
 */
import { expect, it } from 'vitest'
import { planOrderCheck } from './order-check'
import { passPlan } from './shader-bindings'

// A span is the region divided by the scale, plus one pixel, so that a second workgroup starts: 64
// / 0.25 + 1 = 257. The frame of 128 by 72 falls short of that both ways and drops out. The last
// size is the smallest frame that suits every pass.
it.each([
  [
    'a small region takes the usual frames',
    [[8, 8, 1]],
    [
      [320, 180],
      [128, 72],
      [9, 8],
    ],
  ],
  [
    'a long one takes frames beyond its short side',
    [[4096, 16, 1]],
    [
      [320, 180],
      [128, 72],
      [8, 17],
    ],
  ],
  [
    'a scaled one spans more of the frame',
    [[64, 64, 0.25]],
    [
      [320, 180],
      [257, 8],
    ],
  ],
  [
    'two that lie crosswise need both',
    [
      [4096, 16, 1],
      [16, 4096, 1],
    ],
    [
      [320, 180],
      [128, 72],
      [17, 17],
    ],
  ],
] as const)('%s', (_, regions, sizes) => {
  const passes = regions.map(([width, height, scale], index) => ({
    name: `p${index}`,
    kind: 'compute' as const,
    region: [width, height] as [number, number],
    ...(scale !== 1 && { scale }),
  }))
  expect(planOrderCheck(passPlan(passes, 0))).toEqual(sizes)
})

it('names a pass whose region covers every frame, and has nothing to check without compute passes', () => {
  const wide = { name: 'wide', kind: 'compute', region: [4096, 4096], scale: 0.25 } as const
  // 4096 / 0.25 + 1 = 16385 exceeds the largest extent of 8192 in both directions.
  expect(planOrderCheck(passPlan([{ ...wide, region: [4096, 4096] }], 0))).toEqual({ pass: 'wide' })
  expect(planOrderCheck(passPlan([{ name: 'blur', kind: 'fragment' }], 0))).toBeNull()
})
