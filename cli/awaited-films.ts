import { dirname, resolve } from 'node:path'
import { failureOutput } from '@/headless/lib/engine-cli'
import { filmTaken } from '@/headless/output-claim'
import { ENGINE_WORD, splitEngineOptions } from './engine-options'
import type { CommandLineResult } from './settings'

interface CommandLine {
  cwd: string
  argv: readonly string[]
}

/** The file that the words name for a render; one named otherwise is kept apart once its turn has come. */
export function filmOf({ cwd, argv }: CommandLine): string | undefined {
  if (argv[0] === ENGINE_WORD) {
    const out = argv[1] === 'render' ? optionValue(argv, 'out') : undefined
    return out === undefined ? undefined : resolve(cwd, out)
  }
  const { command, engine } = splitEngineOptions(argv)
  const name = command[0] === 'render' ? optionValue(command, 'file-name') : undefined
  if (name === undefined || typeof engine.project !== 'string') return undefined
  return resolve(cwd, dirname(engine.project), 'exports', name.trim())
}

/** Refuses a render to a film that an earlier command still renders, in the form that the command answers in. */
export function refuseFilm({ argv }: CommandLine, film: string): CommandLineResult {
  const error = filmTaken(film)
  const { body, exitCode } = failureOutput('render', error)
  return { exit: exitCode, text: argv[0] === ENGINE_WORD ? JSON.stringify(body, null, 2) : error.message }
}

function optionValue(words: readonly string[], name: string): string | undefined {
  const at = words.findLastIndex((word) => word === `--${name}` || word.startsWith(`--${name}=`))
  const word = words[at]
  return word?.includes('=') ? word.slice(word.indexOf('=') + 1) : word && words[at + 1]
}
