import type { EditGuard } from '@/base/abort-guard'
import { currentWorkspaceRoot, workspaceFileScope } from '../session'
import { visionPath } from './paths'
import { readWorkspaceFile, writeWorkspaceFile } from './workspace-files'

/** One file of a matte, depth, fill or landmark result. Write `manifest.json` last: it announces the result. */
export async function writeVisionFile(
  mediaId: string,
  key: string,
  fileName: string,
  data: ArrayBuffer | string,
  guard?: EditGuard,
): Promise<void> {
  const root = currentWorkspaceRoot()
  const path = visionPath(mediaId, key, fileName)
  await writeWorkspaceFile(root, path, new Blob([data]), workspaceFileScope(root, guard))
}

export async function readVisionFile(mediaId: string, key: string, fileName: string): Promise<File | null> {
  return readWorkspaceFile(currentWorkspaceRoot(), visionPath(mediaId, key, fileName))
}
