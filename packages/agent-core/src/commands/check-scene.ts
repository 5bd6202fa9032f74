/*
 * Checks the pages of a scene file, or of the scenes in a sequence, and prepares a scene for a
 * call when it lies outside the project. Both paths parse the manifest, validate it through
 * readScenes and load the page's texts through readPage, with file names taken relative to the
 * manifest's folder. checkScene turns the findings into an exit code and JSON, while withOwnScene
 * puts the texts into the arguments in place of the path.
 */
import { z } from 'zod'
import { keyedRecord } from '../fields'
import { graphicResourceNameSchema } from '../graphics/records'
import { isRecord } from '../plain-data'
import { checkGraphicScene } from '../scenes/code-layer-checks'
import { counted } from '../wording/counted'
import { tellSchemaIssues } from '../wording/issues'
import { printJson } from '../wording/print-json'
import { type CommandLineHost, type CommandLineResult, EXIT, parseJsonArgument, UsageError } from './host'

const fileName = graphicResourceNameSchema.optional()

/** What the checks read of a manifest; the rest of it is judged when the scene is placed. */
const sceneSchema = z.object({
  id: z.string().optional(),
  files: z
    .object({
      html: fileName,
      css: fileName,
      javascript: fileName,
      modules: keyedRecord(z.string(), graphicResourceNameSchema).optional(),
    })
    .default({}),
  assets: z.array(z.object({ name: z.string(), assetId: z.string() })).default([]),
  resources: z.array(z.object({ name: z.string() })).default([]),
  fonts: z.array(z.string()).default([]),
})

/**
 * This is the type after parsing, so the defaults are filled in and files is present even when the
 * manifest has none; only its members may be undefined.
 */
type SceneManifest = z.infer<typeof sceneSchema>

/** Checks the pages of a scene.json, or of the scenes of a sequence.json, before they are placed. */
export async function checkScene(
  words: readonly string[],
  host: Pick<CommandLineHost, 'readFile'>,
): Promise<CommandLineResult> {
  const [path, ...options] = words
  if (!path || path.startsWith('--')) {
    throw new UsageError('quobrix check takes a scene.json or sequence.json, and --scene <id>.')
  }
  // For "sequence.json --scene intro", options is ["--scene", "intro"], so flag is 0 and sceneId
  // is "intro".
  const flag = options.indexOf('--scene')
  const sceneId = flag < 0 ? undefined : options[flag + 1]
  if (flag >= 0 && sceneId === undefined) {
    throw new UsageError(`${path}: --scene takes the id of one of its scenes.`)
  }
  const manifest = parseJsonArgument(await read(path, host), path)
  if (!isRecord(manifest)) throw new UsageError(`${path} holds no scene or sequence.`)
  const isSequence = manifest.kind === 'sequence'
  // A single scene is wrapped in a list so that both kinds take the same path. A sequence without
  // a scenes array fails validation here.
  const scenes = readScenes(isSequence ? manifest.scenes : [manifest], path)
  const chosen = sceneId === undefined ? scenes : scenes.filter(({ id }) => id === sceneId)
  if (chosen.length === 0) throw new UsageError(`${path} has no scene ${sceneId ?? ''}.`)
  const findings = []
  for (const scene of chosen) {
    const found = checkGraphicScene(await readPage(scene, folderOf(path), host), [])
    findings.push(...(isSequence ? found.map((finding) => ({ scene: scene.id, ...finding })) : found))
  }
  // An empty list gives true, so a scene without findings exits as ok.
  const ok = findings.every(({ severity }) => severity !== 'fail')
  const count = counted(findings.length, 'finding')
  const summary = findings.length === 0 ? 'No findings.' : `${count}: fix them before placing.`
  return { exit: ok ? EXIT.ok : EXIT.failed, text: printJson({ ok, command: 'check', summary, findings }) }
}

/**
 * The editor reads a `sourceFile` in the project's folder alone. One that lies where a terminal's user works goes along
 * with the call.
 */
export async function withOwnScene(
  args: Record<string, unknown>,
  host: Pick<CommandLineHost, 'readFile' | 'takesOutsideFiles'>,
): Promise<Record<string, unknown>> {
  const { sourceFile: path, ...others } = args
  if (!host.takesOutsideFiles || typeof path !== 'string') return args
  // Calls the host directly and not through read, because a failed read is no error here: the
  // arguments then go on unchanged.
  const text = await host.readFile(path).catch(() => undefined)
  const manifest = text === undefined ? undefined : parseJsonArgument(text, path)
  if (!isRecord(manifest) || manifest.kind === 'sequence') return args
  // Spreads the raw manifest and not the parsed scene, since zod drops the keys that sceneSchema
  // does not name and they would be lost from the call.
  const { files, ...source } = manifest
  if (files === undefined) return { ...others, source }
  const [scene] = readScenes([manifest], path)
  const { html, css, javascript, modules } = await readPage(scene!, folderOf(path), host)
  const isModular = Object.keys(modules).length > 0
  return { ...others, source: { ...source, html, css, javascript, ...(isModular && { modules }) } }
}

function folderOf(path: string): string {
  // "a/b/scene.json" gives "a/b/". Without a slash, lastIndexOf is -1 and the slice is empty, so
  // files are read beside the bare name.
  return path.slice(0, path.lastIndexOf('/') + 1)
}

function readScenes(scenes: unknown, path: string): SceneManifest[] {
  const parsed = z.array(sceneSchema).safeParse(scenes)
  if (parsed.success) return parsed.data
  const problems = tellSchemaIssues(parsed.error.issues, { input: scenes, omit: () => 1 })
  throw new UsageError([`${path} cannot be checked.`, ...problems.map(({ message }) => message)].join('\n'))
}

async function readPage(scene: SceneManifest, folder: string, host: Pick<CommandLineHost, 'readFile'>) {
  // A file that the scene does not name counts as empty text, not as an error.
  const text = async (name: string | undefined) => (name ? read(folder + name, host) : '')
  const { html, css, javascript, modules = {} } = scene.files
  const moduleTexts: [string, string][] = []
  for (const [name, file] of Object.entries(modules)) moduleTexts.push([name, await text(file)])
  return {
    ...scene,
    html: await text(html),
    css: await text(css),
    javascript: await text(javascript),
    modules: Object.fromEntries(moduleTexts),
  }
}

async function read(path: string, host: Pick<CommandLineHost, 'readFile'>): Promise<string> {
  try {
    return await host.readFile(path)
  } catch (error) {
    throw new UsageError(`${path} cannot be read: ${error instanceof Error ? error.message : error}`)
  }
}
