import type { EditGuard } from '@/base/abort-guard'
import { currentWorkspaceRoot, workspaceFileScope } from '../session'
import { checkStoragePath, projectPath } from './paths'
import { readJson, readWorkspaceFile, writeJsonAtomic, writeWorkspaceFile } from './workspace-files'

const CREATION_RECORD = 'creation.json'

/** Parsed JSON, null when missing. */
export async function readProjectFile(
  projectId: string,
  path: string,
  options: { guard?: EditGuard; maxBytes?: number } = {},
): Promise<unknown> {
  const { guard, maxBytes } = options
  const root = currentWorkspaceRoot()
  const scope = workspaceFileScope(root, guard)
  const names = projectPath(projectId, ...checkStoragePath(path))
  const value = await readJson(root, names, { signal: scope.signal, maxBytes })
  scope.assertCurrent()
  return value
}

/** Replaces the whole file. The agent's own files lie below `authoring/`. */
export async function writeProjectFile(
  projectId: string,
  path: string,
  value: unknown,
  guard?: EditGuard,
): Promise<void> {
  await writeJsonAtomic(
    currentWorkspaceRoot(),
    projectPath(projectId, ...checkStoragePath(path)),
    value,
    guard,
  )
}

/** Copies a file that can't be read any more beside itself, before a new one takes its place. */
export async function keepDamagedProjectFile(projectId: string, path: string): Promise<void> {
  const root = currentWorkspaceRoot()
  const names = projectPath(projectId, ...checkStoragePath(path))
  const file = await readWorkspaceFile(root, names)
  const aside = `${names.at(-1)}.damaged-${Date.now()}`
  if (file) await writeWorkspaceFile(root, [...names.slice(0, -1), aside], file)
}

export async function writeCreationRecord(
  projectId: string,
  record: object,
  guard: EditGuard,
): Promise<void> {
  await writeProjectFile(projectId, CREATION_RECORD, record, guard)
}

/** Unchecked; null when none is stored. */
export async function readCreationRecord(projectId: string): Promise<unknown> {
  return readProjectFile(projectId, CREATION_RECORD)
}
