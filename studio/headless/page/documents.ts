/*
 * Makes, checks and normalises project documents without an editor around them. A check reads the
 * project against the schema, loads it, and compares the records before and after, so that silent
 * losses become issues. A commit runs that check first and gives the storage form only when
 * nothing was found; otherwise it refuses with the issues. normalizeProject does the load and
 * conversion alone and doesn't look for lost records.
 */
import { tellSchemaIssues } from '@quobrix/agent-core/wording/issues'
import { newId } from '@/base/ids'
import { CURRENT_SCHEMA_VERSION } from '@/document/load/migrations'
import { assertProjectNotNewer, loadProjectDocument } from '@/document/load/read-project'
import { projectStorageForm } from '@/document/load/storage-form'
import { type Project, projectRecordSchema, type StoredTimeline } from '@/document/records'
import type { EngineRefusal, NewProject, ProjectInput } from '../records'
import { blameRequest, RequestError } from './request-error'

/** What a strict reading finds; `issues` are faults, `repairs` what a load would mend by itself. */
type ProjectCheck = {
  valid: boolean
  issues: string[]
  /**
   * Repairs don't make a project invalid: `valid` can be true while this list has entries.
   */
  repairs: string[]
}

/** Without a timeline: the first edit makes one. */
export function createProject(settings: NewProject): Project {
  const { id = newId(), name, description = '', width = 1920, height = 1080, fps = 30 } = settings
  const { colorBlending = 'linear', textParentScale = 'scale' } = settings
  const { backgroundColor, motionBlur, colorSpace } = settings
  // One reading of the clock for both times, so a new project has equal creation and update times.
  const now = Date.now()
  // The optional settings are spread in only when truthy, so an empty background colour leaves the
  // field out instead of storing an empty string.
  const project: Project = {
    id,
    name,
    description,
    createdAt: now,
    updatedAt: now,
    duration: 0,
    schemaVersion: CURRENT_SCHEMA_VERSION,
    metadata: {
      width,
      height,
      fps,
      colorBlending,
      textParentScale,
      ...(backgroundColor && { backgroundColor }),
      ...(motionBlur && { motionBlur }),
      ...(colorSpace && { colorSpace }),
    },
  }
  if (!projectRecordSchema.safeParse(project).success)
    throw new RequestError('Created project failed validation')
  return project
}

export function normalizeProject(project: Project): Project {
  return blameRequest(() => {
    // Has to run before the load, which should not be given a document from a newer schema.
    assertProjectNotNewer(project)
    return projectStorageForm(loadProjectDocument(project).project)
  })
}

export async function checkProject({ project }: ProjectInput): Promise<ProjectCheck> {
  const { success, error } = projectRecordSchema.safeParse(project)
  // A project that doesn't fit the schema is answered here, so the load below works only on
  // documents of the right shape.
  if (!success) {
    const told = tellSchemaIssues(error.issues, { schema: projectRecordSchema, input: project })
    return { valid: false, issues: told.map(({ message }) => message), repairs: [] }
  }
  try {
    assertProjectNotNewer(project)
    const { project: loaded, warnings } = loadProjectDocument(project)
    // Loading leaves the stored project as the thing to compare with: what it lists and the loaded
    // timeline lacks was lost.
    const issues = lostRecords(project.timeline, loaded.timeline)
    return { valid: issues.length === 0, issues, repairs: warnings.map(({ message }) => message) }
  } catch (failure) {
    // A failed load or a newer version counts as an issue, so the caller gets an answer and not an
    // exception.
    return { valid: false, issues: [(failure as Error).message], repairs: [] }
  }
}

/** The document as it is to be written, unless something of it would get lost. */
export async function commitProject(input: ProjectInput): Promise<{ project: Project } | EngineRefusal> {
  const { valid, issues } = await checkProject(input)
  // The check keeps only its findings, so the project is loaded once more to get its storage form.
  if (valid) return { project: normalizeProject(input.project) }
  return { ok: false, code: 'invalid_project', message: 'The project is not valid.', issues }
}

/** A load leaves out what it can't read. */
function lostRecords(stored: StoredTimeline | undefined, loaded: StoredTimeline): string[] {
  const lists = ['items', 'transitions', 'compositions', 'shaders'] as const
  return lists.flatMap((list) => {
    // The ids are typed as unknown because a stored record may be unreadable, even lacking an id.
    const records = (stored?.[list] ?? []) as { id?: unknown }[]
    const kept = new Set<unknown>(loaded[list]?.map(({ id }) => id))
    // With “a” and “b” stored and only “a” loaded, this is 2 − 1 = 1, and “b” is named in the
    // message.
    const lost = records.length - kept.size
    // A load may also add records; a list that grew has lost nothing by this count.
    if (lost <= 0) return []
    const ids = records.map((record) => record?.id).filter((id) => !kept.has(id))
    return [`timeline.${list}: ${lost} can't be read, so a load leaves them out (${ids.join(', ')}).`]
  })
}
