import { Toaster as ToastHost } from 'sonner'
import { hotkeyDisplayText } from '@/base/hotkeys'
import { useStore } from '@/base/use-store'
import { useTranslate } from '@/ui/kit/use-translate'
import { ThemePreferenceStore } from './theme-preference'
import './toaster.css'

const TOP_OFFSET_PX = 56

export default function Toaster() {
  const translate = useTranslate()
  const theme = useStore(ThemePreferenceStore, (state) => state.preference)
  return (
    <ToastHost
      className="quobrix-toaster"
      customAriaLabel={`${translate('app.notices')} ${hotkeyDisplayText('alt+t')}`}
      position="top-center"
      offset={TOP_OFFSET_PX}
      closeButton
      theme={theme}
      toastOptions={{ closeButtonAriaLabel: translate('common.close') }}
    />
  )
}
