import type { ToolEffect } from '@quobrix/agent-core/records'
import { capabilityNames, effectOf, type ToolName } from '@quobrix/agent-core/tools/names'
import { runText, STEP_TITLES } from '@/base/run-texts'
import { toldText } from '@/base/text-error'
import type { ConversationEntry, KeptStep, RuntimeEntry, ToolEntry } from '../records'

/** `own` are the agent's own tools, such as a command. */
export type StepCategory = ToolEffect | 'thought' | 'own'

/** One row of what the agent did in a turn, in the person's language. */
export interface StepLine {
  /** Of the first entry that it covers. */
  id: string
  text: string
  category: StepCategory
  /** Equal steps in a row. */
  count: number
  failed: boolean
  /** Why it failed. */
  reason?: string
  undone: boolean
  tool?: string
  /** Of the last entry. */
  status: string
  /** A step that can be undone; it has a row of its own. */
  edit?: ToolEntry
}

type StepEntry = ToolEntry | RuntimeEntry | KeptStep

const { key: STEP_FAILED } = runText('stepFailed')
const FAILED: ReadonlySet<string> = new Set(['failed', 'error', 'invalid', 'stale'])

/** The steps of one turn, equal neighbours counted together. */
export function stepLines(entries: readonly ConversationEntry[]): StepLine[] {
  const lines: StepLine[] = []
  for (const entry of entries) {
    if (entry.kind === 'message' || entry.kind === 'notice') continue
    const line = lineOf(entry)
    const last = lines.at(-1)
    const isSame =
      last &&
      last.text === line.text &&
      last.reason === line.reason &&
      last.failed === line.failed &&
      last.undone === line.undone &&
      (last.status === 'denied') === (line.status === 'denied') &&
      !last.edit &&
      !line.edit
    if (isSame) lines[lines.length - 1] = { ...last, count: last.count + 1, status: line.status }
    else lines.push(line)
  }
  return lines
}

function lineOf(entry: StepEntry): StepLine {
  const { id, status } = entry
  const failed = FAILED.has(status)
  // What a tool answers an agent is no text for people.
  const { key = failed && entry.kind !== 'runtime' ? STEP_FAILED : undefined, values } = entry
  const reason = toldText({ message: entry.kind === 'runtime' ? entry.message : entry.summary, key, values })
  const text = entry.title ? toldText({ message: entry.title, key: entry.titleKey }) : reason
  const tool = entry.kind === 'tool' ? entry.call.tool : entry.kind === 'history' ? entry.tool : undefined
  return {
    id,
    text,
    category: categoryOf(entry, tool),
    count: 1,
    failed,
    ...(failed && reason && reason !== text && { reason }),
    undone: entry.kind !== 'runtime' && entry.undone === true,
    status,
    ...(tool && { tool }),
    ...(entry.kind === 'tool' && entry.receipt?.undoToken && { edit: entry }),
  }
}

function categoryOf(entry: StepEntry, tool: string | undefined): StepCategory {
  if (entry.kind === 'runtime' && entry.title === STEP_TITLES.thought) return 'thought'
  const known = capabilityNames.find((name) => name === tool) as ToolName | undefined
  return known ? effectOf(known) : 'own'
}
