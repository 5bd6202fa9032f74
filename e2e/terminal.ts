/*
 * Runs the command line program in a temporary folder and cleans up after it. `openTerminal`
 * points the program at the bundled FFmpeg tools and at a runtime folder of its own, where the
 * render service leaves a JSON record with its process id. Commands go through `start`, with `run`
 * and `engine` adding the exit code and the parsed output. `close` has to come last, as it ends
 * the service and deletes the folder.
 */
import { type ChildProcess, execFileSync, spawn } from 'node:child_process'
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { createRequire } from 'node:module'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { setTimeout as delay } from 'node:timers/promises'
import { runningProcesses } from '@/headless/lib/running-processes'
import { QUOBRIX_PROGRAM } from '@/headless/paths'

/**
 * An ES module has no `require` of its own, and the two packages below are loaded through it for
 * their `path`.
 */
const require = createRequire(import.meta.url)
export const FFMPEG: string = require('@ffmpeg-installer/ffmpeg').path
export const FFPROBE: string = require('@ffprobe-installer/ffprobe').path

const ENDS_MS = 30_000

export interface Answer {
  exit: number
  output: { ok: boolean; assetId?: string; error?: { code: string; message: string } }
}

/** A folder to run commands in, with a render service of its own. */
export function openTerminal() {
  const folder = mkdtempSync(join(tmpdir(), 'quobrix-e2e-'))
  const runtimeFolder = join(folder, 'runtime')
  const env = {
    ...process.env,
    QUOBRIX_FFMPEG: FFMPEG,
    QUOBRIX_FFPROBE: FFPROBE,
    QUOBRIX_RUNTIME_DIR: runtimeFolder,
  }

  function start(
    words: readonly string[],
    changes: NodeJS.ProcessEnv = {},
    input: 'ignore' | 'pipe' = 'ignore',
  ): ChildProcess {
    // `changes` is spread last and wins over the shared environment. Errors go straight to the
    // output of the tests, so `stdout` holds only what the command prints there.
    return spawn(process.execPath, [QUOBRIX_PROGRAM, ...words], {
      cwd: folder,
      env: { ...env, ...changes },
      stdio: [input, 'pipe', 'inherit'],
    })
  }

  async function run(words: readonly string[]): Promise<{ exit: number; printed: string }> {
    const command = start(words)
    // Listens before the output is read, as `close` could otherwise fire before anyone waits for
    // it.
    const ended = new Promise<number>((end) => command.on('close', end))
    const printed = await text(command.stdout!)
    return { exit: await ended, printed }
  }

  /** Runs a line of the engine; whatever happens, it prints one JSON object. */
  async function engine(...words: string[]): Promise<Answer> {
    const { exit, printed } = await run(['engine', ...words])
    return { exit, output: JSON.parse(printed) }
  }

  // Gives undefined as long as the runtime folder is missing or holds no `.json` file.
  function servicePid(): number | undefined {
    const names = existsSync(runtimeFolder) ? readdirSync(runtimeFolder) : []
    const record = names.find((name) => name.endsWith('.json'))
    return record && JSON.parse(readFileSync(join(runtimeFolder, record), 'utf8')).pid
  }

  return {
    folder,
    runtimeFolder,
    start,
    run,
    engine,
    servicePid,

    makeFile(name: string, args: readonly string[]): void {
      execFileSync(FFMPEG, ['-v', 'error', ...args, join(folder, name)])
    },

    /** Answers their ids in the library beside them. */
    async importAll(names: readonly string[]): Promise<(string | undefined)[]> {
      const answers = await Promise.all(names.map((name) => engine('import', name, '--workspace', 'library')))
      return answers.map(({ output }) => output.assetId)
    },

    async close(): Promise<void> {
      // Read before the folder goes, since the record lies inside it. The service must also have
      // ended by then, or it could still write there.
      const pid = servicePid()
      if (pid && isAlive(pid)) {
        process.kill(pid, 'SIGHUP') // as the terminal that closes
        await waitForEnd([pid])
      }
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}

export function childrenOf(pid: number): number[] {
  return runningProcesses().flatMap((running) => (running.parent === pid ? running.pid : []))
}

export async function waitForEnd(processes: readonly number[]): Promise<void> {
  const limit = performance.now() + ENDS_MS
  while (processes.some(isAlive)) {
    if (performance.now() > limit) throw new Error(`Still running: ${processes.filter(isAlive).join(', ')}`)
    await delay(200)
  }
}

function isAlive(pid: number): boolean {
  // An ended process stays listed as a zombie, with a state such as `Z+`, until its parent
  // collects it. Counting it as alive could keep `waitForEnd` going until its limit.
  return runningProcesses().some((running) => running.pid === pid && !running.state.startsWith('Z'))
}
