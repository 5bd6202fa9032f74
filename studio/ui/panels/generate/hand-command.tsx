/*
 * Runs an action behind a panel button and keeps its idle, busy or error state for display. The
 * hook returns that state with a `run` function, and the block below it draws the matching button,
 * error text and, if wanted, a way to put the request to the assistant. A receipt returned by the
 * action is recorded for the project in which it was started.
 */
import type { ToolReceipt } from '@quobrix/agent-core/records'
import { LoaderCircle } from 'lucide'
import { useState } from 'react'
import { errorText } from '@/base/text-error'
import { useStore } from '@/base/use-store'
import { AgentSessionStore } from '@/conversation/session/agent-session-store'
import { recordHandReceipt } from '@/executor/core/hand-commands'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { EditorLayoutStore } from '@/ui/shell/editor/layout-store'
import { appendToDraft, editorRequestField } from '../agent/draft'

const WorkingIcon = createIcon(LoaderCircle, 'WorkingIcon')

export interface HandCommandRun {
  state: { kind: 'idle' | 'busy' } | { kind: 'error'; message: string }
  busy: boolean
  /** Nothing after a failure, which the state tells. */
  run(action: () => Promise<ToolReceipt | undefined>): Promise<ToolReceipt | undefined>
}

/** Runs what a panel's button asks for; the agent learns of it with its next request. */
export function useHandCommandRun(): HandCommandRun {
  const translate = useTranslate()
  const [state, setState] = useState<HandCommandRun['state']>({ kind: 'idle' })
  // Nothing in `run` turns down a second call during the first. Callers have to look at `busy`, as
  // the disabled button below does.
  return {
    state,
    busy: state.kind === 'busy',
    async run(action) {
      // Read before the action is awaited: if the person opens another project meanwhile, the
      // receipt still goes to the one where the command began.
      const projectId = MediaLibraryStore.getState().currentProjectId
      setState({ kind: 'busy' })
      try {
        const receipt = await action()
        if (projectId !== null && receipt) recordHandReceipt(projectId, receipt)
        setState({ kind: 'idle' })
        return receipt
      } catch (error) {
        // A failure ends up in the state and `run` resolves to `undefined`, so callers may drop
        // the promise without an unhandled rejection. The message stays until the next run sets
        // 'busy'.
        setState({ kind: 'error', message: errorText(error as Error, translate('editor.create.failed')) })
        return undefined
      }
    },
  }
}

interface HandCommandRunBlockProps {
  label: string
  disabled: boolean
  run: HandCommandRun
  onRun(): void
  /** What the assistant is asked for instead. */
  ask?: string
}

export function HandCommandRunBlock({ label, disabled, run, onRun, ask }: HandCommandRunBlockProps) {
  const translate = useTranslate()
  const askInstead = useAskAssistantInstead()
  // `askInstead` is null without an open conversation, so the second button appears only when
  // there is both a text to ask and somewhere to put it.
  return (
    <div className="quobrix-generate-run">
      {run.state.kind === 'error' && <p role="alert">{run.state.message}</p>}
      <Button disabled={disabled || run.busy} onClick={onRun}>
        {run.busy && <WorkingIcon className="quobrix-spinning" />}
        {run.busy ? translate('editor.create.working') : label}
      </Button>
      {ask && askInstead && (
        <Button variant="ghost" size="sm" disabled={run.busy} onClick={() => askInstead(ask)}>
          {translate('editor.create.askInstead')}
        </Button>
      )}
    </div>
  )
}

/** Puts a text below the draft of the conversation; null while none is open. */
function useAskAssistantInstead(): ((text: string) => void) | null {
  const session = useStore(AgentSessionStore, (state) => state.session)
  if (!session) return null
  return (text) => {
    appendToDraft(session.conversation.store, text)
    EditorLayoutStore.getState().setAssistantSidebarOpen(true)
    // Waits a frame so that the sidebar just opened has a chance to render its field; if there is
    // still none, nothing gets the focus.
    requestAnimationFrame(() => editorRequestField.current?.focus())
  }
}
