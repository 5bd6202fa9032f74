import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { basename, dirname, extname, join, resolve } from 'node:path'
import type { GraphicScene } from '@quobrix/agent-core/graphics/records'
import type { GraphicSceneManifest } from '@quobrix/agent-core/graphics/stored-scenes'
import { CONTAINER_FOLDER, WORKSPACE_MARKER } from '@quobrix/desktop-bridge/workspace-markers'
import { firstOf } from '@/base/known-entries'
import type { ImportedFontRecord, Project } from '@/document/records'
import { fontFileName } from '@/storage/library/project-bundle-manifest'
import type { MediaMetadata, TranscriptEnvelope } from '@/storage/records'
import { aiOutputPath, MEDIA_FOLDER, mediaPath, PRESETS_PATH, projectPath } from '@/storage/workspace/paths'
import type { FontFile, MadeFile, SceneFiles } from '../records'
import { assertSinglePathComponent, HttpError, isMissingPath, resolveContained } from './http-security'
import {
  jsonBytes,
  mediaSourceNames,
  sanitizeFileName,
  workspaceFile,
  writeFileWhole,
} from './lifecycle-store'
import { storedTimelines } from './project-media'
import { readSourceLink } from './source-link'

/** A project document as it lies on disk; nobody has checked it. */
export interface ProjectOnDisk {
  project: Project
  projectJsonPath: string
}

/** Where the page fetches a medium or a served file from; nothing where none are served. */
export type MediaUrlOf = (id: string) => string | undefined

export interface SceneKey {
  projectId: string
  revision: string
}

/** Stands for the path of a project that was given as an object. */
export const INLINE_PROJECT = '(inline)'

const MAX_FONT_FILE_BYTES = 32 * 1024 ** 2
const MAX_LISTED_MEDIA = 2000

const SHA256 = /^[0-9a-f]{64}$/
const FONT_PROJECT_ID = /^[A-Za-z0-9][A-Za-z0-9_-]{0,127}$/
const SCENE_PROJECT_ID = /^[a-zA-Z0-9_-]{1,160}$/
const SCENE_FILE = /^scene~([a-zA-Z0-9_-]{1,160})~([0-9a-f]{64}\.(?:bin|html|css|js))$/

/**
 * The library behind a folder that was picked in the studio or that the studio made there, where it lies deeper; any
 * other folder is one itself.
 */
export function findWorkspace(folder: string): string {
  const accounts = [join(folder, CONTAINER_FOLDER), folder]
    .map((container) => join(container, 'accounts'))
    .find((candidate) => existsSync(candidate))
  if (existsSync(join(folder, ...MEDIA_FOLDER)) || accounts === undefined) return folder
  const workspaces = readdirSync(accounts).filter((key) => existsSync(join(accounts, key, WORKSPACE_MARKER)))
  return workspaces.length === 1 ? join(accounts, firstOf(workspaces)) : folder
}

function readProject(file: string): ProjectOnDisk {
  const project = readJsonFile(file)
  if (project === undefined) throw new Error(`Project file not found: ${file}`)
  return { project: project as Project, projectJsonPath: file }
}

export function loadProjectFile(file: string): ProjectOnDisk {
  return readProject(resolve(file))
}

export function loadProjectById(workspace: string, projectId: string): ProjectOnDisk {
  const id = assertSinglePathComponent(projectId, 'project id')
  const file = workspaceFile(workspace, projectPath(id, 'project.json'))
  if (!existsSync(file)) throw new HttpError(404, 'PROJECT_NOT_FOUND', 'Project not found')
  return readProject(file)
}

/** A file when it ends with ".json", else the id of a project in the workspace. */
export function loadProject(workspace: string, idOrFile: string): ProjectOnDisk {
  return idOrFile.endsWith('.json') ? loadProjectFile(idOrFile) : loadProjectById(workspace, idOrFile)
}

export function listMediaIds(workspace: string, limit = MAX_LISTED_MEDIA): string[] {
  const folder = join(workspace, ...MEDIA_FOLDER)
  if (!existsSync(folder)) return []
  return readdirSync(folder, { withFileTypes: true })
    .filter((entry) => entry.isDirectory() && existsSync(join(folder, entry.name, 'metadata.json')))
    .map((entry) => entry.name)
    .slice(0, limit)
}

/** Nothing when the record is missing or damaged. */
function readMediaMetadata(workspace: string, mediaId: string): MediaMetadata | undefined {
  return readRecord(mediaFile(workspace, mediaId, 'metadata.json')) as MediaMetadata | undefined
}

export function resolveMediaFile(workspace: string, mediaId: string): string | undefined {
  return findMedium(workspace, mediaId)?.file
}

/** A medium with its source: the file that its record names, the first that can be one, or the one it is linked to. */
export function findMedium(
  workspace: string,
  mediaId: string,
): { file: string; metadata?: MediaMetadata } | undefined {
  const folder = mediaFile(workspace, mediaId)
  const names = existsSync(folder) ? mediaSourceNames(folder) : []
  const metadata = readMediaMetadata(workspace, mediaId)
  if (names.length === 0) {
    const file = readSourceLink(folder)
    return file ? { file, metadata } : undefined
  }
  const { fileName = '' } = metadata ?? {}
  const name = [fileName, sanitizeFileName(fileName)].find((known) => names.includes(known)) ?? firstOf(names)
  return { file: join(folder, name), metadata }
}

/** Nothing when there is none or it belongs to another medium. */
export function readStoredTranscript(workspace: string, mediaId: string): TranscriptEnvelope | undefined {
  const stored = readRecord(transcriptPath(workspace, mediaId)) as TranscriptEnvelope | undefined
  return stored?.kind === 'transcript' && stored.mediaId === mediaId ? stored : undefined
}

function transcriptPath(workspace: string, mediaId: string): string {
  return workspaceFile(workspace, aiOutputPath(assertSinglePathComponent(mediaId, 'media id'), 'transcript'))
}

export function writeStoredTranscript(workspace: string, envelope: TranscriptEnvelope): string {
  const file = transcriptPath(workspace, envelope.mediaId)
  writeFileWhole(file, jsonBytes(envelope))
  return file
}

/** As stored; animation's rules read them. */
export function readWorkspacePresets(workspace?: string): unknown {
  return workspace === undefined ? undefined : readJsonFile(join(workspace, ...PRESETS_PATH))
}

/** Takes the files of a page into the library. Each record is written last: it announces its file. */
export function writeMadeFiles(
  workspace: string,
  files: readonly MadeFile[],
): { mediaId: string; fileName: string; duration: number }[] {
  return files.map(({ mediaId, fileName, base64 = '', metadata }) => {
    const name = sanitizeFileName(basename(fileName))
    writeFileWhole(mediaFile(workspace, mediaId, name), Buffer.from(base64, 'base64'))
    writeFileWhole(mediaFile(workspace, mediaId, 'metadata.json'), jsonBytes(metadata))
    return { mediaId, fileName: name, duration: metadata.duration }
  })
}

/** Nothing for a record that can't name a font file. */
export function projectFontFile(
  projectFolder: string,
  font: Pick<ImportedFontRecord, 'format' | 'sha256'>,
): string | undefined {
  const name = fontFileName(font)
  return name && resolveContained(join(projectFolder, 'fonts'), name)
}

/** The embedded fonts, looked for beside the project file and then in the workspace. What is not there is left out. */
export function readProjectFontFiles(
  project: Project,
  { projectJsonPath, workspace }: { projectJsonPath?: string; workspace?: string } = {},
): FontFile[] {
  const folders: string[] = []
  if (projectJsonPath && projectJsonPath !== INLINE_PROJECT) folders.push(dirname(projectJsonPath))
  if (workspace && typeof project.id === 'string' && FONT_PROJECT_ID.test(project.id)) {
    folders.push(workspaceFile(workspace, projectPath(project.id)))
  }
  return fontsOf(project).flatMap((font) => {
    const file = folders.map((folder) => projectFontFile(folder, font)).find(isSendableFont)
    if (!file) return []
    const mimeType = `font/${extname(file).slice(1)}`
    return { sha256: font.sha256, url: `data:${mimeType};base64,${readFileSync(file, 'base64')}` }
  })
}

/** Answers how many were copied; what is already there stays. */
export function copyProjectFontFiles(project: Project, from: string, to: string): number {
  if (resolve(from) === resolve(to)) return 0
  return fontsOf(project).filter((font) => {
    const [source, target] = [projectFontFile(from, font), projectFontFile(to, font)]
    if (!source || !target || !existsSync(source) || existsSync(target)) return false
    writeFileWhole(target, readFileSync(source))
    return true
  }).length
}

/** The stored revisions of code-layer scenes that a project shows, each once. */
export function collectGraphicScenes(project: Project): SceneKey[] {
  const scenes = new Map<string, SceneKey>()
  for (const { items } of storedTimelines(project)) {
    for (const { type, scene } of items) {
      if (type !== 'graphic' || !scene) continue
      const { projectId, revision } = scene
      if (!SCENE_PROJECT_ID.test(projectId) || !SHA256.test(revision)) continue
      scenes.set(`${projectId}:${revision}`, { projectId, revision })
    }
  }
  return [...scenes.values()]
}

/** The texts come along; the page fetches the other files by their addresses. */
export function readGraphicSceneFiles(
  workspace: string,
  { projectId, revision }: SceneKey,
  urlOf: MediaUrlOf,
): SceneFiles {
  const graphicsFile = (...names: string[]) =>
    workspaceFile(workspace, projectPath(projectId, 'graphics', ...names))
  const readContent = (hash: string, extension: string) => {
    if (!SHA256.test(hash)) throw new Error('A scene manifest names an invalid content file.')
    return readFileSync(graphicsFile('content', `${hash}.${extension}`), 'utf8')
  }
  const manifestFile = graphicsFile('revisions', `${revision}.json`)
  const { source, files, assets } = JSON.parse(readFileSync(manifestFile, 'utf8')) as GraphicSceneManifest
  const modules = Object.entries(files.modules ?? {}).map(([name, hash]) => [name, readContent(hash, 'js')])
  return {
    projectId,
    revision,
    source: {
      ...source,
      html: readContent(files.html, 'html'),
      css: readContent(files.css, 'css'),
      javascript: readContent(files.javascript, 'js'),
      ...(files.modules && { modules: Object.fromEntries(modules) }),
    } as GraphicScene,
    assets: assets.map(({ name, mimeType, hash }) => {
      if (!SHA256.test(hash)) throw new Error('A scene manifest names an invalid resource.')
      return { name, mimeType, url: urlOf(sceneFileId(projectId, `${hash}.bin`))! }
    }),
  }
}

/** The id under which a file of a stored scene is served among the media. */
function sceneFileId(projectId: string, fileName: string): string {
  return `scene~${projectId}~${fileName}`
}

export function resolveSceneFile(workspace: string, id: string): string | undefined {
  const [, projectId, fileName] = SCENE_FILE.exec(id) ?? []
  if (!projectId || !fileName) return undefined
  const file = workspaceFile(workspace, projectPath(projectId, 'graphics', 'content', fileName))
  return existsSync(file) ? file : undefined
}

function mediaFile(workspace: string, mediaId: string, ...names: string[]): string {
  return workspaceFile(workspace, mediaPath(assertSinglePathComponent(mediaId, 'media id'), ...names))
}

function fontsOf({ fonts }: Project): ImportedFontRecord[] {
  return Array.isArray(fonts) ? fonts : []
}

function isSendableFont(file: string | undefined): file is string {
  const stats = file === undefined ? undefined : statSync(file, { throwIfNoEntry: false })
  return stats?.isFile() === true && stats.size <= MAX_FONT_FILE_BYTES
}

/** Undefined when the file is missing; damaged JSON throws. */
export function readJsonFile(file: string): unknown {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch (error) {
    if (isMissingPath(error)) return undefined
    throw error
  }
}

function readRecord(file: string): unknown {
  try {
    return readJsonFile(file)
  } catch {
    return undefined
  }
}
