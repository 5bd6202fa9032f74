/*
 * Takes the topic of a new episode and launches it as a request, together with chips built from
 * the series. The text is local state, while sending and its error come from the shared launch
 * hook. The agent's settings are read from their stores at the moment of sending, so this
 * component need not render again when they change.
 */
import { ArrowUp, LoaderCircle } from 'lucide'
import { type KeyboardEvent, useEffect, useState } from 'react'
import { getDesktopBridge } from '@/base/desktop-bridge'
import { CreationAgents } from '@/conversation/requests/creation-agents'
import { readAgentChoice } from '@/conversation/session/agent-choice'
import { seriesRequestChips } from '@/creation/series/series-episode'
import type { SeriesRecord } from '@/creation/series/series-record'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { CreationAgentChooser } from '../composer/creation-agent-chooser'
import { useRequestLaunch } from '../use-request-launch'
import '../composer/prompt-box.css'
import '../composer/request-composer.css'

const SendIcon = createIcon(ArrowUp, 'SendIcon')
const SendingIcon = createIcon(LoaderCircle, 'SendingIcon')

const LONGEST_TOPIC = 8_000

/** The next episode needs no more than what it is about. Without an agent it opens ready to be made by hand. */
export function TopicComposer({ series }: { series: SeriesRecord }) {
  const translate = useTranslate()
  // Nothing here clears the topic, so after a failed launch the text is still in the box for
  // another try.
  const [topic, setTopic] = useState('')
  const { isSending, error, send } = useRequestLaunch()
  const { refresh } = CreationAgents.getState()
  // Asks for the current agents when the composer mounts; void discards the result, because an
  // effect may return only a cleanup function.
  useEffect(() => void refresh(), [refresh])
  // Without agents from the desktop bridge only the chooser is left out; the topic can still be
  // sent.
  const hasAgents = getDesktopBridge()?.agents !== undefined
  // A topic of spaces alone does not count. The trimmed text serves this check only, and the topic
  // is sent as typed.
  const isReady = topic.trim() !== '' && !isSending
  const placeholder = translate('series.page.topic')
  const make = () => {
    // Read afresh here, not during render, so that a choice made just before sending is the one
    // used.
    const { providers, selection } = CreationAgents.getState()
    const { providerId, modelId, effort } = selection
    // The selection may hold null for the provider, which becomes undefined in the request.
    const agent = { providers, providerId: providerId ?? undefined, modelId, effort }
    const { runMode } = readAgentChoice()
    void send({ text: topic, chips: seriesRequestChips(series), runMode, agent, files: [], folder: null })
  }
  // Enter sends and Shift+Enter starts a new line. The default is prevented even when nothing can
  // be sent, so Enter on an empty topic adds no line break. The check of isReady is needed here
  // because the disabled button does not stop the keyboard.
  const handleKey = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.shiftKey) return
    event.preventDefault()
    if (isReady) make()
  }
  return (
    <div className="quobrix-composer-area">
      <div className="quobrix-composer" aria-busy={isSending}>
        <div className="quobrix-prompt-box">
          <textarea
            dir="auto"
            rows={2}
            value={topic}
            disabled={isSending}
            maxLength={LONGEST_TOPIC}
            placeholder={placeholder}
            aria-label={placeholder}
            onChange={(event) => setTopic(event.currentTarget.value)}
            onKeyDown={handleKey}
          />
        </div>
        <footer>
          <span className="quobrix-composer-space" />
          {hasAgents && <CreationAgentChooser disabled={isSending} />}
          <Button
            size="icon-sm"
            className="quobrix-composer-send"
            disabled={!isReady}
            aria-label={translate('series.page.start')}
            data-tooltip={translate('series.page.start')}
            onClick={make}
          >
            {isSending ? <SendingIcon className="quobrix-spinning" /> : <SendIcon />}
          </Button>
        </footer>
      </div>
      {error && <p role="alert">{error}</p>}
    </div>
  )
}
