import { toldText } from '@/base/text-error'
import { interfaceLanguage } from '@/base/translate'
import { operationLines } from '@/executor/core/call-titles'
import { englishLine } from '@/executor/core/facts'
import type { ToolEntry } from '../records'

/** What waits for the person's yes, in their language. */
export function approvalLines(entry: ToolEntry): { title: string; summary: string; details: string[] } {
  const { call, summary: message, key, values, details = [] } = entry
  const title = toldText({ message: entry.title, key: entry.titleKey })
  if (interfaceLanguage() === 'en') return { title, summary: message, details: details.map(englishLine) }
  const facts = details.flatMap((line) => (typeof line === 'string' ? [] : toldText(line)))
  const lines = [...new Set([...operationLines(call), ...facts])]
  if (entry.approvalKind === 'agent') {
    return { title, summary: toldText({ message, key, values }), details: lines }
  }
  const [only, ...more] = lines
  return more.length === 0
    ? { title, summary: only ?? '', details: [] }
    : { title, summary: '', details: lines }
}
