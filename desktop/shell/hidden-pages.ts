import { join } from 'node:path'
import { startBrowser } from './browser-process'
import type { DesktopShell, HiddenPageOptions } from './desktop-shell'
import { type DrivenPage, driveHiddenPage } from './hidden-page'

/** The part of the shell that works without a window. */
export interface HiddenPages
  extends Pick<DesktopShell, 'engine' | 'openHiddenPage' | 'clearPartition' | 'close'> {
  readonly ended: Promise<unknown>
}

interface Partition {
  contextId: Promise<string>
  /** Where its pages have been. */
  origins: Set<string>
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
  const partitions = new Map<string, Partition>()
  /** By the id of their frame. */
  const pages = new Map<string, { page: DrivenPage; downloads: string | undefined }>()
  const saving = new Map<string, (state: string) => void>()

  control.on('Browser.downloadWillBegin', ({ frameId, guid, url, suggestedFilename: fileName }) => {
    const { page, downloads } = pages.get(frameId) ?? {}
    if (!page || downloads === undefined) {
      control.send('Browser.cancelDownload', { guid }).catch(() => {})
      return
    }
    const file = new Promise<string>((saved, failed) => {
      saving.set(guid, (state) => {
        if (state === 'completed') saved(join(downloads, guid))
        else failed(new Error(`The download was ${state}.`))
      })
    })
    file.catch(() => {}) // perhaps nobody waits for it
    page.download({ url, fileName, path: () => file })
  })
  control.on('Browser.downloadProgress', ({ guid, state }) => {
    if (state === 'inProgress') return
    saving.get(guid)?.(state)
    saving.delete(guid)
  })
  control.on('close', () => {
    for (const settle of saving.values()) settle('cut off')
  })

  /** In a window of its own: behind another page it would draw no frames. */
  const openTarget = (browserContextId: string) =>
    control.send('Target.createTarget', { url: 'about:blank', browserContextId, newWindow: true })

  async function createContext({ proxy, downloads }: HiddenPageOptions): Promise<string> {
    const { browserContextId } = await control.send('Target.createBrowserContext', {
      disposeOnDetach: true,
      ...(proxy && { proxyServer: proxy, proxyBypassList: '<-loopback>' }),
    })
    await control.send('Browser.setDownloadBehavior', {
      browserContextId,
      eventsEnabled: true,
      downloadPath: downloads,
      behavior: downloads === undefined ? 'deny' : 'allowAndName',
    })
    return browserContextId
  }

  function partitionFor(name: string, options: HiddenPageOptions): Partition {
    const partition = partitions.get(name) ?? { contextId: createContext(options), origins: new Set() }
    partitions.set(name, partition)
    return partition
  }

  return {
    engine: browser.name,
    ended: browser.ended,
    async openHiddenPage(options) {
      const { width, height, downloads } = options
      const partition = options.partition === undefined ? undefined : partitionFor(options.partition, options)
      const browserContextId = await (partition?.contextId ?? createContext(options))
      const { targetId } = await openTarget(browserContextId)
      const page = await driveHiddenPage(await browser.attach(targetId), {
        frameId: targetId,
        width,
        height,
        async close() {
          if (!pages.delete(targetId)) return
          if (partition) await control.send('Target.closeTarget', { targetId }).catch(() => {})
          else await control.send('Target.disposeBrowserContext', { browserContextId }).catch(() => {})
        },
      })
      pages.set(targetId, { page, downloads })
      return {
        ...page,
        load(url) {
          if (URL.canParse(url)) partition?.origins.add(new URL(url).origin)
          return page.load(url)
        },
      }
    },
    async clearPartition(name) {
      const { contextId, origins } = partitions.get(name) ?? {}
      if (!contextId || !origins) return
      const browserContextId = await contextId
      // Only a page of the partition reaches its storage.
      const { targetId } = await openTarget(browserContextId)
      const page = await browser.attach(targetId)
      const clearing = Array.from(origins, (origin) =>
        page.send('Storage.clearDataForOrigin', { origin, storageTypes: 'all' }),
      )
      await Promise.all([control.send('Storage.clearCookies', { browserContextId }), ...clearing])
      await control.send('Target.closeTarget', { targetId })
    },
    close: () => browser.close(),
  }
}
