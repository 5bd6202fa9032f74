import { createLogger } from '@/base/logger'
import { createStore } from '@/base/store'
import { newReason, reasonOf, TextError } from '@/base/text-error'
import type { SavedAgentRequest } from '@/conversation/records'
import type { openLaunchAgentSession } from '@/conversation/session/open-session'
import type { Project } from '@/document/records'
import { withEditorTexts } from '@/locales/runtime'
import type { MediaMetadata } from '@/storage/records'
import { getProject } from '@/storage/workspace/projects'
import { forgetProjectTab } from './project-tabs'

export interface EditorProject {
  project: Project
  migration: { storedSchemaVersion: number; currentSchemaVersion: number; requiresUpgrade: boolean }
  /** On their way since before the editor's code was here. */
  media?: Promise<MediaMetadata[]>
}

interface RevealRequest {
  /** The surface that asks, such as `home`. */
  from: string
  /** Without waiting until the person has stopped typing. */
  now: boolean
  onShown?(): void
}

interface EditorStageState {
  /** The project whose editor is made ready behind home. */
  projectId: string | null
  project: EditorProject | null
  request: RevealRequest | null
  isRevealing: boolean
  /** The editor is ready and offered, as the person is busy on home. */
  isOffered: boolean
}

const EMPTY_STAGE: EditorStageState = {
  projectId: null,
  project: null,
  request: null,
  isRevealing: false,
  isOffered: false,
}

const log = createLogger('ProjectLaunch')
let reveal: { promise: Promise<void>; resolve(): void; reject(error: Error): void } | null = null
let editingCore: Promise<void> | null = null

export const EditorStage = createStore<EditorStageState>(() => EMPTY_STAGE)

interface ProjectLaunch {
  projectId: string
  /** Made just now. */
  fresh: boolean
  /** Tells when the project is on disk, and settles when it is as it should open. */
  prepare(onDisk: () => void): Promise<void>
  /** What the agent is to begin with. */
  request: SavedAgentRequest | null
}

/** Builds the editor behind home and shows it when it is ready. */
export async function launchProjectFromHome(launch: ProjectLaunch): Promise<void> {
  const { projectId, fresh, prepare, request } = launch
  endStage(new TextError(newReason('errors.otherProject')))
  EditorStage.setState({ projectId })
  try {
    void loadEditingCore()
    let prepared!: Promise<void>
    const onDisk = new Promise<void>((resolve) => {
      prepared = prepare(resolve)
    })
    await Promise.race([onDisk, prepared])
    const project = await loadEditorProject(projectId)
    if (EditorStage.getState().projectId === projectId) {
      EditorStage.setState({ project })
      if (request) await handOverRequest(request, { projectId, prepared, onDisk, fresh })
      showStagedEditor({ from: 'home', now: !request }).catch(() => {})
    }
    await prepared
  } catch (error) {
    log.warn('The launch could not start', projectId, error)
    if (EditorStage.getState().projectId === projectId) endStage(error as Error)
    if (fresh) forgetProjectTab(projectId)
    throw error
  }
}

/** For a project that is on disk. */
export function openProjectFromHome(projectId: string, fresh: boolean): Promise<void> {
  return launchProjectFromHome({ projectId, fresh, prepare: async (onDisk) => onDisk(), request: null })
}

/** The agent begins while the editor is still being made ready. */
async function handOverRequest(
  request: SavedAgentRequest,
  launch: Parameters<typeof openLaunchAgentSession>[0],
): Promise<void> {
  const [session, { arrangeForRequest }] = await Promise.all([
    withEditorTexts(import('@/conversation/session/open-session')),
    import('../editor/panel-layout'),
  ])
  arrangeForRequest()
  const { restored, conversation } = session.openLaunchAgentSession(launch)
  await restored
  session.restoreAgentRequest(conversation, request)
}

/** Asks for the staged editor; all who ask before it is shown wait for the same moment. */
export function showStagedEditor(options: { from: string; now?: boolean; onShown?(): void }): Promise<void> {
  const { projectId, request, isRevealing } = EditorStage.getState()
  if (!projectId) return Promise.reject(new Error('No editor is staged.'))
  reveal ??= openReveal()
  if (!isRevealing) {
    EditorStage.setState({
      request: {
        from: options.from,
        now: options.now ?? request?.now ?? false,
        onShown: options.onShown ?? request?.onShown,
      },
    })
  }
  return reveal.promise
}

/** Settles when the staged editor is shown, offered or given up: until then whoever asked for it is busy. */
export function stageSettled(): Promise<void> {
  return new Promise((resolve) => {
    let end = () => {}
    const follow = () => {
      const { projectId, isOffered } = EditorStage.getState()
      if (projectId !== null && !isOffered) return
      end()
      resolve()
    }
    end = EditorStage.subscribe(follow)
    follow()
  })
}

/** The staged editor is on the screen, or, with a failure, will never be. */
export function endStage(failure?: Error): void {
  const ended = reveal
  const { request } = EditorStage.getState()
  reveal = null
  EditorStage.setState(EMPTY_STAGE)
  if (failure) ended?.reject(failure)
  else {
    request?.onShown?.()
    ended?.resolve()
  }
}

/** With the editing core, so that the editor can draw the project at once. Rejects for a newer project. */
export async function loadEditorProject(projectId: string): Promise<EditorProject> {
  const [project, { assertProjectNotNewer }, { CURRENT_SCHEMA_VERSION, storedSchemaVersion }] =
    await Promise.all([
      getProject(projectId),
      import('@/document/load/read-project'),
      import('@/document/load/migrations'),
      loadEditingCore(),
    ])
  if (!project) throw new ProjectNotFoundError(projectId)
  try {
    assertProjectNotNewer(project)
  } catch (error) {
    throw new ProjectRefusedError(reasonOf(error))
  }
  const stored = storedSchemaVersion(project)
  return {
    project,
    migration: {
      storedSchemaVersion: stored,
      currentSchemaVersion: CURRENT_SCHEMA_VERSION,
      requiresUpgrade: stored < CURRENT_SCHEMA_VERSION,
    },
  }
}

export class ProjectNotFoundError extends Error {
  override name = 'ProjectNotFoundError'

  constructor(readonly projectId: string) {
    super(`Project not found: ${projectId}`)
  }
}

/** The project is there, but this studio must not open it. */
export class ProjectRefusedError extends TextError {
  override name = 'ProjectRefusedError'
}

/** Everything that the editor works with, joined once; a failed load is tried again. */
export function loadEditingCore(): Promise<void> {
  // What edits need starts in a task of its own: in one with the rest it would hold the page.
  editingCore ??= withEditorTexts(Promise.all([import('@/wire'), import('@/wire-edits')]))
    .then(([{ wireStudio }]) => wireStudio())
    .catch((error: unknown) => {
      editingCore = null
      throw error
    })
  return editingCore
}

function openReveal(): NonNullable<typeof reveal> {
  let settle!: Pick<NonNullable<typeof reveal>, 'resolve' | 'reject'>
  const promise = new Promise<void>((resolve, reject) => {
    settle = { resolve, reject }
  })
  return { promise, ...settle }
}
