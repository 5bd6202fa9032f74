import { execFile } from 'node:child_process'
import { accessSync, constants, createWriteStream, existsSync } from 'node:fs'
import { mkdir, readdir, rename, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { promisify } from 'node:util'
import { limitTo } from '../toolbelt/size-limit'
import type { UpdateService } from './updater'

interface ReleasePlaces {
  /** Names the newest release of a channel in `<channel>/<system>.json`; `<version>/<system>.tar.gz` holds its files. */
  origin: string
  publicKey: string
  /** Of this build. */
  version: string
  /** Holds all that the build consists of. */
  folder: string
  /** Takes what is downloaded. */
  downloads: string
  /** Given where the app can't update itself. */
  move?(): Promise<unknown>
  /** Closes the window as the person would, and runs the last step when nothing needs the old files any more. */
  closeAndRun(lastStep: () => Promise<void>): void
}

const ANSWER_MS = 30_000
const DOWNLOAD_MS = 60 * 60_000
/** Sorts behind every other text. */
const LAST = '\uffff'
const MAX_RELEASE_BYTES = 4 * 1024 ** 3

/** None for a build without releases, and none where somebody develops the studio or may not change it. */
export function openReleases(places: ReleasePlaces): UpdateService | null {
  const { origin, publicKey, version, folder, downloads, move, closeAndRun } = places
  if (!origin || !publicKey || existsSync(join(folder, '.git'))) return null
  if (!move && !isWritable(dirname(folder))) return null
  const system = `${process.platform}-${process.arch}`

  async function get(path: string, timeout: number): Promise<Response> {
    const response = await fetch(`${origin}/${path}`, {
      redirect: 'error',
      signal: AbortSignal.timeout(timeout),
    })
    if (!response.ok) throw new Error(`The update service answered with status code ${response.status}.`)
    return response
  }

  return {
    publicKey,
    move,
    async findRelease(channel) {
      const newest = await (await get(`${channel}/${system}.json`, ANSWER_MS)).json()
      const release = { version: String(newest.version), signature: String(newest.signature) }
      return isNewer(release.version, version) ? release : null
    },
    async download(release) {
      const { body } = await get(`${encodeURIComponent(release.version)}/${system}.tar.gz`, DOWNLOAD_MS)
      await mkdir(downloads, { recursive: true })
      const file = join(downloads, 'release.tar.gz')
      const limit = limitTo(MAX_RELEASE_BYTES, 'The update is too large.')
      await pipeline(Readable.fromWeb(body as never), limit, createWriteStream(file))
      return file
    },
    async install(file) {
      const next = `${folder}.next`
      await rm(next, { recursive: true, force: true })
      await mkdir(next)
      await promisify(execFile)('tar', ['-xzf', file, '-C', next])
      await rm(file)
      closeAndRun(() => replaceFiles(folder, next))
    },
  }
}

/** Takes the place of what the release brings anew, and of nothing else: people keep their films where they like. */
async function replaceFiles(folder: string, next: string): Promise<void> {
  const old = `${folder}.old`
  await rm(old, { recursive: true, force: true })
  await mkdir(old)
  const replaced: string[] = []
  try {
    for (const name of await readdir(next)) {
      if (existsSync(join(folder, name))) await rename(join(folder, name), join(old, name))
      replaced.push(name)
      await rename(join(next, name), join(folder, name))
    }
  } catch (error) {
    for (const name of replaced) {
      await rm(join(folder, name), { recursive: true, force: true })
      if (existsSync(join(old, name))) await rename(join(old, name), join(folder, name))
    }
    throw error
  }
  for (const done of [old, next]) await rm(done, { recursive: true, force: true })
}

function isWritable(folder: string): boolean {
  try {
    accessSync(folder, constants.W_OK)
    return true
  } catch {
    return false
  }
}

/** "2.0.0-beta.1" comes before "2.0.0". */
function isNewer(version: string, than: string): boolean {
  const [numbers = '', early = LAST] = version.split(/-(.*)/)
  const [otherNumbers = '', otherEarly = LAST] = than.split(/-(.*)/)
  const compare = new Intl.Collator('en', { numeric: true }).compare
  return (compare(numbers, otherNumbers) || compare(early, otherEarly)) > 0
}
