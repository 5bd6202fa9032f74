import { createHash } from 'node:crypto'
import { chmodSync, existsSync, lstatSync, mkdirSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { createConnection } from 'node:net'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { BUILT_PAGES, ENGINE_PROGRAM, PROGRAM_MODULES, QUOBRIX_PROGRAM } from '@/headless/paths'

/** They shape the browser that all commands of a service share. */
const BROWSER_SETTINGS = [
  'QUOBRIX_CHROME',
  'QUOBRIX_STUDIO_CHROME_ARGS',
  'QUOBRIX_STUDIO_CHROME_ARGS_REPLACE',
  'QUOBRIX_STUDIO_SOFTWARE_GPU',
  'QUOBRIX_HARNESS',
]

/** Bytes; what is longer the system cuts off, some sooner than others. */
const MAX_SOCKET_PATH = 103

/** How a render service is found. */
export interface CommandServiceRecord {
  pid: number
  socket: string
  token: string
  version: string
}

/** Private to this user; it holds what the services leave for their clients. */
export function runtimeDir(env: NodeJS.ProcessEnv = process.env): string {
  return resolve(env.QUOBRIX_RUNTIME_DIR || join(tmpdir(), `quobrix-${process.getuid?.() ?? 'user'}`))
}

export function privateDir(folder: string): void {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
  } catch (error) {
    const advice = 'Set QUOBRIX_RUNTIME_DIR to a folder of your own.'
    throw new Error(`${folder} could not be made. ${advice}`, { cause: error })
  }
  assertOwnFolder(folder)
  chmodSync(folder, 0o700)
}

/** In a temporary folder that all users share, another one may have put a folder or a link in our place. */
function assertOwnFolder(folder: string): void {
  const stats = lstatSync(folder)
  const user = process.getuid?.() ?? stats.uid
  if (stats.isDirectory() && stats.uid === user) return
  throw new Error(`${folder} belongs to another user; set QUOBRIX_RUNTIME_DIR to a folder of your own.`)
}

/** Where a socket of that folder lies: beside its other files, else in a short folder, which may have to be made. */
export function socketPath(folder: string, name: string): string {
  const path = join(folder, name)
  if (Buffer.byteLength(path) <= MAX_SOCKET_PATH) return path
  const digest = createHash('sha256').update(folder).digest('hex').slice(0, 12)
  return join(tmpdir(), `quobrix-${digest}`, name)
}

export function serviceFiles(
  folder: string,
  version: string,
): { record: string; socket: string; lock: string; log: string } {
  const name = `service-${version.replace(/[^A-Za-z0-9_.-]/g, '_')}`
  const path = join(folder, name)
  const socket = socketPath(folder, `${name}.sock`)
  return { record: `${path}.json`, socket, lock: `${path}.lock`, log: `${path}.log` }
}

/** Names the build: a service of another one is never used. */
export function serviceVersion(): string {
  const files = [QUOBRIX_PROGRAM, ENGINE_PROGRAM, join(BUILT_PAGES, 'headless.html'), ...programModules()]
  const newest = Math.max(...files.map((file) => statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? 0))
  return `checkout-${Math.round(newest).toString(36)}`
}

/** Tells services apart: one serves those alone who want the same build and the same browser. */
export function serviceKey(env: NodeJS.ProcessEnv = process.env): string {
  const version = serviceVersion()
  const chosen = BROWSER_SETTINGS.map((name) => env[name] ?? '')
  if (!chosen.some(Boolean)) return version
  return `${version}-${createHash('sha256').update(JSON.stringify(chosen)).digest('hex').slice(0, 8)}`
}

function programModules(): string[] {
  try {
    return readdirSync(PROGRAM_MODULES).map((name) => join(PROGRAM_MODULES, name))
  } catch {
    return []
  }
}

/** The record of a service that answers. That of a dead one stays until the next takes its place. */
export async function readService(
  folder: string,
  version: string,
): Promise<CommandServiceRecord | undefined> {
  if (!existsSync(folder)) return undefined
  assertOwnFolder(folder)
  const { record: file } = serviceFiles(folder, version)
  const known = readRecord(file)
  // Another one may have taken its place since, whose record was there before it answered.
  return known && (await answers(known.socket)) ? readRecord(file) : undefined
}

function readRecord(file: string): CommandServiceRecord | undefined {
  try {
    return JSON.parse(readFileSync(file, 'utf8')) as CommandServiceRecord
  } catch {
    return undefined
  }
}

function answers(socket: string): Promise<boolean> {
  return new Promise((told) => {
    const connection = createConnection(socket)
      .on('connect', () => {
        told(true)
        connection.destroy()
      })
      .on('error', () => told(false))
  })
}
