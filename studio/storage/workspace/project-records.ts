import { runInSlices } from '@quobrix/agent-core/event-loop'
import { loadStoredProject, projectStorageForm } from '@/document/load/storage-form'
import type { CaptionCue, Project, TimelineItem } from '@/document/records'
import type { WorkspaceFileScope } from '../records'
import { fileFactsOf } from './native-storage'
import { projectPath } from './paths'
import { findWorkspaceFile, nullWhenMissing, readJson, writeWorkspaceFile } from './workspace-files'

const ITEMS_A_PIECE = 200

/** A list keeps its text as long as it lives: an autosave writes the same ones again and again. */
const textByCues = new WeakMap<readonly CaptionCue[], string>()

/** Another program wrote the project while a change of it was on its way. */
export class OutdatedRecordError extends Error {
  override name = 'OutdatedRecordError'
}

interface FileFacts {
  size: number
  lastModified: number
}

interface KnownRecord extends FileFacts {
  project: WeakRef<Project>
}

/** By folder and project; kept as long as somebody holds the record. */
const knownRecords = new WeakMap<FileSystemDirectoryHandle, Map<string, KnownRecord>>()

/**
 * The project with its cue lists put back; null when there is none. The very record that was read or written last
 * comes back while its file is unchanged.
 */
export async function readProjectRecord(
  root: FileSystemDirectoryHandle,
  projectId: string,
): Promise<Project | null> {
  // Taken before the file is read, so that a write in between shows the next time.
  const facts = await findFacts(root, projectId)
  if (!facts) return null
  const known = knownRecords.get(root)?.get(projectId)
  const same = known && isFileOf(known, facts) ? known.project.deref() : undefined
  if (same) return same
  const record = (await readJson(root, projectPath(projectId, 'project.json'))) as Project | null
  if (!record) return null
  const project = loadStoredProject({ ...record, id: projectId })
  rememberRecord(root, project, facts)
  return project
}

/**
 * Answers the project as a reader will find it. A record that could not be opened again is refused, and the file
 * stays as it was. So it does when it is not that of `basis` any more, the record that the project was made from.
 */
export async function writeProjectRecord(
  root: FileSystemDirectoryHandle,
  project: Project,
  scope?: WorkspaceFileScope,
  basis?: Project,
): Promise<Project> {
  const record = compactProjectForSave(project)
  // The page of projects only reads, and loads faster without the schemas.
  const { projectRecordSchema } = await import('@/document/records')
  const check = projectRecordSchema.safeParse(record)
  if (!check.success) {
    const issue = check.error.issues[0]
    const place = issue?.path.join('.') || 'record'
    throw new Error(`The project "${project.name}" was not saved: its ${place} is invalid. ${issue?.message}`)
  }
  const path = projectPath(project.id, 'project.json')
  const content = new Blob(await runInSlices(textOfRecord(record)))
  await writeWorkspaceFile(root, path, content, scope, async () => {
    if (!basis) return
    const facts = await findFacts(root, project.id)
    // Somebody may have read a newer file meanwhile: then that one is known.
    const known = knownRecords.get(root)?.get(project.id)
    if (!facts || known?.project.deref() !== basis || !isFileOf(known, facts)) throw new OutdatedRecordError()
  })
  const written = loadStoredProject(record)
  const facts = await findFacts(root, project.id).catch(() => null)
  if (facts?.size === content.size) rememberRecord(root, written, facts)
  return written
}

async function findFacts(root: FileSystemDirectoryHandle, projectId: string): Promise<FileFacts | null> {
  const handle = await findWorkspaceFile(root, projectPath(projectId, 'project.json'))
  return handle && nullWhenMissing(fileFactsOf(handle))
}

function isFileOf({ size, lastModified }: KnownRecord, facts: FileFacts): boolean {
  return size === facts.size && lastModified === facts.lastModified
}

function rememberRecord(
  root: FileSystemDirectoryHandle,
  project: Project,
  { size, lastModified }: FileFacts,
): void {
  const records = knownRecords.get(root) ?? new Map<string, KnownRecord>()
  knownRecords.set(root, records.set(project.id, { project: new WeakRef(project), size, lastModified }))
}

/** The storage form, with equal cue lists of caption items written once. */
export function compactProjectForSave(project: Project): Project {
  const stored = loadStoredProject(projectStorageForm(project))
  if (!stored.timeline) return stored
  const { transcriptCues: _earlier, ...timeline } = stored.timeline
  const table: CaptionCue[][] = []
  const indexByText = new Map<string, number>()

  const compactItem = (item: TimelineItem): TimelineItem => {
    if (item.type !== 'subtitle' || !Array.isArray(item.transcript?.cues)) return item
    const { cues } = item.transcript
    const text = textOfCues(cues)
    let index = indexByText.get(text)
    if (index === undefined) {
      index = table.push(cues) - 1
      indexByText.set(text, index)
    }
    return { ...item, transcript: { ...item.transcript, cues: index as unknown as CaptionCue[] } }
  }

  const items = timeline.items.map(compactItem)
  const compositions = timeline.compositions?.map((composition) => ({
    ...composition,
    items: composition.items.map(compactItem),
  }))
  if (table.length === 0) return { ...stored, timeline }
  return {
    ...stored,
    timeline: { ...timeline, items, ...(compositions && { compositions }), transcriptCues: table },
  }
}

/** In pieces, as a long film has thousands of items. The shared cue lists mostly have their text already. */
function* textOfRecord({ timeline, ...record }: Project): Generator<void, string[]> {
  if (!timeline) return [JSON.stringify(record)]
  const { items, transcriptCues, ...others } = timeline
  const text = [JSON.stringify({ ...record, timeline: others }).slice(0, -2), ',"items":[']
  for (let at = 0; at < items.length; at += ITEMS_A_PIECE) {
    const piece = JSON.stringify(items.slice(at, at + ITEMS_A_PIECE))
    text.push(at > 0 ? ',' : '', piece.slice(1, -1))
    yield
  }
  text.push(']')
  if (transcriptCues) text.push(`,"transcriptCues":[${transcriptCues.map(textOfCues).join()}]`)
  text.push('}}')
  return text
}

function textOfCues(cues: readonly CaptionCue[]): string {
  let text = textByCues.get(cues)
  if (text === undefined) {
    text = JSON.stringify(cues)
    textByCues.set(cues, text)
  }
  return text
}
