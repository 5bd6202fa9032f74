/*
 * Draws one frame of a preview in a real page and reads back the JSON record that it leaves in a
 * script element.
 */
import { expect, it, vi } from 'vitest'
import { makeComposition, makeSolid } from './frame-fixture'

it('tells tools in the page how a preview draws, once that is switched on', async () => {
  // Stubbed before the import and restored right after it, because the switch is read while the
  // modules load.
  vi.spyOn(Storage.prototype, 'getItem').mockReturnValue('on')
  const { openTestRenderer } = await import('./renderer-fixture')
  vi.restoreAllMocks()
  const { orchestrator } = await openTestRenderer(makeComposition([makeSolid('a', '#ff0000')]), {
    mode: 'preview',
  })
  await orchestrator.renderFrame(7)
  const record = () => document.querySelector('script[type="application/json"]')?.textContent ?? ''
  // The record may be written after renderFrame resolves.
  await vi.waitFor(() => expect(record()).toContain('"frame":7'))
  const { renders, canvasPools } = JSON.parse(record())
  expect(renders).toEqual([{ frame: 7, ms: expect.any(Number), slowTasks: expect.any(Array) }])
  expect(canvasPools[0].total).toBeGreaterThan(0)
  orchestrator.dispose()
})
