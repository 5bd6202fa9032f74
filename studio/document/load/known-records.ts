import { isSameData } from '@quobrix/agent-core/plain-data'
import { createTurns } from '@/base/turns'
import type { Project } from '../records'
import { documentPorts } from './ports'
import { findBasis, isMadeFrom } from './project-versions'

const MAX_PROJECTS = 8
/** Another computer may have begun with an earlier one. */
const MAX_RECORDS = 8

/** The page's own writes: one that is not remembered yet would pass for the work of another program. */
export const inFileTurn = createTurns()

/** The records of each project as this page read or wrote them, the latest first; the latest project last. */
const knownRecords = new Map<string, Project[]>()

export function knownRecord(projectId: string): Project | undefined {
  return knownRecords.get(projectId)?.[0]
}

export function rememberRecord(record: Project): void {
  const earlier = knownRecords.get(record.id)?.filter((known) => known !== record) ?? []
  knownRecords.delete(record.id)
  knownRecords.set(record.id, [record, ...earlier].slice(0, MAX_RECORDS))
  const [oldest] = knownRecords.keys()
  if (knownRecords.size > MAX_PROJECTS && oldest) knownRecords.delete(oldest)
}

/** What this page knew of the project when another program began to change it; nothing for an older copy. */
export function basisOfOutsideEdits(stored: Project): Project | undefined {
  const basis = findBasis(stored, knownRecords.get(stored.id) ?? [stored])
  if (!basis || basis === knownRecord(stored.id)) return basis
  return isMadeFrom(basis, stored) && isSameFilm(basis, stored) ? undefined : basis
}

/** Whether another program has changed the film since this page read or wrote it. */
export function hasOutsideEdits(stored: Project): boolean {
  const known = knownRecord(stored.id)
  if (!known || known === stored) return false
  return !isSameFilm(known, stored)
}

export function isSameFilm(a: Project, b: Project): boolean {
  return isSameData(a.timeline, b.timeline) && isSameData(a.metadata, b.metadata)
}

/** Writes fields beside the timeline; edits of other programs stay for the next save to find. */
export async function patchStoredProject(projectId: string, patch: Partial<Project>): Promise<void> {
  await inFileTurn(async () => {
    let isKnown = false
    const written = await documentPorts.updateProject(projectId, async (stored) => {
      isKnown = !hasOutsideEdits(stored)
      return patch
    })
    if (isKnown) rememberRecord(written)
  })
}
