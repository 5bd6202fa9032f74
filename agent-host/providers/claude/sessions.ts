/*
 * Opens the table of session ids in the data folder, and forgets one conversation by its key:
 * first the entry, then the transcript and the folder of that id in each project folder of Claude
 * Code.
 */
import { readdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { SessionTable } from '../session-table'
import { claudeConfigFolder } from './settings'

export function claudeSessions({ dataFolder }: { dataFolder: string }): SessionTable {
  return new SessionTable(join(dataFolder, 'claude-sessions.json'))
}

/** Removes the conversation's session, and what Claude Code kept of it. */
export function forgetClaudeSession(
  sessions: SessionTable,
  key: string,
  configuration = claudeConfigFolder(process.env),
): void {
  const id = sessions.get(key)
  if (id === undefined) return
  sessions.set(key, null)
  // The id goes into a path that is removed recursively, so only 36 hex digits and hyphens pass.
  if (!/^[0-9a-f-]{36}$/i.test(id)) return
  const projects = join(configuration, 'projects')
  for (const folder of foldersIn(projects)) {
    rmSync(join(projects, folder, `${id}.jsonl`), { force: true })
    rmSync(join(projects, folder, id), { recursive: true, force: true })
  }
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
