/*
 * Moves a project between a request and the editor's stores. Loading reads the document, registers
 * media, mattes, fonts and presets, and only then fills the stores, so these are in place when the
 * timeline arrives. The way back serializes what the stores hold at that moment into a project for
 * storage. Font files that can't be used don't stop the load but end up as a warning.
 */
import { normalizeSavedPresets, setWorkspacePresetSource } from '@/animation/presets/saved-presets'
import { decodeBase64 } from '@/base/base64'
import { CurrentProjectStore, requireProject } from '@/document/core/project-store'
import { loadProjectIntoStores } from '@/document/load/load-project'
import { loadProjectDocument } from '@/document/load/read-project'
import { assembleProjectDocument } from '@/document/load/save-timeline'
import { projectStorageForm, serializeTimeline } from '@/document/load/storage-form'
import type { ImportedFontRecord, Project, StoredTimeline, TimelineRepair } from '@/document/records'
import { receiveMattes } from '@/media/frames/stored-mattes'
import { registerHarnessMedia } from '@/storage/library/harness-media'
import { setServedMediaUrl } from '@/storage/library/media-urls'
import { registerProjectFontFaces } from '@/text/fonts/project-faces'
import type { FontFile, MediaEntry, ProjectInput, RenderWarning } from '../records'
import { blameRequest } from './request-error'

/** A request's document as the editor's stores hold it. */
export interface LoadedProject {
  project: Project & { timeline: StoredTimeline }
  repairs: TimelineRepair[]
  fonts: EmbeddedFonts
}

export interface EmbeddedFonts {
  warnings: RenderWarning[]
  /** Families without a single usable file. */
  missingFamilies: ReadonlySet<string>
}

/** Opens the document of a request as the editor would, with its media, fonts and saved presets. */
export async function loadHarnessProject(input: ProjectInput): Promise<LoadedProject> {
  const { project: loaded, warnings: repairs } = blameRequest(() => loadProjectDocument(input.project))
  registerMedia(input.media ?? [], loaded)
  receiveMattes(new Map(Object.entries(input.subjectMattes ?? {})))
  const fonts = await loadEmbeddedFontFiles(loaded.fonts, input.fontFiles)
  // Only presets with a relative capture are offered. The source is a function over this fixed
  // list, so a later load replaces the whole list.
  const presets = normalizeSavedPresets(input.savedPresets)
    .filter(({ entry }) => entry.capture === 'relative')
    .map((entry) => ({ entry, scope: 'workspace' }))
  setWorkspacePresetSource(() => presets)
  await loadProjectIntoStores(loaded)
  // Taken from the store and not from loaded, so the caller sees the project as the stores keep
  // it.
  const project = CurrentProjectStore.getState().currentProject as LoadedProject['project']
  return { project, repairs, fonts }
}

/** The document with what the stores hold now. */
export function editedProject(project: Project): Project {
  return projectStorageForm({ ...project, timeline: serializeTimeline(assembleProjectDocument()) })
}

/** The same with the metadata, which a tool may have changed, too. */
export function changedProject(): Project {
  return editedProject(requireProject())
}

export function registerMedia(media: readonly MediaEntry[], project?: Project): void {
  // Entries without metadata are left out of the registration, but the loop below still gives them
  // a URL.
  const known = media.flatMap(({ mediaId, url, metadata }) => (metadata ? { mediaId, url, metadata } : []))
  registerHarnessMedia(known, project)
  for (const { mediaId, url } of media) setServedMediaUrl(mediaId, url)
}

/** Brings in the files that came with the request. Text in the other fonts paints with a fallback face. */
export async function loadEmbeddedFontFiles(
  fonts: readonly ImportedFontRecord[] = [],
  fontFiles: readonly FontFile[] = [],
): Promise<EmbeddedFonts> {
  // Files are matched to font records by their sha256 and not by name. The url is decoded as
  // base64, so it has to carry the bytes itself. A record without a file yields null.
  const urls = new Map(fontFiles.map(({ sha256, url }) => [sha256, url]))
  const failed = new Set<ImportedFontRecord>()
  await registerProjectFontFaces(
    fonts,
    async ({ sha256 }) => {
      const url = urls.get(sha256)
      return url === undefined ? null : decodeBase64(url)
    },
    (font) => failed.add(font),
  )
  if (failed.size === 0) return { warnings: [], missingFamilies: new Set() }
  // A family counts as loaded once one of its files works. If its regular file loads and its bold
  // one fails, the warning names the bold file, but missingFamilies stays empty.
  const loaded = new Set(fonts.filter((font) => !failed.has(font)).map(({ family }) => family))
  const missing = Array.from(failed, ({ sha256, family, fileName }) => ({ sha256, family, fileName }))
  const names = missing.map(({ fileName }) => fileName).join(', ')
  const message = `Embedded font file(s) missing or changed: ${names}. Their text paints with a fallback face. Keep the files in the project's fonts/ folder.`
  return {
    warnings: [{ code: 'FONT_MISSING', message, details: { fonts: missing } }],
    missingFamilies: new Set(missing.map(({ family }) => family).filter((family) => !loaded.has(family))),
  }
}
