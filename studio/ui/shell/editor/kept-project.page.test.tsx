/*
 * Checks when `KeptProject` stops the page from closing: while a leave blocker is registered or
 * the timeline has unsaved changes, but no longer once the person has switched sessions.
 */
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { useTimelineStore } from '@/document/core/timeline-store'
import { registerSessionSaver, requestSessionSwitch } from '@/storage/session-switch'
import { registerLeaveBlocker } from '../home/leave-blockers'
import { KeptProject } from './kept-project'

test('work that runs and unsaved changes hold the page back, until the person leaves the session', async () => {
  const root = createRoot(document.createElement('div'))
  root.render(<KeptProject isOpen isHidden={false} />)
  // `dispatchEvent` answers false if a listener called `preventDefault`, which works only on a
  // cancelable event.
  const isHeldBack = () => !dispatchEvent(new Event('beforeunload', { cancelable: true }))
  const end = registerLeaveBlocker({ id: 'export', title: '', description: '' })
  // Waits because React renders later; the checks after it expect an answer at once.
  await vi.waitFor(() => expect(isHeldBack()).toBe(true))
  end()
  expect(isHeldBack()).toBe(false)
  useTimelineStore.setState({ isDirty: true })
  expect(isHeldBack()).toBe(true)
  // The saver fails on purpose, so the page is let go because of the sign-out and not because of a
  // successful save.
  registerSessionSaver({ flush: () => Promise.reject(new Error('disk full')) })
  await requestSessionSwitch({ reason: 'sign-out' })
  expect(isHeldBack()).toBe(false)
  root.unmount()
})
