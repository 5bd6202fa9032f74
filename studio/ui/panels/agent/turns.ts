import { STEP_TITLES } from '@/base/run-texts'
import type {
  ConversationEntry,
  KeptStep,
  MessageEntry,
  NoticeEntry,
  RuntimeEntry,
  ToolEntry,
} from '@/conversation/records'
import type { ConversationState } from '@/conversation/session/conversation-store'

export interface Turn {
  /** Of its first entry. */
  id: string
  entries: ConversationEntry[]
}

export type StepEntry = ToolEntry | RuntimeEntry | KeptStep

export type TurnBlock = MessageEntry | NoticeEntry | { kind: 'steps'; id: string; entries: StepEntry[] }

/** The engine, the tools and what names a project work without the editor, and have no other step. */
const EDITOR_COMMAND = /^quobrix (?!engine |toolbelt |.*--project)[^;&|<>$`\n]*$/

/** Each message of the person begins a turn. What waits for the person stands elsewhere. */
export function groupTurns(entries: readonly ConversationEntry[]): Turn[] {
  const turns: Turn[] = []
  for (const entry of entries) {
    if (waitsForPerson(entry) || runsEditor(entry)) continue
    const turn = turns.at(-1)
    const isRequest = entry.kind === 'message' && entry.role === 'user'
    if (turn && !isRequest) turn.entries.push(entry)
    else turns.push({ id: entry.id, entries: [entry] })
  }
  return turns
}

/** Words one by one, steps in a row together. */
export function turnBlocks(entries: readonly ConversationEntry[]): TurnBlock[] {
  const blocks: TurnBlock[] = []
  for (const entry of entries) {
    const last = blocks.at(-1)
    if (entry.kind === 'message' || entry.kind === 'notice') blocks.push(entry)
    else if (last?.kind === 'steps') last.entries.push(entry)
    else blocks.push({ kind: 'steps', id: entry.id, entries: [entry] })
  }
  return blocks
}

export function waitsForPerson(entry: ConversationEntry): entry is ToolEntry {
  return entry.kind === 'tool' && entry.status === 'approval'
}

/** A command that does nothing but call the editor, whose own step tells it better. */
function runsEditor(entry: ConversationEntry): boolean {
  if (entry.kind !== 'runtime' && entry.kind !== 'history') return false
  if (entry.title !== STEP_TITLES.command) return false
  return EDITOR_COMMAND.test(entry.kind === 'runtime' ? entry.message : entry.summary)
}

/** The message that the agent is writing now. */
export function streamingEntryId({
  entries,
  phase,
}: Pick<ConversationState, 'entries' | 'phase'>): string | null {
  const last = entries.at(-1)
  const isWritten = phase === 'working' && last?.kind === 'message' && last.role === 'assistant'
  return isWritten ? last.id : null
}
