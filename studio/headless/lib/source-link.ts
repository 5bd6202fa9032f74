import { readFileSync, statSync } from 'node:fs'
import { extname, isAbsolute, join } from 'node:path'
import { MIME_TYPE_BY_EXTENSION } from '@/storage/library/media-types'

/** Beside the record of a medium that the studio left where it lies: where that is on this machine. */
export const SOURCE_LINK = 'source.link.json'

export interface SourceLink {
  version: 1
  path: string
}

/** Nothing for a link to a file that is gone, or that is no media: a workspace may come from somebody else. */
export function readSourceLink(mediaFolder: string): string | undefined {
  try {
    const { path } = JSON.parse(readFileSync(join(mediaFolder, SOURCE_LINK), 'utf8')) as Partial<SourceLink>
    const isMedia =
      typeof path === 'string' &&
      isAbsolute(path) &&
      MIME_TYPE_BY_EXTENSION.has(extname(path).slice(1).toLowerCase())
    return isMedia && statSync(path).isFile() ? path : undefined
  } catch {
    return undefined
  }
}
