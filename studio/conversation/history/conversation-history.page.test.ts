/*
 * Runs the conversation files and `addConversationEntry` against a workspace that is opened again
 * before each test. No session is opened here, so added entries take the way through the files.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { writeProjectFile } from '@/storage/workspace/project-files'
import { readConversations, writeConversation } from './conversation-files'
import { addConversationEntry } from './conversation-history'
import type { SavedConversation } from './saved-conversations'

beforeEach(async () => {
  await openTestWorkspace()
})

/**
 * Fills in each field of the saved form, so that what is read back can equal what was written,
 * with no defaults added.
 */
function conversation(id: string, updatedAt: number): SavedConversation {
  return {
    version: 1,
    id,
    projectId: 'film',
    title: id,
    createdAt: 0,
    updatedAt,
    interrupted: false,
    draft: '',
    providerId: 'codex',
    modelId: null,
    effort: null,
    entries: [{ id: 'm', kind: 'message', role: 'user', text: 'Hello' }],
  }
}

it('reads a project’s conversations, the last used first, without damaged ones', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const [older, newer] = [conversation('older', 1), conversation('newer', 2)]
  await writeConversation(older)
  await writeConversation(newer)
  // The schema accepts version 1 alone, so this file must be missing from the list without failing
  // the two good ones.
  await writeProjectFile('film', 'conversations/broken.json', { version: 9 })
  expect(await readConversations('film')).toEqual([newer, older])
  expect(await readConversations('other')).toEqual([])
})

it('adds what landed by itself to the conversation of a closed project', async () => {
  await writeConversation(conversation('talk', 1))
  const made = { text: 'Voiceover is ready', tool: 'generate_voiceover', assetIds: ['voice'] }
  // Both calls run at the same time, each for its own project. 'film' has a conversation that gets
  // a second entry; 'new' has none, so one is made that holds just this entry.
  await Promise.all([addConversationEntry('film', made), addConversationEntry('new', made)])
  const [talk] = await readConversations('film')
  expect(talk?.entries).toMatchObject([{ kind: 'message' }, { kind: 'history', assetIds: ['voice'] }])
  expect(await readConversations('new')).toMatchObject([{ entries: [{ title: 'Voiceover is ready' }] }])
})
