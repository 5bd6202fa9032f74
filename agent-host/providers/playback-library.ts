/*
 * Stands in for both agent libraries by playing a recorded turn for each message sent. A recorded
 * line is either said, and goes to the provider as a message or event, or asks, and calls one of
 * the functions the provider passed in. Options, answers and chosen models are collected in shared
 * arrays that tests read and empty.
 */
import { readFileSync } from 'node:fs'
import type { ClaudeLibrary, ClaudeQuery } from './claude/library'
import type { CopilotSession } from './copilot/library'

/** What a library said in a turn of the real agent, or asked by one of the session's options. */
export type Recorded = { says: object } | { asks: string; args: object[] }

/** How sessions were opened, and what they were answered. */
export const opened: Record<string, unknown>[] = []
export const answers: unknown[] = []
export const models: unknown[] = []
/** Ids of sessions that the agent has cleared away. */
export const lost = new Set<unknown>()

type Options = Record<string, (...args: object[]) => unknown>

/** Every turn goes as the recorded one did. */
function recordedTurn(folder: 'claude' | 'copilot'): Recorded[] {
  // Found beside this module whatever the working directory is, and read anew for each turn, so no
  // turn can change the entries of another.
  const lines = readFileSync(new URL(`./${folder}/recorded-turn.jsonl`, import.meta.url), 'utf8')
    .trim()
    .split('\n')
  return lines.map((line) => JSON.parse(line))
}

/**
 * The options are noted as soon as the query is opened, before a message is read from the prompt.
 */
export function query({ prompt, options }: Parameters<ClaudeLibrary['query']>[0]): ClaudeQuery {
  opened.push(options as Record<string, unknown>)
  async function* messages() {
    for await (const { uuid } of prompt) {
      // A lost session first yields an error result and then throws, so the provider has to cope
      // with both.
      if (lost.has((options as { resume?: unknown }).resume)) {
        const errors = ['No conversation found with session ID: 1']
        yield { type: 'result', subtype: 'error_during_execution', is_error: true, errors }
        throw new Error('Claude Code process exited with code 1')
      }
      for (const entry of recordedTurn('claude')) {
        // Waiting for the answer holds the turn up, as a permission or a question does. An option
        // that was not given counts as the answer undefined.
        if ('asks' in entry) answers.push(await (options as Options)[entry.asks]?.(...entry.args))
        else
          yield 'user_message_uuids' in entry.says
            ? { ...entry.says, user_message_uuids: [uuid] }
            : entry.says
      }
    }
  }
  return Object.assign(messages(), {
    accountInfo: async () => ({ tokenSource: 'none', apiKeySource: process.env.ANTHROPIC_API_KEY }),
    // The effort "?" is there to see that unknown efforts are filtered out.
    supportedModels: async () => [
      { value: 'large', displayName: 'Large', supportedEffortLevels: ['high', '?'] },
    ],
    setModel: async (model: string | undefined) => void models.push(model),
    applyFlagSettings: async () => {},
    interrupt: async () => {},
    close: () => {},
  })
}

export const RuntimeConnection = { forStdio: (runtime: object) => runtime }

export class CopilotClient {
  constructor(private readonly options: { env: Record<string, string> }) {}

  async createSession(config: object): Promise<CopilotSession> {
    opened.push(config as Record<string, unknown>)
    const play = async () => {
      for (const entry of recordedTurn('copilot')) {
        if ('says' in entry) (config as Options).onEvent?.(entry.says)
        else answers.push(await (config as Options)[entry.asks]?.(...entry.args))
      }
    }
    return {
      setModel: async (model, { reasoningEffort }) => void models.push([model, reasoningEffort]),
      // Sending does not wait for the end of the turn. What is said before the first question
      // arrives during the call, the rest afterwards.
      send: async () => void play(),
      abort: async () => {},
      disconnect: async () => {},
      rpc: {
        plan: { readSqlTodos: async () => ({ rows: [{ title: 'Cut the intro', status: 'done' }] }) },
        options: { update: async () => {} },
      },
    }
  }

  async start() {}
  async ping() {}
  async deleteSession() {}
  async forceStop() {}
  async stop() {
    return []
  }
  async getStatus() {
    return { version: '1.2' }
  }
  async getAuthStatus() {
    // The home folder decides who is signed in, so a test can switch accounts through HOME.
    return { isAuthenticated: this.options.env.HOME !== '/nobody' }
  }
  async listModels() {
    // Model a has an effort nobody knows, even as its default, and model b is disabled by policy.
    return [
      { id: 'a', name: 'A', supportedReasoningEfforts: ['high', 'odd'], defaultReasoningEffort: 'odd' },
      { id: 'b', name: 'B', policy: { state: 'disabled' } },
    ]
  }
}
