import { runInSlices } from '@quobrix/agent-core/event-loop'
import { isRecord } from '@quobrix/agent-core/plain-data'
import { newReason, TextError } from '@/base/text-error'
import { listCollector, textsOfLists, withoutLists } from '@/document/load/shared-lists'
import { loadStoredProject, projectStorageForm, withItems } from '@/document/load/storage-form'
import type { Project } from '@/document/records'
import type { WorkspaceFileScope } from '../records'
import type { FileState } from './native-storage'
import { projectPath } from './paths'
import type { FileVersion } from './replace-file'
import { CorruptJsonError, findFacts, readJson, writeWorkspaceFile } from './workspace-files'

const ITEMS_A_PIECE = 200

/** By folder and project; kept as long as somebody holds the record. */
const knownRecords = new WeakMap<FileSystemDirectoryHandle, Map<string, WeakRef<Project>>>()
/** Of the file that holds the record. */
const versionByRecord = new WeakMap<Project, FileVersion>()

/**
 * The project with its cue lists put back; null when there is none. The very record that was read or written last
 * comes back while its file is unchanged.
 */
export async function readProjectRecord(
  root: FileSystemDirectoryHandle,
  projectId: string,
): Promise<Project | null> {
  // Taken before the file is read, so that a write in between shows the next time.
  const facts = await findProjectFile(root, projectId)
  if (!facts) return null
  const known = knownRecords.get(root)?.get(projectId)?.deref()
  if (known && versionByRecord.get(known) === facts.version) return known
  const path = projectPath(projectId, 'project.json')
  const record = await readJson(root, path)
  if (!record) return null
  if (!isRecord(record) || !isRecord(record.metadata)) throw new CorruptJsonError(path, 'It is no project.')
  const project = loadStoredProject({ ...(record as unknown as Project), id: projectId })
  rememberRecord(root, project, facts.version)
  return project
}

/** The one that the record was read from or written to. */
export function versionOfRecord(record: Project): FileVersion | undefined {
  return versionByRecord.get(record)
}

/**
 * Answers the project as a reader will find it. A record that could not be opened again is refused, and the file
 * stays as it was. So it does when it is not the version of `basis` any more.
 */
export async function writeProjectRecord(
  root: FileSystemDirectoryHandle,
  project: Project,
  scope: WorkspaceFileScope,
  basis: FileVersion | undefined,
): Promise<Project> {
  const record = compactProjectForSave(project)
  // The page of projects only reads, and loads faster without the schemas.
  const { projectRecordSchema } = await import('@/document/records')
  const check = projectRecordSchema.safeParse(record)
  if (!check.success) {
    const issue = check.error.issues[0]
    const place = issue?.path.join('.') || 'record'
    const message = `The project "${project.name}" was not saved: its ${place} is invalid. ${issue?.message}`
    throw new TextError({ ...newReason('errors.projectNotSaved', { name: project.name }), message })
  }
  const path = projectPath(project.id, 'project.json')
  const content = new Blob(await runInSlices(textOfRecord(record)))
  const version = await writeWorkspaceFile(root, path, content, scope, basis)
  const written = loadStoredProject(record)
  rememberRecord(root, written, version)
  return written
}

export function findProjectFile(
  root: FileSystemDirectoryHandle,
  projectId: string,
): Promise<FileState | null> {
  return findFacts(root, projectPath(projectId, 'project.json'))
}

function rememberRecord(root: FileSystemDirectoryHandle, project: Project, version: FileVersion): void {
  const records = knownRecords.get(root) ?? new Map<string, WeakRef<Project>>()
  knownRecords.set(root, records.set(project.id, new WeakRef(project)))
  versionByRecord.set(project, version)
}

/** The storage form, with equal long lists of its items written once. */
export function compactProjectForSave(project: Project): Project {
  const stored = loadStoredProject(projectStorageForm(project))
  const { lists, takeOut } = listCollector()
  const compact = withItems(stored, takeOut)
  return compact.timeline ? { ...compact, timeline: { ...compact.timeline, ...lists } } : compact
}

/** In pieces, as a long film has thousands of items. The shared lists mostly have their text already. */
function* textOfRecord({ timeline, ...record }: Project): Generator<void, string[]> {
  if (!timeline) return [JSON.stringify(record)]
  const { items, ...others } = withoutLists(timeline)
  const text = [JSON.stringify({ ...record, timeline: others }).slice(0, -2), ',"items":[']
  for (let at = 0; at < items.length; at += ITEMS_A_PIECE) {
    const piece = JSON.stringify(items.slice(at, at + ITEMS_A_PIECE))
    text.push(at > 0 ? ',' : '', piece.slice(1, -1))
    yield
  }
  text.push(']', ...textsOfLists(timeline).map((field) => `,${field}`), '}}')
  return text
}
