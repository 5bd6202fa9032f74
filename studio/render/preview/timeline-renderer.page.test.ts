/*
 * Checks that a `TimelineRenderer` disposed in the middle of `draw` gives null, whether or not its
 * orchestrator exists by then.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { makeSolid } from '../frame/frame-fixture'
import { RenderOrchestrator } from '../frame/orchestrator'
import { openTestProject } from './open-project-fixture'
import { TimelineRenderer } from './timeline-renderer'

afterEach(() => vi.restoreAllMocks())

it('draws nothing and leaves nothing open when it is disposed while it opens', async () => {
  openTestProject({ width: 32, height: 18 }, { items: [makeSolid('layer', '#ff0000')] })
  const preload = vi.spyOn(RenderOrchestrator.prototype, 'preload')
  const close = vi.spyOn(RenderOrchestrator.prototype, 'dispose')
  const early = new TimelineRenderer((canvas) => canvas, {})
  const drawing = early.draw(0)
  // `draw` still waits for the media here, so `dispose` finds nothing to close; the `finally` of
  // `draw` must close what is opened afterwards.
  early.dispose()
  expect(await drawing).toBeNull()
  expect(close).toHaveBeenCalled()

  const late = new TimelineRenderer((canvas) => canvas, {})
  // Disposes once the orchestrator is already held, just before `renderFrame` would run.
  preload.mockImplementation(async () => late.dispose())
  expect(await late.draw(0)).toBeNull()
})
