import type { UpdateState } from '@quobrix/desktop-bridge/updates'
import { createLogger } from '@/base/logger'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import { interfaceLanguage, translate } from '@/base/translate'
import { closeSession } from '@/storage/session'
import { ENSURE_TOASTER } from './notice-toasts'
import { prepareNewRelease, reloadIntoNewRelease } from './offline/offline-studio'

const CHECK_EVERY_MS = 30 * 60_000

const log = createLogger('Updates')

let isToastShown = false
let isChecking = false
let wantsRecheck = false
/** The build that the person has already answered for. */
let handledVersion: string | null = null

/** Looks for a newer build of the web studio now and then, as long as the page lives. */
export function startUpdateChecks(): void {
  setInterval(checkForAppUpdate, CHECK_EVERY_MS)
}

/** Never rejects. Calls during a check make one more check after it. */
export async function checkForAppUpdate(): Promise<void> {
  if (isChecking) {
    wantsRecheck = true
    return
  }
  isChecking = true
  try {
    const response = await fetch(`/?__quobrix_update_check=${Date.now()}`, {
      cache: 'no-store',
      headers: { 'Cache-Control': 'no-cache' },
    })
    if (response.ok) {
      const page = new DOMParser().parseFromString(await response.text(), 'text/html')
      const version = buildMarker(page)
      const isNew = version !== null && version !== buildMarker(document) && version !== handledVersion
      if (isNew) {
        void prepareNewRelease().catch((error) => log.warn('The new release could not be fetched:', error))
        await showUpdateToast(() => void reloadIntoNewRelease(), version)
      }
    }
  } catch (error) {
    log.warn('App update check failed:', error)
  } finally {
    isChecking = false
  }
  if (!wantsRecheck) return
  wantsRecheck = false
  await checkForAppUpdate()
}

/** At most one at a time; it stays until the person answers. */
async function showUpdateToast(reload = () => location.reload(), version = ''): Promise<void> {
  if (isToastShown) return
  isToastShown = true
  dispatchEvent(new Event(ENSURE_TOASTER))
  try {
    const { toast } = await import('sonner')
    const leave = () => {
      handledVersion = version
      reload()
    }
    toast.error(translate('appShell.newVersionAvailable'), {
      duration: Number.POSITIVE_INFINITY,
      action: {
        label: translate('appShell.saveAndReload'),
        async onClick(event) {
          // Closed by the reload alone: after a failed save the update must stay on offer.
          event.preventDefault()
          if (await saveOpenTimelineBeforeReload()) leave()
          else notices.error(translate('app.projectSaveFailed'))
        },
      },
      cancel: {
        label: translate('appShell.reloadWithoutSaving'),
        onClick() {
          // Nothing saves any more, and the page asks no second time.
          closeSession()
          leave()
        },
      },
      onDismiss() {
        handledVersion = version
        isToastShown = false
      },
      onAutoClose() {
        isToastShown = false
      },
    })
  } catch (error) {
    isToastShown = false
    log.warn('Failed to load update notification toast:', error)
  }
}

/** True when there is nothing to save, too. */
async function saveOpenTimelineBeforeReload(): Promise<boolean> {
  const projectId = /^\/editor\/([^/]+)/.exec(location.pathname)?.[1]
  if (!projectId) return true
  try {
    const { saveTimeline } = await import('@/document/load/save-timeline')
    await saveTimeline(decodeURIComponent(projectId))
    return true
  } catch (error) {
    log.error('Failed to save before reload:', error)
    return false
  }
}

/** Where the desktop app's updater is, in words. */
export function updateStatusText(state: UpdateState): string {
  const { status, version, lastCheckedAt, automatic, message = '' } = state
  if (status === 'checking' || status === 'downloading') return translate(`appShell.update.${status}`)
  if (status === 'ready') {
    return version
      ? translate('appShell.update.readyVersion', { version })
      : translate('appShell.update.ready')
  }
  if (status !== 'idle') return errorText({ ...state, message })
  if (lastCheckedAt === undefined) {
    return translate(automatic ? 'appShell.update.automatic' : 'appShell.update.off')
  }
  const time = new Date(lastCheckedAt).toLocaleString(interfaceLanguage(), {
    dateStyle: 'medium',
    timeStyle: 'short',
  })
  return translate('appShell.update.upToDate', { time })
}

/** The name of the entry script changes with every build. */
function buildMarker(page: Document): string | null {
  return page.querySelector('script[type="module"][src]')?.getAttribute('src') ?? null
}
