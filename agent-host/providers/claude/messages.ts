/*
 * Checks each raw message of a session against a schema and translates it into messages that a
 * turn understands. Streamed parts append text first; the finished assistant block then replaces
 * that text under the same item id. A tool's call is remembered until a user message brings its
 * result, which is shown with the call or changes the plan. The result message settles which of
 * the person's messages are answered, and ends the turn once none is left or an error came.
 */
import type { AgentFileChange } from '@quobrix/desktop-bridge/agent-host-protocol'
import { z } from 'zod'
import { newReason, TextError } from '@/base/text-error'
import { type ProviderEvent, workingStatus } from '../contract'
import { describeNativeTool, fileChange, type NativeTool } from '../native-tool'
import { RefusedAccountError } from '../provider-errors'
import { headlineOf, type TurnMessage } from '../turn'

const text = z.string().nullish()
const count = z.number().nullish()

/**
 * One loose shape for every kind of block: only type is required, so a block of an unfamiliar kind
 * doesn't spoil the message around it.
 */
const blockSchema = z.object({
  type: z.string(),
  text,
  thinking: text,
  /** Of a tool's call. */
  id: text,
  name: text,
  input: z.record(z.string(), z.unknown()).nullish(),
  /** Of its result. */
  tool_use_id: text,
  content: z.unknown().optional(),
  is_error: z.boolean().nullish(),
})
type Block = z.infer<typeof blockSchema>

const usageSchema = z.object({
  input_tokens: count,
  output_tokens: count,
  cache_read_input_tokens: count,
  cache_creation_input_tokens: count,
  output_tokens_details: z.object({ thinking_tokens: count }).nullish(),
})

/** Of the messages of Claude Code, those that a person learns of. */
const messageSchema = z.discriminatedUnion('type', [
  z.object({
    type: z.literal('system'),
    subtype: z.string(),
    session_id: text,
    model: text,
    effort: text,
    status: text,
    error: text,
  }),
  z.object({
    type: z.literal('stream_event'),
    parent_tool_use_id: text,
    event: z.object({
      type: z.string(),
      index: count,
      message: z.object({ id: z.string(), usage: usageSchema.nullish() }).nullish(),
      content_block: blockSchema.nullish(),
      delta: z.object({ type: text, text }).nullish(),
      usage: usageSchema.nullish(),
    }),
  }),
  z.object({
    type: z.literal('assistant'),
    parent_tool_use_id: text,
    message: z.object({ id: z.string(), content: z.array(blockSchema) }),
  }),
  z.object({
    type: z.literal('user'),
    message: z.object({ content: z.array(blockSchema) }),
    tool_use_result: z.unknown().optional(),
  }),
  z.object({
    type: z.literal('result'),
    subtype: z.string(),
    is_error: z.boolean(),
    result: text,
    errors: z.array(z.string()).nullish(),
    terminal_reason: text,
    user_message_uuids: z.array(z.string()).nullish(),
  }),
])
type Message<Type> = Extract<z.infer<typeof messageSchema>, { type: Type }>

const patchSchema = z.object({
  filePath: z.string(),
  type: text,
  content: text,
  structuredPatch: z.array(z.object({ lines: z.array(z.string()) })),
})
const madeTaskSchema = z.object({ task: z.object({ id: z.string(), subject: z.string() }) })
const changedTaskSchema = z.object({ taskId: z.string(), statusChange: z.object({ to: z.string() }) })

const stepStatusSchema = z.enum(['pending', 'in_progress', 'completed'])
type PlanStep = Extract<ProviderEvent, { type: 'plan' }>['steps'][number]

/** They show in other ways: as cards, as the plan or as steps of the editor. */
const HIDDEN = /^(AskUserQuestion|TaskCreate|TaskUpdate|ToolSearch|mcp__quobrix__.*)$/

const working = (activity: Parameters<typeof workingStatus>[1]) => workingStatus('Claude Code', activity)

/** Turns what a session of Claude Code says into events of our runs. */
export class ClaudeMessages {
  /** The person's messages that no turn has taken up yet. */
  readonly unanswered = new Set<string>()
  readonly #tools = new Map<string, NativeTool>()
  /**
   * By task id. A Map keeps the place of a step whose status changes, so the plan doesn't reorder.
   */
  readonly #plan = new Map<string, PlanStep>()
  /**
   * The main agent's current message and the item id of its latest block, for example msg_1 and
   * msg_1:0.
   */
  #streamed = { id: '', block: '' }
  #usage: z.infer<typeof usageSchema> = {}

  /**
   * A message that the schema doesn't know gives no data and so no events, instead of an error
   * that would end the listening.
   */
  read(message: unknown): TurnMessage[] {
    const { data } = messageSchema.safeParse(message)
    switch (data?.type) {
      case 'system':
        return this.#readSystem(data)
      case 'stream_event':
        return this.#readPart(data)
      case 'assistant':
        return data.message.content.flatMap((block) => this.#readBlock(block, data))
      case 'user':
        return data.message.content.flatMap((block) => this.#readResult(block, data.tool_use_result))
      case 'result':
        return this.#readEnd(data)
      default:
        return []
    }
  }

  #readSystem({ subtype, session_id, model, effort, status, error }: Message<'system'>): TurnMessage[] {
    if (subtype === 'init' && session_id) {
      return [
        { type: 'session', id: session_id },
        { type: 'model', model: model ?? null, effort: effort ?? null },
      ]
    }
    // It would go on trying for minutes.
    if (subtype === 'api_retry' && error === 'authentication_failed') {
      return [
        {
          type: 'end',
          error: new RefusedAccountError(newReason('errors.agentSignedOut', { agent: 'Claude Code' })),
        },
      ]
    }
    if (subtype === 'api_retry') return [working('retrying')]
    if (subtype !== 'status') return []
    if (status === 'requesting') return [working('waiting')]
    return status === 'compacting' ? [working('compacting')] : []
  }

  #readPart({ event, parent_tool_use_id: parent }: Message<'stream_event'>): TurnMessage[] {
    const { type, index, message, content_block: block, delta, usage } = event
    if (type === 'message_start') this.#usage = message?.usage ?? {}
    // Counts from the start stay unless the delta brings its own: 100 input and 1 output, then a
    // delta with 50 output, give 100 and 50. This stands before the parent check, so a subagent's
    // usage is reported too.
    if (type === 'message_delta') return [usageOf({ ...this.#usage, ...usage })]
    if (parent) return []
    if (type === 'message_start') this.#streamed = { id: message?.id ?? '', block: '' }
    if (type === 'content_block_start') {
      this.#streamed.block = `${this.#streamed.id}:${index ?? 0}`
      if (block?.type === 'thinking') return [working('thinking')]
      if (block?.type === 'text') return [working('responding')]
    }
    return type === 'content_block_delta' && delta?.type === 'text_delta' && delta.text
      ? [{ type: 'text', itemId: this.#streamed.block, text: delta.text, mode: 'append' }]
      : []
  }

  #readBlock(block: Block, { message, parent_tool_use_id: parent }: Message<'assistant'>): TurnMessage[] {
    if (block.type === 'tool_use' && block.id && block.name) {
      const tool = { id: block.id, name: block.name, input: block.input ?? {}, parentId: parent ?? undefined }
      // Hidden calls are stored as well, since #readResult needs the name to find the results that
      // change the plan.
      this.#tools.set(tool.id, tool)
      return HIDDEN.test(tool.name) ? [] : [describeNativeTool(tool)]
    }
    // A subagent's tool calls were passed on with their parent's id, but its text and thoughts
    // stop here.
    if (parent) return []
    if (block.type === 'thinking') {
      const thought = headlineOf(block.thinking ?? '')
      return thought ? [{ ...working('thinking'), thought }] : []
    }
    if (block.type !== 'text' || !block.text) return []
    // The streamed item is reused, so the full text overwrites the appended pieces instead of
    // standing there twice. This relies on a finished block arriving before the next one starts.
    // Without streaming, the message's own id serves.
    const itemId = this.#streamed.id === message.id ? this.#streamed.block : message.id
    return [{ type: 'text', itemId, text: block.text, mode: 'replace', final: true }]
  }

  #readResult(block: Block, details: unknown): TurnMessage[] {
    const tool = this.#tools.get(block.tool_use_id ?? '')
    if (!tool) return []
    this.#tools.delete(tool.id)
    // Must come before the HIDDEN check, which matches both names and would keep the plan from
    // changing.
    if (tool.name === 'TaskCreate' || tool.name === 'TaskUpdate') return this.#readTask(details)
    if (HIDDEN.test(tool.name)) return []
    // Strips the error tags wherever they stand, but the Bash note only when it is the whole
    // output: without the m flag, ^ and $ mean the ends of the text.
    const output = contentText(block.content).replace(/<\/?tool_use_error>|^\(Bash completed .*\)$/g, '')
    return [describeNativeTool(tool, { hasFailed: block.is_error ?? false, output, files: filesOf(details) })]
  }

  #readTask(details: unknown): TurnMessage[] {
    const made = madeTaskSchema.safeParse(details).data?.task
    const change = changedTaskSchema.safeParse(details).data
    if (made) this.#plan.set(made.id, { title: made.subject, status: 'pending' })
    if (change) {
      const step = this.#plan.get(change.taskId)
      const { data: status } = stepStatusSchema.safeParse(change.statusChange.to)
      // A status outside the three, or a task not in the plan, leaves no step under that id; the
      // plan is still sent, even when empty.
      if (step && status) this.#plan.set(change.taskId, { ...step, status })
      else this.#plan.delete(change.taskId)
    }
    return made || change ? [{ type: 'plan', steps: [...this.#plan.values()] }] : []
  }

  #readEnd(end: Message<'result'>): TurnMessage[] {
    // Without a list of ids the result counts for everything unanswered. With a and b waiting and
    // only a listed, b stays and the turn goes on, unless the result is an error.
    const answered = end.user_message_uuids ?? [...this.unanswered]
    for (const uuid of answered) this.unanswered.delete(uuid)
    // A stopped turn may come back marked as an error; it still ends without one.
    const wasStopped = end.terminal_reason?.startsWith('aborted') ?? false
    const hasFailed = end.is_error && !wasStopped
    // A message that came late gets a turn of its own.
    if (this.unanswered.size > 0 && !end.is_error) return []
    // Ids are left here only after an error, which ends the turn for them as well.
    this.unanswered.clear()
    const isDone = [...this.#plan.values()].every(({ status }) => status === 'completed')
    // A finished plan goes, so the next turn starts with an empty one; an unfinished plan carries
    // over.
    if (isDone) this.#plan.clear()
    if (!hasFailed) return [{ type: 'end' }]
    // An empty list of errors joins to an empty string, so || is needed to fall through to the
    // result and then to the general reason.
    const message = end.errors?.join(' ') || end.result
    const reason = message ? { message } : newReason('errors.agentUnfinished', { agent: 'Claude Code' })
    return [{ type: 'end', error: new TextError(reason) }]
  }
}

function usageOf(usage: z.infer<typeof usageSchema>): TurnMessage {
  return {
    type: 'usage',
    usage: {
      inputTokens: usage.input_tokens ?? 0,
      outputTokens: usage.output_tokens ?? 0,
      cacheReadTokens: usage.cache_read_input_tokens ?? 0,
      cacheWriteTokens: usage.cache_creation_input_tokens ?? 0,
      reasoningTokens: usage.output_tokens_details?.thinking_tokens ?? 0,
    },
  }
}

function filesOf(details: unknown): AgentFileChange[] {
  const { data } = patchSchema.safeParse(details)
  if (!data) return []
  const isNew = data.type === 'create'
  // A new file counts as added throughout: the lines a and b with a closing line break give +a and
  // +b, as trimEnd prevents a bare plus at the end.
  const lines = isNew
    ? (data.content ?? '')
        .trimEnd()
        .split('\n')
        .map((line) => `+${line}`)
    : data.structuredPatch.flatMap((part) => part.lines)
  return [fileChange(data.filePath, isNew ? 'create' : 'edit', lines)]
}

/**
 * Blocks without text add nothing, and content of another shape gives an empty string.
 */
function contentText(content: unknown): string {
  if (typeof content === 'string') return content
  const { data = [] } = z.array(blockSchema).safeParse(content)
  return data.flatMap((block) => block.text ?? []).join('\n')
}
