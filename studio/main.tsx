import '@/ui/kit/theme.css'
import { createRoot } from 'react-dom/client'
import { installNoticePresenter } from '@/base/notices'
import { startTranslation } from '@/locales/runtime'
import { AppRoot } from '@/ui/shell/start/app-root'
import { presentNoticeAsToast } from '@/ui/shell/start/notice-toasts'
import { recordBootMark, startTelemetry } from '@/ui/shell/start/telemetry-client'
import { startUpdateChecks } from '@/ui/shell/start/update-notice'

recordBootMark('script')
installNoticePresenter(presentNoticeAsToast)
void startTelemetry()
if (import.meta.env.PROD) startUpdateChecks()

// In the person's language from the first frame on.
void startTranslation().then(() => {
  recordBootMark('app')
  createRoot(document.getElementById('root')!).render(<AppRoot />)
})
