import { existsSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { readSourceLink, SOURCE_LINK, type SourceLink } from '@/headless/lib/source-link'
import { containedPath } from './contained-path'
import { writeJsonFileAtomic } from './json-file'
import { isMissingFile } from './storage-refusal'

/** Tells the command line where the file of a medium lies. What has no folder is no medium yet. */
export async function writeSourceLink(workspace: string, mediaId: string, path: string): Promise<void> {
  const folder = await mediaFolder(workspace, mediaId)
  if (!folder) return
  const file = join(folder, SOURCE_LINK)
  const link: SourceLink = { version: 1, path }
  // Thousands change at once when their disk has another name, and the same search would find them again.
  await writeJsonFileAtomic(file, link, { flush: !existsSync(file) })
}

export async function removeSourceLink(workspace: string, mediaId: string): Promise<void> {
  const folder = await mediaFolder(workspace, mediaId)
  if (folder) await rm(join(folder, SOURCE_LINK), { force: true })
}

/** Where the file of a medium lies by its link, moved together with the workspace or not. */
export async function findLinkedSource(workspace: string, mediaId: string): Promise<string | undefined> {
  const folder = await mediaFolder(workspace, mediaId)
  return folder ? readSourceLink(folder) : undefined
}

async function mediaFolder(workspace: string, mediaId: string): Promise<string | null> {
  try {
    return await containedPath(workspace, ['media', mediaId])
  } catch (error) {
    if (isMissingFile(error)) return null
    throw error
  }
}
