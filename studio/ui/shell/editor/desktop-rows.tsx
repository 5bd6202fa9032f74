/*
 * Adds rows to a menu that send commands to the desktop app, through the bridge's appMenu
 * function. Without that function, as in a browser, nothing is drawn. The menu state is asked for
 * once on mounting, while the update rows follow their store.
 */
import type { AppCommand, AppMenuState } from '@quobrix/desktop-bridge/app-menu'
import { useEffect, useState } from 'react'
import { getDesktopBridge } from '@/base/desktop-bridge'
import { notices } from '@/base/notices'
import { useStore } from '@/base/use-store'
import { DropdownMenuSeparator } from '@/ui/kit/dropdown-menu'
import { useTranslate } from '@/ui/kit/use-translate'
import { MenuRow } from '@/ui/timeline/menu-row'
import { DesktopUpdateStore } from '../start/desktop-updates'
import { updaterMenuItems } from './updater-menu-items'

/** What other programs keep in the system's menu, which the desktop window has none of. */
export function DesktopRows() {
  const translate = useTranslate()
  const [menu, setMenu] = useState<AppMenuState | null>(null)
  const update = useStore(DesktopUpdateStore, ({ state }) => state)
  const appMenu = getDesktopBridge()?.appMenu
  // A failed request leaves the state null, and the row then offers to install. The void keeps
  // React from taking the promise for a cleanup function.
  useEffect(() => void appMenu?.('state').then(setMenu, () => {}), [appMenu])
  if (!appMenu) return null
  // A refused command is told as a notice with the error's own message.
  const row = (label: string, command: AppCommand) => (
    <MenuRow
      label={translate(`editor.shell.${label}`)}
      onSelect={() => appMenu(command).catch((error: Error) => notices.error(error.message))}
    />
  )
  return (
    <>
      <MenuRow label={translate('editor.shell.fullScreen')} onSelect={() => void toggleFullScreen()} />
      <DropdownMenuSeparator />
      {row('about', 'about')}
      {update &&
        updaterMenuItems(update).map(({ label, command }) => (
          <MenuRow
            key={label}
            label={label}
            disabled={!command}
            onSelect={() => command && void DesktopUpdateStore.getState().send(command)}
          />
        ))}
      {menu?.hasCommandLine
        ? row('uninstallCommandLine', 'uninstall-command-line')
        : row('installCommandLine', 'install-command-line')}
      {row('showAgentLogs', 'show-agent-logs')}
    </>
  )
}

/** A browser that can't leaves the window as it is. */
function toggleFullScreen(): Promise<void> {
  // Asks the document rather than keeping a flag, as the person can also leave full screen with
  // Escape.
  const toggled = document.fullscreenElement
    ? document.exitFullscreen()
    : document.documentElement.requestFullscreen()
  return toggled.catch(() => {})
}
