/*
 * Counts the users of AI results that media with equal content share, by keeping a list of media
 * ids beside each copy. Adding and removing an id both go through `changeReferences`, which reads,
 * changes and writes the list under one lock for the content. Dropping the last id leaves the copy
 * in place; `deleteAiContent` removes it in a separate step, after looking at the list again under
 * the same lock.
 */
import type { EditGuard } from '@/base/abort-guard'
import { createLogger } from '@/base/logger'
import { currentWorkspaceRoot, isScopeError, workspaceFileScope } from '../session'
import { contentPath } from './paths'
import {
  listWorkspaceEntries,
  readJson,
  removeEntry,
  withWorkspaceLock,
  writeJsonAtomic,
} from './workspace-files'

/** Which media use a copy that equal content shares. */
interface ContentReferences {
  schemaVersion: 1
  mediaIds: string[]
  createdAt: number
  updatedAt: number
}

const REFERENCES = 'references.json'
/**
 * The references come last, so a removal that is cut off earlier still leaves the list in place.
 */
const COPY_ENTRIES = ['captions.json', 'embeddings.bin', 'image-embeddings.bin', 'thumbnails', REFERENCES]

const log = createLogger('ContentCache')

/** Answers how many media use the copy now. */
export async function addAiContentRef(
  contentHash: string,
  mediaId: string,
  sampleIntervalSec?: number,
  guard?: EditGuard,
): Promise<number> {
  // The same array back means that nothing changed. Adding b to a, c gives a, b, c and answers 3;
  // adding it again writes nothing and still answers 3.
  return changeReferences(
    `addAiContentRef(${contentHash}, ${mediaId})`,
    contentHash,
    sampleIntervalSec,
    guard,
    (ids) => (ids?.includes(mediaId) ? ids : [...(ids ?? []), mediaId].sort()),
  )
}

export async function removeAiContentRef(
  contentHash: string,
  mediaId: string,
  sampleIntervalSec?: number,
): Promise<number> {
  const name = `removeAiContentRef(${contentHash}, ${mediaId})`
  // Without a list, `ids` stays undefined: no record is made and the answer is 0.
  return changeReferences(name, contentHash, sampleIntervalSec, undefined, (ids) =>
    ids?.includes(mediaId) ? ids.filter((id) => id !== mediaId) : ids,
  )
}

/** Removes a copy that no medium uses; looks and deletes under the lock of the references. */
export async function deleteAiContent(contentHash: string, sampleIntervalSec?: number): Promise<void> {
  const root = currentWorkspaceRoot()
  const remove = async () => {
    const references = await readReferences(root, contentHash, sampleIntervalSec)
    // A missing list counts as unused. Checked inside the lock, so no medium can be added between
    // this look and the removal.
    if (references && references.mediaIds.length > 0) return
    if (sampleIntervalSec !== undefined) {
      await removeEntry(root, contentPath(contentHash, sampleIntervalSec), { recursive: true })
    } else {
      // Without an interval the copy lies directly in the folder that the intervals share, so its
      // entries go by name and the other copies stay.
      for (const name of COPY_ENTRIES) {
        await removeEntry(root, contentPath(contentHash, undefined, name), { recursive: true })
      }
    }
    const rest = await listWorkspaceEntries(root, contentPath(contentHash))
    if (rest.length === 0) await removeEntry(root, contentPath(contentHash))
  }
  try {
    await withWorkspaceLock(referenceLock(contentHash), remove)
  } catch (error) {
    // Other failures are only logged, so a normal return doesn't prove that the copy is gone.
    if (isScopeError(error)) throw error
    log.warn(`deleteAiContent(${contentHash}) failed`, error)
  }
}

async function changeReferences(
  name: string,
  contentHash: string,
  sampleIntervalSec: number | undefined,
  guard: EditGuard | undefined,
  change: (mediaIds: string[] | undefined) => string[] | undefined,
): Promise<number> {
  const root = currentWorkspaceRoot()
  // Joins the workspace with the guard, and serves both the wait for the lock and the write, so
  // either one's end can stop the change.
  const scope = workspaceFileScope(root, guard)
  const update = async () => {
    const earlier = await readReferences(root, contentHash, sampleIntervalSec)
    const mediaIds = change(earlier?.mediaIds)
    // Compares the arrays themselves, not their contents: a `change` that copies an equal list
    // would cause a write and a new `updatedAt`.
    if (!mediaIds || mediaIds === earlier?.mediaIds) return mediaIds?.length ?? 0
    const now = Date.now()
    const createdAt = earlier?.createdAt ?? now
    const record: ContentReferences = { schemaVersion: 1, mediaIds, createdAt, updatedAt: now }
    await writeJsonAtomic(root, contentPath(contentHash, sampleIntervalSec, REFERENCES), record, scope)
    return mediaIds.length
  }
  try {
    return await withWorkspaceLock(referenceLock(contentHash), update, scope)
  } catch (error) {
    if (!isScopeError(error)) log.error(`${name} failed`, error)
    throw error
  }
}

async function readReferences(
  root: FileSystemDirectoryHandle,
  contentHash: string,
  sampleIntervalSec?: number,
): Promise<ContentReferences | null> {
  return (await readJson(
    root,
    contentPath(contentHash, sampleIntervalSec, REFERENCES),
  )) as ContentReferences | null
}

/** One for all intervals of a content: the last of them removes the folder that they share. */
function referenceLock(contentHash: string): string {
  return `content:${contentHash}`
}
