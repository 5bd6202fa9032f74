import { memo, type ReactNode, useLayoutEffect, useMemo } from 'react'
import { useElement } from '@/base/use-element'
import { useTranslate } from '@/ui/kit/use-translate'
import { useConversationState } from './conversation-context'
import { MessageView } from './message-view'
import { saidInEnglish } from './said-in-english'
import { StepList } from './step-list'
import { groupTurns, streamingEntryId, type Turn, turnBlocks } from './turns'

/** How far from its end the list still follows what comes. */
const FOLLOW_WITHIN_PX = 40

interface MessageListProps {
  onReuse(text: string): void
  /** Below the messages, such as what waits for the person. */
  children: ReactNode
}

export function MessageList({ onReuse, children }: MessageListProps) {
  const translate = useTranslate()
  const entries = useConversationState((state) => state.entries)
  const isRunning = useConversationState(({ phase }) => phase !== 'idle')
  const streamingId = useConversationState(streamingEntryId)
  const turns = useMemo(() => groupTurns(entries), [entries])
  const list = useFollowedEnd()
  return (
    <div ref={list} className="quobrix-agent-thread">
      <div>
        <div
          role="log"
          aria-label={translate('agentPanel.messages')}
          aria-busy={streamingId !== null || undefined}
        >
          {turns.map((turn) => (
            <TurnView
              key={turn.id}
              turn={turn}
              streamingId={turn === turns.at(-1) ? streamingId : null}
              isOver={!isRunning || turn !== turns.at(-1)}
              onReuse={onReuse}
            />
          ))}
        </div>
        {children}
      </div>
    </div>
  )
}

interface TurnViewProps {
  turn: Turn
  streamingId: string | null
  isOver: boolean
  onReuse(text: string): void
}

/** Drawn again only when one of its own entries has changed. */
const TurnView = memo(
  function TurnView({ turn, streamingId, isOver, onReuse }: TurnViewProps) {
    const translate = useTranslate()
    const blocks = turnBlocks(turn.entries)
    return (
      <div className="quobrix-agent-turn">
        {blocks.map((block) => {
          switch (block.kind) {
            case 'message':
              return (
                <MessageView
                  key={block.id}
                  entry={block}
                  isStreaming={block.id === streamingId}
                  onReuse={onReuse}
                />
              )
            case 'notice':
              return (
                <p key={block.id} className="quobrix-agent-notice">
                  {saidInEnglish(block.text, translate)}
                </p>
              )
            default:
              return (
                <StepList key={block.id} entries={block.entries} isOver={isOver || block !== blocks.at(-1)} />
              )
          }
        })}
      </div>
    )
  },
  (before, next) =>
    before.streamingId === next.streamingId &&
    before.isOver === next.isOver &&
    before.onReuse === next.onReuse &&
    before.turn.entries.length === next.turn.entries.length &&
    before.turn.entries.every((entry, index) => entry === next.turn.entries[index]),
)

/** Keeps the newest in view until something else is scrolled to. */
function useFollowedEnd() {
  const list = useElement<HTMLDivElement>()
  useLayoutEffect(() => {
    const scroller = list.current
    let isAtEnd = true
    let followedTo = 0
    // Where nobody has scrolled since the last jump to the end, all that lies below has only just come.
    const noteScroll = () => {
      const { scrollHeight, scrollTop, clientHeight } = scroller
      if (scrollTop !== followedTo) isAtEnd = scrollHeight - scrollTop - clientHeight < FOLLOW_WITHIN_PX
    }
    const followEnd = () => {
      noteScroll()
      if (!isAtEnd) return
      scroller.scrollTop = scroller.scrollHeight
      followedTo = scroller.scrollTop
    }
    const resizes = new ResizeObserver(followEnd)
    resizes.observe(scroller)
    resizes.observe(scroller.firstElementChild!)
    scroller.addEventListener('scroll', noteScroll, { passive: true })
    followEnd()
    return () => {
      resizes.disconnect()
      scroller.removeEventListener('scroll', noteScroll)
    }
  }, [])
  return list
}
