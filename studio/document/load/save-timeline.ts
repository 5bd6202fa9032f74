import { messageOf } from '@quobrix/agent-core/message-of'
import type { EditGuard } from '@/base/abort-guard'
import { createLogger, type TimedEvent } from '@/base/logger'
import { mapTuple } from '@/base/map-tuple'
import { notices } from '@/base/notices'
import { type TextKey, translate } from '@/base/translate'
import { allCompositions } from '../compositions/compositions'
import { AssetOrganizationStore, EMPTY_ORGANIZATION } from '../core/asset-organization-store'
import { CompositionNavigationStore, currentTimeline, TopLevelSequencesStore } from '../core/navigation-store'
import { PlanStore } from '../core/plan-store'
import { PlaybackStore } from '../core/playback-store'
import { CurrentProjectStore, requireProject } from '../core/project-store'
import { ShadersStore } from '../core/shaders-store'
import { useTimelineStore } from '../core/timeline-store'
import type { Project, ProjectDocument } from '../records'
import {
  basisOfOutsideEdits,
  hasOutsideEdits,
  inFileTurn,
  isSameFilm,
  knownRecord,
  patchStoredProject,
  rememberRecord,
} from './known-records'
import { getLoadedProjectId } from './loaded-project'
import { CURRENT_SCHEMA_VERSION } from './migrations'
import { mergeOutsideEdits, readContent, type SavedContent, showOutsideEdits } from './outside-edits'
import { documentPorts } from './ports'
import { joinVersions, nextVersion } from './project-versions'
import { assertProjectNotNewer } from './read-project'
import { serializeTimeline } from './storage-form'

interface SaveOptions {
  /** Leaves the cover as it is. */
  skipThumbnail?: boolean
  /** Called before the record is read and before it is written. */
  assertAdmission?(): void
  /** Called by the project store right before it writes. */
  assertCommit?(): void
  /** Makes the project anew when its file is gone or damaged. */
  restoreLost?: boolean
}

interface SaveRequest extends SaveOptions {
  scope: EditGuard
  project: Project
  document: ProjectDocument
  revision: number
  /** What the document was made from. */
  known: Project | undefined
}

/** px, the longer side. */
const COVER_SIZE = 640
const LONGEST_COVER_MS = 20_000

const log = createLogger('TimelineSave')

/** One chain for all projects: saves never overlap. */
let lastSave: Promise<void> = Promise.resolve()
const pendingSaves = new Map<string, Promise<void>>()
/** Of the latest save; an earlier one is of no use any more. */
let cover = new AbortController()
/** The open project has changed since its cover was drawn. */
let isCoverBehind = false
/** Of another program, which lies in a project of its own by now. */
let keptVersion: Project | undefined

/** Saves the open timeline; its cover follows. After a failure the document stays dirty. */
export async function saveTimeline(projectId: string, options: SaveOptions = {}): Promise<void> {
  await queueTimelineSave(prepareTimelineSave(projectId, options))
}

/**
 * Writes the document of a project that is or was open. What another program did to the project meanwhile stays, and
 * comes into the editor; where both changed the same, the other version is kept as a project of its own. So is an older
 * copy that took the place of the file.
 */
export async function writeDocument(
  project: Project,
  document: ProjectDocument,
  { assertAdmission, assertCommit, restoreLost }: SaveOptions = {},
): Promise<Project> {
  const own: SavedContent = { timeline: serializeTimeline(document), metadata: project.metadata }
  let saved = own
  let outside: Project | undefined
  const merge = async (stored: Project): Promise<SavedContent> => {
    outside = undefined
    if (!hasOutsideEdits(stored)) return own
    const basis = basisOfOutsideEdits(stored)
    if (!basis) {
      await keepOtherVersion(stored, ['project.olderCopy', 'project.olderCopyKept'])
      return own
    }
    outside = stored
    const { value, hasConflict } = mergeOutsideEdits(own, stored, basis)
    if (hasConflict) await keepOtherVersion(stored, ['project.changedTwice', 'project.otherVersionKept'])
    return value
  }
  const change = async (stored: Project): Promise<Partial<Project>> => {
    assertProjectNotNewer(stored)
    saved = await merge(stored)
    assertAdmission?.()
    const versions = joinVersions(stored, knownRecord(stored.id) ?? stored)
    return { ...saved, versions, schemaVersion: CURRENT_SCHEMA_VERSION }
  }
  const options = { assertCurrent: assertCommit }
  const write = async () => {
    const written = restoreLost
      ? await documentPorts.restoreProject(
          {
            ...project,
            ...own,
            ...nextVersion(knownRecord(project.id) ?? project),
            schemaVersion: CURRENT_SCHEMA_VERSION,
          },
          options,
        )
      : await documentPorts.updateProject(project.id, change, options)
    if (outside) rememberRecord(outside) // its writer goes on from there
    rememberRecord(written)
    return written
  }
  const written = await inFileTurn(write)
  if (saved !== own && isLoaded(project.id)) {
    showOutsideEdits(own, currentContent(), saved)
    void documentPorts.reloadMedia()
  }
  return written
}

/**
 * Takes over what another program did to the open project while it has no changes of its own; the next save does it
 * otherwise, and where the other one began with an earlier version. Answers whether there was anything.
 */
export async function takeOutsideEdits(projectId: string): Promise<boolean> {
  const isFree = () =>
    isLoaded(projectId) && !useTimelineStore.getState().isDirty && !pendingSaves.has(projectId)
  if (!isFree()) return false
  const scope = documentPorts.currentWorkspaceScope()
  const known = knownRecord(projectId)
  const stored = await documentPorts.getProject(projectId).catch((error) => {
    scope.assertCurrent()
    // The work is nowhere but here then, and whoever leaves has to hear of it.
    if (isFree()) useTimelineStore.getState().markDirty()
    throw error
  })
  await inFileTurn(async () => {}) // what this page wrote before is remembered by then
  scope.assertCurrent()
  // A save may have come and gone meanwhile: what was read is then older than the editor.
  if (!stored || !isFree() || knownRecord(projectId) !== known || !hasOutsideEdits(stored)) return false
  assertProjectNotNewer(stored)
  if (basisOfOutsideEdits(stored) !== known) {
    useTimelineStore.getState().markDirty()
    return true
  }
  const own = currentContent()
  showOutsideEdits(own, own, readContent(stored))
  rememberRecord(stored)
  void documentPorts.reloadMedia()
  return true
}

/** The open project at this instant, wherever its main timeline is held. */
export function assembleProjectDocument(): ProjectDocument {
  const { activeCompositionId } = CompositionNavigationStore.getState()
  const projectId = CurrentProjectStore.getState().currentProject?.id ?? null
  const root = currentTimeline(null)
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
  cover.abort()
  isCoverBehind = false
}

/** Draws the cover where the film has changed since, or has none yet. The picture on the screen is taken at once. */
export async function catchUpCover(projectId: string): Promise<void> {
  const written = knownRecord(projectId)
  const isBehind = isCoverBehind || useTimelineStore.getState().isDirty
  if (!written || !isLoaded(projectId) || (written.thumbnailId && !isBehind)) return
  await renewCover(prepareTimelineSave(projectId, {}), written, log.startEvent('catchUpCover'))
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
    known: knownRecord(projectId),
  }
}

function queueTimelineSave(request: SaveRequest): Promise<void> {
  const { project } = request
  const save = lastSave.then(() => saveRequest(request))
  const settled = save
    .catch(() => {})
    .then(() => {
      if (pendingSaves.get(project.id) === settled) pendingSaves.delete(project.id)
    })
  lastSave = settled
  pendingSaves.set(project.id, settled)
  return save
}

async function saveRequest(prepared: SaveRequest): Promise<void> {
  // The save before may have brought in edits of others, which this document lacks.
  const isOutdated = prepared.known !== knownRecord(prepared.project.id) && isLoaded(prepared.project.id)
  const request = isOutdated ? prepareTimelineSave(prepared.project.id, prepared) : prepared
  const { scope, project, document } = request
  const { items, tracks, transitions, keyframes } = document.rootTimeline
  const { fps, width, height } = project.metadata
  const event = log.startEvent('saveTimeline')
  event.merge({
    projectId: project.id,
    itemCount: items.length,
    trackCount: tracks.length,
    transitionCount: transitions.length,
    keyframeCount: keyframes.length,
    currentFrame: document.currentFrame,
    fps,
    width,
    height,
  })
  try {
    scope.assertCurrent()
    request.assertAdmission?.()
    const written = await writeDocument(project, document, request)
    scope.assertCurrent()
    if (isCurrent(request)) useTimelineStore.getState().markClean()
    void renewCover(request, written, event)
  } catch (error) {
    event.failure(error)
    throw error
  }
}

/** Beside the saves, so that no picture keeps one waiting. A failing cover never fails the save. */
async function renewCover(request: SaveRequest, written: Project, event: TimedEvent): Promise<void> {
  const { project, document, scope, skipThumbnail } = request
  const { updatedAt } = written
  const isInSession = () => !scope.signal.aborted && !documentPorts.isSessionClosing()
  if (isCurrent(request)) isCoverBehind = true
  if (skipThumbnail || document.rootTimeline.items.length === 0 || !isInSession() || !isCurrent(request)) {
    event.success({ updatedAt })
    return
  }
  cover.abort()
  cover = new AbortController()
  const signal = AbortSignal.any([cover.signal, scope.signal, AbortSignal.timeout(LONGEST_COVER_MS)])
  try {
    const { width, height } = project.metadata
    const scale = Math.min(1, COVER_SIZE / Math.max(width, height))
    const size = mapTuple([width, height], (side) => Math.max(1, Math.round(side * scale)))
    const picture = await documentPorts.drawCover(document, ...size, signal)
    if (!picture || !isInSession()) {
      event.success({ updatedAt })
      return
    }
    // It shows this film, whatever is open by now.
    const thumbnailId = await documentPorts.saveProjectCover(project.id, picture, scope)
    if (isInSession() && written.thumbnailId !== thumbnailId) {
      await patchStoredProject(project.id, { thumbnailId })
    }
    if (isCurrent(request)) isCoverBehind = false
    event.success({ updatedAt, thumbnailId })
  } catch (error) {
    event.success({ updatedAt, thumbnailError: messageOf(error) })
  }
}

/** Once, however often it comes or the save has to begin again. */
async function keepOtherVersion(
  stored: Project,
  [reason, outcome]: readonly [TextKey, TextKey],
): Promise<void> {
  if (keptVersion?.id === stored.id && isSameFilm(keptVersion, stored)) return
  const name = translate('project.otherVersion', {
    name: stored.name,
  })
  await documentPorts.copyProjectRecord(stored, name)
  keptVersion = stored
  notices.warning(translate(reason), {
    description: translate(outcome, { name }),
  })
}

function currentContent(): SavedContent {
  const { metadata } = requireProject()
  return { timeline: serializeTimeline(assembleProjectDocument()), metadata }
}

function isLoaded(projectId: string): boolean {
  return (
    getLoadedProjectId() === projectId &&
    CurrentProjectStore.getState().currentProject?.id === projectId &&
    !useTimelineStore.getState().isTimelineLoading
  )
}

/** The same project is open, and nothing changed since the request. */
function isCurrent({ project, revision }: SaveRequest): boolean {
  return getLoadedProjectId() === project.id && useTimelineStore.getState().revision === revision
}
