/*
 * Collects the workspace files a tool may read and stores those it has written, each as a path of
 * segments with base64 content. Reading depends on the family of the tool: delivery tools get the
 * names of earlier exports, graphics tools get the sources around the files they name, and the
 * others get the shot log; all but delivery also get the app folder of the library. filesBelow
 * lists candidates and readFiles loads them within the size limits. Writing goes the other way:
 * the path decides between the folder of the project file and the library.
 */
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { dirname, join, relative, resolve, sep } from 'node:path'
import { familyOf, type ToolName } from '@quobrix/agent-core/tools/names'
import type { Project } from '@/document/records'
import { projectPath } from '@/storage/workspace/paths'
import { workspaceOf } from './engine-calls'
import type { Options } from './lib/engine-cli'
import { resolveContained } from './lib/http-security'
import { workspaceFile, writeFileWhole } from './lib/lifecycle-store'
import { requiredWorkspace } from './project-edits'
import type { WorkspaceFile } from './records'

interface ToolProject {
  project: Project
  projectFile: string
  options: Options
}

const AUTHORING = 'authoring'
const EXPORTS = 'exports'
/** They lie beside the project file, wherever that is; all else that tools write is in the library. */
const OWN_FOLDERS = [AUTHORING, EXPORTS]
const SHOT_LOG = 'shot-log.json'
/** Code layers may load it from there. */
const GSAP = join('node_modules', 'gsap')
/** Larger ones are footage, which tools read as media. */
const MAX_FILE_BYTES = 4 * 1024 ** 2
/**
 * The limit for all files of one call together.
 */
const MAX_BYTES = 32 * 1024 ** 2

/** What a tool may read of the workspace besides media. */
export function readToolFiles(
  tool: ToolName,
  args: Readonly<Record<string, unknown>>,
  { project: { id }, projectFile, options }: ToolProject,
): WorkspaceFile[] {
  const folder = dirname(resolve(projectFile))
  const workspace = workspaceOf(options)
  // Without a workspace there is no library to offer, and reading goes on with the files beside
  // the project.
  const library = workspace === undefined ? [] : filesBelow(join(workspace, 'app'), ['app'])
  const own = (name: string) => filesBelow(join(folder, name), projectPath(id, ...name.split(sep)))
  if (familyOf(tool) === 'delivery') {
    // Their names are taken; what is in them no tool reads.
    return filesBelow(join(folder, EXPORTS), projectPath(id, EXPORTS)).map(({ path }) => ({
      path,
      base64: '',
    }))
  }
  if (familyOf(tool) !== 'graphics') {
    const log = join(folder, AUTHORING, SHOT_LOG)
    const logs = existsSync(log) ? [{ file: log, path: projectPath(id, AUTHORING, SHOT_LOG) }] : []
    return readFiles([...logs, ...library])
  }
  // Arguments that are missing or not text are dropped, so a graphics tool that names no file
  // still gets the standard folders.
  const sources = [args.sourceFile, args.sequenceFile].filter((name) => typeof name === 'string')
  // What a source names lies beside it.
  const beside = sources.map((name) => dirname(relative(folder, resolve(folder, name))))
  // Called for its check alone, before the folders are listed: a source named by the tool must not
  // open a folder outside the project's.
  for (const name of beside) resolveContained(folder, name)
  // A source "scenes/a.ts" adds "scenes". One directly in the project folder gives ".", which is
  // kept out here because own would list everything below it; the next line takes just the files
  // at that level.
  const folders = new Set([AUTHORING, GSAP, ...beside.filter((name) => name !== '.')])
  const loose = beside.includes('.') ? filesBelow(folder, projectPath(id), { recursive: false }) : []
  const graphics = projectPath(id, 'graphics')
  const stored = workspace === undefined ? [] : filesBelow(workspaceFile(workspace, graphics), graphics)
  // The order is a ranking: readFiles spends the total limit from the front, so the library is the
  // first to go short.
  return readFiles([...stored, ...loose, ...[...folders].flatMap(own), ...library])
}

/** Keeps what a tool has written. */
export function writeToolFiles(
  files: readonly WorkspaceFile[],
  { project: { id }, projectFile, options }: ToolProject,
): void {
  const inProject = projectPath(id)
  for (const { path, base64 } of files) {
    // True when the path starts with each segment of the project's own path.
    const isOwn = inProject.every((name, at) => path[at] === name)
    const [folder = '', ...rest] = isOwn ? path.slice(inProject.length) : []
    // Below the project's path, "exports", "a.mp4" lands in the exports folder beside the project
    // file. Anything else needs a workspace, which is not asked for until such a file comes up.
    const file = OWN_FOLDERS.includes(folder)
      ? resolveContained(join(dirname(resolve(projectFile)), folder), join(...rest))
      : workspaceFile(requiredWorkspace(options), path)
    writeFileWhole(file, Buffer.from(base64, 'base64'))
  }
}

function readFiles(files: readonly { file: string; path: string[] }[]): WorkspaceFile[] {
  let left = MAX_BYTES
  return files.flatMap(({ file, path }) => {
    const { size } = statSync(file)
    // A file that does not fit is left out without an error and uses up nothing, so a smaller one
    // after it may still get in.
    if (size > Math.min(MAX_FILE_BYTES, left)) return []
    left -= size
    return { path, base64: readFileSync(file, 'base64') }
  })
}

function filesBelow(
  folder: string,
  path: readonly string[],
  { recursive = true } = {},
): { file: string; path: string[] }[] {
  // A folder that does not exist yet is the same as an empty one.
  if (!existsSync(folder)) return []
  // Symbolic links are not files to isFile, so they are left out. Each path is the given prefix
  // plus the segments below the folder: "b/c.ts" under prefix ["app"] gives ["app", "b", "c.ts"].
  return readdirSync(folder, { recursive, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => join(parentPath, name))
    .map((file) => ({ file, path: [...path, ...relative(folder, file).split(sep)] }))
}
