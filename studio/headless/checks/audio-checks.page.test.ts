/*
 * Runs the audio checks in the page and demands that none fails.
 */
import { beforeAll, expect, it } from 'vitest'
import { installHarness } from '../page/install'
import { registerChecks } from './register'

beforeAll(installHarness)

it('hears preview and export keep what they promise of the sound', async () => {
  const checks = await registerChecks().audioChecks()
  expect(checks.filter(({ pass }) => !pass)).toEqual([])
  // An empty list would pass the line above as well.
  expect(checks.map(({ name }) => name)).toContain('plain export, WAV: RMS of a 0.5 sine')
})
