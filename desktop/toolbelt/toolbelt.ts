/*
 * Resolves names of outside programs to files on disk, and downloads, checks and unpacks the
 * pinned release of a fetched tool that isn't there yet. A lookup tries the pinned file first and
 * turns to the person's own program only where this platform has no release. An install works in a
 * scratch folder under the root and appears through one rename to root/id/version, after which
 * links in `bin` point at it. Two maps keep running installs and own programs already asked, so
 * that simultaneous callers share one promise.
 */
import { createHash, randomBytes } from 'node:crypto'
import { createReadStream, createWriteStream, existsSync } from 'node:fs'
import { chmod, mkdir, readlink, rename, rm, stat, symlink, writeFile } from 'node:fs/promises'
import { dirname, join, sep } from 'node:path'
import { Transform } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { createGunzip } from 'node:zlib'
import { cacheFolder } from '@/headless/lib/chrome-binary'
import { mediaProgram, programOnPath, runProgram } from '@/headless/lib/outside-programs'
import { ToolbeltError } from './errors'
import { limitTo } from './size-limit'
import {
  currentPlatform,
  findTool,
  type PinnedTool,
  TOOLS,
  type ToolPlatform,
  type ToolRelease,
} from './tools'

/** Where terminals and the window share what they download. */
export const toolbeltFolder = () => join(cacheFolder(), 'toolbelt')

export interface ToolbeltOptions {
  /** An absolute folder of its own. */
  root: string
  /** The app's folder of tools. */
  bundled?: string
  tools?: readonly PinnedTool[]
  /** Null for a system without releases. */
  platform?: ToolPlatform | null
  fetch?: typeof fetch
}

export interface ToolCheck extends Pick<PinnedTool, 'version' | 'delivery' | 'licence' | 'executables'> {
  tool: string
  /**
   * `missing` is a bundled tool this build lacks, `unsupported` a fetched one without a release
   * here, and `not-installed` one that can still be downloaded. `broken` means the file exists but
   * failed its check.
   */
  state: 'unsupported' | 'missing' | 'not-installed' | 'ready' | 'broken'
  detail?: string
}

/** A person's own tool that answered. */
interface InstalledTool {
  file: string
  /** The first line of its answer. */
  answer: string
}

/**
 * Covers the whole transfer, body included, not just the wait for the first byte.
 */
const DOWNLOAD_MS = 10 * 60 * 1000
const UNPACK_MS = 120_000
const HEALTH_MS = 30_000
const MAX_ANSWER_BYTES = 1024 ** 2

/** Outside tools, each pinned to one release. Where there is none for this system, the person's own serve. */
export class Toolbelt {
  readonly root: string
  /** Holds a link to every tool that is there, to be put on a search path. */
  readonly bin: string
  readonly tools: readonly PinnedTool[]
  readonly #bundled?: string
  readonly #platform?: ToolPlatform
  readonly #fetch: typeof fetch
  /**
   * Keyed by tool id, so asking for `uv` and `uvx` at once runs one install.
   */
  readonly #installing = new Map<string, Promise<string>>()
  /**
   * Keyed by executable, since ffmpeg and ffprobe may come from different places. A miss is taken
   * out again, a find stays as long as this object.
   */
  readonly #ownTools = new Map<string, Promise<InstalledTool | undefined>>()

  constructor({
    root,
    bundled,
    tools = TOOLS,
    platform = currentPlatform(),
    fetch: client = fetch,
  }: ToolbeltOptions) {
    this.root = root
    this.bin = join(root, 'bin')
    this.tools = tools
    this.#bundled = bundled
    // A default parameter replaces only undefined, so an explicit null gets this far and switches
    // releases off.
    this.#platform = platform ?? undefined
    this.#fetch = client
  }

  /** Fills `bin`. Names of tools that can still be downloaded stand for a script that does so. */
  async prepare(): Promise<void> {
    await mkdir(this.bin, { recursive: true })
    // One entry per executable: uv gives two, while a tool without executables, such as
    // whisper-model, gives none and gets no name in `bin`.
    const entries = this.tools.flatMap((tool) => tool.executables.map((name) => ({ tool, name })))
    await Promise.all(
      entries.map(async ({ tool, name }) => {
        // With neither a file nor a release, whatever stands under this name in `bin` is left
        // alone.
        const file = await this.installed(name)
        if (file) await this.#link(name, file)
        else if (this.#releaseOf(tool)) await this.#writeLauncher(name)
      }),
    )
  }

  /** The path of an executable, or of a tool's first file; nothing when it isn't there. */
  async installed(name: string): Promise<string | undefined> {
    const tool = findTool(name, this.tools)
    return tool && (this.#pinnedFile(tool, name) ?? (await this.#ownTool(tool, name))?.file)
  }

  /** Of the tool that answers here, which may be the person's own. */
  async versionOf(name: string): Promise<string> {
    const tool = findTool(name, this.tools)
    // A pinned file is not run to learn its version, because the folder or the app's build stands
    // for it. An unknown name gives an empty string.
    if (!tool || this.#pinnedFile(tool, name)) return tool?.version ?? ''
    const { answer = '' } = (await this.#ownTool(tool, name)) ?? {}
    return /\d+\.\d[\w.-]*/.exec(answer)?.[0] ?? ''
  }

  /** The path of an executable; its tool is installed first when needed. */
  async executable(name: string, onProgress?: (text: string) => void): Promise<string> {
    const tool = this.#find(name)
    // Looked up before any install, so that a person's own program serves where there is no
    // release; `install` would throw there.
    const file = await this.installed(name)
    if (file) return file
    if (tool.delivery === 'bundled') {
      throw new ToolbeltError(`${tool.id} ships inside the Quobrix app, and this build does not carry it.`)
    }
    await this.install(tool.id, onProgress)
    // `install` answers a folder, not a file, so the name is looked up again. This also catches a
    // release whose files lack the executable.
    const installed = await this.installed(name)
    if (!installed) throw new ToolbeltError(`${tool.id} installed without ${name}.`)
    return installed
  }

  /** Answers the tool's folder. An install that runs already is joined. */
  async install(name: string, onProgress: (text: string) => void = () => {}): Promise<string> {
    const tool = this.#find(name)
    // Nothing is awaited between this lookup and the `set` below, so two callers in one process
    // can't both start. Who joins gets the same result, but its onProgress is not called.
    const running = this.#installing.get(tool.id)
    if (running) return running
    const install = this.#installOnce(tool, onProgress)
    this.#installing.set(tool.id, install)
    // The entry goes after a failure too, otherwise each later call would be handed the same
    // rejected promise.
    return install.finally(() => this.#installing.delete(tool.id))
  }

  /** Installs nothing and never fails. */
  check(): Promise<ToolCheck[]> {
    return Promise.all(this.tools.map((tool) => this.#checkOne(tool)))
  }

  #find(name: string): PinnedTool {
    const tool = findTool(name, this.tools)
    if (!tool) throw new ToolbeltError(`The toolbelt has no ${name}.`)
    return tool
  }

  /**
   * Undefined both without a platform and without a download for it. This decides between the
   * pinned release and the person's own program.
   */
  #releaseOf({ downloads }: PinnedTool): ToolRelease | undefined {
    return this.#platform && downloads?.[this.#platform]
  }

  /**
   * Bundled tools share one folder, which is undefined when the app passed none. Fetched ones get
   * a folder per version, such as root/uv/0.12.22, so a new pin doesn't touch the old files.
   */
  #folderOf({ id, version, delivery }: PinnedTool): string | undefined {
    return delivery === 'bundled' ? this.#bundled : join(this.root, id, version)
  }

  /**
   * A tool without executables is recognised by the file names of its release; without a release
   * the list is empty.
   */
  #filesOf(tool: PinnedTool): readonly string[] {
    return tool.executables.length > 0 ? tool.executables : Object.keys(this.#releaseOf(tool)?.files ?? {})
  }

  #isComplete(tool: PinnedTool, folder: string): boolean {
    const files = this.#filesOf(tool)
    // `every` is true for an empty list, so the length is tested first. Otherwise a tool with no
    // known files would count as installed.
    return files.length > 0 && files.every((file) => existsSync(join(folder, file)))
  }

  #pinnedFile(tool: PinnedTool, name: string): string | undefined {
    const folder = this.#folderOf(tool)
    // An id that is no executable stands for the first file: `whisper.cpp` leads to `whisper-cli`.
    const fileName = tool.executables.includes(name) ? name : this.#filesOf(tool)[0]
    if (folder === undefined || fileName === undefined) return undefined
    const file = join(folder, fileName)
    return existsSync(file) ? file : undefined
  }

  /** What the person has installed, once it has answered; only where no pinned one can be had. */
  #ownTool(tool: PinnedTool, name: string): Promise<InstalledTool | undefined> {
    const executable = tool.executables.includes(name) ? name : tool.executables[0]
    if (executable === undefined || this.#releaseOf(tool)) return Promise.resolve(undefined)
    // The promise is stored before the program has answered, so callers that come meanwhile don't
    // start it a second time.
    const known = this.#ownTools.get(executable)
    if (known) return known
    const asked = this.#askOwnTool(tool, executable)
    this.#ownTools.set(executable, asked)
    // It may be installed any moment.
    void asked.then((found) => found ?? this.#ownTools.delete(executable))
    return asked
  }

  async #askOwnTool({ health }: PinnedTool, name: string): Promise<InstalledTool | undefined> {
    const chosen = name === 'ffmpeg' || name === 'ffprobe' ? mediaProgram(name) : name
    // A name with a separator is taken as a path already; a bare one is searched for.
    const file = chosen.includes(sep) ? chosen : programOnPath(chosen, this.bin)
    if (!file || !health) return undefined
    // A program that fails, runs out of time or prints nothing counts as absent. Its answer isn't
    // held against `health.expect`, since a person's own version may differ from the pinned one.
    const answer = await firstLineOf(file, health.args).catch(() => undefined)
    return answer ? { file, answer } : undefined
  }

  async #installOnce(tool: PinnedTool, onProgress: (text: string) => void): Promise<string> {
    const { id, version, delivery } = tool
    const folder = this.#folderOf(tool)
    if (folder === undefined) throw new ToolbeltError(`${id} ships inside the Quobrix app.`)
    // Comes before the delivery check, so a bundled tool that is present gets its links renewed
    // and succeeds without a download.
    if (this.#isComplete(tool, folder)) return this.#linkAll(tool, folder)
    if (delivery === 'bundled') throw new ToolbeltError(`This build of Quobrix does not carry ${id}.`)
    const release = this.#releaseOf(tool)
    if (!release) {
      throw new ToolbeltError(
        `${id} has no release for this computer. Install it yourself, and Quobrix uses it.`,
      )
    }
    // Lies under the root so that the finished folder can be renamed into place, which doesn't
    // work across file systems. The random part keeps two processes apart.
    const scratch = join(this.root, '.downloads', `${id}-${randomBytes(6).toString('hex')}`)
    try {
      await mkdir(scratch, { recursive: true })
      onProgress(`Downloading ${id} ${version}`)
      const download = join(scratch, 'download')
      await this.#download(release, download)
      // Reached only after the checksum has matched, so nothing unverified is unpacked.
      const staged = await stageFiles(tool, release, download, scratch)
      await mkdir(dirname(folder), { recursive: true })
      // Renaming onto a folder with content fails. If that folder holds all the files, it is used
      // and this copy is dropped with the scratch folder; if it is incomplete, the error stands.
      await rename(staged, folder).catch((error: unknown) => {
        // Another process may have installed the same release meanwhile.
        if (!this.#isComplete(tool, folder)) throw error
      })
      await this.#linkAll(tool, folder)
      onProgress(`Installed ${id} ${version}`)
      return folder
    } finally {
      await rm(scratch, { recursive: true, force: true })
    }
  }

  async #download({ url, sha256, maxBytes }: ToolRelease, file: string): Promise<void> {
    const response = await this.#fetch(url, { signal: AbortSignal.timeout(DOWNLOAD_MS) }).catch(
      (error: Error) => {
        throw new ToolbeltError(`Could not download ${url}: ${error.message}`)
      },
    )
    if (!response.ok || !response.body) {
      throw new ToolbeltError(`Could not download ${url}: HTTP ${response.status}.`)
    }
    const hash = createHash('sha256')
    // Passes each chunk on unchanged while hashing it, so the download never has to be held in
    // memory or read twice.
    const hashing = new Transform({
      transform(chunk: Buffer, _encoding, done) {
        hash.update(chunk)
        done(null, chunk)
      },
    })
    const limit = limitTo(maxBytes, `${url} is larger than its release; refusing it.`)
    // The limit comes first, so it judges the bytes before they are hashed or written. The file
    // starts out without execute permission.
    await pipeline(response.body, limit, hashing, createWriteStream(file, { mode: 0o600 }))
    // The digest is complete only once the pipeline has ended. It is lower-case hexadecimal and
    // compared as text, so the pinned value has to be lower-case as well.
    const actual = hash.digest('hex')
    if (actual === sha256) return
    await rm(file)
    throw new ToolbeltError(
      `${url} does not match its pinned checksum (expected ${sha256}, got ${actual}); it was deleted, not run.`,
    )
  }

  async #linkAll({ executables }: PinnedTool, folder: string): Promise<string> {
    for (const name of executables) await this.#link(name, join(folder, name))
    return folder
  }

  async #link(name: string, target: string): Promise<void> {
    await mkdir(this.bin, { recursive: true })
    const link = join(this.bin, name)
    // `readlink` fails for an absent name and for a launcher script, which is a plain file. Both
    // end as undefined and are replaced, as is a link to another version's folder.
    if ((await readlink(link).catch(() => undefined)) === target) return
    await this.#replace(name, (temporary) => symlink(target, temporary))
  }

  async #writeLauncher(name: string): Promise<void> {
    // `${name}` is filled in now, the other dollar signs are left to the shell. A failed lookup
    // passes on its exit status, and `exec` lets the tool take the place of the shell with its
    // arguments intact. A later `#link` overwrites the script.
    const script = `#!/bin/sh
# Quobrix toolbelt: ${name} installs on first use (its pinned release, SHA-256 verified), then runs.
tool=$(quobrix toolbelt path ${name}) || exit $?
exec "$tool" "$@"
`
    await this.#replace(name, (temporary) => writeFile(temporary, script, { mode: 0o755 }))
  }

  /** The name never disappears, whatever stood there. */
  async #replace(name: string, make: (temporary: string) => Promise<void>): Promise<void> {
    // Made beside the final name, because a rename within one folder swaps the entry in one step,
    // and `symlink` itself refuses a name that exists.
    const temporary = join(this.bin, `${name}.${randomBytes(4).toString('hex')}`)
    await make(temporary)
    await rename(temporary, join(this.bin, name))
  }

  async #checkOne(tool: PinnedTool): Promise<ToolCheck> {
    const { id, version, delivery, licence, executables } = tool
    return { tool: id, version, delivery, licence, executables, ...(await this.#stateOf(tool)) }
  }

  async #stateOf(tool: PinnedTool): Promise<Pick<ToolCheck, 'state' | 'detail'>> {
    const file = this.#pinnedFile(tool, tool.id)
    if (!file) {
      // An own program is ready once it has answered, whatever its version; its first line is
      // shown as the detail.
      const own = await this.#ownTool(tool, tool.id)
      if (own) return { state: 'ready', detail: own.answer }
      if (tool.delivery === 'bundled') return { state: 'missing', detail: 'This build does not carry it.' }
      return this.#releaseOf(tool)
        ? { state: 'not-installed', detail: 'Installs on first use.' }
        : { state: 'unsupported', detail: 'No release for this computer.' }
    }
    try {
      if (!tool.health) {
        // Nothing can be run here, as for a model file. The lookup only proved that the path
        // exists, and a folder would pass that too.
        const isFile = (await stat(file)).isFile()
        return isFile ? { state: 'ready' } : { state: 'broken', detail: 'Its file is unreadable.' }
      }
      const answer = await firstLineOf(file, tool.health.args)
      if (tool.health.expect.test(answer)) return { state: 'ready', detail: answer }
      return { state: 'broken', detail: `Answered "${answer}".` }
    } catch (error) {
      return { state: 'broken', detail: (error as Error).message.slice(0, 300) }
    }
  }
}

/** The release's files under their own names, in a folder that only has to be moved into place. */
async function stageFiles(
  { id, executables }: PinnedTool,
  { unpack, files }: ToolRelease,
  download: string,
  scratch: string,
): Promise<string> {
  const unpacked = join(scratch, 'unpacked')
  const staged = join(scratch, 'tool')
  // Neither call is recursive: the scratch folder must exist and be fresh.
  await Promise.all([mkdir(unpacked), mkdir(staged)])
  if (unpack === 'tar.gz') {
    await runProgram('/usr/bin/tar', ['-xzf', download, '-C', unpacked], { timeoutMs: UNPACK_MS })
  }
  for (const [name, inner] of Object.entries(files)) {
    const file = join(staged, name)
    if (unpack === 'gzip') {
      await pipeline(createReadStream(download), createGunzip(), createWriteStream(file))
    } else if (unpack === 'none') {
      // Moves the download away, so such a release can name only one file.
      await rename(download, file)
    } else {
      const source = join(unpacked, inner)
      // The path has to stay inside the unpacked folder, and a file that isn't in the archive
      // fails here under the tool's name.
      if (!inner || inner.includes('..') || !existsSync(source)) {
        throw new ToolbeltError(`The ${id} release does not hold ${inner}.`)
      }
      await rename(source, file)
    }
    // Only executables are made runnable; a data file keeps the mode it was written with.
    if (executables.includes(name)) await chmod(file, 0o755)
  }
  return staged
}

async function firstLineOf(file: string, args: readonly string[]): Promise<string> {
  const options = { timeoutMs: HEALTH_MS, maxBuffer: MAX_ANSWER_BYTES }
  const { stdout, stderr } = await runProgram(file, args, options)
  // Standard output goes first, so standard error supplies the line only when the former is blank.
  // No output at all gives an empty string.
  const [line = ''] = `${stdout}${stderr}`.trim().split('\n')
  return line.trim().slice(0, 200)
}
