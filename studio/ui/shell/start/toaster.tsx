import { useSyncExternalStore } from 'react'
import { Toaster as ToastHost } from 'sonner'
import { hotkeyDisplayText } from '@/base/hotkeys'
import { useStore } from '@/base/use-store'
import { useTranslate } from '@/ui/kit/use-translate'
import { ThemePreferenceStore } from './theme-preference'
import './toaster.css'

const OFFSET_PX = { top: 56, bottom: 16, left: 16 }
const DIALOG = ':is([data-slot="dialog-content"], [data-slot="alert-dialog-content"])'

export default function Toaster() {
  const translate = useTranslate()
  const theme = useStore(ThemePreferenceStore, (state) => state.preference)
  const hasDialog = useSyncExternalStore(watchPortals, () => document.querySelector(DIALOG) !== null)
  return (
    <ToastHost
      className="quobrix-toaster"
      // Else it asks for the page's style whenever a dialog opens or closes, which takes long just then.
      dir="ltr"
      customAriaLabel={`${translate('app.notices')} ${hotkeyDisplayText('alt+t')}`}
      // A dialog has its title and its close button at the top, and its buttons at the end of the last line.
      position={hasDialog ? 'bottom-left' : 'top-center'}
      offset={OFFSET_PX}
      closeButton
      theme={theme}
      toastOptions={{ closeButtonAriaLabel: translate('common.close') }}
    />
  )
}

function watchPortals(onChange: () => void): () => void {
  const observer = new MutationObserver(onChange)
  observer.observe(document.body, { childList: true })
  return () => observer.disconnect()
}
