/*
 * Shows the tool entries that wait for an answer as cards, a question card where the entry carries
 * a question and an approval card otherwise, and scrolls the surrounding thread to the group when
 * the newest entry changes.
 */
import { useEffect } from 'react'
import { lastOf } from '@/base/known-entries'
import { useElement } from '@/base/use-element'
import type { ToolEntry } from '@/conversation/records'
import { useTranslate } from '@/ui/kit/use-translate'
import { ApprovalCard } from './approval-card'
import { QuestionCard } from './question-card'
import './cards.css'

/** Everything that does not go on without the person. */
export function WaitingGroup({ entries }: { entries: readonly ToolEntry[] }) {
  const translate = useTranslate()
  const group = useElement<HTMLElement>()
  // Answering an older card leaves this id as it was, so the thread does not jump.
  const newest = lastOf(entries).id
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new card comes into view, a long one with its beginning.
  useEffect(() => {
    const thread = group.current.closest('.quobrix-agent-thread')!
    // With the group at 500 and the thread at 100, scrolling 400 further aligns their tops.
    thread.scrollTop += group.current.getBoundingClientRect().top - thread.getBoundingClientRect().top
  }, [newest])
  return (
    <section ref={group} className="quobrix-agent-waiting" aria-label={translate('agentPanel.waitingForYou')}>
      <h2>{translate('agentPanel.waitingForYou')}</h2>
      {entries.map((entry) =>
        entry.question ? (
          <QuestionCard key={entry.id} entry={entry} question={entry.question} />
        ) : (
          <ApprovalCard key={entry.id} entry={entry} />
        ),
      )}
    </section>
  )
}
