import { createLogger } from '@/base/logger'
import { mediaPath } from './paths'
import { createCacheFileAccess, currentWorkspaceScope } from './storage-scope'

const log = createLogger('KeptMeasures')

/** What is measured once of a medium and kept beside it. A failure only costs the next measure. */
export function keptMeasures<Measures extends { version: number }>(fileName: string, version: number) {
  return {
    /** Null as well for those of another version. */
    async get(mediaId: string): Promise<Measures | null> {
      try {
        const file = await openCache().read(pathOf(mediaId, fileName))
        const kept = file && (JSON.parse(await file.text()) as Measures)
        return kept?.version === version ? kept : null
      } catch (error) {
        log.debug('Kept measures could not be read', { mediaId, fileName }, error)
        return null
      }
    },

    async put(mediaId: string, measures: Measures): Promise<void> {
      try {
        await openCache().writeJson(pathOf(mediaId, fileName), measures)
      } catch (error) {
        log.debug('Measures could not be kept', { mediaId, fileName }, error)
      }
    },
  }
}

/** For a medium that goes, or whose file is another one now. */
export function deleteKeptMeasures(mediaId: string): Promise<void> {
  return openCache().remove(pathOf(mediaId), true)
}

function openCache() {
  return createCacheFileAccess(currentWorkspaceScope())
}

function pathOf(mediaId: string, ...names: string[]): string[] {
  return mediaPath(mediaId, 'cache', 'measures', ...names)
}
