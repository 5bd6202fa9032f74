/*
 * Keeps one JSON summary per medium in the current workspace's cache. Failures in get and put end
 * in a debug line: a caller of get sees null, as for a medium never analysed, and a caller of put
 * sees nothing. clear has no such catch, so its failure reaches the caller.
 */
import { createLogger } from '@/base/logger'
import { mediaPath } from '@/storage/workspace/paths'
import { createCacheFileAccess, currentWorkspaceScope } from '@/storage/workspace/storage-scope'
import type { TrackAnalysisSummary } from '../records'

const log = createLogger('StoredAnalysis')

/** What was heard in a medium, kept beside it. */
export const storedTrackAnalysis = {
  async get(mediaId: string): Promise<TrackAnalysisSummary | null> {
    try {
      const file = await createCacheFileAccess(currentWorkspaceScope()).read(pathOf(mediaId))
      const analysis = file && (JSON.parse(await file.text()) as TrackAnalysisSummary)
      // A file written with another version counts as absent, as does a missing file.
      return analysis?.version === 1 ? analysis : null
    } catch (error) {
      log.debug('A stored analysis could not be read', { mediaId }, error)
      return null
    }
  },

  async put(mediaId: string, analysis: TrackAnalysisSummary): Promise<void> {
    try {
      await createCacheFileAccess(currentWorkspaceScope()).writeJson(pathOf(mediaId), analysis)
    } catch (error) {
      log.debug('An analysis could not be stored', { mediaId }, error)
    }
  },

  clear: (mediaId: string): Promise<void> =>
    createCacheFileAccess(currentWorkspaceScope()).remove(pathOf(mediaId)),
}

function pathOf(mediaId: string): string[] {
  return mediaPath(mediaId, 'cache', 'track-analysis.json')
}
