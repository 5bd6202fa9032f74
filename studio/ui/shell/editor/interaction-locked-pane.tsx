import type { ReactNode } from 'react'
import { useTranslate } from '@/ui/kit/use-translate'
import { useAgentEditing } from './agent-editing'

/** A dock that the person sees but cannot use while it is locked. */
export function InteractionLockedPane({ locked, children }: { locked: boolean; children: ReactNode }) {
  const translate = useTranslate()
  const reason = useAgentEditing() ? 'agentEditingHint' : 'maskEditing'
  return (
    <div className="quobrix-locked-pane" data-interaction-locked={locked}>
      <div inert={locked}>{children}</div>
      {locked && <div className="quobrix-lock-cover" title={translate(`editor.interactionLock.${reason}`)} />}
    </div>
  )
}
