/*
 * Compares the tiles of three families with their exported pictures and checks that an unknown
 * family is refused. The lists of names are exact, in order as well, so a change to what a family
 * offers first has to be repeated here.
 */
import { beforeAll, expect, it } from 'vitest'
import { installHarness } from '../page/install'
import { registerChecks } from './register'

const PNG_BELOW = 45

let quobrix: ReturnType<typeof registerChecks>

beforeAll(() => {
  installHarness()
  quobrix = registerChecks()
})

it.each([
  {
    family: 'captions',
    tiles: ['clean-highlight', 'heritage-punch'].flatMap((id) =>
      ['caption-card', 'caption-swatch', 'caption-motion'].map((kind) => `${kind} ${id}`),
    ),
  },
  {
    family: 'text-motion',
    tiles: ['rest', 'text-typewriter-2', 'text-typewriter-59', 'text-fade-up-2', 'text-fade-up-59'].map(
      (name) => `text-motion ${name}`,
    ),
  },
  {
    family: 'effects',
    tiles: ['original', 'gpu-brightness', 'gpu-contrast', 'look-crisp', 'look-tealOrange'].map(
      (name) => `effects ${name}`,
    ),
  },
])('finds the tiles of $family like their exports', async ({ family, tiles }) => {
  const checks = await quobrix.tileChecks({ families: [family], limit: 2, pngBelow: PNG_BELOW })
  expect(checks.map((check) => `${check.family} ${check.name}`)).toEqual(tiles)
  for (const { name, ink, psnr, tilePng, exportPng } of checks) {
    expect(ink, name).toBeGreaterThan(0.02)
    expect(psnr, name).toBeGreaterThan(35)
    // Both pictures come along exactly when the match is below the limit: at 40 dB both must be
    // there, at 50 neither.
    expect([tilePng, exportPng].map(Boolean), name).toEqual(Array(2).fill(psnr < PNG_BELOW))
  }
})

it('refuses a family that there is not', async () => {
  // Every plain object inherits toString, so a lookup that does not ask for own keys would find
  // it. The valid family beside it shows that one wrong name fails the whole call.
  await expect(quobrix.tileChecks({ families: ['effects', 'toString'] })).rejects.toThrow(
    'No tile family "toString"',
  )
})
