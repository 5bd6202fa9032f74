import { nameKey } from '@/base/names'
import { currentWorkspaceRoot, workspaceFileScope } from '../session'
import { cleanFileName, exportsPath, splitFileName } from './paths'
import { listWorkspaceEntries, withWorkspaceLock, writeWorkspaceFile } from './workspace-files'

/** Under a free name in the `exports` folder of the project, else of the workspace. */
export async function writeExportFile(
  projectId: string | null,
  fileName: string,
  data: Blob,
  options: { signal?: AbortSignal; assertCurrent?(): void } = {},
): Promise<{ fileName: string; relPath: string }> {
  const root = currentWorkspaceRoot()
  const scope = workspaceFileScope(root, options)
  scope.assertCurrent()
  const path = exportsPath(projectId)
  const folder = path.join('/')
  const write = async () => {
    const entries = await listWorkspaceEntries(root, path)
    const name = freeFileName(cleanFileName(fileName, 'export'), new Set(entries.map((entry) => entry.name)))
    await writeWorkspaceFile(root, [...path, name], data, scope)
    scope.assertCurrent()
    return { fileName: name, relPath: `${folder}/${name}` }
  }
  return withWorkspaceLock(`exports:${folder}`, write, scope)
}

/** Adds a number before the extension; on some disks neither letter case nor the way of writing accents tells two files apart. */
export function freeFileName(wanted: string, taken: ReadonlySet<string>): string {
  const takenInAnyCase = new Set([...taken].map(nameKey))
  const { stem, extension } = splitFileName(wanted)
  let name = wanted
  for (let number = 2; takenInAnyCase.has(nameKey(name)); number++) {
    name = `${stem} (${number})${extension}`
  }
  return name
}
