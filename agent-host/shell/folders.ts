import { relative, resolve } from 'node:path'
import { resolveContained } from '@/headless/lib/http-security'

/** Whether the path lies in one of the folders, wherever links lead. */
export function isInside(folders: readonly string[], path: string): boolean {
  return folders.some((folder) => {
    try {
      resolveContained(folder, relative(resolve(folder), resolve(path)))
      return true
    } catch {
      return false
    }
  })
}
