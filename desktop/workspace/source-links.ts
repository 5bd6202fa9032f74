import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { readSourceLink, SOURCE_LINK, type SourceLink } from '@/headless/lib/source-link'
import { containedPath } from './contained-path'
import { writeJsonFileAtomic } from './json-file'
import { isMissingFile } from './storage-refusal'

/** Tells the command line where the file of a medium lies. What has no folder is no medium yet. */
export async function writeSourceLink(workspace: string, mediaId: string, path: string): Promise<void> {
  const folder = await mediaFolder(workspace, mediaId)
  const link: SourceLink = { version: 1, path }
  if (folder) await writeJsonFileAtomic(join(folder, SOURCE_LINK), link)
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
