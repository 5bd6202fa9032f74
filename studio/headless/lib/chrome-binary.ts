import { spawnSync } from 'node:child_process'
import {
  accessSync,
  constants,
  existsSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { createRequire } from 'node:module'
import { homedir } from 'node:os'
import { delimiter, dirname, join } from 'node:path'
import { brotliDecompressSync } from 'node:zlib'

export interface ChromeBinary {
  path: string
  /** Added to the environment of the browser's process. */
  env: Record<string, string>
}

const INSTALLED_NAMES = ['google-chrome', 'google-chrome-stable', 'chromium', 'chromium-browser', 'chrome']
const MAC_CHROME = '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome'
/** The setting's word for the browser that comes with the packages, whatever is installed. */
const PACKAGED = 'packaged'
/** Text ends a browser that finds no font at all, so the packaged one brings some. */
const FONT_SETTINGS = `<?xml version="1.0"?>
<fontconfig>
  <include ignore_missing="yes">/etc/fonts/fonts.conf</include>
  <dir prefix="relative">fonts</dir>
</fontconfig>
`
const CHECK_TIMEOUT_MS = 20_000

/** The browser that tests and engine drive: the one set, an installed one, else the packaged one. */
export async function findChrome(): Promise<ChromeBinary> {
  const chosen = process.env.QUOBRIX_CHROME
  if (chosen === PACKAGED) return packagedChrome()
  if (chosen) {
    if (!isExecutable(chosen)) throw new Error(`QUOBRIX_CHROME names "${chosen}", which is not a program.`)
    return { path: chosen, env: {} }
  }
  const installed = findOnPath(INSTALLED_NAMES) ?? (isExecutable(MAC_CHROME) ? MAC_CHROME : undefined)
  return installed ? { path: installed, env: {} } : packagedChrome()
}

async function packagedChrome(): Promise<ChromeBinary> {
  if (process.platform !== 'linux' || process.arch !== 'x64') {
    throw new Error('No browser was found. Install Chrome or Chromium, or set QUOBRIX_CHROME to its path.')
  }
  const packageRoot = packagedRoot()
  const { version } = JSON.parse(readFileSync(join(packageRoot, 'package.json'), 'utf8')) as {
    version: string
  }
  const folder = join(cacheFolder(), `chromium-${version}`)
  if (!existsSync(folder)) await unpack(packageRoot, folder)
  const path = join(folder, 'chromium')
  const env = { FONTCONFIG_FILE: join(folder, 'fonts.conf') }
  if (!existsSync(env.FONTCONFIG_FILE)) writeFileSync(env.FONTCONFIG_FILE, FONT_SETTINGS)
  return { path, env: starts(path) ? env : { ...env, LD_LIBRARY_PATH: join(folder, 'lib') } }
}

/** Unpacks beside the final folder and moves it there, so that a second process never sees half a browser. */
async function unpack(packageRoot: string, folder: string): Promise<void> {
  const partial = `${folder}.${process.pid}`
  mkdirSync(partial, { recursive: true })
  const temporaryFolder = process.env.TMPDIR
  try {
    process.env.TMPDIR = partial // the package unpacks into the temporary folder
    const { default: chromium } = await import('@sparticuz/chromium')
    await chromium.executablePath()
    const libraries = brotliDecompressSync(readFileSync(join(packageRoot, 'bin', 'al2023.tar.br')))
    spawnSync('tar', ['-x', '-C', partial], { input: libraries })
    renameSync(partial, folder)
  } catch (error) {
    rmSync(partial, { recursive: true, force: true })
    if (!existsSync(folder)) throw error
  } finally {
    if (temporaryFolder === undefined) delete process.env.TMPDIR
    else process.env.TMPDIR = temporaryFolder
  }
}

function packagedRoot(): string {
  let folder = dirname(createRequire(import.meta.url).resolve('@sparticuz/chromium'))
  while (!existsSync(join(folder, 'bin', 'chromium.br'))) {
    const parent = dirname(folder)
    if (parent === folder) throw new Error('The packaged browser is incomplete. Run npm ci again.')
    folder = parent
  }
  return folder
}

/** Keeps what can be fetched or unpacked again. */
export function cacheFolder(): string {
  return join(process.env.XDG_CACHE_HOME || join(homedir(), '.cache'), 'quobrix')
}

function starts(program: string): boolean {
  return spawnSync(program, ['--version'], { timeout: CHECK_TIMEOUT_MS }).status === 0
}

function findOnPath(names: readonly string[]): string | undefined {
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean)
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find(isExecutable)
}

function isExecutable(file: string): boolean {
  try {
    accessSync(file, constants.X_OK)
    return true
  } catch {
    return false
  }
}
