import { readFileSync, statSync } from 'node:fs'
import { dirname, extname, isAbsolute, join } from 'node:path'
import { MIME_TYPE_BY_EXTENSION } from '@/storage/library/media-types'
import type { MediaMetadata } from '@/storage/records'

/** Beside the record of a medium that the studio left where it lies: where that is on this machine. */
export const SOURCE_LINK = 'source.link.json'

export interface SourceLink {
  version: 1
  path: string
}

/** Nothing for a link to a file that is gone, or that is no media: a workspace may come from somebody else. */
export function readSourceLink(mediaFolder: string): string | undefined {
  try {
    const { path } = readJson(mediaFolder, SOURCE_LINK) as Partial<SourceLink>
    if (typeof path !== 'string' || !MIME_TYPE_BY_EXTENSION.has(extname(path).slice(1).toLowerCase())) return
    return isAbsolute(path) && fileSizeOf(path) !== undefined ? path : findMovedFile(mediaFolder, path)
  } catch {
    return undefined
  }
}

/**
 * A file that was moved together with the workspace lies in the same place beside it: at the end of its old path, below
 * a folder that holds both. The longest end is the surest.
 */
function findMovedFile(mediaFolder: string, oldPath: string): string | undefined {
  const { fileSize } = readJson(mediaFolder, 'metadata.json') as Partial<MediaMetadata>
  if (!fileSize) return undefined
  const names = oldPath.split(/[\\/]/)
  for (let start = 1; start < names.length; start++) {
    let folder = mediaFolder
    while (folder !== dirname(folder)) {
      folder = dirname(folder)
      const path = join(folder, ...names.slice(start))
      if (fileSizeOf(path) === fileSize) return path
    }
  }
  return undefined
}

function fileSizeOf(path: string): number | undefined {
  const stats = statSync(path, { throwIfNoEntry: false })
  return stats?.isFile() ? stats.size : undefined
}

function readJson(folder: string, name: string): unknown {
  return JSON.parse(readFileSync(join(folder, name), 'utf8'))
}
