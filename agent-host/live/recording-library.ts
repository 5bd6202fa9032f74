/*
 * Stands between an agent's program and the provider's library. It loads the real library from
 * LIVE_LIBRARY and offers `query` and `CopilotClient` over it, so that messages and callbacks pass
 * through `record` on their way. `record` drops the noise, shortens the rest and appends it to
 * LIVE_RECORDING as one JSON line per entry. What the program receives stays as the library gave
 * it.
 */
import { appendFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { pathToFileURL } from 'node:url'
import type { ClaudeLibrary, ClaudeQuery } from '../providers/claude/library'
import type { CopilotSession } from '../providers/copilot/library'
import type { Recorded } from '../providers/playback-library'
import { shorten } from './turn-recorder'

/** Where the real library is, where its words go, and the folder that they should not name. */
const { LIVE_LIBRARY = '', LIVE_RECORDING = '', LIVE_PROJECT = '' } = process.env
/**
 * The path is known only at run time. The exports below need the loaded module, so loading waits
 * here.
 */
const library = await import(/* @vite-ignore */ pathToFileURL(LIVE_LIBRARY).href)
/** The program's own affairs, which fill most of a recording. */
const OWN_AFFAIRS =
  /^(model|pending_messages|permission|sandbox)\.|^session\.(background|mcp|managed|skills|tools|usage)|_delta$|^command_/
/**
 * It ends in `_delta` and so matches OWN_AFFAIRS; `record` lets it through by name.
 */
const TEXT = 'assistant.message_delta'

// `record` only appends, so the file must start empty.
writeFileSync(LIVE_RECORDING, '')

/**
 * A callback's entry has no `says`, so its type is '' and OWN_AFFAIRS never drops it. The
 * project's folder is replaced before the temporary one: a project inside tmpdir() would otherwise
 * lose its beginning to `/tmp` and no longer match.
 */
function record(entry: Recorded): void {
  const type = 'says' in entry && 'type' in entry.says ? String(entry.says.type) : ''
  if (type !== TEXT && OWN_AFFAIRS.test(type)) return
  const line = shorten(JSON.stringify(entry), { [LIVE_PROJECT]: '/film', [tmpdir()]: '/tmp' })
  // Halves of a path would name the folder.
  if (!line.includes('input_json_delta')) appendFileSync(LIVE_RECORDING, `${line}\n`)
}

type Callbacks = Record<string, (...args: object[]) => unknown>

/** The session's options, with those that ask something written down as they are called. */
function listening(options: object): object {
  // Only functions directly among the options are wrapped; those in nested objects go unrecorded.
  const asking = Object.entries(options as Callbacks).filter(([, option]) => typeof option === 'function')
  const heard = asking.map(([asks, answer]) => [
    asks,
    (...args: object[]) => {
      // Events are messages, so they are written as `says` and filtered by type. Writing comes
      // before the answer, so a callback that throws still leaves its question.
      record(asks === 'onEvent' ? { says: args[0] ?? {} } : { asks, args })
      return answer(...args)
    },
  ])
  return { ...options, ...Object.fromEntries(heard) }
}

export function query({ prompt, options }: Parameters<ClaudeLibrary['query']>[0]): ClaudeQuery {
  const session: ClaudeQuery = library.query({ prompt, options: listening(options) })
  async function* messages() {
    for await (const message of session) {
      record({ says: message as object })
      yield message
    }
  }
  // The program expects one object that it can both iterate and steer, so the session's controls
  // are put onto the generator.
  return Object.assign(messages(), {
    accountInfo: () => session.accountInfo(),
    supportedModels: () => session.supportedModels(),
    setModel: (model: string | undefined) => session.setModel(model),
    applyFlagSettings: (settings: { effortLevel: string | null }) => session.applyFlagSettings(settings),
    interrupt: () => session.interrupt(),
    close: () => session.close(),
  })
}

export const RuntimeConnection = library.RuntimeConnection

/**
 * A library without this class would make `extends` throw while loading, and `query` would be lost
 * too; `Object` prevents that.
 */
export class CopilotClient extends (library.CopilotClient ?? Object) {
  async createSession(config: object): Promise<CopilotSession> {
    return super.createSession(listening(config))
  }
}
