import { loadStoredProject, projectStorageForm } from '@/document/load/storage-form'
import type { CaptionCue, Project, TimelineItem } from '@/document/records'
import type { WorkspaceFileScope } from '../records'
import { projectPath } from './paths'
import { readJson, writeJsonAtomic } from './workspace-files'

/** A list keeps its text as long as it lives: an autosave writes the same ones again and again. */
const textByCues = new WeakMap<readonly CaptionCue[], string>()

/** The project with its cue lists put back; null when there is none. */
export async function readProjectRecord(
  root: FileSystemDirectoryHandle,
  projectId: string,
): Promise<Project | null> {
  const record = (await readJson(root, projectPath(projectId, 'project.json'))) as Project | null
  return record && loadStoredProject({ ...record, id: projectId })
}

/**
 * Answers the project as a reader will find it. A record that could not be opened again is refused, and the file
 * stays as it was.
 */
export async function writeProjectRecord(
  root: FileSystemDirectoryHandle,
  project: Project,
  scope?: WorkspaceFileScope,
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
  await writeJsonAtomic(root, projectPath(project.id, 'project.json'), record, scope, 0)
  return loadStoredProject(record)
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

function textOfCues(cues: readonly CaptionCue[]): string {
  let text = textByCues.get(cues)
  if (text === undefined) {
    text = JSON.stringify(cues)
    textByCues.set(cues, text)
  }
  return text
}
