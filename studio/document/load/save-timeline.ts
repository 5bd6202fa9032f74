import type { EditGuard } from '@/base/abort-guard'
import { createLogger, type TimedEvent } from '@/base/logger'
import { allCompositions } from '../compositions/compositions'
import { AssetOrganizationStore, EMPTY_ORGANIZATION } from '../core/asset-organization-store'
import { CompositionNavigationStore, resolveTimeline, TopLevelSequencesStore } from '../core/navigation-store'
import { PlanStore } from '../core/plan-store'
import { PlaybackStore } from '../core/playback-store'
import { CurrentProjectStore } from '../core/project-store'
import { ShadersStore } from '../core/shaders-store'
import { useTimelineStore } from '../core/timeline-store'
import type { Project, ProjectDocument } from '../records'
import { getLoadedProjectId } from './loaded-project'
import { CURRENT_SCHEMA_VERSION } from './migrations'
import { documentPorts } from './ports'
import { assertProjectNotNewer } from './read-project'
import { serializeTimeline } from './storage-form'

interface SaveOptions {
  /** Leaves the cover as it is. */
  skipThumbnail?: boolean
  /** Called before the record is read and before it is written. */
  assertAdmission?(): void
  /** Called by the project store right before it writes. */
  assertCommit?(): void
}

interface SaveRequest extends SaveOptions {
  scope: EditGuard
  project: Project
  document: ProjectDocument
  revision: number
}

/** px, the longer side. */
const COVER_SIZE = 640

const log = createLogger('TimelineSave')

/** One chain for all projects: saves never overlap. */
let lastSave: Promise<void> = Promise.resolve()
const pendingSaves = new Map<string, Promise<void>>()
const covers = new Set<AbortController>()

/** Saves the open timeline, then its cover. After a failure the document stays dirty. */
export async function saveTimeline(projectId: string, options: SaveOptions = {}): Promise<void> {
  await queueTimelineSave(prepareTimelineSave(projectId, options))
}

/** The open project at this instant, wherever its main timeline is held. */
export function assembleProjectDocument(): ProjectDocument {
  const { activeCompositionId } = CompositionNavigationStore.getState()
  const projectId = CurrentProjectStore.getState().currentProject?.id ?? null
  const root = resolveTimeline(null)
  const library = AssetOrganizationStore.getState()
  const isOrganized = library.projectId === projectId && library.organization !== EMPTY_ORGANIZATION
  const planning = PlanStore.getState()
  const hasPlan = planning.projectId === projectId
  return {
    rootTimeline: {
      compositionId: null,
      items: root?.items ?? [],
      tracks: root?.tracks ?? [],
      transitions: root?.transitions ?? [],
      keyframes: root?.keyframes ?? [],
    },
    compositions: allCompositions(),
    shaders: ShadersStore.getState().shaders,
    topLevelSequenceIds: TopLevelSequencesStore.getState().topLevelSequenceIds,
    ...(isOrganized && { assetOrganization: library.organization }),
    ...(hasPlan && planning.plan && { plan: planning.plan }),
    ...(hasPlan && planning.unreadable !== undefined && { unreadablePlan: planning.unreadable }),
    markers: root?.markers ?? [],
    inPoint: root?.inPoint ?? null,
    outPoint: root?.outPoint ?? null,
    currentFrame: root?.currentFrame ?? 0,
    zoomLevel: root?.zoomLevel ?? 1,
    scrollPosition: root?.scrollPosition ?? 0,
    ...(root?.busAudioEq && { busAudioEq: root.busAudioEq }),
    masterBusDb: PlaybackStore.getState().masterBusDb,
    isRootTimelineLive: activeCompositionId === null,
  }
}

/** Settles with the latest save of the project, whatever its outcome. */
export function pendingSaveOf(projectId: string): Promise<void> {
  return pendingSaves.get(projectId) ?? Promise.resolve()
}

/** The saves themselves go on. */
export function abortCovers(): void {
  for (const cover of covers) cover.abort()
}

/** Records are replaced, never changed, so the request holds the document as it is now without a copy. */
function prepareTimelineSave(projectId: string, options: SaveOptions): SaveRequest {
  const { currentProject: project } = CurrentProjectStore.getState()
  const { revision, isTimelineLoading } = useTimelineStore.getState()
  if (!project || project.id !== projectId || getLoadedProjectId() !== projectId || isTimelineLoading) {
    throw new Error('Cannot save a project that is not loaded in this editor')
  }
  return {
    ...options,
    scope: documentPorts.currentWorkspaceScope(),
    project,
    document: assembleProjectDocument(),
    revision,
  }
}

function queueTimelineSave(request: SaveRequest): Promise<void> {
  const { scope, project, skipThumbnail } = request
  const cover = new AbortController()
  const abortCover = () => cover.abort()
  if (skipThumbnail || documentPorts.isSessionClosing() || scope.signal.aborted) abortCover()
  scope.signal.addEventListener('abort', abortCover)
  covers.add(cover)

  const save = lastSave.then(() => writeTimeline(request, cover.signal))
  const settled = save
    .catch(() => {})
    .then(() => {
      scope.signal.removeEventListener('abort', abortCover)
      covers.delete(cover)
      if (pendingSaves.get(project.id) === settled) pendingSaves.delete(project.id)
    })
  lastSave = settled
  pendingSaves.set(project.id, settled)
  return save
}

async function writeTimeline(request: SaveRequest, coverSignal: AbortSignal): Promise<void> {
  const { scope, project, document, assertAdmission, assertCommit } = request
  const { items, tracks, transitions, keyframes } = document.rootTimeline
  const event = log.startEvent('saveTimeline')
  event.merge({
    projectId: project.id,
    itemCount: items.length,
    trackCount: tracks.length,
    transitionCount: transitions.length,
    keyframeCount: keyframes.length,
    currentFrame: document.currentFrame,
  })
  try {
    scope.assertCurrent()
    assertAdmission?.()
    const stored = await documentPorts.getProject(project.id)
    scope.assertCurrent()
    if (!stored) throw new Error(`Project not found: ${project.id}`)
    assertProjectNotNewer(stored)
    const { fps, width, height } = project.metadata
    event.merge({ fps, width, height })
    assertAdmission?.()
    const updatedAt = Date.now()
    const timeline = serializeTimeline(document)
    const { metadata } = project
    await documentPorts.updateProject(
      project.id,
      { timeline, metadata, schemaVersion: CURRENT_SCHEMA_VERSION, updatedAt },
      { assertCurrent: assertCommit },
    )
    scope.assertCurrent()
    if (isCurrent(request)) useTimelineStore.getState().markClean()
    const thumbnailId = await saveCover(request, coverSignal, event)
    scope.assertCurrent()
    event.success({ updatedAt, ...(thumbnailId && { thumbnailId }) })
  } catch (error) {
    event.failure(error)
    throw error
  }
}

/** A failing cover never fails the save. */
async function saveCover(
  request: SaveRequest,
  signal: AbortSignal,
  event: TimedEvent,
): Promise<string | undefined> {
  const { project, document, scope } = request
  const isWanted = () => !signal.aborted && isCurrent(request)
  if (document.rootTimeline.items.length === 0 || !isWanted()) return undefined
  try {
    const { width, height } = project.metadata
    const scale = Math.min(1, COVER_SIZE / Math.max(width, height))
    const picture = await documentPorts.drawCover(
      document,
      Math.max(1, Math.round(width * scale)),
      Math.max(1, Math.round(height * scale)),
    )
    if (!picture || !isWanted()) return undefined
    scope.assertCurrent()
    const thumbnailId = await documentPorts.saveProjectCover(project.id, picture, scope)
    scope.assertCurrent()
    if (!isWanted()) return undefined
    await documentPorts.updateProject(project.id, { thumbnailId })
    return thumbnailId
  } catch (error) {
    event.set('thumbnailError', error instanceof Error ? error.message : String(error))
    return undefined
  }
}

/** The same project is open, and nothing changed since the request. */
function isCurrent({ project, revision }: SaveRequest): boolean {
  return getLoadedProjectId() === project.id && useTimelineStore.getState().revision === revision
}
