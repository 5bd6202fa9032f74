/*
 * Makes a current, valid project of a stored record in a fixed order: stored form, migrations,
 * field checks, then the closing of rounded cuts. Only a record without a usable id is refused
 * here; other damage is replaced by defaults or told in the warnings. A newer record is loaded
 * too, so whoever means to save it has to call assertProjectNotNewer as well.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import { newReason, TextError } from '@/base/text-error'
import type { Project, TimelineRepair } from '../records'
import { fileNameId } from '../values/field-readers'
import { numberOr, textOr } from '../values/stored-fields'
import { CURRENT_SCHEMA_VERSION, runProjectMigrations, storedSchemaVersion } from './migrations'
import { normalizeTimeline } from './normalize-timeline'
import { closeOldCuts } from './old-cuts'
import { normalizeProjectMetadata } from './project-fields'
import { loadStoredProject } from './storage-form'
import { changeTimelines } from './stored-timelines'

/** Of the current version and with valid records, each repair told; changes no store. */
export function loadProjectDocument(record: unknown): {
  project: Project & Required<Pick<Project, 'timeline'>>
  warnings: TimelineRepair[]
} {
  const stored = record as Project
  if (!isRecord(stored) || !fileNameId(stored.id)) throw new Error('This is not a project record.')
  const { project, fromVersion } = runProjectMigrations(loadStoredProject(stored))
  // Filled by normalizeTimeline while it works.
  const warnings: TimelineRepair[] = []
  // A newer record keeps its higher version number instead of passing for a current one.
  const loaded = {
    ...project,
    name: textOr(project.name, project.id),
    description: typeof project.description === 'string' ? project.description : '',
    createdAt: numberOr(project.createdAt, 0),
    updatedAt: numberOr(project.updatedAt, 0),
    duration: numberOr(project.duration, 0),
    schemaVersion: Math.max(fromVersion, CURRENT_SCHEMA_VERSION),
    metadata: normalizeProjectMetadata(project.metadata, fromVersion < CURRENT_SCHEMA_VERSION),
    timeline: normalizeTimeline(project.timeline, warnings),
  }
  // Comes last because it compares neighbouring items, which must be valid by then. It runs for
  // current records too.
  return { project: changeTimelines(loaded, closeOldCuts), warnings }
}

/** Opening a newer project would lose what this version does not know at the next save. */
export function assertProjectNotNewer(record: { schemaVersion?: unknown }): void {
  if (storedSchemaVersion(record) <= CURRENT_SCHEMA_VERSION) return
  throw new TextError(newReason('errors.newerProject'))
}
