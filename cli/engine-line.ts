import { fork } from 'node:child_process'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { withScratchFolder } from '@/headless/lib/scratch-folder'
import { ENGINE_PROGRAM } from '@/headless/paths'
import { ENGINE_WORD, type EngineOptions, optionArgv } from './engine-options'
import { runInService } from './service-call'
import { settings } from './settings'

/** What the engine prints. */
export interface EngineOutput {
  ok: boolean
  command?: string
  error?: { message?: string; details?: unknown }
  [field: string]: unknown
}

interface EngineAnswer {
  text: string
  exitCode: number
  /** What the program wrote to its error stream. */
  errors: string
}

const MAX_OUTPUT = 256 * 1024 ** 2
const MAX_TOLD = 2000
/** Linux refuses a program's argument from 128 KiB on. */
const MAX_ARGUMENT = 100_000

export async function runEngineLine(words: readonly string[], engine: EngineOptions): Promise<EngineOutput> {
  const line = [...words, ...optionArgv(engine, ['project'])]
  return readOutput(await runWithShortArguments(line))
}

/** As a command line of its own, which finds the warm browser that this process has not. */
export async function runEngineLineInService(
  words: readonly string[],
  { project: _, ...engine }: EngineOptions,
): Promise<EngineOutput> {
  const result = await runInService([ENGINE_WORD, ...words], engine)
  return result ? readOutput({ text: result.text, errors: '' }) : runEngineLine(words, engine)
}

function readOutput({ text, errors }: Pick<EngineAnswer, 'text' | 'errors'>): EngineOutput {
  try {
    return JSON.parse(text) as EngineOutput
  } catch {
    const message = (errors || text || 'The engine did not answer.').slice(0, MAX_TOLD)
    return { ok: false, error: { message } }
  }
}

/** Edits that overtake another one make it begin anew. */
const PATIENCE_MS = 1500

let lastEdit: Promise<unknown> = Promise.resolve()

/** In this process where it has a warm browser, else as a program that cleans up when this process is killed. */
export async function runEngine(line: readonly string[]): Promise<EngineAnswer> {
  if (!settings.inProcess) return runEngineProgram(line)
  const { runEngineCli } = await import('@/headless/engine')
  const run = async () => ({ ...(await runEngineCli(line)), errors: '' })
  if (!line.includes('--in-place')) return run()
  // Each edit of a file builds on what the one before has written; long work is not waited for.
  const edit = Promise.race([lastEdit, delay(PATIENCE_MS, undefined, { ref: false })]).then(run)
  lastEdit = edit.catch(() => {})
  return edit
}

function runEngineProgram(line: readonly string[]): Promise<EngineAnswer> {
  return new Promise((answered, failed) => {
    // Its channel tells the program when this process dies.
    const child = fork(ENGINE_PROGRAM, line, { silent: true, execArgv: [] })
    const output = { text: '', errors: '' }
    const gather = (part: keyof typeof output) => (chunk: string) => {
      output[part] += chunk
      if (output[part].length > MAX_OUTPUT) child.kill()
    }
    child.stdout!.setEncoding('utf8').on('data', gather('text'))
    child.stderr!.setEncoding('utf8').on('data', gather('errors')).pipe(process.stderr)
    child.on('error', failed).on('close', (exitCode) => answered({ ...output, exitCode: exitCode ?? 1 }))
  })
}

/** Long JSON goes through files: the engine takes either. */
async function runWithShortArguments(line: readonly string[]): Promise<EngineAnswer> {
  if (line.every((word) => word.length <= MAX_ARGUMENT)) return runEngine(line)
  return withScratchFolder('arguments', async (folder) => {
    const files = line.map(async (word, index) => {
      if (word.length <= MAX_ARGUMENT) return word
      const file = join(folder, `${index}.json`)
      await writeFile(file, word)
      return file
    })
    return runEngine(await Promise.all(files))
  })
}
