import type { EditGuard } from '@/base/abort-guard'
import { missingPort } from '@/base/missing-port'
import type { MediaAlphaSettings, Project, ProjectDocument } from '../records'

/** What loading reads of a media record. */
export interface ProjectMedia {
  id: string
  fileName: string
  mimeType: string
  audioCodec?: string
}

interface DocumentPorts {
  getProject(projectId: string): Promise<Project | null>
  /** The change is made from the stored record, which nobody else writes meanwhile. */
  updateProject(
    projectId: string,
    change: (stored: Project) => Promise<Partial<Project>>,
    options?: { assertCurrent?(): void },
  ): Promise<Project>
  /** Writes a project whose file is gone or damaged. */
  restoreProject(project: Project, options?: { assertCurrent?(): void }): Promise<Project>
  /** Makes another project of a record, with all that belongs to it. */
  copyProjectRecord(record: Project, name: string): Promise<Project>
  /** Answers the `thumbnailId` for the record. */
  saveProjectCover(projectId: string, picture: Blob, guard?: EditGuard): Promise<string>
  getMediaForProject(projectId: string): Promise<ProjectMedia[]>
  /** Another program may have brought in new ones. */
  reloadMedia(): Promise<void>
  /** An address that plays in this session; null when the medium cannot be opened. */
  resolveMediaUrl(mediaId: string): Promise<string | null>
  getMediaIdByUrl(url: string): string | undefined
  /** Known to have no sound track. */
  isSilentMedia(mediaId: string): boolean
  currentWorkspaceScope(): EditGuard
  isSessionClosing(): boolean
  /** How each medium's alpha is read, by media id. */
  mediaAlphaSettings: {
    read(): Record<string, MediaAlphaSettings>
    restore(settings: Record<string, MediaAlphaSettings>): void
  }
  drawCover(
    document: ProjectDocument,
    width: number,
    height: number,
    signal: AbortSignal,
  ): Promise<Blob | undefined>
}

const NO_ALPHA_SETTINGS: Record<string, MediaAlphaSettings> = {}
const endlessScope: EditGuard = { signal: new AbortController().signal, assertCurrent: () => {} }

/** What loading, saving and undo need of storage and render; filled at the page's start. */
export const documentPorts: DocumentPorts = {
  getProject: missingPort('getProject'),
  updateProject: missingPort('updateProject'),
  restoreProject: missingPort('restoreProject'),
  copyProjectRecord: missingPort('copyProjectRecord'),
  saveProjectCover: missingPort('saveProjectCover'),
  getMediaForProject: async () => [],
  reloadMedia: async () => {},
  resolveMediaUrl: async () => null,
  getMediaIdByUrl: () => undefined,
  isSilentMedia: () => false,
  currentWorkspaceScope: () => endlessScope,
  isSessionClosing: () => false,
  mediaAlphaSettings: { read: () => NO_ALPHA_SETTINGS, restore: () => {} },
  drawCover: async () => undefined,
}
