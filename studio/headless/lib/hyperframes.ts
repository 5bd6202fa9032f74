import { execFile } from 'node:child_process'
import { createHash } from 'node:crypto'
import { readdirSync, readFileSync, realpathSync } from 'node:fs'
import { mkdir, writeFile } from 'node:fs/promises'
import { register } from 'node:module'
import { dirname, join, relative, sep } from 'node:path'
import { pathToFileURL } from 'node:url'
import { promisify } from 'node:util'
import { ROOT } from '../paths'
import { programEnvironment } from './outside-programs'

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
const RUNTIME_SCRIPT = ['studio', 'headless', 'vendor', 'hyperframes', 'hyperframe.runtime.iife.txt']

/** SHA-256 digests of the outside code that may run: of the runtime script, and of the package's `dist` folder. */
const RUNTIME_SETTING = 'QUOBRIX_HYPERFRAMES_RUNTIME_SHA256'
const PACKAGE_SETTING = 'QUOBRIX_HYPERFRAMES_PACKAGE_SHA256'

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
  { fps = 30, workDir, packageDir }: { fps?: number; workDir: string; packageDir?: string },
): Promise<{ page: string; compiled: CompiledPage; downloads: string }> {
  const runtime = vendoredRuntime()
  const compiler = await (keptCompiler ?? hyperframesCompiler(packageDir ?? (await hyperframesPackage())))
  const downloads = join(workDir, 'downloads')
  const compiledDir = join(workDir, 'compiled')
  const ignore = () => {}
  const compiled = await compiler.__quobrixCompileForRender(folder, join(folder, 'index.html'), downloads, {
    failClosedFontFetch: false,
    log: { info: ignore, warn: ignore, error: ignore, debug: ignore },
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

/** The script that plays a composition in its page. */
export function vendoredRuntime(): string {
  const { runtime } = allowedDigests()
  const script = readFileSync(join(ROOT, ...RUNTIME_SCRIPT))
  if (sha256(script) !== runtime) throw new Error('The vendored HyperFrames runtime was modified.')
  return script.toString('utf8')
}

/** The first one loaded serves the whole process, whatever folder is named later. */
export function hyperframesCompiler(packageFolder: string): Promise<Compiler> {
  keptCompiler ??= loadCompiler(packageFolder).catch((error: unknown) => {
    keptCompiler = undefined
    throw error
  })
  return keptCompiler
}

export async function loadCompiler(packageFolder: string): Promise<Compiler> {
  const dist = join(packageFolder, 'dist')
  if (folderDigest(dist) !== allowedDigests().package) {
    throw new Error(`The hyperframes package is not the one that ${PACKAGE_SETTING} names.`)
  }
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

/** The folder of the package, which `npx` fetches when it does not hold it. */
async function hyperframesPackage(): Promise<string> {
  const env = {
    ...programEnvironment(),
    DO_NOT_TRACK: '1',
    HYPERFRAMES_NO_TELEMETRY: '1',
    HYPERFRAMES_NO_UPDATE_CHECK: '1',
  }
  const args = ['-y', '-p', `hyperframes@${HYPERFRAMES_VERSION}`, 'which', 'hyperframes']
  const { stdout } = await promisify(execFile)('npx', args, { env })
  const folder = dirname(dirname(realpathSync(stdout.trim())))
  const { version } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'))
  if (version !== HYPERFRAMES_VERSION) {
    throw new Error(`npx resolved hyperframes ${version}, not the pinned ${HYPERFRAMES_VERSION}`)
  }
  return folder
}

function allowedDigests(): { runtime: string; package: string } {
  const { [RUNTIME_SETTING]: runtime, [PACKAGE_SETTING]: packageDigest } = process.env
  if (runtime && packageDigest) return { runtime, package: packageDigest }
  throw new Error(
    `The import of HyperFrames projects is turned off. It runs outside code, whose digests ${RUNTIME_SETTING} and ${PACKAGE_SETTING} have to name.`,
  )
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
