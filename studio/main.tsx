import '@/ui/kit/theme.css'
import { createRoot } from 'react-dom/client'
import { leaveKeysToInputMethod } from '@/base/input-method'
import { installNoticePresenter } from '@/base/notices'
import { startTranslation } from '@/locales/runtime'
import { AppRoot } from '@/ui/shell/start/app-root'
import { presentNoticeAsToast } from '@/ui/shell/start/notice-toasts'
import { recordBootMark, startTelemetry } from '@/ui/shell/start/telemetry-client'

/** Soon, as a newer deployment may take the files of this one away, but not with the first page. */
const KEEP_OFFLINE_AFTER_MS = 2_000
const UPDATE_CHECKS_AFTER_MS = 30_000

recordBootMark('script')
leaveKeysToInputMethod()
installNoticePresenter(presentNoticeAsToast)
void startTelemetry()
if (import.meta.env.PROD) {
  setTimeout(async () => {
    const { keepStudioOffline } = await import('@/ui/shell/start/offline/offline-studio')
    await keepStudioOffline()
  }, KEEP_OFFLINE_AFTER_MS)
  setTimeout(async () => {
    const { startUpdateChecks } = await import('@/ui/shell/start/update-notice')
    startUpdateChecks()
  }, UPDATE_CHECKS_AFTER_MS)
}

// In the person's language from the first frame on.
void startTranslation().then(() => {
  recordBootMark('app')
  createRoot(document.getElementById('root')!).render(<AppRoot />)
})
