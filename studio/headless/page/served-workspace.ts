/*
 * Gives a task a workspace of its own for the length of one call and reports the files that it
 * wrote. A new folder is opened as the current workspace and filled with the request's files and
 * transcripts. The state of each file is noted, the task runs, and a second walk picks out what is
 * new or changed. The workspace is session state, not an argument, so it is closed again however
 * the task ends.
 */
import { decodeBase64, encodeBase64 } from '@/base/base64'
import { newId } from '@/base/ids'
import { closeWorkspace, HEADLESS_REALM, openAccount, openWorkspace } from '@/storage/session'
import { fromTranscriptEnvelope, saveTranscript } from '@/storage/workspace/transcripts'
import { writeWorkspaceFile } from '@/storage/workspace/workspace-files'
import type { MediaEntry, WorkspaceFile } from '../records'

interface Served {
  media?: readonly MediaEntry[]
  files?: readonly WorkspaceFile[]
}

/** For tools that read and write the workspace: a private folder of the page with what came of it with the call. */
export async function withServedWorkspace<T>(
  { media = [], files = [] }: Served,
  task: () => Promise<T>,
): Promise<{ answer: T; written: WorkspaceFile[] }> {
  // A new id for each call keeps the files of one call out of the listing of another.
  const workspaceId = newId()
  const storage = await navigator.storage.getDirectory()
  const root = await storage.getDirectoryHandle(workspaceId, { create: true })
  openAccount({ userId: HEADLESS_REALM, realm: HEADLESS_REALM, key: HEADLESS_REALM })
  openWorkspace({ root, workspaceId, name: '' })
  try {
    for (const { path, base64 } of files) await writeWorkspaceFile(root, path, decodeBase64(base64))
    for (const { mediaId, transcript } of media) {
      // The entry's `mediaId` overrides one inside the transcript, so it is stored under the id
      // that the request uses.
      if (transcript) await saveTranscript(fromTranscriptEnvelope({ ...transcript, mediaId }))
    }
    // Noted after the request's own files are in place and before the task starts. Any earlier,
    // and they would be answered as written by the task.
    const served = new Map<string, string>()
    for await (const { path, file } of filesBelow(root)) served.set(path.join('/'), stateOf(file))
    const answer = await task()
    const written: WorkspaceFile[] = []
    for await (const { path, file } of filesBelow(root)) {
      // A path that wasn't there before has no noted state, so a new file always differs and is
      // included.
      if (served.get(path.join('/')) === stateOf(file)) continue
      written.push({ path, base64: encodeBase64(new Uint8Array(await file.arrayBuffer())) })
    }
    return { answer, written }
  } finally {
    closeWorkspace()
  }
}

async function* filesBelow(
  folder: FileSystemDirectoryHandle,
  path: readonly string[] = [],
): AsyncGenerator<{ path: string[]; file: File }> {
  for await (const [name, handle] of folder.entries()) {
    // Paths are kept as lists of names relative to the root, and each nested folder adds its own
    // name.
    if (handle.kind === 'directory') yield* filesBelow(handle as FileSystemDirectoryHandle, [...path, name])
    else yield { path: [...path, name], file: await (handle as FileSystemFileHandle).getFile() }
  }
}

function stateOf({ lastModified, size }: File): string {
  return `${lastModified}:${size}`
}
