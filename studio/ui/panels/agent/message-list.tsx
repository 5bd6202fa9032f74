import { memo, type ReactNode, useLayoutEffect, useMemo, useRef } from 'react'
import { toldText } from '@/base/text-error'
import { useElement } from '@/base/use-element'
import { useTranslate } from '@/ui/kit/use-translate'
import { useConversationState } from './conversation-context'
import { MessageView } from './message-view'
import { StepList } from './step-list'
import { groupTurns, streamingEntryId, type Turn, turnBlocks } from './turns'

/** How far from where it was put the list still follows what comes. */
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
  const list = useFollowedEnd(turns.at(-1)?.id)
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
    useTranslate()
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
                  {toldText({ ...block, message: block.text })}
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

/** Keeps the newest in view until the person scrolls to something else. Their next message brings it back. */
function useFollowedEnd(newestTurn: string | undefined) {
  const list = useElement<HTMLDivElement>()
  const lastPlace = useRef(0)
  useLayoutEffect(() => {
    const scroller = list.current
    const follow = () => {
      const { scrollTop, scrollHeight, clientHeight } = scroller
      const end = scrollHeight - clientHeight
      const waiting = scroller.querySelector('.quobrix-agent-waiting')?.getBoundingClientRect()
      // What waits for the person is read from its beginning.
      const place = waiting
        ? Math.min(end, scrollTop + waiting.top - scroller.getBoundingClientRect().top)
        : end
      // A list that became shorter has moved by itself.
      const hasStayed = Math.abs(Math.min(lastPlace.current, end) - scrollTop) < FOLLOW_WITHIN_PX
      if (hasStayed && place !== lastPlace.current) scroller.scrollTop = place
      lastPlace.current = place
    }
    const resizes = new ResizeObserver(follow)
    resizes.observe(scroller)
    resizes.observe(scroller.firstElementChild!)
    return () => resizes.disconnect()
  }, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each turn.
  useLayoutEffect(() => {
    // A long conversation is laid out for it, which takes a task of its own.
    const request = requestAnimationFrame(() => {
      list.current.scrollTop = list.current.scrollHeight
      lastPlace.current = list.current.scrollTop
    })
    return () => cancelAnimationFrame(request)
  }, [newestTurn])
  return list
}
