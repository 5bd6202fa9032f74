import type { UpdateCommand, UpdateState } from '@quobrix/desktop-bridge/updates'
import { getDesktopBridge } from '@/base/desktop-bridge'
import { notices } from '@/base/notices'
import { createStore } from '@/base/store'
import { errorText } from '@/base/text-error'
import { translate } from '@/base/translate'
import { updateStatusText } from './update-notice'

interface DesktopUpdates {
  /** Null until the host has answered, and for good without an updater. */
  state: UpdateState | null
  /** What the person has asked for and the host has not finished yet. */
  pending: UpdateCommand['op'] | null
  send(op: 'check' | 'install' | 'move'): Promise<void>
}

export const DesktopUpdateStore = createStore<DesktopUpdates>((set) => ({
  state: null,
  pending: null,
  async send(op) {
    const updates = getDesktopBridge()?.updates
    if (!updates) return
    set({ pending: op })
    try {
      set({ state: await updates.send({ op }) })
    } catch (error) {
      notices.error(errorText(error as Error))
    } finally {
      set({ pending: null })
    }
  },
}))

let announced: string | undefined
let isFollowing = false

/** Follows the app's updater as long as the page lives, and tells once that a version waits for a restart. */
export async function followDesktopUpdates(): Promise<void> {
  const updates = getDesktopBridge()?.updates
  if (!updates || isFollowing) return
  isFollowing = true
  updates.onState((state) => {
    DesktopUpdateStore.setState({ state })
    announce(state)
  })
  DesktopUpdateStore.setState({ state: await updates.send({ op: 'state' }) })
}

function announce(state: UpdateState): void {
  if (state.status !== 'ready' || state.version === announced) return
  announced = state.version
  notices.info(updateStatusText(state), {
    action: {
      label: translate('appShell.update.restart'),
      onClick: () => void DesktopUpdateStore.getState().send('install'),
    },
  })
}
