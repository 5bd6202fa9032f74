/*
 * Maps the updater's status to menu entries, each a translated text with a command where the
 * person can act. An empty list means there is nothing to offer.
 */
import type { UpdateState } from '@quobrix/desktop-bridge/updates'
import { translate } from '@/base/translate'

interface UpdaterMenuItem {
  label: string
  /** An item without one only tells what happens. */
  command?: 'check' | 'install' | 'move'
}

/** What can be done about the app's version at this moment. */
export function updaterMenuItems({ status, version }: UpdateState): UpdaterMenuItem[] {
  switch (status) {
    case 'unavailable':
      return []
    case 'needs-move':
      return [{ label: translate('editor.shell.moveToApplications'), command: 'move' }]
    case 'checking':
      return [{ label: translate('appShell.update.checking') }]
    case 'downloading':
      return [{ label: translate('editor.shell.downloadingUpdate') }]
    case 'ready': {
      // Without a version, or with an empty one, the text that names none is used.
      const label = version
        ? translate('editor.shell.restartToUpdate', { version })
        : translate('appShell.update.restart')
      return [{ label, command: 'install' }]
    }
    // Any status not named above ends here and offers a check.
    default:
      return [{ label: translate('editor.shell.checkForUpdates'), command: 'check' }]
  }
}
