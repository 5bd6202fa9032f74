/*
 * Works out which output file a render command names, without running it. Lines for the engine
 * name it in `--out`; others combine `--file-name` with the folder of `--project`. Lines that are
 * no render, or lack a needed option, give undefined.
 */
import { dirname, resolve } from 'node:path'
import { ENGINE_WORD, splitEngineOptions } from './engine-options'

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
  // The project `films/a.json` with the name `cut` gives `films/exports/cut` below the caller's
  // folder.
  return resolve(cwd, dirname(engine.project), 'exports', name.trim())
}

function optionValue(words: readonly string[], name: string): string | undefined {
  // The last occurrence wins. `--out=a.mp4` holds its value itself, while `--out a.mp4` takes it
  // from the word after.
  const at = words.findLastIndex((word) => word === `--${name}` || word.startsWith(`--${name}=`))
  const word = words[at]
  return word?.includes('=') ? word.slice(word.indexOf('=') + 1) : word && words[at + 1]
}
