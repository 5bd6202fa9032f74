/*
 * Serves scripted answers over HTTP in the form that a coding agent expects of its model. A
 * request is matched to a protocol by its path, read into a common `ModelRequest`, recorded, and
 * handed to `answer`. The protocol then turns what was said into server-sent events, so tests deal
 * with `ModelAnswer` and `ModelRequest` whatever the agent speaks.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'

/** What a model says next: words, then calls of the agent's tools. */
export interface ModelAnswer {
  thought?: string
  text?: string
  calls?: readonly { name: string; input: object }[]
  /** An answer that is an error instead, with this HTTP status. */
  refusal?: number
}

/** A request as every protocol tells it. */
export interface ModelRequest {
  model: string
  /** The conversation so far, without what the agent itself instructs. */
  messages: readonly { from: 'person' | 'model' | 'tool'; text: string }[]
  tools: readonly string[]
}

/** The messages of one provider's model service. */
export interface ModelProtocol {
  /** The end of the address that takes the requests. */
  path: string
  /**
   * `never` lets each protocol declare the body it expects; the server casts the parsed JSON and
   * doesn't check it.
   */
  read(body: never): ModelRequest
  /** The answer as server-sent events. */
  events(answer: ModelAnswer, model: string): readonly { event?: string; data: object | string }[]
}

export interface ModelService {
  url: string
  /**
   * Grows in order of arrival and includes refused requests, so the last entry is the newest thing
   * the agent sent.
   */
  requests: ModelRequest[]
  close(): Promise<void>
}

/** Answers coding agents on loopback as their model would, but with what the given function says. */
export async function startModelService(
  protocols: readonly ModelProtocol[],
  answer: (request: ModelRequest) => ModelAnswer,
): Promise<ModelService> {
  const requests: ModelRequest[] = []
  const server = createServer((request, response) => void serve(request, response))
  // Port 0 lets the system pick a free one, so the address can be read only after listening has
  // begun.
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening))
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    requests,
    async close() {
      // `close` waits for open connections, and one that an agent keeps alive would hold it up.
      server.closeAllConnections()
      await new Promise((closed) => server.close(closed))
    },
  }

  async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { pathname } = new URL(request.url ?? '/', 'http://localhost')
    // Only the end has to match, so an agent may be given a base address with or without a prefix
    // such as `/v1`.
    const protocol = protocols.find(({ path }) => pathname.endsWith(path))
    if (!protocol || request.method !== 'POST') return void response.writeHead(404).end()
    let body = ''
    // Decoding on the stream keeps a character whole when its bytes are split between two parts.
    for await (const part of request.setEncoding('utf8')) body += part
    const asked = protocol.read(JSON.parse(body) as never)
    // Recorded before the answer is chosen, so a refusal leaves its trace too.
    requests.push(asked)
    const said = answer(asked)
    if (said.refusal) {
      const error = { type: 'error', message: 'Refused.' }
      return void response.writeHead(said.refusal).end(JSON.stringify({ type: 'error', error }))
    }
    response.writeHead(200, { 'content-type': 'text/event-stream' })
    for (const { event, data } of protocol.events(said, asked.model)) {
      if (event) response.write(`event: ${event}\n`)
      // The empty line ends an event. Strings go out as they are, because `[DONE]` must not get
      // quotes.
      response.write(`data: ${typeof data === 'string' ? data : JSON.stringify(data)}\n\n`)
    }
    response.end()
  }
}

/** Two halves, so that an agent has something to put together. */
function inParts(text: string): string[] {
  // "Done." has five characters, so it is cut at three into "Don" and "e."; a single character
  // leaves the second half empty.
  const middle = Math.ceil(text.length / 2)
  return [text.slice(0, middle), text.slice(middle)]
}

/**
 * Counted for the whole module, so ids stay distinct across answers, protocols and services in one
 * process.
 */
let lastId = 0
const newId = (kind: string) => `${kind}_${++lastId}`

type Block = { type: string; text?: string; content?: string | Block[] }

/**
 * Takes a block's own text or else goes into its content, as with a tool result that holds blocks.
 * Two inner texts "a" and "b" become two lines; null, a missing content or a block with neither
 * gives an empty string.
 */
const textOf = (content: string | Block[] | null | undefined): string =>
  typeof content === 'string'
    ? content
    : (content ?? []).map(({ text, content: inner }) => text ?? textOf(inner)).join('\n')

/** The messages API, which Claude Code speaks. */
export const MESSAGES: ModelProtocol = {
  path: '/v1/messages',
  read({
    model,
    messages,
    tools = [],
  }: {
    model: string
    messages: { role: string; content: string | Block[] }[]
    tools?: { name: string }[]
  }) {
    return {
      model,
      tools: tools.map(({ name }) => name),
      messages: messages.flatMap(({ role, content }) => {
        const blocks = typeof content === 'string' ? [{ type: 'text', text: content }] : content
        // One message per block, because tool results arrive under the role of the user and may
        // share a message with the person's words. A tool call by the model has no text here and
        // reads as empty.
        return blocks.map((block) => ({
          from: role === 'assistant' ? 'model' : block.type === 'tool_result' ? 'tool' : 'person',
          text: textOf([block]),
        })) as ModelRequest['messages'][number][]
      }),
    }
  },
  events({ thought, text, calls = [] }, model) {
    // Each block starts out empty and gets its content through the deltas. Calls come last, after
    // the thought and the words.
    const blocks = [
      ...(thought
        ? [{ start: { type: 'thinking', thinking: '', signature: '' }, field: 'thinking', whole: thought }]
        : []),
      ...(text ? [{ start: { type: 'text', text: '' }, field: 'text', whole: text }] : []),
      ...calls.map(({ name, input }) => ({
        start: { type: 'tool_use', id: newId('toolu'), name, input: {} },
        field: 'input_json',
        whole: JSON.stringify(input),
      })),
    ]
    const usage = { input_tokens: 100, output_tokens: 10 }
    // The message opens without a reason to stop; `message_delta` later sets one, where `tool_use`
    // tells the agent to run the calls and come back.
    const empty = { stop_reason: null, stop_sequence: null }
    const told = [
      {
        type: 'message_start',
        message: {
          id: newId('msg'),
          type: 'message',
          role: 'assistant',
          model,
          content: [],
          usage,
          ...empty,
        },
      },
      ...blocks.flatMap(({ start, field, whole }, index) => [
        { type: 'content_block_start', index, content_block: start },
        ...inParts(whole).map((part) => {
          // Arguments are the exception in naming: the delta's type is `input_json_delta` but its
          // field is `partial_json`. For text and thinking both share one name.
          const key = field === 'input_json' ? 'partial_json' : field
          return { type: 'content_block_delta', index, delta: { type: `${field}_delta`, [key]: part } }
        }),
        { type: 'content_block_stop', index },
      ]),
      {
        type: 'message_delta',
        delta: { ...empty, stop_reason: calls.length > 0 ? 'tool_use' : 'end_turn' },
        usage,
      },
      { type: 'message_stop' },
    ]
    return told.map((data) => ({ event: data.type, data }))
  },
}

/** Chat completions, which Copilot speaks to a provider of the person's own. */
export const CHAT_COMPLETIONS: ModelProtocol = {
  path: '/chat/completions',
  read({
    model,
    messages,
    tools = [],
  }: {
    model: string
    messages: { role: string; content: string | Block[] | null }[]
    tools?: { function: { name: string } }[]
  }) {
    // Roles that aren't listed, such as `system`, are dropped, which keeps the agent's own
    // instructions out of the messages.
    const names = { user: 'person', assistant: 'model', tool: 'tool' } as const
    return {
      model,
      tools: tools.map((tool) => tool.function.name),
      messages: messages.flatMap(({ role, content }) =>
        role in names ? { from: names[role as keyof typeof names], text: textOf(content) } : [],
      ),
    }
  },
  // A `thought` isn't sent in this protocol.
  events({ text, calls = [] }, model) {
    const id = newId('chat')
    const chunk = (delta: object, finish_reason: string | null = null) => ({
      data: { id, object: 'chat.completion.chunk', model, choices: [{ index: 0, delta, finish_reason }] },
    })
    // Arguments travel as a JSON string, and all calls go out whole in one chunk, not in halves
    // like the text.
    const tool_calls = calls.map(({ name, input }, index) => ({
      index,
      id: newId('call'),
      type: 'function',
      function: { name, arguments: JSON.stringify(input) },
    }))
    const usage = { prompt_tokens: 100, completion_tokens: 10, total_tokens: 110 }
    // For the text "Done." this makes six events: the role, two halves, the reason to stop, the
    // usage without choices, and the end mark. All but the last share one id, which ties them to
    // one answer.
    return [
      chunk({ role: 'assistant', content: '' }),
      ...(text ? inParts(text).map((content) => chunk({ content })) : []),
      ...(tool_calls.length > 0 ? [chunk({ tool_calls })] : []),
      chunk({}, tool_calls.length > 0 ? 'tool_calls' : 'stop'),
      { data: { id, object: 'chat.completion.chunk', model, choices: [], usage } },
      { data: '[DONE]' },
    ]
  },
}
