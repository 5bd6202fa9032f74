import { cutText } from '@quobrix/agent-core/plan/cut-text'
import type { ToolReceipt } from '@quobrix/agent-core/records'
import type { RunMode } from '../records'

export const MAX_PROMPT = 16_000

/** Sent when the person lets a failed run go on. */
export const CONTINUE_REQUEST =
  'Continue the last request from where it stopped. Completed edits are still in place: read the project first and do not repeat them.'

const PLAN_MODE =
  'Plan first: propose or revise the project’s plan and stop there. Build only what the person has approved.'

const HEADING = '\n\nFrom Quobrix Studio, for this request:\n'

export interface PromptContext {
  runMode?: RunMode
  requestContext?: string | null
  /** One line for each thing that the person points at. */
  pointedLines: readonly string[]
  /** What the person ran by hand since the last request. */
  handReceipts?: readonly ToolReceipt[]
}

export function joinTexts(texts: readonly string[]): string {
  return texts.filter((text) => text.trim()).join('\n\n')
}

/** The person's words stay whole; what the studio adds is cut to what is left. */
export function composePrompt(
  prompt: string,
  { runMode, requestContext, pointedLines, handReceipts = [] }: PromptContext,
): string {
  const notes = [
    ...(runMode === 'plan' ? [PLAN_MODE] : []),
    ...(pointedLines.length > 0 ? ['“This”, “these”, “here” and “that” mean:'] : []),
    ...pointedLines.map((line) => `- ${line}`),
    ...(handReceipts.length > 0 ? ['The person did by hand since the last request:'] : []),
    ...handReceipts.map(({ summary }) => `- ${summary}`),
    ...(requestContext ? [requestContext] : []),
  ]
  const room = MAX_PROMPT - prompt.length - HEADING.length
  if (notes.length === 0 || room <= 0) return prompt
  return prompt + HEADING + cutText(notes.join('\n'), room)
}
