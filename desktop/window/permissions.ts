import { createLogger } from '@/base/logger'
import type { DesktopShell, MessageBox, PagePermission, StudioWindow } from '../shell/desktop-shell'

/** Notifications are those that the host shows through the page. */
const ALWAYS_ALLOWED: readonly PagePermission[] = [
  'clipboardSanitizedWrite',
  'durableStorage',
  'notifications',
]

const ALLOW = 0
const CANCEL = 1
const MICROPHONE_QUESTION: MessageBox = {
  type: 'question',
  message: 'Allow microphone recording?',
  detail: 'Quobrix uses your microphone only when you start a recording.',
  buttons: ['Allow', 'Cancel'],
  defaultButton: CANCEL,
  cancelButton: CANCEL,
}

const log = createLogger('Desktop')

/**
 * Settles what the studio's page may do of what a browser asks people about. The answer is called for each recording,
 * and asks the person every time.
 */
export function installPermissionHandlers(
  session: Pick<DesktopShell, 'allowPages' | 'ask'>,
  getWindow: () => Pick<StudioWindow, 'allowMicrophone'> | null,
): () => Promise<boolean> {
  session.allowPages(ALWAYS_ALLOWED)
  return async () => {
    const window = getWindow()
    if (!window) return false
    try {
      const { button } = await session.ask(MICROPHONE_QUESTION)
      await window.allowMicrophone(button === ALLOW)
      return button === ALLOW
    } catch (error) {
      log.warn('desktop.microphone.failed', error)
      return false
    }
  }
}
