/*
 * Clears the flag and the loaded modules first, so that the import under test has to set it.
 */
import { expect, it, vi } from 'vitest'
import { z } from 'zod'

it.each<[string, () => Promise<unknown>]>([
  ['fields', () => import('./fields')],
  ['frame inputs', () => import('./graphics/frame-inputs')],
])('the %s load alone without generated code', async (_, load) => {
  z.config({ jitless: false })
  vi.resetModules()
  await load()
  expect(z.config().jitless).toBe(true)
})
