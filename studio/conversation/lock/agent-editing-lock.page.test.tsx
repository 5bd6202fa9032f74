/*
 * Draws the lock around a one-row timeline in a real page and asks the browser which element lies
 * under a point. The same point must hit the track button before the lock, the cover during it and
 * the button again afterwards.
 */
import { createRoot } from 'react-dom/client'
import { expect, it, onTestFinished, vi } from 'vitest'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { setAgentEditing } from '../session/editing-lock'
import { AgentEditingLock } from './agent-editing-lock'
import { measureTrackRows } from './track-rows'

it('keeps clicks from the timeline while the agent edits, and marks its clips', async () => {
  fillTimeline({ items: [makeClip('a', 'V1', 10, 20)] })
  const click = vi.fn()
  const host = document.body.appendChild(document.createElement('div'))
  host.style.cssText = 'display: flex; width: 400px; height: 200px'
  const root = createRoot(host)
  // Registered before anything is drawn, so that a failed expectation leaves nothing in the page.
  onTestFinished(() => {
    root.unmount()
    host.remove()
  })
  // 1% of 200 pixels makes a frame 2 pixels wide.
  const row = { width: 200, height: 30, marginLeft: 50, '--timeline-percent-per-frame': '1%' }
  root.render(
    <AgentEditingLock>
      <div id="timeline-track-sections">
        <button type="button" data-track-id="V1" style={row} onClick={click}>
          V1
        </button>
      </div>
    </AgentEditingLock>,
  )
  await vi.waitFor(() => expect(host.querySelector('button')).not.toBeNull())
  // The row begins 50 pixels in, so 60 lies on the button.
  const hit = () =>
    document.elementFromPoint(host.getBoundingClientRect().x + 60, host.getBoundingClientRect().y + 10)
  expect(hit()).toBe(host.querySelector('button'))

  setAgentEditing(['a'])
  await vi.waitFor(() => expect(host.querySelector('.quobrix-agent-presence > div')).not.toBeNull())
  expect(hit()?.closest('[role=status]')).not.toBeNull()
  const mark = host.querySelector('.quobrix-agent-presence > div')!.getBoundingClientRect()
  const track = host.querySelector('button')!.getBoundingClientRect()
  // The clip starts at frame 10, so its mark begins 10 × 2 = 20 pixels into the row; a width of 20
  // is ten frames. The height is the row's.
  expect([mark.x - track.x, mark.width, mark.height]).toEqual([20, 20, 30])

  setAgentEditing(null)
  await vi.waitFor(() => expect(hit()).toBe(host.querySelector('button')))
  expect(measureTrackRows(host).size).toBe(0)
})
