import { mkdirSync } from 'node:fs'
import { appendFile, readdir, rename, rm, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { scrubTelemetryText } from '@quobrix/desktop-bridge/diagnostics'

const LOG_FOLDER = 'agent-runs'
const INDEX = 'runs.jsonl'
const PREVIOUS_INDEX = 'runs.previous.jsonl'

const MAX_LOG_BYTES = 8 * 1024 ** 2
/** Room for the line that says that the log was cut off. */
const LAST_LINE_BYTES = 64
const MAX_INDEX_BYTES = 4 * 1024 ** 2
/** Whatever a text itself calls a key, token or password. */
const NAMED_SECRETS = /((?:api[_-]?key|token|secret|password)["']?\s*[=:]\s*["']?)[^\s"',;&]+/gi
/** Keys of services, by their usual beginnings. */
const KEYS = /\b(?:(?:sk|pk|rk|hf|gh[posu]|github_pat|glpat|xox[abp])[-_]|AKIA|AIza)[\w-]{8,}/g
const DAYS_KEPT = 14
const DAY_MS = 24 * 60 * 60 * 1000

/** One run as JSON lines. Recording never waits for the disk, and a full disk never stops a run. */
export class RunLog {
  #queue: string[] = []
  #writing: Promise<void> = Promise.resolve()
  #offered = 0
  #isTruncated = false
  #usage: object | undefined
  readonly #startedAt = performance.now()

  constructor(
    private readonly file: string,
    private readonly index?: string,
  ) {}

  /** Settles when all that was recorded so far is written. */
  get closed(): Promise<void> {
    return this.#writing
  }

  record(event: string, fields: object = {}): void {
    if (event === 'provider.usage') this.#usage = fields
    if (this.#isTruncated) return
    const ms = Math.round(performance.now() - this.#startedAt)
    const line = JSON.stringify({ at: new Date().toISOString(), ms, event, ...withoutPersonalData(fields) })
    this.#offered += Buffer.byteLength(line) + 1
    this.#isTruncated = this.#offered > MAX_LOG_BYTES - LAST_LINE_BYTES
    this.#queue.push(
      this.#isTruncated ? JSON.stringify({ event: 'log.truncated', bytes: this.#offered }) : line,
    )
    this.#write(this.file, () => this.#queue.splice(0))
  }

  /** One line in the index of all runs. */
  summarize(summary: object): void {
    if (!this.index) return
    const usage = this.#usage && { usage: this.#usage }
    const line = { at: new Date().toISOString(), ...withoutPersonalData(summary), ...usage }
    this.#write(this.index, () => [JSON.stringify(line)])
  }

  #write(file: string, takeLines: () => string[]): void {
    this.#writing = this.#writing
      .then(async () => {
        const lines = takeLines()
        if (lines.length > 0) await appendFile(file, `${lines.join('\n')}\n`, { mode: 0o600 })
      })
      .catch(() => {})
  }
}

/** Later runs of a day sort after earlier ones; the name ends with the start of the run's id. */
export function openRunLog(baseFolder: string, runId: string, now = new Date()): RunLog {
  const [day, time] = now.toISOString().split('T') as [string, string]
  const folder = join(baseFolder, LOG_FOLDER, day)
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
  } catch {
    // The log's writes fail then, which nobody waits for.
  }
  const id = runId.replace(/[^A-Za-z0-9-]/g, '').slice(0, 12)
  const name = `${time.replace(/\D/g, '')}-${id}.jsonl`
  return new RunLog(join(folder, name), join(baseFolder, LOG_FOLDER, INDEX))
}

export async function pruneRunLogs(baseFolder: string, now: Date): Promise<void> {
  const folder = join(baseFolder, LOG_FOLDER)
  try {
    const index = join(folder, INDEX)
    const size = await stat(index).then(
      (info) => info.size,
      () => 0,
    )
    if (size > MAX_INDEX_BYTES) await rename(index, join(folder, PREVIOUS_INDEX))
    const oldest = now.getTime() - DAYS_KEPT * DAY_MS
    for (const name of await readdir(folder)) {
      if (!/^\d{4}-\d{2}-\d{2}$/.test(name)) continue
      const day = join(folder, name)
      if ((await stat(day)).mtimeMs < oldest) await rm(day, { recursive: true })
    }
  } catch {
    // Old logs stay until the next start.
  }
}

function withoutPersonalData(fields: object): object {
  return Object.fromEntries(Object.entries(fields).map(([name, value]) => [name, scrubbed(value)]))
}

function scrubbed(value: unknown): unknown {
  if (typeof value === 'string') return withoutSecrets(value)
  if (Array.isArray(value)) return value.map(scrubbed)
  return typeof value === 'object' && value !== null ? withoutPersonalData(value) : value
}

function withoutSecrets(text: string): string {
  const home = homedir()
  const [before = '', ...paths] = home.length > 1 ? text.split(home) : [text]
  const shown = before + paths.map((path) => `<path>${path.replace(/^[^\s:'"()]*/, '')}`).join('')
  return scrubTelemetryText(shown.replace(NAMED_SECRETS, '$1<token>').replace(KEYS, '<token>'))
}
