import type { DesktopBridge } from '@quobrix/desktop-bridge/bridge'

declare global {
  var quobrixDesktop: DesktopBridge | undefined
}

/** The desktop host's bridge of this window; null in the web build. */
export function getDesktopBridge(): DesktopBridge | null {
  return globalThis.quobrixDesktop ?? null
}

/** Apple Vision can be reached: only in the Mac app. */
export function hasVisionFramework(): boolean {
  return getDesktopBridge()?.vision !== undefined
}
