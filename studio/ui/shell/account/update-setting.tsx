/*
 * Shows the state of the desktop updates as a settings row, with the one action that fits it. The
 * state comes from DesktopUpdateStore, which is followed from the first mount on, and the buttons
 * send their operation back through the same store.
 */
import type { UpdateState } from '@quobrix/desktop-bridge/updates'
import { RefreshCw, RotateCw } from 'lucide'
import { useEffect } from 'react'
import { useStore } from '@/base/use-store'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { DesktopUpdateStore, followDesktopUpdates } from '../start/desktop-updates'
import { updateStatusText } from '../start/update-notice'
import { SettingsRow } from './settings-row'

const RestartIcon = createIcon(RotateCw, 'RestartIcon')
const CheckIcon = createIcon(RefreshCw, 'CheckIcon')

/** The version of the desktop app; nothing where there is no updater. */
export function UpdateSetting() {
  const translate = useTranslate()
  const state = useStore(DesktopUpdateStore, (updates) => updates.state)
  // Stands before the early return, since it has to run while there is no state yet. `void` drops
  // the result, which React would otherwise take for a cleanup.
  useEffect(() => void followDesktopUpdates(), [])
  if (!state) return null
  return (
    <SettingsRow
      label={translate('account.updates')}
      description={<span role="status">{updateStatusText(state)}</span>}
    >
      <UpdateAction state={state} />
    </SettingsRow>
  )
}

function UpdateAction({ state: { status } }: { state: UpdateState }) {
  const translate = useTranslate()
  const { pending, send } = useStore(DesktopUpdateStore, (updates) => updates)
  if (status === 'unavailable') return null
  if (status === 'needs-move') {
    return (
      <Button size="sm" onClick={() => send('move')}>
        {translate('account.update.move')}
      </Button>
    )
  }
  if (status === 'ready') {
    // Only a pending install changes the text and disables this button.
    const isInstalling = pending === 'install'
    return (
      <Button size="sm" disabled={isInstalling} onClick={() => send('install')}>
        <RestartIcon />
        {translate(isInstalling ? 'account.update.installing' : 'appShell.update.restart')}
      </Button>
    )
  }
  // What is left gets the check button. A busy status names its own text, so downloading reads
  // account.update.downloading; otherwise it is account.update.check. Any pending request disables
  // it too.
  const isBusy = status === 'checking' || status === 'downloading'
  return (
    <Button variant="secondary" size="sm" disabled={isBusy || pending !== null} onClick={() => send('check')}>
      {isBusy && <CheckIcon className="quobrix-spinning" />}
      {translate(`account.update.${isBusy ? status : 'check'}`)}
    </Button>
  )
}
