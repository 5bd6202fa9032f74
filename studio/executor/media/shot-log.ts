import type { EditGuard } from '@/base/abort-guard'
import { readProjectFile, writeProjectFile } from '@/storage/workspace/project-files'
import type { ShotLog } from '../records'

export const SHOT_LOG_PATH = 'authoring/shot-log.json'

/** Empty when the file is missing or holds something else. */
export async function readShotLog(projectId: string): Promise<ShotLog> {
  const stored = await readProjectFile(projectId, SHOT_LOG_PATH).catch(() => null)
  const { assets } = (stored ?? {}) as Partial<ShotLog>
  return { assets: typeof assets === 'object' && assets !== null ? assets : {} }
}

export function writeShotLog(projectId: string, log: ShotLog, guard?: EditGuard): Promise<void> {
  return writeProjectFile(projectId, SHOT_LOG_PATH, log, guard)
}
