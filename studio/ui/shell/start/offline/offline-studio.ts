import { getDesktopBridge } from '@/base/desktop-bridge'
import { createLogger } from '@/base/logger'

/** Held by every open page. */
const PAGE_LOCK = 'quobrix-studio:page'

const log = createLogger('Offline')

/** Keeps this release in the browser, so that the web studio opens without a connection. */
export async function keepStudioOffline(): Promise<void> {
  if (getDesktopBridge() || !navigator.serviceWorker) return
  void navigator.locks.request(PAGE_LOCK, { mode: 'shared' }, () => new Promise(() => {}))
  try {
    await navigator.serviceWorker.register('/service-worker.js', { updateViaCache: 'none' })
  } catch (error) {
    log.warn('The studio could not be kept for work without a connection', error)
  }
}

/** Fetches the files of a newer release beside those that the open pages run on. */
export async function prepareNewRelease(): Promise<void> {
  const registration = await navigator.serviceWorker?.getRegistration()
  await registration?.update()
}

/** Other open pages still load parts of their own release: with them the new one waits until they are closed. */
export async function reloadIntoNewRelease(): Promise<void> {
  try {
    const { held = [] } = await navigator.locks.query()
    const registration = await navigator.serviceWorker?.getRegistration()
    if (held.filter(({ name }) => name === PAGE_LOCK).length <= 1) {
      registration?.waiting?.postMessage({ type: 'SKIP_WAITING' })
    }
  } finally {
    location.reload()
  }
}
