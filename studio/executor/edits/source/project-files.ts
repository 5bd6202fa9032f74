/*
 * Reads files out of a project's folder for an import, either from a list of paths or from one
 * folder through a filter. Both ways build their paths with pathOf and check the scope after
 * reading, so a call that is no longer current stops there.
 */
import { graphicResourceNameSchema } from '@quobrix/agent-core/graphics/records'
import type { EditGuard } from '@/base/abort-guard'
import { currentWorkspaceRoot, workspaceFileScope } from '@/storage/session'
import { projectPath } from '@/storage/workspace/paths'
import { readDirectoryFiles, readWorkspaceFile } from '@/storage/workspace/workspace-files'
import { refuseInvalid } from '../../core/errors'

const MIB = 1024 ** 2

/** Files of the project that the agent names for an import, in its order. */
export async function readProjectImportFiles(
  projectId: string,
  paths: readonly string[],
  guard: EditGuard,
  maxBytes = 128 * MIB,
): Promise<File[]> {
  const root = currentWorkspaceRoot()
  const scope = workspaceFileScope(root, guard)
  const files: File[] = []
  for (const path of paths) {
    const file = await readWorkspaceFile(root, pathOf(projectId, path))
    scope.assertCurrent()
    if (!file) refuseInvalid(`Project file is missing: ${path}.`)
    // One empty or oversized file refuses the whole list; a file of exactly maxBytes passes.
    if (file.size === 0 || file.size > maxBytes) {
      refuseInvalid(
        `Project imports require nonempty files of at most ${Math.round(maxBytes / MIB)} MiB each.`,
      )
    }
    files.push(file)
  }
  return files
}

/** The pictures of a folder, by name. */
export async function readProjectImportFrames(
  projectId: string,
  path: string,
  isFrame: (name: string) => boolean,
  maxCount: number,
  guard: EditGuard,
): Promise<File[]> {
  const root = currentWorkspaceRoot()
  const scope = workspaceFileScope(root, guard)
  const found = await readDirectoryFiles(root, pathOf(projectId, path), ({ name }) => isFrame(name))
  scope.assertCurrent()
  if (found.length === 0) refuseInvalid(`No frames were found in ${path}.`)
  if (found.length > maxCount) refuseInvalid(`${path} holds more than ${maxCount} frames.`)
  // Names are compared as text, so frame-10 comes before frame-2 unless the numbers have leading
  // zeros.
  return found.sort((one, other) => one.name.localeCompare(other.name)).map(({ blob }) => blob)
}

/**
 * The schema parses the whole path before it is split into the parts that projectPath takes.
 */
function pathOf(projectId: string, path: string): string[] {
  return projectPath(projectId, ...graphicResourceNameSchema.parse(path).split('/'))
}
