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
/** Characters that the browser takes over at once. */
const TEXT_A_PART = 1_000_000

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
  const content = await runInSlices(contentOfRecord(record))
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

/** Bit by bit: a long film has thousands of items, and a layer may have tens of thousands of keys. */
function* contentOfRecord(record: Project): Generator<void, Blob> {
  const parts: Blob[] = []
  let texts: string[] = []
  let length = 0
  for (const text of textOfRecord(record)) {
    texts.push(text)
    length += text.length
    if (length > TEXT_A_PART) {
      parts.push(new Blob(texts))
      texts = []
      length = 0
    }
    yield
  }
  return new Blob([...parts, ...texts])
}

/** The shared lists mostly have their text already. */
function* textOfRecord({ timeline, ...record }: Project): Generator<string, void> {
  if (!timeline) {
    yield JSON.stringify(record)
    return
  }
  yield `${JSON.stringify(record).slice(0, -1)},"timeline":`
  let before = '{'
  for (const [field, value] of Object.entries(withoutLists(timeline))) {
    if (value === undefined) continue
    yield `${before}${JSON.stringify(field)}:`
    yield* textInPieces(value)
    before = ','
  }
  for (const field of textsOfLists(timeline)) yield `,${field}`
  yield '}}'
}

/** Long lists are cut, however deep they lie. */
function* textInPieces(value: unknown): Generator<string, void> {
  if (!holdsLongList(value)) yield JSON.stringify(value)
  else if (Array.isArray(value)) {
    yield '['
    for (let at = 0; at < value.length; at += ITEMS_A_PIECE) {
      const piece = value.slice(at, at + ITEMS_A_PIECE)
      const parts = piece.some(holdsLongList)
        ? piece.map(textInPieces)
        : [[JSON.stringify(piece).slice(1, -1)]]
      for (const [place, part] of parts.entries()) {
        if (at + place > 0) yield ','
        yield* part
      }
    }
    yield ']'
  } else {
    let before = '{'
    for (const [field, own] of Object.entries(value as object)) {
      if (own === undefined) continue
      yield `${before}${JSON.stringify(field)}:`
      yield* textInPieces(own)
      before = ','
    }
    yield '}'
  }
}

function holdsLongList(value: unknown): boolean {
  if (Array.isArray(value)) return value.length > ITEMS_A_PIECE || value.some(holdsLongList)
  return isRecord(value) && Object.values(value).some(holdsLongList)
}
