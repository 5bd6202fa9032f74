import { fork } from 'node:child_process'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { ENGINE_PROGRAM } from '@/headless/paths'
import { type EngineOptions, optionArgv } from './engine-options'
import { settings } from './settings'

/** What the engine prints. */
export interface EngineOutput {
  ok: boolean
  command?: string
  error?: { message?: string; details?: unknown }
  [field: string]: unknown
}

const MAX_OUTPUT = 256 * 1024 ** 2
const MAX_TOLD = 2000
/** Linux refuses a program's argument from 128 KiB on. */
const MAX_ARGUMENT = 100_000

export async function runEngineLine(words: readonly string[], engine: EngineOptions): Promise<EngineOutput> {
  const line = [...words, ...optionArgv({ ...settings.engineDefaults, ...engine }, ['project'])]
  const { text, errors } = settings.inProcess
    ? { text: await runEngineHere(line), errors: '' }
    : await withoutLongArguments(line, runEngineProgram)
  try {
    return JSON.parse(text) as EngineOutput
  } catch {
    const message = (errors || text || 'The engine did not answer.').slice(0, MAX_TOLD)
    return { ok: false, error: { message } }
  }
}

async function runEngineHere(line: readonly string[]): Promise<string> {
  const { runEngineCli } = await import('@/headless/engine')
  return (await runEngineCli(line)).text
}

function runEngineProgram(line: readonly string[]): Promise<{ text: string; errors: string }> {
  return new Promise((answered, failed) => {
    // Its channel tells the program when this process dies.
    const child = fork(ENGINE_PROGRAM, line, { silent: true, execArgv: [] })
    const output = { text: '', errors: '' }
    const gather = (part: keyof typeof output) => (chunk: string) => {
      output[part] += chunk
      if (output[part].length > MAX_OUTPUT) child.kill()
    }
    child.stdout!.setEncoding('utf8').on('data', gather('text'))
    child.stderr!.setEncoding('utf8').on('data', gather('errors'))
    child.on('error', failed).on('close', () => answered(output))
  })
}

/** Long JSON goes through files: the engine takes either. */
async function withoutLongArguments<T>(
  line: readonly string[],
  run: (line: readonly string[]) => Promise<T>,
): Promise<T> {
  if (line.every((word) => word.length <= MAX_ARGUMENT)) return run(line)
  const folder = await mkdtemp(join(tmpdir(), 'quobrix-arguments-'))
  try {
    const files = line.map(async (word, index) => {
      if (word.length <= MAX_ARGUMENT) return word
      const file = join(folder, `${index}.json`)
      await writeFile(file, word)
      return file
    })
    return await run(await Promise.all(files))
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}
