import { yieldToBrowserEventLoop } from '@quobrix/agent-core/event-loop'
import { useEffect, useState } from 'react'
import { releaseMediaCaches } from '@/audio/decode/media-caches'
import { isAbortError } from '@/base/failures'
import { createLogger } from '@/base/logger'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import { translate } from '@/base/translate'
import { PlaybackStore } from '@/document/core/playback-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { loadTimeline } from '@/document/load/load-project'
import { getLoadedProjectId } from '@/document/load/loaded-project'
import { assembleProjectDocument, pendingSaveOf, writeDocument } from '@/document/load/save-timeline'
import type { Project } from '@/document/records'
import { restoreReversedCopies } from '@/media/reverse/restore-copies'
import { PreviewCaptureStore } from '@/render/preview/preview-capture-store'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { readProjectFont } from '@/storage/library/project-fonts'
import { clearThumbnailCache } from '@/storage/library/thumbnail-urls'
import { holdProject, releaseProject } from '@/storage/workspace/project-hold'
import { createBackupProject } from '@/storage/workspace/projects'
import { missingFonts } from '@/text/fonts/loading'
import { registerProjectFontFaces } from '@/text/fonts/project-faces'
import { EffectPresetStore } from '@/ui/panels/presets/effect-preset-store'
import { SavedPresetStore } from '@/ui/panels/presets/saved-preset-store'
import { TransitionPresetStore } from '@/ui/panels/presets/transition-preset-store'
import type { EditorProject } from '../home/project-launch'
import { finishLeftProject, saveLeftProject } from './autosave'
import { saveChanges } from './save-project'

export interface ProjectOpening {
  isOpen: boolean
  /** Why the project could not open. */
  failure: string | null
  retry(): void
}

const log = createLogger('ProjectMedia')

/** Keeps the project open in the stores; the one before is saved as it is left. */
export function useOpenedProject({ project, migration, media }: EditorProject): ProjectOpening {
  const [attempt, setAttempt] = useState(0)
  const [outcome, setOutcome] = useState<{ project: Project; failure: string | null } | null>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt opens the project anew.
  useEffect(() => {
    let isLeft = false
    const settle = (failure: string | null) => !isLeft && setOutcome({ project, failure })
    // The timeline has just been drawn, and what follows an open project would hold the page with it.
    const ahead = attempt === 0 ? media : undefined
    const opening = openProject({ project, migration, media: ahead }).then(yieldToBrowserEventLoop)
    opening.then(
      () => settle(null),
      (error: Error) => !isAbortError(error) && settle(errorText(error, String(error))),
    )
    return () => {
      isLeft = true
      leaveProject()
    }
  }, [project, attempt])

  const isSettled = outcome?.project === project
  return {
    isOpen: isSettled && outcome.failure === null,
    failure: isSettled ? outcome.failure : null,
    retry() {
      setOutcome(null)
      setAttempt((count) => count + 1)
    },
  }
}

async function openProject({ project, migration, media }: EditorProject): Promise<void> {
  CurrentProjectStore.setState({ currentProject: project })
  const library = MediaLibraryStore.getState()
  library.setCurrentProject(project.id)
  await holdProject(project.id)
  releaseUnlessOpen(project.id)
  await finishLeftProject(project.id)
  if (migration.requiresUpgrade) await keepOlderVersion({ project, migration })
  await Promise.all([
    loadTimeline(project.id),
    library.loadMediaItems(media),
    SavedPresetStore.getState().load(),
    EffectPresetStore.getState().load(),
    TransitionPresetStore.getState().load(),
  ])
  void registerFonts(project)
  // The timeline is just being drawn.
  void yieldToBrowserEventLoop().then(restoreReversedCopies)
  if (!migration.requiresUpgrade) return
  useTimelineStore.getState().markDirty()
  // A failure shows in the save state, and autosave tries again.
  await saveChanges().catch(() => {})
}

/** Text shows in another font until its own is there. */
function registerFonts({ id, fonts = [] }: Project): Promise<void> {
  return registerProjectFontFaces(
    fonts,
    (font) => readProjectFont(id, font),
    ({ family }) => {
      notices.warning(errorText(missingFonts([family])))
    },
  )
}

/** The next save writes the project in a form that older studios refuse; the copy stays as it was. */
async function keepOlderVersion({ project, migration }: EditorProject): Promise<void> {
  const { storedSchemaVersion: fromVersion, currentSchemaVersion: toVersion } = migration
  const backupName = translate('projects.backupName', { name: project.name })
  if (project.timeline) await createBackupProject(project.id, { backupName, fromVersion, toVersion })
}

function leaveProject(): void {
  const { currentProject } = CurrentProjectStore.getState()
  let saving = Promise.resolve()
  PlaybackStore.getState().pause()
  // The picture on the screen is none of the next film.
  PreviewCaptureStore.setState({ displayedFrame: null })
  // After a failed opening the stores still hold the project before, which was saved as it was left.
  if (currentProject && getLoadedProjectId() === currentProject.id && useTimelineStore.getState().isDirty) {
    saving = saveLeftProject(currentProject.id, currentProject.name, holdOpenProject(currentProject))
    useTimelineStore.getState().markClean()
  }
  void releaseProjectMedia()
  void registerProjectFontFaces(
    [],
    async () => null,
    () => {},
  )
  MediaLibraryStore.getState().setCurrentProject(null)
  CurrentProjectStore.setState({ currentProject: null })
  if (currentProject) void saving.finally(() => releaseUnlessOpen(currentProject.id))
}

/** It may have been opened again while its last save ran. */
function releaseUnlessOpen(projectId: string): void {
  if (CurrentProjectStore.getState().currentProject?.id !== projectId) releaseProject(projectId)
}

/** Saves the project as it is now, as often as it takes and whatever the editor shows by then. */
function holdOpenProject(project: Project): () => Promise<void> {
  const document = assembleProjectDocument()
  return async () => {
    await pendingSaveOf(project.id)
    await writeDocument(project, document)
  }
}

/** Gives back what the memory holds of the media of the project that the editor leaves. */
async function releaseProjectMedia(): Promise<void> {
  const mediaIds = MediaLibraryStore.getState().mediaItems.map(({ id }) => id)
  if (mediaIds.length === 0) return
  releaseMediaCaches(mediaIds)
  for (const mediaId of mediaIds) clearThumbnailCache(mediaId)
  try {
    const { reverseConformService } = await import('@/media/reverse/reverse-conform-service')
    reverseConformService.releaseUrls(mediaIds)
  } catch (error) {
    log.warn('Could not release a left project’s media', error)
  }
}
