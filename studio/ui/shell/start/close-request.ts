import type { CloseAnswer } from '@quobrix/desktop-bridge/bridge'
import { getDesktopBridge } from '@/base/desktop-bridge'
import { flushSessionSavers } from '@/storage/session-switch'
import { confirmLeave, leavingInterruptsWork } from '../home/leave-blockers'

/** Before the desktop window closes, the host asks whether everything is saved. The answer ends it. */
export function answerCloseRequests(): () => void {
  const bridge = getDesktopBridge()
  if (!bridge) return () => {}
  const stop = bridge.onBeforeClose(async (requestId) => {
    const answer = (status: CloseAnswer['status']) => bridge.answerClose({ requestId, status })
    // Keeps the window open and in front for as long as the person thinks about it.
    if (leavingInterruptsWork()) answer('error')
    if (!(await confirmLeave('project'))) return
    answer('saving')
    try {
      await flushSessionSavers()
      answer('ready')
    } catch {
      answer('error')
    }
  })
  bridge.announceReady()
  return stop
}
