import type { AgentAttention } from '@quobrix/desktop-bridge/agent-host-protocol'
import { z } from 'zod'
import type { DesktopShell, StudioWindow } from '../shell/desktop-shell'

const attentionSchema = z.strictObject({
  state: z.enum(['needs-you', 'finished', 'clear']),
  title: z.string().max(200),
  body: z.string().max(240),
}) satisfies z.ZodType<AgentAttention>

const NEEDS_YOU = '1'

export interface AttentionMarks {
  /** What the studio's page tells of its agent. */
  receive(attention: unknown): void
  /** Takes the badge away. */
  clear(): void
}

/** While another window is in front, tells the person what the agent waits for or has finished. */
export function handleAgentAttention(
  getWindow: () => Pick<StudioWindow, 'isFocused' | 'show' | 'onFocus'> | null,
  shell: Pick<DesktopShell, 'notify' | 'setBadge'>,
): AttentionMarks {
  let stopWatchingFocus: (() => void) | undefined

  function clear(): void {
    if (!stopWatchingFocus) return
    stopWatchingFocus()
    stopWatchingFocus = undefined
    shell.setBadge('')
  }

  return {
    clear,
    receive(attention) {
      const { data } = attentionSchema.safeParse(attention)
      if (!data) return
      const { state, title, body } = data
      if (state === 'clear') return clear()
      const window = getWindow()
      if (!window || window.isFocused) return
      if (state === 'needs-you') {
        stopWatchingFocus ??= window.onFocus(clear)
        shell.setBadge(NEEDS_YOU)
      }
      shell.notify({ title, body, onClick: () => getWindow()?.show() })
    },
  }
}
