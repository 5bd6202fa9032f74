/*
 * Pastes copied clips and brings what they use from the project they were copied in. Scenes of
 * foreign graphics and their reference assets come first, and the paste runs only when they have
 * all arrived and nothing was edited meanwhile. Other media and the fonts follow the paste, and a
 * failure there is only logged. The waiting work runs under a project guard, which is asked again
 * after waits, before their results are used.
 */
import type { EditGuard } from '@/base/abort-guard'
import { createLogger } from '@/base/logger'
import { notices } from '@/base/notices'
import { newReason, TextError } from '@/base/text-error'
import { translate } from '@/base/translate'
import { ItemsStore } from '@/document/core/items-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { timelineMediaIds } from '@/document/load/storage-form'
import type { GraphicItem } from '@/document/records'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { createProjectGuard } from '@/storage/library/project-guard'
import { type CopiedClips, openProjectId } from './copied-clips'

const log = createLogger('ForeignClips')

/** Graphics of another project bring their scenes first; without these nothing is pasted. */
export async function pasteGraphicClipboard(
  clipboard: CopiedClips,
  readClipboard: () => unknown,
  paste: (clipboard: CopiedClips) => void,
): Promise<void> {
  const projectId = openProjectId()
  // Each scene's own project decides, inside compositions too. When none is foreign, the paste
  // runs before the first await and is done when the caller gets its promise.
  if (!graphicsOf(clipboard).some(({ scene }) => scene.projectId !== projectId)) {
    paste(clipboard)
    if (projectId && clipboard.projectId !== projectId) await bringLibrary(clipboard, projectId)
    return
  }
  if (!projectId) {
    notices.error(translate('timeline.clipboard.noProject'))
    return
  }
  try {
    await whileOpen(projectId, async (projectGuard) => {
      // The state to compare with is taken before the first await, so even an edit made right
      // after the paste command counts.
      const guard = guardEditing(projectGuard, readClipboard)
      const imported = await importClipboardGraphics(clipboard, projectId, guard)
      // No await stands between this check and the paste, so no edit can slip in between them.
      guard.assertCurrent()
      paste(imported)
    })
  } catch (error) {
    log.error('Could not paste graphics of another project', error)
    notices.error(translate('timeline.clipboard.graphicFailed'))
    return
  }
  // Outside the try, because the clips already lie on the timeline and a missing font must not be
  // told as a failed paste.
  await bringLibrary(clipboard, projectId)
}

/** The clipboard with the scenes of its graphics in this project, and their reference assets in its library. */
async function importClipboardGraphics(
  clipboard: CopiedClips,
  projectId: string,
  guard: EditGuard,
): Promise<CopiedClips> {
  const { adoptForeignGraphicScenes, readGraphicSceneRevision } = await import(
    '@/storage/workspace/scene-revisions'
  )
  const imported = { ...clipboard, ...(await adoptForeignGraphicScenes(projectId, clipboard, guard)) }
  const assetIds = new Set<string>()
  // Keyed by revision, so three graphics that share two scenes cause two reads, not three.
  for (const scene of new Map(graphicsOf(imported).map(({ scene }) => [scene.revision, scene])).values()) {
    const { source } = await readGraphicSceneRevision(projectId, scene, guard)
    for (const { assetId } of source.assets) assetIds.add(assetId)
    for (const { reference } of source.storyboard ?? []) if (reference) assetIds.add(reference.assetId)
  }
  // One missing asset fails the whole import, and the throw keeps the caller from pasting.
  for (const assetId of assetIds) {
    if (await addToLibrary(assetId, projectId, guard)) continue
    throw new TextError(newReason('errors.graphicAssetGone'))
  }
  return imported
}

/** What the pasted clips use joins the project: their media its library, and their fonts its own. */
async function bringLibrary(clipboard: CopiedClips, projectId: string): Promise<void> {
  try {
    await whileOpen(projectId, async (guard) => {
      // The answer is ignored: a medium that the workspace lacks is passed over here, while a
      // missing reference asset stops the paste.
      for (const mediaId of timelineMediaIds(clipboard)) await addToLibrary(mediaId, projectId, guard)
      if (clipboard.projectId) await bringFonts(clipboard, clipboard.projectId, projectId, guard)
    })
  } catch (error) {
    log.warn('Could not bring everything that pasted clips use into the project', error)
  }
}

/**
 * The guard is disposed of even when the work throws. The work has to await all that uses the
 * guard, or it would go on with one that is disposed of.
 */
async function whileOpen(projectId: string, run: (guard: EditGuard) => Promise<void>): Promise<void> {
  const { guard, dispose } = createProjectGuard(projectId, new AbortController())
  try {
    await run(guard)
  } finally {
    dispose()
  }
}

/** False when the workspace has no such medium. */
async function addToLibrary(mediaId: string, projectId: string, guard: EditGuard): Promise<boolean> {
  if (MediaLibraryStore.getState().mediaById[mediaId]) return true
  const { mediaLibraryService } = await import('@/storage/library/media-library-service')
  const media = await mediaLibraryService.getMedia(mediaId)
  guard.assertCurrent()
  if (!media) return false
  // The project is written first and the store after it, so a failed write leaves no medium shown
  // that the project lacks.
  await mediaLibraryService.addMediaToProject(projectId, mediaId, guard)
  guard.assertCurrent()
  MediaLibraryStore.getState().prependMediaItem(media)
  return true
}

async function bringFonts(
  clipboard: CopiedClips,
  sourceId: string,
  projectId: string,
  guard: EditGuard,
): Promise<void> {
  const { getProject } = await import('@/storage/workspace/projects')
  const { fonts = [] } = (await getProject(sourceId)) ?? {}
  // Searching the clips as JSON finds a family at any depth. The name is searched with its quotes,
  // so "Sans" does not match a clip that uses "Sans Display".
  const texts = JSON.stringify([clipboard.items, clipboard.compositions])
  const used = fonts.filter(({ family }) => texts.includes(JSON.stringify(family)))
  if (used.length === 0) return
  const { importProjectFonts, readProjectFont } = await import('@/storage/library/project-fonts')
  const files: File[] = []
  for (const font of used) {
    const bytes = await readProjectFont(sourceId, font)
    // A font without readable bytes is left out, and the others still come.
    if (bytes) files.push(new File([bytes as BlobPart], font.fileName))
  }
  guard.assertCurrent()
  await importProjectFonts(files, { projectId, guard })
}

/** Ends also when the person goes on editing, so that nothing is pasted behind their back. */
function guardEditing(guard: EditGuard, readClipboard: () => unknown): EditGuard {
  // Compared by identity, part by part: another open composition, a new copy on the clipboard or a
  // replaced items or tracks array each end the paste.
  const readContext = () => {
    const { items, tracks } = ItemsStore.getState()
    return [CompositionNavigationStore.getState().activeCompositionId, readClipboard(), items, tracks]
  }
  const context = readContext()
  return {
    signal: guard.signal,
    assertCurrent() {
      guard.assertCurrent()
      if (readContext().every((part, at) => part === context[at])) return
      throw new TextError(newReason('errors.pasteChanged'))
    },
  }
}

function graphicsOf({ items, compositions }: CopiedClips): GraphicItem[] {
  const all = [...items, ...compositions.flatMap((composition) => composition.items)]
  return all.filter((item) => item.type === 'graphic')
}
