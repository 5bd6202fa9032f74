import { join } from 'node:path'
import { startBrowser } from './browser-process'
import type { DesktopShell } from './desktop-shell'
import { driveHiddenPage } from './hidden-page'

/** The part of the shell that works without a window. */
export interface HiddenPages extends Pick<DesktopShell, 'engine' | 'openHiddenPage' | 'close'> {
  readonly ended: Promise<unknown>
}

const FLAGS = [
  '--headless=new',
  '--block-new-web-contents',
  // Calls between browsers would go round a page's proxy.
  '--force-webrtc-ip-handling-policy=disable_non_proxied_udp',
]

/** Pages of a headless browser: in one with windows, hidden pages draw no frames. */
export async function startHiddenPages(folder: string): Promise<HiddenPages> {
  const browser = await startBrowser(join(folder, 'hidden-pages'), FLAGS)
  const { browser: control } = browser
  return {
    engine: browser.name,
    ended: browser.ended,
    async openHiddenPage({ width, height, proxy }) {
      const { browserContextId } = await control.send('Target.createBrowserContext', {
        disposeOnDetach: true,
        ...(proxy && { proxyServer: proxy, proxyBypassList: '<-loopback>' }),
      })
      await control.send('Browser.setDownloadBehavior', { browserContextId, behavior: 'deny' })
      const { targetId } = await control.send('Target.createTarget', {
        url: 'about:blank',
        browserContextId,
        newWindow: true, // behind another page it would draw no frames
      })
      return driveHiddenPage(await browser.attach(targetId), {
        frameId: targetId,
        width,
        height,
        async close() {
          await control.send('Target.disposeBrowserContext', { browserContextId }).catch(() => {})
        },
      })
    },
    close: () => browser.close(),
  }
}
