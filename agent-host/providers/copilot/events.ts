/*
 * Turns the raw events of a Copilot session into turn messages. An event is checked against the
 * schema, dropped if it doesn't fit or carries a helper's `agentId`, and otherwise mapped to a
 * list of messages, which may be empty. The one piece of state is the map of tools that have
 * started and not yet completed: it lets a completion be described with the name and input from
 * its start, and tells whether a shell command is running. Events must therefore be read in the
 * order they arrive, by one instance per session.
 */
import type { AgentFileChange } from '@quobrix/desktop-bridge/agent-host-protocol'
import { z } from 'zod'
import { workingStatus } from '../contract'
import { describeNativeTool, fileChange, type NativeTool } from '../native-tool'
import { RefusedAccountError } from '../provider-errors'
import { headlineOf, type TurnMessage } from '../turn'
import { ownProvider } from './own-provider'

const text = z.string()
const count = z.number().optional()

/** Of the events of a session, those that a person learns of. */
const eventSchema = z.discriminatedUnion('type', [
  z.object({ type: z.literal('session.idle') }),
  z.object({
    type: z.literal('session.error'),
    data: z.object({ message: text, errorType: text.optional(), statusCode: count }),
  }),
  z.object({ type: z.literal('session.compaction_start') }),
  z.object({ type: z.literal('model.call_failure') }),
  z.object({ type: z.literal('assistant.idle') }),
  z.object({ type: z.literal('assistant.turn_start'), agentId: text.optional() }),
  z.object({ type: z.literal('assistant.intent'), data: z.object({ intent: text }) }),
  z.object({
    type: z.literal('assistant.reasoning'),
    agentId: text.optional(),
    data: z.object({ content: text }),
  }),
  z.object({
    type: z.literal('assistant.message_delta'),
    agentId: text.optional(),
    data: z.object({ messageId: text, deltaContent: text }),
  }),
  z.object({
    type: z.literal('assistant.message'),
    agentId: text.optional(),
    data: z.object({ messageId: text, content: text }),
  }),
  z.object({
    type: z.literal('assistant.usage'),
    data: z.object({
      model: text.optional(),
      reasoningEffort: text.optional(),
      inputTokens: count,
      outputTokens: count,
      cacheReadTokens: count,
      cacheWriteTokens: count,
      reasoningTokens: count,
      cost: count,
    }),
  }),
  z.object({
    type: z.literal('tool.execution_start'),
    data: z.object({
      toolCallId: text,
      toolName: text,
      arguments: z.record(text, z.unknown()).optional(),
      parentToolCallId: text.optional(),
    }),
  }),
  z.object({
    type: z.literal('tool.execution_complete'),
    data: z.object({
      toolCallId: text,
      success: z.boolean(),
      result: z.object({ content: text, detailedContent: text.optional() }).optional(),
      error: z.object({ message: text }).optional(),
      fileEdits: z.array(z.object({ path: text, kind: text })).optional(),
    }),
  }),
])
type CopilotEvent = z.infer<typeof eventSchema>
/**
 * The `data` of one type of event; for events without data, such as `session.idle`, it comes out
 * as `never`.
 */
type EventData<Type> = Extract<CopilotEvent, { type: Type; data: unknown }>['data']

/** They show in other ways: as cards, as the plan or as steps of the editor. */
const HIDDEN = /^(ask_user|sql|report_intent|quobrix-.*)$/
/**
 * Matches the whole name, so a tool that merely begins with `bash` doesn't count as a command.
 */
const COMMAND = /^(bash|powershell)$/

const working = (activity: Parameters<typeof workingStatus>[1]) => workingStatus('Copilot', activity)

/** Turns the events of a session of Copilot into those of our runs. */
export class CopilotEvents {
  /**
   * By tool call id. An entry lasts from the start of a tool to its completion, or to
   * `session.idle` if none comes.
   */
  readonly #tools = new Map<string, NativeTool>()

  /** Such a command would go on without the agent when a message came in between. */
  get hasRunningCommand(): boolean {
    return [...this.#tools.values()].some(({ name }) => COMMAND.test(name))
  }

  read(event: unknown): TurnMessage[] {
    // An event that doesn't fit gives no data instead of throwing, so new kinds of events can't
    // break a run.
    const { data: known } = eventSchema.safeParse(event)
    // A helper's words are for the agent that sent it.
    if (!known || ('agentId' in known && known.agentId)) return []
    // The schemas for tools and usage don't list `agentId`, and zod strips unlisted keys, so such
    // events get here even if the raw event had one.
    switch (known.type) {
      case 'session.idle':
        // A tool whose completion never came would otherwise leave `hasRunningCommand` true into
        // the next turn.
        this.#tools.clear()
        return [{ type: 'end' }]
      case 'session.error': {
        const { message, errorType } = known.data
        // With a provider of its own, a failed authentication doesn't concern the Copilot account,
        // so it stays a plain error.
        const isRefused = errorType === 'authentication' && !ownProvider()
        return [{ type: 'end', error: isRefused ? new RefusedAccountError({ message }) : new Error(message) }]
      }
      case 'session.compaction_start':
        return [working('compacting')]
      case 'model.call_failure':
        return [working('retrying')]
      case 'assistant.idle':
        return [working('settling')]
      case 'assistant.turn_start':
        return [working('waiting')]
      case 'assistant.intent': {
        const intent = headlineOf(known.data.intent)
        return intent ? [{ ...working('waiting'), intent }] : []
      }
      case 'assistant.reasoning': {
        const thought = headlineOf(known.data.content)
        return thought ? [{ ...working('thinking'), thought }] : []
      }
      case 'assistant.message_delta': {
        const { messageId: itemId, deltaContent } = known.data
        return [{ type: 'text', itemId, text: deltaContent, mode: 'append' }]
      }
      case 'assistant.message': {
        const { messageId: itemId, content } = known.data
        // Replaces the deltas sent under the same message id. Empty content sends nothing.
        return content ? [{ type: 'text', itemId, text: content, mode: 'replace', final: true }] : []
      }
      case 'assistant.usage': {
        // Model and effort become null when the event doesn't name them; what remains of the data
        // is the usage.
        const { model = null, reasoningEffort: effort = null, ...usage } = known.data
        return [
          { type: 'usage', usage },
          { type: 'model', model, effort },
        ]
      }
      case 'tool.execution_start':
        return this.#startTool(known.data)
      case 'tool.execution_complete':
        return this.#endTool(known.data)
    }
  }

  #startTool(data: EventData<'tool.execution_start'>): TurnMessage[] {
    const { toolCallId: id, toolName: name, arguments: input = {}, parentToolCallId: parentId } = data
    const tool = { id, name, input, parentId }
    // Hidden tools are stored too, so that their completion can be recognised by name and kept
    // quiet as well.
    this.#tools.set(id, tool)
    return HIDDEN.test(name) ? [] : [describeNativeTool(tool)]
  }

  #endTool(data: EventData<'tool.execution_complete'>): TurnMessage[] {
    const { toolCallId, success, result, error, fileEdits = [] } = data
    const tool = this.#tools.get(toolCallId)
    this.#tools.delete(toolCallId)
    // A completion has no tool here if its start was never read or the session went idle in
    // between.
    if (!tool || HIDDEN.test(tool.name)) return []
    // An error's message goes before the result. The shell marker at the very end is cut off:
    // `done\n<shellId: 4>` becomes `done`.
    const output = error?.message ?? result?.content.replace(/\n?<shellId: .*>$/, '') ?? ''
    const files = fileEdits.map(({ path, kind }) =>
      fileChange(path, kindOf(kind), diffLines(result?.detailedContent ?? '')),
    )
    return [describeNativeTool(tool, { hasFailed: !success, output, files })]
  }
}

function kindOf(kind: string): AgentFileChange['kind'] {
  // Kinds other than these two, unknown ones included, count as an edit.
  return kind === 'create' || kind === 'delete' ? kind : 'edit'
}

/** What follows the headers. */
function diffLines(diff: string): string[] {
  // Splits at the `@@` lines and drops what stands before the first. `--- a\n+++ b\n@@ -1 +1
  // @@\n-x\n+y\n` gives `-x` and `+y`; a text without such a line gives an empty list.
  const [, ...parts] = diff.split(/^@@.*@@.*\n/m)
  return parts.flatMap((part) => part.trimEnd().split('\n'))
}
