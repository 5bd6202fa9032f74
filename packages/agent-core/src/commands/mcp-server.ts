/*
 * Offers the command language over MCP as two tools, one to search and one to execute. The request
 * handler passes a call to callTool, which checks the arguments and answers either from the help
 * texts or by running a command line. Such a run is wrapped in withNotices, which reports
 * progress, and inside that in runFor, which the creator of the server may supply. Each answer is
 * a single text, and failures are marked in it instead of breaking the connection.
 */
import { Server } from '@modelcontextprotocol/sdk/server/index.js'
import type { RequestHandlerExtra } from '@modelcontextprotocol/sdk/shared/protocol.js'
import {
  CallToolRequestSchema,
  type CallToolResult,
  ListToolsRequestSchema,
  type ServerNotification,
  type ServerRequest,
  type Tool,
} from '@modelcontextprotocol/sdk/types.js'
import { z } from 'zod'
import { keyedRecord } from '../fields'
import { messageOf } from '../message-of'
import { CATALOG_VERSION } from '../tools/catalog-version'
import { argumentsHelp, searchText } from './help'
import { type CommandLineHost, type CommandLineResult, EXIT } from './host'
import { runCommandLine } from './run'

export { StdioServerTransport } from '@modelcontextprotocol/sdk/server/stdio.js'

/**
 * The most that a client may ask for; without a limit, searchText applies its own smaller default.
 */
const MAX_FOUND = 12
const MAX_STEPS = 24
const MAX_SHOWN_NAME = 40
/** Words of the command line that are no commands of the editor. */
const OWN_WORDS: ReadonlySet<string> = new Set(['help', 'docs', 'check', 'wait', 'toolbelt'])
/** Clients give up a call that says nothing for a minute. */
const BETWEEN_NOTICES_MS = 5000

type Request = RequestHandlerExtra<ServerRequest, ServerNotification>

interface Waiting {
  /** Aborts when the client gives the call up. */
  signal: AbortSignal
  /**
   * Sends the line at once and repeats it in later notices; without a progress token it does
   * nothing.
   */
  tell(line: string): void
}

/**
 * The command starts only when work is called, so an implementation can delay it or answer without
 * it.
 */
type RunFor = (waiting: Waiting, work: () => Promise<CommandLineResult>) => Promise<CommandLineResult>

const stepFields = {
  command: { type: 'string' },
  args: { type: 'object' },
  sequence: { type: 'string' },
} as const

/**
 * These schemas inform the client, while callTool checks with the Zod schemas below. Both have to
 * change together; the length limits stand only in the latter.
 */
const TOOLS: Tool[] = [
  {
    name: 'search',
    title: 'Find Quobrix commands',
    description:
      'Finds the Quobrix commands that do something, with their arguments: "trim clip", "lower third", "sound effect". Run one with execute afterwards.',
    annotations: { readOnlyHint: true },
    inputSchema: {
      type: 'object',
      properties: {
        query: { type: 'string', description: 'What you want to do, in a few words.' },
        limit: { type: 'integer', minimum: 1, maximum: MAX_FOUND },
      },
      required: ['query'],
      additionalProperties: false,
    },
  },
  {
    name: 'execute',
    title: 'Run Quobrix commands',
    description:
      'Runs a Quobrix command on the open project: {"command": "clip trim", "args": {"itemId": "…", "edge": "end", "frames": 12}}, or several in order as {"steps": […]}, where "$1.data.assetId" stands for what the first one answered. The arguments are the fields that search shows, in camelCase; "clip trim --help" tells all of them, "docs" lists the guides. Each edit is one Undo step in the editor; expectedRevision may be left out. sequence (Main, or the name or ID of a sequence tab) makes a command work in that sequence.',
    annotations: { destructiveHint: true },
    inputSchema: {
      type: 'object',
      properties: {
        ...stepFields,
        steps: {
          type: 'array',
          maxItems: MAX_STEPS,
          items: {
            type: 'object',
            properties: stepFields,
            required: ['command'],
            additionalProperties: false,
          },
        },
      },
      additionalProperties: false,
    },
  },
]

const searchArgs = z.strictObject({
  query: z.string().min(1).max(200),
  limit: z.int().min(1).max(MAX_FOUND).optional(),
})

const step = z.strictObject({
  command: z.string().min(1).max(80),
  args: keyedRecord(z.string(), z.unknown()).optional(),
  sequence: z.string().min(1).max(200).optional(),
})

/**
 * Steps are unwrapped to a bare list, so the result is either one step or an array. Input with
 * both command and steps fails, as both shapes are strict.
 */
const executeArgs = z.union([
  step,
  z.strictObject({ steps: z.array(step).min(1).max(MAX_STEPS) }).transform(({ steps }) => steps),
])

/** Offers the command language to an agent: it searches for commands and runs them, each within `runFor`. */
export function createCommandMcpServer(host: CommandLineHost, runFor: RunFor = (_, work) => work()): Server {
  const server = new Server(
    { name: 'quobrix', version: `${CATALOG_VERSION}.0` },
    { capabilities: { tools: { listChanged: false } } },
  )
  server.setRequestHandler(ListToolsRequestSchema, () => ({ tools: TOOLS }))
  // The notices go around runFor, so they also reach the client while runFor holds the work back.
  // A thrown error becomes a tool answer that the agent can read.
  server.setRequestHandler(CallToolRequestSchema, async ({ params }, request) => {
    try {
      return await callTool(params.name, params.arguments ?? {}, (words) =>
        withNotices(request, (tell) =>
          runFor({ signal: request.signal, tell }, () => runCommandLine(words, host)),
        ),
      )
    } catch (error) {
      return answer(messageOf(error), true)
    }
  })
  return server
}

async function callTool(
  name: string,
  args: unknown,
  run: (words: string[]) => Promise<CommandLineResult>,
): Promise<CallToolResult> {
  if (name === 'search') {
    const { data } = searchArgs.safeParse(args)
    if (!data) return answer('search takes {"query": "what to do"}.', true)
    // The second text exists only when the query names a command in full; filter drops it
    // otherwise.
    const texts = [searchText(data.query, data.limit), argumentsHelp(data.query)]
    return answer(texts.filter(Boolean).join('\n\n'))
  }
  if (name === 'execute') {
    const { data } = executeArgs.safeParse(args)
    if (!data) return answer('execute takes {"command": "…", "args": {…}} or {"steps": [...]}.', true)
    // A list of steps has no command key and leaves the line empty, which leads to execute below.
    const line = 'command' in data ? data.command : ''
    // Answered here so that the help shows JSON fields instead of flags. An unknown name falls
    // through to the normal run.
    const help = line.endsWith(' --help') && argumentsHelp(line)
    if (help) return answer(help)
    const words = line.split(' ')
    // “docs sdk” runs as the words docs and sdk. An editor command goes whole into execute as
    // JSON, which keeps the types of its args.
    const { exit, text } = await run(OWN_WORDS.has(words[0]!) ? words : ['execute', JSON.stringify(data)])
    // A call that is still waiting has exit code 75 and is marked as an error too.
    return answer(withoutBreaks(text), exit !== EXIT.ok)
  }
  return answer(`No tool "${name.slice(0, MAX_SHOWN_NAME)}": the tools are search and execute.`, true)
}

/** The same answer in fewer tokens. */
function withoutBreaks(text: string): string {
  // Guides and other plain texts don't parse and are returned unchanged.
  try {
    return JSON.stringify(JSON.parse(text))
  } catch {
    return text
  }
}

/** Tells a client that asked for it, again and again, that its call still runs. */
async function withNotices<T>(
  { _meta, sendNotification }: Request,
  work: (tell: (line: string) => void) => Promise<T>,
): Promise<T> {
  const progressToken = _meta?.progressToken
  if (progressToken === undefined) return work(() => {})
  // MCP wants this number to rise with each notice, so it counts notices and not the share of work
  // done.
  let progress = 0
  let message = 'Still running.'
  const notify = () => {
    const params = { progressToken, progress: ++progress, message }
    // Without the catch, a failed send would be an unhandled rejection.
    sendNotification({ method: 'notifications/progress', params }).catch(() => {}) // the client has gone
  }
  const timer = setInterval(notify, BETWEEN_NOTICES_MS)
  try {
    return await work((line) => {
      message = line
      notify()
    })
  } finally {
    // Also runs when the work throws; otherwise the timer would go on sending notices for a
    // finished call.
    clearInterval(timer)
  }
}

function answer(text: string, isError = false): CallToolResult {
  return { content: [{ type: 'text', text }], isError }
}
