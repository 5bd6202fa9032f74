/*
 * Runs the player cache against a mocked opener that returns a new object with its own `destroy`
 * spy on each call, so identity tells which opening a frame got. Opening takes real time, so edits
 * can arrive midway. The mock's call count carries over between tests until it is cleared.
 */
import { expect, it, vi } from 'vitest'
import type { LottieItem } from '@/document/records'
import { openLottieLayer } from '../layers/lottie-data'
import { LottiePlayers, subscribeLateLotties } from './lottie-players'

vi.mock('../layers/lottie-data', () => ({
  openLottieLayer: vi.fn(async () => {
    await new Promise((resolve) => setTimeout(resolve, OPENING_MS))
    return { isLoaded: true, hasStopped: false, destroy: vi.fn() }
  }),
}))

/**
 * Read only when the mocked opener runs, so the hoisted mock may stand above it.
 */
const OPENING_MS = 20

const layer = (fields: object = {}) => ({ id: 'logo', type: 'lottie', ...fields }) as LottieItem

it('replaces a player that stopped over a frame, though not for ever', async () => {
  const players = new LottiePlayers()
  for (let frame = 0; frame < 100; frame++) {
    Object.assign((await players.open(layer(), 'a'))!, { hasStopped: true })
  }
  // One opening and 20 replacements: the player whose `stops` reached 20 is kept, though it
  // stopped too.
  expect(openLottieLayer).toHaveBeenCalledTimes(21)
})

it('gives everybody the look that they asked for, long enough to draw it', async () => {
  const players = new LottiePlayers()
  vi.mocked(openLottieLayer).mockClear()
  const drawn = players.open(layer(), 'a').then((player) => {
    expect(player!.destroy).not.toHaveBeenCalled()
    return player
  })
  // The edit has to come while the first player is still opening.
  await vi.waitFor(() => expect(openLottieLayer).toHaveBeenCalledOnce())
  const edited = await players.open(layer({ colorOverrides: { c0: '#ff0000' } }), 'a')
  const before = await drawn
  expect(before).not.toBe(edited)
  await vi.waitFor(() => expect(before!.destroy).toHaveBeenCalledOnce())
  expect(openLottieLayer).toHaveBeenCalledTimes(2)
})

it('goes on with the last player of an edited layer until the newest is open, and tells then', async () => {
  const players = new LottiePlayers()
  const [noteStandIn, tell] = [vi.fn(), vi.fn()]
  const unsubscribe = subscribeLateLotties(tell)
  const edited = (color: string) => layer({ colorOverrides: { c0: color } })
  const first = await players.open(layer(), 'a', noteStandIn)
  expect(noteStandIn).not.toHaveBeenCalled()
  vi.mocked(openLottieLayer).mockClear()
  // The second edit must find the first still opening, so that the search goes back past it to
  // `first`; hence polling every 1 ms against 20 ms of opening.
  for (const [index, color] of ['#ff0000', '#00ff00'].entries()) {
    expect(await players.open(edited(color), 'a', noteStandIn)).toBe(first)
    await vi.waitFor(() => expect(openLottieLayer).toHaveBeenCalledTimes(index + 1), { interval: 1 })
  }
  expect(first!.destroy).not.toHaveBeenCalled()
  // Red had a successor before it opened, so only green tells.
  await vi.waitFor(() => expect(tell).toHaveBeenCalledOnce())
  const last = await players.open(edited('#00ff00'), 'a', noteStandIn)
  expect(last).not.toBe(first)
  expect(noteStandIn).toHaveBeenCalledTimes(2)
  await vi.waitFor(() => expect(first!.destroy).toHaveBeenCalledOnce())
  expect(last!.destroy).not.toHaveBeenCalled()
  unsubscribe()
})
