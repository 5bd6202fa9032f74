import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join, resolve } from 'node:path'
import type { Project } from '@/document/records'
import { BUILT_PAGES, ROOT } from '../paths'
import type { BrowserContext, MediaEntry, SceneFiles } from '../records'
import type { FileResolver } from './loopback-server'
import { createMediaServer } from './media-server'
import { type NamedFiles, nameFiles } from './named-files'
import { collectMediaIds, type OpenFrameRange } from './project-media'
import { createHarnessServer, ensureHarnessReachable, type HarnessHandle, routedHarness } from './server'
import { readVisionLandmarkFiles, resolveMatteFile } from './vision-results'
import {
  collectGraphicScenes,
  findMedium,
  listMediaIds,
  type MediaUrlOf,
  readGraphicSceneFiles,
  readStoredTranscript,
  readWorkspacePresets,
  resolveMediaFile,
  resolveSceneFile,
} from './workspace'

export interface StartedHarness {
  harnessUrl: string
  mediaUrlOf: MediaUrlOf
  closeServers(): Promise<void>
  /** To be called with the page's context where no server could be started. */
  route?(context: BrowserContext): Promise<void>
}

/** What a call gives the page; a method reads its own fields of it. */
type CallInput = Readonly<Record<string, unknown>>

/** They may use any medium of the library. */
const WHOLE_LIBRARY = new Set(['runScript', 'regenerateRecipe', 'fitMusic', 'placeAudio', 'editorTool'])
const READS_TRANSCRIPTS = new Set(['verifyProject', 'addCaptions', 'cleanSpeech', 'editorTool'])

/** Serves the harness page and the media of a workspace until `closeServers`. */
export async function startHarness({
  workspace,
  files = workspace === undefined ? undefined : nameFiles(filesOf(workspace)),
  devUrl,
  build = false,
  distDir = BUILT_PAGES,
}: {
  workspace?: string
  /** Served in the place of those of the workspace. */
  files?: NamedFiles
  /** A harness page that the development server delivers. */
  devUrl?: string
  /** Builds the pages when they are missing. */
  build?: boolean
  distDir?: string
}): Promise<StartedHarness> {
  if (devUrl !== undefined) {
    await ensureHarnessReachable(devUrl)
    if (!files) return { harnessUrl: devUrl, mediaUrlOf: () => undefined, async closeServers() {} }
    const { url, close } = await createMediaServer(files.find, { allowedOrigin: new URL(devUrl).origin })
    return { harnessUrl: devUrl, mediaUrlOf: (id) => url(files.nameOf(id)), closeServers: close }
  }
  const served = { distDir: resolve(distDir), resolveMedia: files?.find }
  ensureBuilt(served.distDir, build)
  const server = process.env.QUOBRIX_HARNESS === 'routed' ? undefined : await serveWhereAllowed(served)
  const { harnessUrl, mediaUrl, close, route } = server ?? routedHarness(served)
  const mediaUrlOf = (id: string) => mediaUrl(files?.nameOf(id) ?? id)
  return { harnessUrl, mediaUrlOf, closeServers: close, ...(route && { route }) }
}

async function serveWhereAllowed(
  files: Parameters<typeof createHarnessServer>[0],
): Promise<HarnessHandle | undefined> {
  try {
    return await createHarnessServer(files)
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException
    if (code === 'EPERM' || code === 'EACCES') return undefined
    throw error
  }
}

function ensureBuilt(distDir: string, build: boolean): void {
  if (existsSync(join(distDir, 'headless.html'))) return
  if (!build) {
    throw new Error(
      'Harness not built: dist/headless.html is missing. Run npm run build, or pass --build to have it done.',
    )
  }
  // Standard output is for the command's one answer.
  const { status } = spawnSync('npm', ['run', 'build'], {
    cwd: ROOT,
    stdio: ['ignore', 2, 2],
    shell: process.platform === 'win32',
  })
  if (status !== 0) throw new Error('The pages could not be built.')
}

/** An id names a file of a stored scene or matte, else a medium. */
export function filesOf(workspace: string): FileResolver {
  return (id) =>
    resolveSceneFile(workspace, id) ?? resolveMatteFile(workspace, id) ?? resolveMediaFile(workspace, id)
}

function resolveMediaEntries(
  workspace: string,
  ids: readonly string[],
  mediaUrlOf: MediaUrlOf,
): { media: MediaEntry[]; missing: string[]; resolved: number } {
  const media: MediaEntry[] = []
  const missing: string[] = []
  for (const mediaId of ids) {
    const medium = findMedium(workspace, mediaId)
    if (!medium) missing.push(mediaId)
    else media.push({ mediaId, url: mediaUrlOf(mediaId)!, metadata: medium.metadata })
  }
  return { media, missing, resolved: media.length }
}

/** The media that a render of the project needs, or of these frames. */
export function resolveProjectMedia(
  workspace: string,
  project: Project,
  mediaUrlOf: MediaUrlOf,
  range?: OpenFrameRange,
): { media: MediaEntry[]; missing: string[]; mediaResolved: number; mediaTotal: number } {
  const ids = collectMediaIds(project, range)
  const { media, missing, resolved } = resolveMediaEntries(workspace, ids, mediaUrlOf)
  return { media, missing, mediaResolved: resolved, mediaTotal: ids.length }
}

export function resolveProjectScenes(
  workspace: string,
  project: Project,
  mediaUrlOf: MediaUrlOf,
): SceneFiles[] {
  return collectGraphicScenes(project).map((scene) => readGraphicSceneFiles(workspace, scene, mediaUrlOf))
}

/** The media that a method may use; nothing for a call without workspace or project. */
function mediaFor(
  method: string,
  workspace: string | undefined,
  input: CallInput,
  mediaUrlOf: MediaUrlOf,
): MediaEntry[] | undefined {
  const project = projectOf(input)
  if (workspace === undefined || !project) return undefined
  // The library as a whole, else what the project uses and then what its edits place.
  const ids = WHOLE_LIBRARY.has(method)
    ? listMediaIds(workspace)
    : [...new Set([...collectMediaIds(project), ...mediaIdsPlaced(input)])]
  return resolveMediaEntries(workspace, ids, mediaUrlOf).media
}

/** The media of "addClip" operations, each once. */
function mediaIdsPlaced({ ops }: CallInput): string[] {
  const operations = Array.isArray(ops) ? (ops as { op?: unknown; mediaId?: unknown }[]) : []
  const placed = operations.filter((entry) => entry?.op === 'addClip').map(({ mediaId }) => mediaId)
  return [...new Set(placed.filter((id) => typeof id === 'string'))]
}

/** The input of a call with all that the method reads of the workspace. */
export function engineInput(
  method: string,
  workspace: string | undefined,
  input: CallInput,
  mediaUrlOf: MediaUrlOf,
): CallInput {
  if (workspace === undefined) return input
  const project = projectOf(input)
  const media = mediaFor(method, workspace, input, mediaUrlOf)
  const scenes = project ? resolveProjectScenes(workspace, project, mediaUrlOf) : []
  const savedPresets = WHOLE_LIBRARY.has(method) ? readWorkspacePresets(workspace) : undefined
  const mediaIds = media?.map(({ mediaId }) => mediaId) ?? []
  const landmarks = method === 'editorTool' ? readVisionLandmarkFiles(workspace, mediaIds) : []
  return {
    ...input,
    ...(media && { media: READS_TRANSCRIPTS.has(method) ? withTranscripts(workspace, media) : media }),
    ...(landmarks.length > 0 && { landmarks }),
    ...(savedPresets !== undefined && { savedPresets }),
    ...(scenes.length > 0 && { scenes }),
  }
}

function withTranscripts(workspace: string, media: readonly MediaEntry[]): MediaEntry[] {
  return media.map((entry) => {
    const transcript = readStoredTranscript(workspace, entry.mediaId)
    return transcript ? { ...entry, transcript } : entry
  })
}

export function projectOf({ project }: CallInput): Project | undefined {
  return typeof project === 'object' && project !== null ? (project as Project) : undefined
}
