/*
 * Turns a tool call that asks for approval into the texts and flags of its card, without React or
 * state of its own. The main choice is whether the approval carries a command: if so, the title is
 * fixed, the note is left out and the summary loses its "Run:" prefix. Other requests are worded
 * by their kind, which counts as 'edit' when the entry names none.
 */
import { accessLine } from '@/base/run-texts'
import { toldText } from '@/base/text-error'
import type { TextIn } from '@/base/translate'
import { approvalLines } from '@/conversation/panel/approval-lines'
import type { ToolEntry } from '@/conversation/records'
import type { useTranslate } from '@/ui/kit/use-translate'

type Translate = ReturnType<typeof useTranslate>

export interface ApprovalCardModel {
  title: string
  summary: string
  /** The kind of request in a word. */
  tag: string
  /** What the agent wants to run by itself. */
  command: string | null
  programs: readonly string[]
  isDestructive: boolean
  details: readonly string[]
  note: string | null
  approveLabel: string
}

const RUN_PREFIX = /^Run:\s*/
const ONLY_RUN = /^run (a|this) command\??$/i

export function approvalCardModel(entry: ToolEntry, translate: Translate): ApprovalCardModel {
  const { approval = {}, approvalKind: kind = 'edit' } = entry
  const { title, summary: line, details } = approvalLines(entry)
  const { command = null, programs = [], risk, reason } = approval
  const text = (key: TextIn<'agentPanel.approval'>) => translate(`agentPanel.approval.${key}`)
  const isDestructive = risk === 'destructive'
  const told = command === null ? line.trim() : commandSummary(entry.summary, line)
  // A summary that only repeats the title is emptied: title 'Trim clip' and line 'Trim clip.' give
  // ''.
  const summary = told.replace(/\.$/, '') === title ? '' : told
  return {
    title: command === null ? title : text('commandTitle'),
    summary,
    tag: isDestructive ? (reason ? toldText(accessLine(reason)) : text('destructive')) : text(`tags.${kind}`),
    command,
    programs,
    isDestructive,
    details: details.filter((line) => line !== command && line !== told),
    note: command === null ? text(`notes.${kind}`) : null,
    approveLabel: approveLabel(entry, translate),
  }
}

function commandSummary(english: string, line: string): string {
  // ONLY_RUN knows English words, so it is tested on the entry's own summary and not on the line
  // to be shown. "Run a command?" says nothing beyond the title and gives ''; with "Run: npm test"
  // the line is kept, minus any "Run:" prefix.
  return ONLY_RUN.test(withoutRun(english)) ? '' : withoutRun(line)
}

function withoutRun(summary: string): string {
  return summary.trim().replace(RUN_PREFIX, '')
}

function approveLabel(
  { call, approval, approvalKind: kind = 'edit' }: ToolEntry,
  translate: Translate,
): string {
  // The first match wins: a command, then the export tool, then credits, then the kind. The typeof
  // check lets a cost of 0 credits count as a cost, too.
  if (approval?.command !== undefined) return translate('agentPanel.approval.labels.run')
  if (call.tool === 'export_project') return translate('agentPanel.approval.labels.export')
  const { credits } = approval ?? {}
  if (typeof credits === 'number') return translate('agentPanel.spendCredits', { count: credits })
  return translate(kind === 'edit' ? 'agentPanel.approval.apply' : `agentPanel.approval.labels.${kind}`)
}
