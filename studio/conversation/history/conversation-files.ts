/*
 * Stores each conversation of a project as one JSON file named by the conversation's id. Reading
 * lists the folder, parses a few files at a time and sorts what passes the check; writing takes
 * project and path from the conversation itself.
 */
import type { EditGuard } from '@/base/abort-guard'
import { currentWorkspaceRoot } from '@/storage/session'
import { mapWithConcurrency } from '@/storage/workspace/map-with-concurrency'
import { projectPath } from '@/storage/workspace/paths'
import { readProjectFile, writeProjectFile } from '@/storage/workspace/project-files'
import { listWorkspaceEntries } from '@/storage/workspace/workspace-files'
import { readSavedConversation, type SavedConversation } from './saved-conversations'

/** Beside `authoring`, where the agent may write: a conversation is not the agent's to change. */
const FOLDER = 'conversations'

const MAX_FILE_BYTES = 16 * 1024 * 1024
const FILES_AT_ONCE = 4

/** The project's conversations, the last used first; damaged files are left out. */
export async function readConversations(projectId: string): Promise<SavedConversation[]> {
  const entries = await listWorkspaceEntries(currentWorkspaceRoot(), projectPath(projectId, FOLDER))
  const names = entries.flatMap(({ name, kind }) =>
    kind === 'file' && name.endsWith('.json') ? `${FOLDER}/${name}` : [],
  )
  // The size limit holds for each file, so up to four files of that size may be in memory at once.
  const read = async (path: string) =>
    readSavedConversation(await readProjectFile(projectId, path, { maxBytes: MAX_FILE_BYTES }))
  const conversations = await mapWithConcurrency(names, FILES_AT_ONCE, read)
  // Content that the schema refuses has become null, and a file that names another project fails
  // the same comparison, so both drop out here.
  return conversations
    .filter((conversation): conversation is SavedConversation => conversation?.projectId === projectId)
    .sort((a, b) => b.updatedAt - a.updatedAt)
}

export async function writeConversation(saved: SavedConversation, guard?: EditGuard): Promise<void> {
  await writeProjectFile(saved.projectId, `${FOLDER}/${saved.id}.json`, saved, guard)
}
