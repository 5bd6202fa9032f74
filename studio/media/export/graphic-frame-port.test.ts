/*
 * Runs both ends of the frame port over a real message channel, with a fake document whose
 * visibility the test controls. The first draw hides the page and fails; the request must stay
 * pending and succeed with a second draw once the page is shown.
 */
import type { GraphicSceneReference } from '@quobrix/agent-core/graphics/stored-scenes'
import { afterEach, expect, it, vi } from 'vitest'
import type { GraphicFrame, GraphicSession } from '../records'
import { graphicFrameSource, serveGraphicFrames } from './graphic-frame-port'
import { exportPorts } from './ports'

afterEach(() => void vi.unstubAllGlobals())

it('goes on with a scene once its tab is shown again', async () => {
  const page = Object.assign(new EventTarget(), { hidden: false })
  vi.stubGlobal('document', page)
  const show = (isShown: boolean) => {
    page.hidden = !isShown
    page.dispatchEvent(new Event('visibilitychange'))
  }
  // A picture that can be sent here too.
  const picture = { image: new ArrayBuffer(4), width: 1, height: 1 } as unknown as GraphicFrame
  const draw = vi.fn(async () => picture)
  // Hiding comes before the throw, because a failure is retried only if visibility changed while
  // drawing.
  draw.mockImplementationOnce(async () => {
    show(false)
    throw new Error('The browser did not paint the scene in time.')
  })
  exportPorts.openStoredScene = async () => ({ frame: draw, dispose() {} }) as unknown as GraphicSession

  const { port1, port2 } = new MessageChannel()
  const ending = new AbortController()
  serveGraphicFrames(port1, ending.signal)
  const scenes = graphicFrameSource(port2)
  const scene = { projectId: 'p', durationFrames: 9, fps: 30, revision: 'r' } as GraphicSceneReference
  const frame = scenes.frame({ projectId: 'p', scene, frame: 1, values: {}, cache: false })
  // Waits until the first draw has run; showing the page earlier would change nothing, and the
  // draw would then hide it for good.
  await vi.waitFor(() => expect(page.hidden).toBe(true))
  show(true)
  expect(await frame).toMatchObject({ width: 1 })
  ending.abort()
  scenes.dispose()
})
