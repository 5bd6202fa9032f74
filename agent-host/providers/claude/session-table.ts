/*
 * Keeps a JSON file that maps a hashed conversation key to a session id and the time it was
 * stored. Each read parses the file afresh and each change replaces it whole, so nothing is held
 * in memory between calls. Forgetting goes from the conversation's key to its id, drops the entry,
 * and then deletes what lies under that id in the project folders.
 */
import { createHash } from 'node:crypto'
import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import type { AgentScope } from '@quobrix/agent-core/records'

type Entries = Record<string, { id: string; at: number }>

const MAX_SESSIONS = 200

/** Which session of Claude Code belongs to which conversation, over restarts. */
export class ClaudeSessionTable {
  constructor(private readonly file: string) {}

  get entries(): Entries {
    try {
      const entries: unknown = JSON.parse(readFileSync(this.file, 'utf8'))
      return typeof entries === 'object' && entries !== null ? (entries as Entries) : {}
    } catch {
      return {}
    }
  }

  get(key: string): string | undefined {
    const { entries } = this
    // An inherited name such as "constructor" is no entry, hence hasOwn. The file's content is
    // only cast, so the type of the id is checked here.
    const id = Object.hasOwn(entries, key) ? entries[key]?.id : undefined
    return typeof id === 'string' ? id : undefined
  }

  set(key: string, id: string | null): void {
    const entries = new Map(Object.entries(this.entries))
    if (id === null) entries.delete(key)
    else entries.set(key, { id, at: Date.now() })
    // Of two of one moment, the one set later is the newer.
    const newest = [...entries].reverse().sort(([, a], [, b]) => b.at - a.at)
    // Back to oldest first, the order that the reverse of the next call counts on.
    const kept = Object.fromEntries(newest.slice(0, MAX_SESSIONS).reverse())
    mkdirSync(dirname(this.file), { recursive: true, mode: 0o700 })
    const temporary = `${this.file}.${process.pid}.tmp`
    writeFileSync(temporary, JSON.stringify(kept), { mode: 0o600 })
    // A rename within one folder swaps the file at once, so a reader finds the old table or the
    // new one, never half of it.
    renameSync(temporary, this.file)
  }

  /** Removes the conversation's session, and what Claude Code kept of it. */
  forget(
    conversationId: string,
    scope: AgentScope,
    cwd: string,
    configuration = claudeConfigFolder(process.env),
  ): void {
    const key = conversationKey(conversationId, scope, cwd)
    const id = this.get(key)
    if (id === undefined) return
    this.set(key, null)
    // The id becomes part of a path that is removed recursively: no slash or dot may get through.
    // The entry is gone by now in either case.
    if (!/^[0-9a-f-]{36}$/i.test(id)) return
    const projects = join(configuration, 'projects')
    for (const folder of foldersIn(projects)) {
      rmSync(join(projects, folder, `${id}.jsonl`), { force: true })
      rmSync(join(projects, folder, id), { recursive: true, force: true })
    }
  }
}

export function conversationKey(conversationId: string, scope: AgentScope, cwd: string): string {
  const { accountKey, workspaceId, projectId } = scope
  // As JSON the parts stay apart: "a", "bc" and "ab", "c" give different keys.
  const parts = JSON.stringify([conversationId, accountKey, workspaceId, projectId, cwd])
  return createHash('sha256').update(parts).digest('hex')
}

export function claudeConfigFolder({ CLAUDE_CONFIG_DIR, HOME }: NodeJS.ProcessEnv): string {
  return CLAUDE_CONFIG_DIR || join(HOME || homedir(), '.claude')
}

function foldersIn(folder: string): string[] {
  try {
    return readdirSync(folder, { withFileTypes: true }).flatMap((entry) =>
      entry.isDirectory() ? [entry.name] : [],
    )
  } catch {
    return []
  }
}
