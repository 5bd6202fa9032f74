import { isRecord } from '@quobrix/agent-core/plain-data'
import type { EditGuard } from '@/base/abort-guard'
import { createLogger } from '@/base/logger'
import { keepDamagedProjectFile, readProjectFile, writeProjectFile } from '@/storage/workspace/project-files'
import { CorruptJsonError, withWorkspaceLock } from '@/storage/workspace/workspace-files'
import type { ShotLog } from '../records'

export const SHOT_LOG_PATH = 'authoring/shot-log.json'

const logger = createLogger('ShotLog')

/** Empty when the file is missing; a damaged one is told as empty too, but stays as it is. */
export async function readShotLog(projectId: string): Promise<ShotLog> {
  return (await readIntactLog(projectId)) ?? { assets: {} }
}

/** Changes the log as it stands by then, one change at a time. A damaged log is kept beside the new one. */
export async function changeShotLog<T>(
  projectId: string,
  change: (log: ShotLog) => T,
  guard?: EditGuard,
): Promise<T> {
  return withWorkspaceLock(`shot-log:${projectId}`, async () => {
    const intact = await readIntactLog(projectId)
    const log = intact ?? { assets: {} }
    const result = change(log)
    if (!intact) await keepDamagedProjectFile(projectId, SHOT_LOG_PATH)
    await writeProjectFile(projectId, SHOT_LOG_PATH, log, guard)
    return result
  })
}

/** Null when it is damaged. */
async function readIntactLog(projectId: string): Promise<ShotLog | null> {
  try {
    const stored = await readProjectFile(projectId, SHOT_LOG_PATH)
    if (stored === null) return { assets: {} }
    const { assets } = stored as Partial<ShotLog>
    if (isRecord(assets)) return { assets }
  } catch (error) {
    if (!(error instanceof CorruptJsonError)) throw error
  }
  logger.warn('The shot log is damaged', { projectId })
  return null
}
