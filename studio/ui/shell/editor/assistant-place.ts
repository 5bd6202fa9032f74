import { getDesktopBridge } from '@/base/desktop-bridge'

/** Not in a browser tab. */
export function hasAssistant(): boolean {
  return getDesktopBridge()?.agents !== undefined
}
