import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { register } from 'node:module'
import { dirname, join, relative, sep } from 'node:path'
import { pathToFileURL } from 'node:url'
import list from '../vendor/hyperframes/package.json'
import lock from '../vendor/hyperframes/package-lock.json'
import { CliError } from './cli-error'
import { withinLimit } from './hyperframes-files'
import { installPackages } from './outside-packages'

/** What the import reads of the compiler's answer; times are seconds. */
export interface CompiledPage {
  html: string
  width: number
  height: number
  staticDuration: number
  audios: CompiledSound[]
}

export interface CompiledSound {
  /** Of its element in the page. */
  id: string
  /** "audio" for audio elements. */
  type: string
  /** A URL-encoded path in the project folder. */
  src: string
  start: number
  end: number
  mediaStart?: number
  playbackRate?: number
  /** Linear gain. */
  volume?: number
}

interface Compiler {
  __quobrixCompileForRender(
    folder: string,
    page: string,
    downloads: string,
    options: { failClosedFontFetch: boolean; log: Record<'info' | 'warn' | 'error' | 'debug', () => void> },
  ): Promise<CompiledPage>
  __quobrixVirtualTimeShim: string
  createFileServer(options: {
    projectDir: string
    compiledDir: string
    preHeadScripts: string[]
    headScripts: string[]
    fps: number
  }): Promise<{ url: string; close(): unknown }>
}

const HYPERFRAMES_VERSION = '0.8.160'
const COMPILER_CHUNK = 'chunk-2ZLYSXZC.js'
const RUNTIME_SCRIPT = 'hyperframe.runtime.iife.js'

/** The outside package, whose compiler runs in this process. */
export interface HyperframesPackage {
  folder: string
  /** SHA-256 of its folder `dist`, as it was published. */
  digest: string
}

const PUBLISHED_DIGEST = '2d272c88ad3a6874c3564be3912982e89f89d27d28c0b66fc54a23a8ea1756c6'

/** The package keeps both values to itself. */
const EXPORT_HOOK = `
const EXPORTS = '\\nexport { compileForRender as __quobrixCompileForRender, VIRTUAL_TIME_SHIM as __quobrixVirtualTimeShim }\\n'
export async function load(url, context, nextLoad) {
  const loaded = await nextLoad(url, context)
  if (!url.endsWith('/hyperframes/dist/${COMPILER_CHUNK}')) return loaded
  const source = typeof loaded.source === 'string' ? loaded.source : new TextDecoder().decode(loaded.source)
  return { ...loaded, source: source + EXPORTS }
}`

let isHookRegistered = false
let keptCompiler: Promise<Compiler> | undefined

/** The page as the outside compiler makes it, with the runtime that plays it. */
export async function compileHyperframesPage(
  folder: string,
  { fps = 30, workDir, framework }: { fps?: number; workDir: string; framework: HyperframesPackage },
): Promise<{ page: string; compiled: CompiledPage; downloads: string }> {
  const dist = join(framework.folder, 'dist')
  if (folderDigest(dist) !== framework.digest) {
    const installation = dirname(dirname(framework.folder))
    throw new Error(`HyperFrames was modified. Remove ${installation}, and it is fetched again.`)
  }
  const compiler = await hyperframesCompiler(dist)
  const runtime = await readFile(join(dist, RUNTIME_SCRIPT), 'utf8')
  const downloads = join(workDir, 'downloads')
  const compiledDir = join(workDir, 'compiled')
  const ignore = () => {}
  const compiled = await withLimitedDownloads(() =>
    compiler.__quobrixCompileForRender(folder, join(folder, 'index.html'), downloads, {
      failClosedFontFetch: false,
      log: { info: ignore, warn: ignore, error: ignore, debug: ignore },
    }),
  ).catch((error: Error) => {
    throw new CliError('invalid_input', `HyperFrames can't compile this page: ${error.message}`)
  })
  await mkdir(compiledDir, { recursive: true })
  await writeFile(join(compiledDir, 'index.html'), compiled.html)

  const server = await compiler.createFileServer({
    projectDir: folder,
    compiledDir,
    preHeadScripts: [compiler.__quobrixVirtualTimeShim],
    headScripts: [runtime],
    fps,
  })
  try {
    const response = await fetch(`${server.url}/index.html`)
    if (!response.ok) throw new Error(`HyperFrames could not serve the compiled page (${response.status}).`)
    return { page: await response.text(), compiled, downloads }
  } finally {
    await server.close()
  }
}

/** The compiler itself would read a script of any size from the network. */
async function withLimitedDownloads<Result>(work: () => Promise<Result>): Promise<Result> {
  const { fetch } = globalThis
  globalThis.fetch = async (...request) => withinLimit(await fetch(...request))
  return work().finally(() => {
    globalThis.fetch = fetch
  })
}

/** The first one loaded serves the whole process, whatever folder is named later. */
function hyperframesCompiler(dist: string): Promise<Compiler> {
  keptCompiler ??= loadCompiler(dist).catch((error: unknown) => {
    keptCompiler = undefined
    throw error
  })
  return keptCompiler
}

async function loadCompiler(dist: string): Promise<Compiler> {
  if (!isHookRegistered) register(`data:text/javascript,${encodeURIComponent(EXPORT_HOOK)}`)
  isHookRegistered = true
  const compiler: Partial<Compiler> = await import(pathToFileURL(join(dist, COMPILER_CHUNK)).href)
  if (
    typeof compiler.__quobrixCompileForRender !== 'function' ||
    typeof compiler.createFileServer !== 'function' ||
    typeof compiler.__quobrixVirtualTimeShim !== 'string'
  ) {
    throw new Error(`hyperframes ${HYPERFRAMES_VERSION} no longer has its compiler where expected.`)
  }
  return compiler as Compiler
}

/** The pinned package, which is fetched when it is first wanted. */
export async function hyperframesPackage(): Promise<HyperframesPackage> {
  const packages = await installPackages({ name: `hyperframes-${HYPERFRAMES_VERSION}`, list, lock })
  return { folder: join(packages, 'hyperframes'), digest: PUBLISHED_DIGEST }
}

/** The digest of what `sha256sum` prints for all files of the folder, sorted by name. */
function folderDigest(folder: string): string {
  const names = readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => relative(folder, join(entry.parentPath, entry.name)).replaceAll(sep, '/'))
  const lines = names.sort().map((name) => `${sha256(readFileSync(join(folder, name)))}  ${name}\n`)
  return sha256(lines.join(''))
}

function sha256(content: string | Uint8Array): string {
  return createHash('sha256').update(content).digest('hex')
}
