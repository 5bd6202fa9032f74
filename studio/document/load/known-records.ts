import type { Project } from '../records'
import { isSameData } from '../values/same-data'
import { documentPorts } from './ports'

const MAX_PROJECTS = 8

/** The record of each project as this page read or wrote it last, the latest last. */
const knownRecords = new Map<string, Project>()

export function knownRecord(projectId: string): Project | undefined {
  return knownRecords.get(projectId)
}

export function rememberRecord(record: Project): void {
  knownRecords.delete(record.id)
  knownRecords.set(record.id, record)
  const [oldest] = knownRecords.keys()
  if (knownRecords.size > MAX_PROJECTS && oldest) knownRecords.delete(oldest)
}

/** Whether another program has changed the film since this page read or wrote it. */
export function hasOutsideEdits(stored: Project): boolean {
  const known = knownRecords.get(stored.id)
  if (!known || known === stored) return false
  return !isSameData(known.timeline, stored.timeline) || !isSameData(known.metadata, stored.metadata)
}

/** Writes fields beside the timeline; edits of other programs stay for the next save to find. */
export async function patchStoredProject(projectId: string, patch: Partial<Project>): Promise<void> {
  let isKnown = false
  const written = await documentPorts.updateProject(projectId, async (stored) => {
    isKnown = !hasOutsideEdits(stored)
    return patch
  })
  if (isKnown) rememberRecord(written)
}
