import { newId } from '@/base/ids'
import type { Project } from '../records'

/** Two windows or a folder that is kept in step with another computer bring back the latest ones only. */
const MAX_VERSIONS = 100
const NAME_LENGTH = 8

/** For whoever writes a project that was made from `earlier`. */
export function nextVersion(earlier: Project): Required<Pick<Project, 'updatedAt' | 'versions'>> {
  const versions = [newId().slice(0, NAME_LENGTH), ...versionsOf(earlier)].slice(0, MAX_VERSIONS)
  return { updatedAt: Date.now(), versions }
}

/** Of a project that holds what both do, the latest first. */
export function joinVersions(one: Project, other: Project): string[] {
  const lists = [versionsOf(one), versionsOf(other)]
  const pairs = Array.from({ length: MAX_VERSIONS }, (_, at) => lists.flatMap((list) => list[at] ?? []))
  return [...new Set(pairs.flat())]
}

/** True for the same version, too. */
export function isMadeFrom(project: Project, earlier: Project): boolean {
  const [version] = versionsOf(earlier)
  return version !== undefined && versionsOf(project).includes(version)
}

/** The latest of these records that a stored one was made from; none for an older copy or another project. */
export function findBasis(stored: Project, records: readonly Project[]): Project | undefined {
  const [latest] = records
  if (latest?.createdAt !== stored.createdAt) return undefined
  const basis = records.find((record) => isMadeFrom(stored, record))
  if (basis || isMadeFrom(latest, stored)) return basis
  // Other programs write no versions, and a full list may not reach back far enough.
  const isUnknown = !stored.versions || stored.versions.length >= MAX_VERSIONS
  return isUnknown && stored.updatedAt >= latest.updatedAt ? latest : undefined
}

function versionsOf({ updatedAt, versions }: Project): readonly string[] {
  return Array.isArray(versions) && versions.length > 0 ? versions : [`${updatedAt}`]
}
