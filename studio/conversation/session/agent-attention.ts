/*
 * Watches a conversation's phase and tells the desktop host when the person is needed, when a run
 * has ended, and when a wait is over. Each store change is compared with the state before it, and
 * a change that matters becomes one message with a state, a title and a body cut to length.
 */
import type { AgentAttention } from '@quobrix/desktop-bridge/agent-host-protocol'
import { getDesktopBridge } from '@/base/desktop-bridge'
import { toldText } from '@/base/text-error'
import { translate } from '@/base/translate'
import { approvalLines } from '../panel/approval-lines'
import type { ToolEntry } from '../records'
import type { AgentConversationStore, ConversationState } from './conversation-store'

const MAX_BODY = 240

/** Tells the desktop host, which notifies the person while another window is in front. */
function sendAgentAttention({ state, title, body }: AgentAttention): void {
  getDesktopBridge()?.agentAttention?.({ state, title, body: body.slice(0, MAX_BODY) })
}

/** Until the answer is called, follows when the conversation needs the person or ends a request. */
export function followAttention(store: AgentConversationStore): () => void {
  return store.subscribe((state, previous) => {
    const attention = attentionOf(state, previous)
    if (attention) sendAgentAttention(attention)
  })
}

function attentionOf(now: ConversationState, before: ConversationState): AgentAttention | null {
  // Only a change of phase counts; new entries or texts within the same phase send nothing.
  if (now.phase === before.phase) return null
  if (now.phase === 'approval') {
    const waiting = now.entries.find((entry) => entry.kind === 'tool' && entry.status === 'approval')
    // A question's own title comes first, then the approval's text. If that is empty, the `||`
    // below falls back to the conversation's status.
    const what = waiting?.kind === 'tool' && (waiting.question?.title ?? waitingFor(waiting))
    const body = waitingBody(what || (now.status ? toldText(now.status) : ''))
    return { state: 'needs-you', title: translate('agentPanel.attention.needsYou'), body }
  }
  // The state before must have had a run, so becoming idle without one announces no end.
  if (now.phase === 'idle' && before.runId) {
    return now.error
      ? { state: 'finished', title: translate('agentPanel.attention.stopped'), body: toldText(now.error) }
      : { state: 'finished', title: translate('agentPanel.attention.finished'), body: now.conversationTitle }
  }
  // Leaving the approval phase while work goes on withdraws the earlier call for the person.
  return before.phase === 'approval' ? { state: 'clear', title: '', body: '' } : null
}

function waitingFor(entry: ToolEntry): string {
  const { title, summary } = approvalLines(entry)
  // A summary of several lines does not fit into one sentence, so the title stands in for it.
  return summary === '' || summary.includes('\n') ? title : summary
}

/** The end of the sentence stays when the rest is cut. */
function waitingBody(what: string): string {
  const bodyOf = (subject: string) => translate('agentPanel.attention.waiting', { what: subject })
  // The sentence with an empty subject shows how much room the frame takes: if that is 40
  // characters, the subject gets 240 − 40 = 200. Its closing mark goes first, as the subject lands
  // inside another sentence: "Delete the clip?" becomes "Delete the clip".
  return bodyOf(what.replace(/[.?!。？！]$/, '').slice(0, MAX_BODY - bodyOf('').length))
}
