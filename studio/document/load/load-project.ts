/*
 * Brings a stored project into the editor's stores. A record is first checked, migrated and mended
 * without touching the stores, and then `openProject` swaps everything over in one synchronous
 * run, so no other code sees a half-filled editor. `loadTimeline` adds the waiting: for the
 * pending save, for the load before, and for checks after each wait that project and session are
 * still the same. `latestLoad` lets equal requests share one promise and decides who may clear the
 * loading flag. Whatever was mended leaves the timeline dirty.
 */
import { yieldToBrowserEventLoop } from '@quobrix/agent-core/event-loop'
import { createLogger } from '@/base/logger'
import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { addLinkedAudioLanes, linkedGroupMembers } from '../core/linked-clips'
import { releaseLiveEdits } from '../core/live-edits'
import { PlanStore } from '../core/plan-store'
import { PlaybackStore } from '../core/playback-store'
import { CurrentProjectStore } from '../core/project-store'
import { SelectionStore } from '../core/selection-store'
import { useTimelineStore } from '../core/timeline-store'
import { repairTransitionsAfterEdit } from '../core/transition-repair'
import type { ItemType, Project, StoredTimeline, TimelineItem, TimelineRepair, Track } from '../records'
import { openStoredTimeline } from './fill-stores'
import { keepHistory, recallHistory } from './kept-history'
import { hasOutsideEdits, knownRecord, rememberRecord } from './known-records'
import { getLoadedProjectId, setLoadedProjectId } from './loaded-project'
import { CURRENT_SCHEMA_VERSION, storedSchemaVersion } from './migrations'
import { documentPorts, type ProjectMedia } from './ports'
import { assertProjectNotNewer, loadProjectDocument } from './read-project'
import { restoreReplacementSound } from './replacement-sound'
import { abortCovers, pendingSaveOf } from './save-timeline'
import { changeTimelines } from './stored-timelines'

export interface MissingMedia {
  itemId: string
  mediaId: string
  itemType: ItemType
  fileName: string
  trackId: string
}

/**
 * Everything that `openProject` needs, worked out beforehand so that it never has to wait.
 */
interface ReadyProject {
  project: Project
  /** The stored record is behind: the next save brings it up. */
  isChanged: boolean
  repairs: TimelineRepair[]
  /** Clips whose replacement sound is not in the library. */
  lostSound: string[]
}

interface RunningLoad {
  projectId: string
  session: AbortSignal
  /**
   * Compared by identity: a replaced record with the same id starts a new load.
   */
  opened: Project | null
  done: Promise<void>
}

/**
 * Matches "A2" and "a2" but not "Audio 2"; the group holds the number.
 */
const NUMBERED_AUDIO_TRACK = /^A(\d+)$/i

const log = createLogger('TimelineLoad')

let latestLoad: RunningLoad | null = null

/**
 * Opens the timeline of the open project. Waits for the project's pending save and for the load before; rejects with
 * an `AbortError` when project or session change meanwhile.
 */
export function loadTimeline(projectId: string): Promise<void> {
  // An `async` function would wrap the result in a new promise at each call, and callers could no
  // longer be handed the same one. The synchronous throws of `startLoad` are therefore turned into
  // rejections by hand.
  try {
    return startLoad(projectId)
  } catch (error) {
    return Promise.reject(error)
  }
}

/** Fills the stores as opening the project in the editor does. */
export async function loadProjectIntoStores(record: Project): Promise<void> {
  // Rejects before any store is touched if the record is too new.
  const ready = await readyProject(record)
  // Set first, so `openProject` finds equal metadata and need not update the project.
  CurrentProjectStore.setState({ currentProject: ready.project })
  openProject(ready, false)
}

/** One entry for the linked clips of a medium that the project's library lacks. */
export async function findMissingMedia(
  items: readonly TimelineItem[],
  projectId: string,
): Promise<MissingMedia[]> {
  const library = new Set((await documentPorts.getMediaForProject(projectId)).map(({ id }) => id))
  const reported = new Set<string>()
  return items.flatMap((item): MissingMedia[] => {
    const { mediaId } = item
    if (!mediaId || library.has(mediaId) || reported.has(item.id) || isWording(item)) return []
    // Members with another medium stay out and get their own entry if that one is missing too.
    const group = linkedGroupMembers(items, item.id).filter((member) => member.mediaId === mediaId)
    for (const member of group) reported.add(member.id)
    // For a linked picture and sound the picture is named, whichever comes first in the list.
    const shown = group.find((member) => member.type !== 'audio') ?? item
    const { id: itemId, type: itemType, trackId } = shown
    return [{ itemId, mediaId, itemType, fileName: shown.label || 'Unknown', trackId }]
  })
}

function startLoad(projectId: string): Promise<void> {
  const scope = documentPorts.currentWorkspaceScope()
  const { currentProject: opened } = CurrentProjectStore.getState()
  const assertCurrent = () => {
    // Compares with the record captured at the start, so closing and reopening the same project
    // with a new record also ends this load.
    const isOpen = opened?.id === projectId && CurrentProjectStore.getState().currentProject === opened
    if (!isOpen || documentPorts.isSessionClosing() || scope.signal.aborted) {
      throw new DOMException('Project or session changed while loading', 'AbortError')
    }
    scope.assertCurrent()
  }
  assertCurrent()
  const previous = latestLoad
  const isSame = previous?.projectId === projectId && previous.opened === opened
  if (isSame && previous.session === scope.signal) return previous.done

  useTimelineStore.getState().setTimelineLoading(true)
  abortCovers()
  const done = runLoad(projectId, previous?.done, assertCurrent).finally(() => {
    // A newer load may have taken over; then the flag is its to clear, and clearing it here would
    // show the timeline as ready too early.
    if (latestLoad?.done !== done) return
    latestLoad = null
    useTimelineStore.getState().setTimelineLoading(false)
  })
  latestLoad = { projectId, session: scope.signal, opened, done }
  return done
}

async function runLoad(
  projectId: string,
  previous: Promise<void> | undefined,
  assertCurrent: () => void,
): Promise<void> {
  // Reading before the save has landed would bring back the state without the last edits.
  await pendingSaveOf(projectId)
  // The failure of the load before has reached its own caller and must not stop this one.
  await previous?.catch(() => {})
  assertCurrent()
  const record = await documentPorts.getProject(projectId)
  assertCurrent()
  if (!record) throw new Error(`Project not found: ${projectId}`)
  const ready = await readyProject(record)
  // The list of assets may just be drawing what the library has read.
  await yieldToBrowserEventLoop()
  assertCurrent()
  // Has to be asked before `rememberRecord`, after which this record is the known one. False on a
  // first opening, when nothing is known yet.
  const isAsLeft = knownRecord(projectId) !== undefined && !hasOutsideEdits(record)
  rememberRecord(record)
  openProject(ready, isAsLeft)
  // It is being drawn, and whoever waited for it would hold the page with it.
  await yieldToBrowserEventLoop()
}

async function readyProject(record: Project): Promise<ReadyProject> {
  // Comes before the migration, which must not run on a format from the future.
  assertProjectNotNewer(record)
  const { project: loaded, warnings: repairs } = loadProjectDocument(record)
  const isMended = storedSchemaVersion(record) < CURRENT_SCHEMA_VERSION || repairs.length > 0
  const media = await libraryOf(record.id)
  if (!media) return { project: loaded, isChanged: isMended, repairs, lostSound: [] }
  const { project: sounding, repaired } = repairStoredTracks(loaded, media)
  // Works on the project that already has its linked sound clips, so the result carries both
  // repairs.
  const { project, lost: lostSound } = await restoreReplacementSound(sounding, media)
  return { project, isChanged: isMended || repaired || lostSound.length > 0, repairs, lostSound }
}

/** Null when it cannot be read: then nothing that hangs on it is touched. */
async function libraryOf(projectId: string): Promise<ProjectMedia[] | null> {
  try {
    return await documentPorts.getMediaForProject(projectId)
  } catch (error) {
    log.warn(`The media of project ${projectId} could not be read`, error)
    return null
  }
}

function openProject({ project, isChanged, repairs, lostSound }: ReadyProject, isAsLeft: boolean): void {
  const { timeline, metadata, schemaVersion } = project
  const leftId = getLoadedProjectId()
  // The steps of the project being left have to be put aside while the stores still hold them.
  if (leftId) keepHistory(leftId)
  releaseLiveEdits()
  PlaybackStore.getState().pause()
  PlaybackStore.getState().setPreviewFrame(null)
  SelectionStore.getState().clearSelection()
  const { currentProject, updateProject } = CurrentProjectStore.getState()
  if (JSON.stringify(currentProject?.metadata) !== JSON.stringify(metadata)) {
    updateProject({ metadata, schemaVersion })
  }
  openStoredTimeline(timeline!, metadata.fps)
  // Repairs within compositions are left out, since the stores have just been filled with the main
  // timeline.
  const movedIds = repairs.flatMap((repair) => (repair.compositionId ? [] : repair.itemIds))
  if (movedIds.length > 0) repairTransitionsAfterEdit(movedIds)
  // Steps are only recalled when the record is as it was left and needed no mending; otherwise
  // they would not fit the clips.
  recallHistory(project.id, isAsLeft && !isChanged)
  setLoadedProjectId(project.id)
  // Comes after the stores are filled and repaired, so the flag tells about the record and not
  // about the filling.
  if (isChanged) useTimelineStore.getState().markDirty()
  else useTimelineStore.getState().markClean()
  tellRepairs([
    ...repairs.map(({ message }) => message),
    ...lostSound.map((id) => `The replacement sound of "${id}" is not in the library; it was removed`),
  ])
}

function tellRepairs(repairs: readonly string[]): void {
  if (repairs.length > 0) {
    log.warn('The project was repaired while it opened', repairs)
    const title = translate('project.repaired')
    // The notice shows the first three messages; the log has them all.
    notices.warning(title, { description: repairs.slice(0, 3).join('\n') })
  }
  if (PlanStore.getState().unreadable === undefined) return
  notices.warning(translate('project.planUnreadable'), {
    description: translate('project.planKept'),
  })
}

/** Captions and texts name the medium that they tell of, but play none. */
function isWording({ type }: TimelineItem): boolean {
  return type === 'subtitle' || type === 'text'
}

/** Gives videos that sound their linked clips, and drops empty audio tracks below the last one in use. */
function repairStoredTracks(
  project: Project,
  media: readonly ProjectMedia[],
): { project: Project; repaired: boolean } {
  let repaired = false
  const videoHasAudioByMediaId = new Map(media.map(({ id, audioCodec }) => [id, Boolean(audioCodec)]))
  // The callback may run for several timelines, and `||=` remembers if one of them changed.
  const withSound = changeTimelines(project, ({ tracks, items, keyframes }) => {
    const { changed, ...lists } = addLinkedAudioLanes({ tracks, items, keyframes, videoHasAudioByMediaId })
    repaired ||= changed
    return changed ? lists : {}
  })
  const { timeline } = withSound
  if (!timeline) return { project, repaired }
  const tracks = withoutSurplusAudioTracks(timeline)
  // Relies on getting the same array back when no track was dropped; a fresh copy each time would
  // mark every project as changed.
  repaired ||= tracks !== timeline.tracks
  return { project: repaired ? { ...withSound, timeline: { ...timeline, tracks } } : project, repaired }
}

function withoutSurplusAudioTracks({ tracks, items }: Pick<StoredTimeline, 'tracks' | 'items'>): Track[] {
  const used = new Set(items.map((item) => item.trackId))
  const numberOf = (track: Track) =>
    track.kind === 'audio' ? Number(NUMBERED_AUDIO_TRACK.exec(track.name)?.[1] ?? 0) : 0
  // With tracks A1 to A3 and clips on A1 alone, `last` is 1 and A2 and A3 go. With clips on A3 it
  // is 3, and even an empty A2 stays. With no numbered audio track in use it is 0 and nothing is
  // dropped.
  const last = Math.max(0, ...tracks.filter((track) => used.has(track.id)).map(numberOf))
  const isSurplus = (track: Track) => last > 0 && numberOf(track) > last && !used.has(track.id)
  return tracks.some(isSurplus) ? tracks.filter((track) => !isSurplus(track)) : tracks
}
