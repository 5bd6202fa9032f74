/*
 * Loads graphic sources from JSON files in the project's folder, either a single scene or a
 * sequence of scenes. A manifest may name its page, styles and scripts as separate files; these
 * are read relative to the manifest's folder and put together into one scene. The reads that
 * belong to one manifest share a cache and a size budget. The two loaders run inside a wrapper
 * that turns errors into refusals, except for a cancelled call, which stays an abort.
 */
import type { GraphicValues } from '@quobrix/agent-core/graphics/controls'
import {
  type GraphicScene,
  type GraphicSource,
  graphicResourceNameSchema,
  graphicSourceFileSchema,
  type SceneFile,
  sceneFileSchema,
  sequenceFileSchema,
} from '@quobrix/agent-core/graphics/records'
import type { EditGuard } from '@/base/abort-guard'
import { refuseInvalid, ToolCallError } from '@/executor/core/errors'
import { currentWorkspaceRoot, workspaceFileScope } from '@/storage/session'
import { projectPath } from '@/storage/workspace/paths'
import { readWorkspaceFile } from '@/storage/workspace/workspace-files'
import { parseSource } from './parse-source'

/** Frames count at `fps`, from the start of the sequence. */
interface LoadedSequence {
  fps: number
  /** From the bottom up. */
  tracks: string[]
  scenes: { id: string; track: string; atFrame: number; values: GraphicValues; source: GraphicScene }[]
}

const MIB = 1024 * 1024
const MAX_SOURCE_BYTES = 16 * MIB
const MAX_NAMED_FILE_BYTES = 4 * MIB

/** A JSON file of the project, and the way to the texts that it names beside it. */
interface SourceFile {
  value: unknown
  /**
   * `name` is relative to the folder of the JSON file, and `maxBytes` limits this one file.
   */
  readText(name: string, maxBytes?: number): Promise<string>
}

/** All files together have one budget. */
async function readGraphicSourceFile(
  projectId: string,
  sourceFile: string,
  guard?: Partial<EditGuard>,
): Promise<SourceFile> {
  const root = currentWorkspaceRoot()
  const scope = workspaceFileScope(root, guard)
  // For "art/intro.json" this is ["art"], so "page.html" is read from "art/page.html"; a file at
  // the top gives an empty folder.
  const folder = sourceFile.split('/').slice(0, -1)
  // Scenes of a sequence may name the same file; it is then read once and counted once in `total`.
  const texts = new Map<string, { text: string; size: number }>()
  let total = 0

  async function read(path: string, maxBytes: number): Promise<string> {
    const known = texts.get(path)
    if (known) {
      // The cached file may have been read under a larger limit, so the limit of this call is
      // checked again.
      if (known.size > maxBytes) refuseInvalid('A graphic source file exceeds its size budget.')
      return known.text
    }
    const file = await readWorkspaceFile(root, pathInProject(projectId, path))
    scope.assertCurrent()
    if (!file) refuseInvalid(`Graphic source file is missing in the project’s folder: ${path}.`)
    // Checked before the content is read. After a manifest of 1 MiB, 15 MiB remain for the files
    // it names, each up to 4 MiB by default.
    if (file.size > maxBytes || total + file.size > MAX_SOURCE_BYTES) {
      refuseInvalid('The graphic source files exceed the supported size budget.')
    }
    total += file.size
    const text = await file.text()
    scope.assertCurrent()
    texts.set(path, { text, size: file.size })
    return text
  }

  const text = await read(sourceFile, MAX_SOURCE_BYTES)
  return {
    value: parseSourceJson(text),
    readText: (name, maxBytes = MAX_NAMED_FILE_BYTES) => read([...folder, name].join('/'), maxBytes),
  }
}

/** A scene of its own, or with an id one of a sequence. */
export async function loadGraphicSourceFile(
  projectId: string,
  sourceFile: string,
  guard?: Partial<EditGuard>,
  sequenceSceneId?: string,
): Promise<GraphicSource> {
  return refusingSourceErrors(guard, async () => {
    const { value, readText } = await readGraphicSourceFile(projectId, sourceFile, guard)
    if (sequenceSceneId !== undefined) {
      // The whole sequence is validated even for one scene, so a mistake in another scene refuses
      // this one too.
      const found = parseSource(sequenceFileSchema, value).scenes.find(({ id }) => id === sequenceSceneId)
      if (!found) refuseInvalid('The named sequence scene does not exist.')
      // Takes off what places the scene in the sequence, leaving the fields that buildSource
      // expects.
      const { id, track, atFrame, values, ...scene } = found
      return await buildSource(scene, readText)
    }
    // Destructuring can't fail here, as parseSourceJson returns nothing but objects.
    const { kind, files } = value as { kind?: unknown; files?: unknown }
    if (kind === 'sequence') refuseInvalid('Choose sourceScene to read one scene from a sequence.')
    // Without `files` the JSON holds the texts itself; with it, they are read from the named
    // files.
    return files === undefined
      ? parseSource(graphicSourceFileSchema, value)
      : await buildSource(parseSource(sceneFileSchema, value), readText)
  })
}

/** Every scene of a sequence with its page, at its place. */
export async function loadSequence(
  projectId: string,
  sequenceFile: string,
  guard?: Partial<EditGuard>,
): Promise<LoadedSequence> {
  return refusingSourceErrors(guard, async () => {
    const { value, readText } = await readGraphicSourceFile(projectId, sequenceFile, guard)
    const { fps, tracks, scenes } = parseSource(sequenceFileSchema, value)
    const loaded: LoadedSequence['scenes'] = []
    // The scenes load one after another and keep the order of the file.
    for (const { id, track, atFrame, values, ...scene } of scenes) {
      loaded.push({ id, track, atFrame, values, source: await buildSource(scene, readText) })
    }
    return { fps, tracks, scenes: loaded }
  })
}

async function refusingSourceErrors<Result>(
  guard: Partial<EditGuard> | undefined,
  read: () => Promise<Result>,
): Promise<Result> {
  try {
    // The `await` matters: a bare return would let a rejection pass by the catch below.
    return await read()
  } catch (error) {
    // A cancelled call rethrows the signal's reason, so it isn't reported as a mistake in the
    // source.
    guard?.signal?.throwIfAborted()
    // Refusals made further in keep their own message and type.
    if (error instanceof ToolCallError) throw error
    return refuseInvalid((error as Error).message)
  }
}

async function buildSource(
  { files, ...scene }: SceneFile,
  readText: SourceFile['readText'],
): Promise<GraphicScene> {
  const modules: [string, string][] = []
  // Reading one at a time lets a second module with the same file find the cached text instead of
  // reading and counting it again.
  for (const [name, file] of Object.entries(files.modules ?? {})) modules.push([name, await readText(file)])
  // The assembled scene goes through the same schema as one with its texts inline, so both forms
  // obey the same rules.
  const source = parseSource(graphicSourceFileSchema, {
    ...scene,
    html: await readText(files.html),
    css: await readText(files.css),
    javascript: await readText(files.javascript),
    ...(files.modules && { modules: Object.fromEntries(modules) }),
  })
  return source as GraphicScene
}

function parseSourceJson(text: string): unknown {
  try {
    // JSON such as `5` or `null` parses but is no object, so it falls through to the same refusal
    // as broken syntax.
    const value: unknown = JSON.parse(text)
    if (typeof value === 'object' && value !== null) return value
  } catch {}
  return refuseInvalid(
    'The graphic sourceFile must be a JSON scene or scene manifest. Fix its JSON syntax before retrying.',
  )
}

function pathInProject(projectId: string, path: string): string[] {
  // The path is checked as a resource name before it is split into folders below the project.
  return projectPath(projectId, ...parseSource(graphicResourceNameSchema, path).split('/'))
}
