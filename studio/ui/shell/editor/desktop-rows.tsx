import type { AppCommand, AppMenuState } from '@quobrix/desktop-bridge/app-menu'
import type { UpdateState } from '@quobrix/desktop-bridge/updates'
import { useEffect, useState } from 'react'
import { getDesktopBridge } from '@/base/desktop-bridge'
import { notices } from '@/base/notices'
import { useStore } from '@/base/use-store'
import { DropdownMenuSeparator } from '@/ui/kit/dropdown-menu'
import { useTranslate } from '@/ui/kit/use-translate'
import { MenuRow } from '@/ui/timeline/menu-row'
import { DesktopUpdateStore } from '../start/desktop-updates'

/** What other programs keep in the system's menu, which the desktop window has none of. */
export function DesktopRows() {
  const translate = useTranslate()
  const [menu, setMenu] = useState<AppMenuState | null>(null)
  const update = useStore(DesktopUpdateStore, ({ state }) => state)
  const appMenu = getDesktopBridge()?.appMenu
  useEffect(() => void appMenu?.('state').then(setMenu, () => {}), [appMenu])
  if (!appMenu) return null
  const row = (label: string, command: AppCommand) => (
    <MenuRow
      label={translate(`editor.shell.${label}`)}
      onSelect={() => appMenu(command).catch((error: Error) => notices.error(error.message))}
    />
  )
  return (
    <>
      <DropdownMenuSeparator />
      {row('about', 'about')}
      {update && <UpdateRow state={update} />}
      {menu?.hasCommandLine
        ? row('uninstallCommandLine', 'uninstall-command-line')
        : row('installCommandLine', 'install-command-line')}
      {row('showAgentLogs', 'show-agent-logs')}
    </>
  )
}

function UpdateRow({ state: { status, version } }: { state: UpdateState }) {
  const translate = useTranslate()
  const { send } = DesktopUpdateStore.getState()
  if (status === 'unavailable') return null
  if (status === 'needs-move') {
    return <MenuRow label={translate('account.update.move')} onSelect={() => void send('move')} />
  }
  if (status === 'checking' || status === 'downloading') {
    return <MenuRow label={translate(`account.update.${status}`)} disabled onSelect={() => {}} />
  }
  if (status === 'ready') {
    const label = version
      ? translate('editor.shell.restartToUpdate', { version })
      : translate('appShell.update.restart')
    return <MenuRow label={label} onSelect={() => void send('install')} />
  }
  return <MenuRow label={translate('account.update.check')} onSelect={() => void send('check')} />
}
