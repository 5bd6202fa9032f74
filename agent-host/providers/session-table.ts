/*
 * Keeps session ids in a JSON file, under a hash of the conversation, its scope and its folder.
 * Nothing is held in memory: each read parses the file, and each change reads it, alters one entry
 * and replaces it whole.
 */
import { createHash } from 'node:crypto'
import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import type { AgentScope } from '@quobrix/agent-core/records'
import type { RunContext } from './contract'

type Entries = Record<string, { id: string; at: number }>

const MAX_SESSIONS = 200

/** Which session of an agent belongs to which conversation, over restarts. */
export class SessionTable {
  constructor(private readonly file: string) {}

  get entries(): Entries {
    // A missing or broken file counts as an empty table, so the next change starts a new one.
    try {
      const entries: unknown = JSON.parse(readFileSync(this.file, 'utf8'))
      return typeof entries === 'object' && entries !== null ? (entries as Entries) : {}
    } catch {
      return {}
    }
  }

  get(key: string): string | undefined {
    const { entries } = this
    // Only the table's own keys count; "constructor" would otherwise find something inherited.
    const id = Object.hasOwn(entries, key) ? entries[key]?.id : undefined
    return typeof id === 'string' ? id : undefined
  }

  /**
   * Null removes the entry.
   */
  set(key: string, id: string | null): void {
    const entries = new Map(Object.entries(this.entries))
    if (id === null) entries.delete(key)
    else entries.set(key, { id, at: Date.now() })
    // Of two of one moment, the one set later is the newer.
    const newest = [...entries].reverse().sort(([, a], [, b]) => b.at - a.at)
    // Turned round again, the file runs from oldest to newest, which the next tie between equal
    // times relies on.
    const kept = Object.fromEntries(newest.slice(0, MAX_SESSIONS).reverse())
    mkdirSync(dirname(this.file), { recursive: true, mode: 0o700 })
    // Renaming within one folder swaps the file in one step, so a reader never meets a
    // half-written table.
    const temporary = `${this.file}.${process.pid}.tmp`
    writeFileSync(temporary, JSON.stringify(kept), { mode: 0o600 })
    renameSync(temporary, this.file)
  }
}

/** Under which the sessions of a run's conversation are kept. */
export function sessionEntry({ request, cwd }: Pick<RunContext, 'request' | 'cwd'>): string {
  // A run without a conversation is filed under its own id.
  return conversationKey(request.conversationId ?? request.runId, request.scope, cwd)
}

export function conversationKey(conversationId: string, scope: AgentScope, cwd: string): string {
  const { accountKey, workspaceId, projectId } = scope
  // As JSON the parts keep their borders: "a", "bc" and "ab", "c" give different keys.
  const parts = JSON.stringify([conversationId, accountKey, workspaceId, projectId, cwd])
  return createHash('sha256').update(parts).digest('hex')
}
