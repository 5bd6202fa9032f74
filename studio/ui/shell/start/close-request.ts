import type { CloseAnswer } from '@quobrix/desktop-bridge/bridge'
import { getDesktopBridge } from '@/base/desktop-bridge'
import { flushSessionSavers } from '@/storage/session-switch'
import { confirmLeave, confirmLoss, leavingInterruptsWork } from '../home/leave-blockers'
import { storageFailureText } from './storage-failure'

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
    } catch (error) {
      answer('error')
      if (!(await confirmLoss(storageFailureText(error)))) return
    }
    answer('ready')
  })
  bridge.announceReady()
  return stop
}
