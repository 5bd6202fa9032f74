/*
 * Turns a tool entry that waits for approval into the title, summary and details of its card.
 * Sentences of an agent approval are translated one by one. For editor tools the English sentences
 * stand in an English interface, while other languages get lines rebuilt from the call itself.
 */
import { accessLine } from '@/base/run-texts'
import { toldText } from '@/base/text-error'
import { interfaceLanguage } from '@/base/translate'
import { operationLines } from '@/executor/core/call-titles'
import { englishLine } from '@/executor/core/facts'
import type { ToolEntry } from '../records'

/** What waits for the person's yes, in their language. */
export function approvalLines(entry: ToolEntry): { title: string; summary: string; details: string[] } {
  const { call, summary, details = [] } = entry
  const title = toldText({ message: entry.title, key: entry.titleKey })
  const sentences = details.map(englishLine)
  if (entry.approvalKind === 'agent') {
    const say = (sentence: string) => toldText(accessLine(sentence))
    return { title, summary: say(summary), details: sentences.map(say) }
  }
  if (interfaceLanguage() === 'en') return { title, summary, details: sentences }
  // Details that are plain strings have no translation to look up, so they are left out here.
  const facts = details.flatMap((line) => (typeof line === 'string' ? [] : toldText(line)))
  // The set shows a fact once even if an operation line already says it.
  const lines = new Set([...operationLines(call), ...facts])
  lines.delete(title)
  return { title, summary: [...lines].join('\n'), details: [] }
}
