import { CornerUpLeft } from 'lucide'
import type { MessageEntry } from '@/conversation/records'
import { parsePromptChips } from '@/creation/home/prompt-chips'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { AgentText } from './agent-text'
import { readAttached } from './attached-lines'
import { useConversation } from './conversation-context'
import { CopyButton } from './copy-button'
import { LongText } from './long-text'
import './message-view.css'
import './chips.css'

const ReuseIcon = createIcon(CornerUpLeft, 'ReuseIcon')

interface MessageViewProps {
  entry: MessageEntry
  isStreaming: boolean
  onReuse(text: string): void
}

export function MessageView({ entry, isStreaming, onReuse }: MessageViewProps) {
  const translate = useTranslate()
  const { role, text } = entry
  if (role === 'user') return <RequestView entry={entry} onReuse={onReuse} />
  return (
    <div className="quobrix-agent-message" data-role="assistant" aria-busy={isStreaming || undefined}>
      <AgentText text={text} />
      {!isStreaming && (
        <div className="quobrix-agent-message-actions">
          <CopyButton label={translate('agentPanel.copyMessage')} readText={() => text} />
        </div>
      )}
    </div>
  )
}

function RequestView({ entry, onReuse }: Pick<MessageViewProps, 'entry' | 'onReuse'>) {
  const translate = useTranslate()
  const { text: message, attachments } = readAttached(entry.text)
  const { text, chips } = splitChips(message)
  const marks = [...attachments.map(({ fileName }) => fileName), ...chips]
  const reuse = translate('agentPanel.reuse')
  return (
    <div className="quobrix-agent-message" data-role="user">
      <div className="quobrix-agent-bubble">
        {text && <LongText title={translate('agentPanel.yourMessage')} text={text} />}
        {marks.length > 0 && (
          <ul className="quobrix-agent-chips">
            {marks.map((mark) => (
              <li key={mark} data-tooltip="">
                {mark}
              </li>
            ))}
          </ul>
        )}
      </div>
      {entry.pending ? (
        <PendingActions entry={entry} />
      ) : (
        <Button
          className="quobrix-agent-reuse"
          variant="ghost"
          size="icon-xs"
          aria-label={reuse}
          data-tooltip={reuse}
          onClick={() => onReuse(message)}
        >
          <ReuseIcon />
        </Button>
      )}
    </div>
  )
}

/** What the person can still do with a message that they wrote while the agent worked. */
function PendingActions({ entry }: { entry: MessageEntry }) {
  const translate = useTranslate()
  const { controller, focusRequest } = useConversation()
  if (entry.pending === 'sent') {
    return (
      <p className="quobrix-agent-pending" role="status">
        {translate('agentPanel.pendingSent')}
      </p>
    )
  }
  const withdraw = (edit: boolean) => {
    controller.withdrawQueued(entry.id, { edit })
    focusRequest()
  }
  return (
    <div className="quobrix-agent-pending">
      <span role="status">{translate('agentPanel.pendingQueued')}</span>
      <Button variant="ghost" size="xs" onClick={() => withdraw(true)}>
        {translate('agentPanel.editPending')}
      </Button>
      <Button variant="ghost" size="xs" onClick={() => withdraw(false)}>
        {translate('agentPanel.removePending')}
      </Button>
      <Button variant="ghost" size="xs" onClick={() => void controller.cancel()}>
        {translate('agentPanel.stopAndSend')}
      </Button>
    </div>
  )
}

/** What the person set on the home screen stands below their words, with ids for the agent in brackets. */
function splitChips(message: string): { text: string; chips: string[] } {
  const { text, chips, plan } = parsePromptChips(message)
  if (!plan && Object.keys(chips).length === 0) return { text, chips: [] }
  const lines = message.trim().slice(text.length).trim().split('\n')
  return { text, chips: lines.map((line) => line.replace(/ \[[^\]]*\]/g, '').trim()) }
}
