import { CornerUpLeft } from 'lucide'
import type { MessageEntry } from '@/conversation/records'
import { CHIP_KINDS, parsePromptChips } from '@/creation/home/prompt-chips'
import { Button, IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { chipValueLabel } from '@/ui/shell/home/composer/chip-kinds'
import { AgentText } from './agent-text'
import { readAttached } from './attached-lines'
import { bringBackAttachments } from './attachments'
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
  return (
    <div className="quobrix-agent-message" data-role="user">
      <RequestBubble message={entry.text} />
      {entry.pending ? (
        <PendingActions entry={entry} />
      ) : (
        <IconButton
          icon={ReuseIcon}
          className="quobrix-agent-reuse"
          label={translate('agentPanel.reuse')}
          onClick={() => onReuse(readAttached(entry.text).text)}
        />
      )}
    </div>
  )
}

/** What the person wrote, with what goes with it. */
export function RequestBubble({ message }: { message: string }) {
  const translate = useTranslate()
  const { text: written, attachments } = readAttached(message)
  const prompt = parsePromptChips(written)
  const { text } = prompt
  const marks = [
    ...attachments.map(({ fileName }) => fileName),
    ...chipLabels(prompt, translate('runMode.plan')),
  ]
  return (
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
  )
}

/** What the person can still do with a message that they wrote while the agent worked. */
function PendingActions({ entry }: { entry: MessageEntry }) {
  const translate = useTranslate()
  const { store, controller, focusRequest } = useConversation()
  if (entry.pending === 'sent') {
    return (
      <p className="quobrix-agent-pending" role="status">
        {translate('agentPanel.pendingSent')}
      </p>
    )
  }
  const withdraw = (edit: boolean) => {
    controller.withdrawQueued(entry.id, { edit })
    if (edit) {
      const { text, attachments } = readAttached(entry.text)
      store.setState(({ draft }) => ({ draft: (text + draft.slice(entry.text.length)).trimStart() }))
      bringBackAttachments(attachments)
    }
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

/** What the person set on the home screen, as its chips name it. */
function chipLabels({ chips, plan }: ReturnType<typeof parsePromptChips>, planLabel: string): string[] {
  const labels = CHIP_KINDS.flatMap((kind) => chipValueLabel(kind, chips) ?? [])
  return plan ? [...labels, planLabel] : labels
}
