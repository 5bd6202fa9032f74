import { readFileSync, statSync } from 'node:fs'
import { dirname, extname, relative, resolve, sep } from 'node:path'
import { init, parse } from 'es-module-lexer'
import type { SceneAsset } from '@/storage/workspace/scene-revisions'
import { CliError } from './cli-error'
import { decodeDracoGlb } from './gltf-draco'
import { resolveContained } from './http-security'

export interface FileReference {
  /** As it stands in the page. */
  reference: string
  relative: string
  file: string
}

/** Of all files of a scene together. */
const MAX_RESOURCE_BYTES = 128 * 1024 ** 2

const EXTENSIONS =
  'png|jpe?g|webp|gif|avif|svg|mp4|m4v|mov|webm|woff2?|ttf|otf|json|glb|gltf|bin|wasm|m?js|css|txt|csv|ktx2|hdr|exr'
const REFERENCE = new RegExp(
  [
    `"([^"<>\\r\\n]*?\\.(?:${EXTENSIONS}))(?=["?#])`,
    `'([^'<>\\r\\n]*?\\.(?:${EXTENSIONS}))(?=['?#])`,
    `[(\\s,]([^"'()<>\\s,]+?\\.(?:${EXTENSIONS}))(?=[)\\s,?#])`,
  ].join('|'),
  'gi',
)
const SCHEME = /^[a-z][a-z\d+.-]*:/i

/** They come along as clips of the timeline. */
const SOUND_EXTENSIONS = new Set(['.mp3', '.wav', '.m4a', '.aac', '.ogg'])

const MIME_TYPES: ReadonlyMap<string, string> = new Map([
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.jpeg', 'image/jpeg'],
  ['.webp', 'image/webp'],
  ['.svg', 'image/svg+xml'],
  ['.mp4', 'video/mp4'],
  ['.m4v', 'video/mp4'],
  ['.mov', 'video/mp4'],
  ['.webm', 'video/webm'],
  ['.woff2', 'font/woff2'],
  ['.woff', 'font/woff'],
  ['.ttf', 'font/ttf'],
  ['.otf', 'font/otf'],
  ['.js', 'text/javascript'],
  ['.mjs', 'text/javascript'],
  ['.css', 'text/css'],
  ['.txt', 'text/plain'],
  ['.json', 'application/json'],
  ['.gltf', 'model/gltf+json'],
  ['.glb', 'model/gltf-binary'],
  ['.wasm', 'application/wasm'],
])

/** The files that a page's text names, looked for in the folders in their order. */
export function referencedFiles(page: string, folders: readonly string[]): FileReference[] {
  const references = new Map<string, FileReference>()
  for (const [, doubleQuoted, singleQuoted, bare = ''] of page.matchAll(REFERENCE)) {
    const reference = doubleQuoted ?? singleQuoted ?? bare
    if (references.has(reference) || SCHEME.test(reference)) continue
    const path = decodePath(reference)?.replace(/^\.?\//, '')
    const file = path && folders.map((folder) => fileInside(folder, path)).find(Boolean)
    if (file) references.set(reference, { reference, relative: path, file })
  }
  return [...references.values()]
}

/** The files of the project that the scripts among the given ones import, and those import in turn. */
export async function importedModules(
  folder: string,
  found: readonly FileReference[],
): Promise<FileReference[]> {
  await init()
  const known = new Set(found.map(({ file }) => file))
  const queue = [...known].filter((file) => /\.m?js$/i.test(file))
  const modules: FileReference[] = []
  for (const importer of queue) {
    for (const specifier of localImports(importer)) {
      const path = relative(folder, resolve(dirname(importer), specifier.replace(/[?#].*$/s, '')))
      const file = fileInside(folder, path)
      if (!file || known.has(file)) continue
      known.add(file)
      queue.push(file)
      const name = path.replaceAll(sep, '/')
      modules.push({ reference: name, relative: name, file })
    }
  }
  return modules
}

/** Copies of the files under the names that the scene knows them by; `names` leads there from the references. */
export async function readResources(
  files: readonly FileReference[],
  taken: Set<string>,
): Promise<{ resources: SceneAsset[]; names: Map<string, string> }> {
  const resources: SceneAsset[] = []
  const names = new Map<string, string>()
  let total = 0
  for (const { reference, relative: path, file } of files) {
    const extension = extname(file).toLowerCase()
    if (SOUND_EXTENSIONS.has(extension)) continue
    assertFits(total + statSync(file).size)
    const stored = readFileSync(file)
    const bytes = extension === '.glb' ? await readModel(path, stored) : stored
    total += bytes.byteLength
    assertFits(total)
    const name = resourceName(path, taken)
    resources.push({ name, mimeType: MIME_TYPES.get(extension) ?? 'application/octet-stream', bytes })
    names.set(reference, name)
  }
  return { resources, names }
}

async function readModel(path: string, stored: Uint8Array): Promise<Uint8Array> {
  try {
    return await decodeDracoGlb(stored)
  } catch (error) {
    throw new CliError('invalid_input', `${path}: ${(error as Error).message}`)
  }
}

/** A free name that a scene accepts; it counts as taken from then on. */
export function resourceName(path: string, taken: Set<string>): string {
  const segments = path.split('/').map((segment) => segment.replace(/[^\w@.-]/gu, '_').replace(/^\.+$/, '_'))
  const joined = segments.join('/')
  const wanted = /^[\w@-]/.test(joined) ? joined : `_${joined}`
  const dot = wanted.lastIndexOf('.')
  const stemEnd = dot > wanted.lastIndexOf('/') ? dot : wanted.length
  let name = wanted
  for (let number = 2; taken.has(name); number++) {
    name = `${wanted.slice(0, stemEnd)}-${number}${wanted.slice(stemEnd)}`
  }
  taken.add(name)
  return name
}

/**
 * In one pass: a short reference can be the end of a longer one, of another's new name or of an address elsewhere.
 */
export function renameReferences(page: string, names: ReadonlyMap<string, string>): string {
  if (names.size === 0) return page
  const longestFirst = [...names.keys()].sort((one, other) => other.length - one.length)
  const patterns = longestFirst.map((reference) => reference.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&'))
  const places = new RegExp(['https?://[^\\s"\'<>()]*', ...patterns].join('|'), 'g')
  return page.replace(places, (place) => names.get(place) ?? place)
}

/** Undefined for a text that is not URL-encoded. */
export function decodePath(text: string): string | undefined {
  try {
    return decodeURIComponent(text)
  } catch {
    return undefined
  }
}

/** The regular file at that path, when it lies inside the folder. */
export function fileInside(folder: string, path: string): string | undefined {
  try {
    const file = resolveContained(folder, path)
    return statSync(file).isFile() ? file : undefined
  } catch {
    return undefined
  }
}

/** Nothing for a file that is no script. */
function localImports(file: string): string[] {
  try {
    const [imports] = parse(readFileSync(file, 'utf8'))
    return imports.flatMap(({ specifier }) => (specifier && /^\.\.?\//.test(specifier) ? [specifier] : []))
  } catch {
    return []
  }
}

function assertFits(bytes: number): void {
  if (bytes <= MAX_RESOURCE_BYTES) return
  throw new CliError(
    'invalid_input',
    'The composition uses more than 128 MB of files, more than one code layer holds.',
  )
}

/** The same answer, which fails once it is larger than a scene may hold. */
export function withinLimit(response: Response): Response {
  let bytes = 0
  const limit = new TransformStream<Uint8Array, Uint8Array>({
    transform(chunk, passed) {
      bytes += chunk.byteLength
      if (bytes > MAX_RESOURCE_BYTES) throw new Error('it is larger than 128 MB')
      passed.enqueue(chunk)
    },
  })
  return new Response(response.body?.pipeThrough(limit), response)
}
