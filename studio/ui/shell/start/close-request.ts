import { getDesktopBridge } from '@/base/desktop-bridge'
import { flushSessionSavers } from '@/storage/session-switch'

/** Before the desktop window closes, the host asks whether everything is saved. The answer ends it. */
export function answerCloseRequests(): () => void {
  const bridge = getDesktopBridge()
  if (!bridge) return () => {}
  const stop = bridge.onBeforeClose(async (requestId) => {
    bridge.answerClose({ requestId, status: 'saving' })
    try {
      await flushSessionSavers()
      bridge.answerClose({ requestId, status: 'ready' })
    } catch {
      bridge.answerClose({ requestId, status: 'error' })
    }
  })
  bridge.announceReady()
  return stop
}
