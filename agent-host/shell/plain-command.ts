import { resolve } from 'node:path'
import { catalogOnly, splitEngineOptions } from '../../cli/engine-options'
import { isInside } from './folders'

/** What every shell takes for the same: blanks, the signs between commands, and words in which it fills nothing in. */
const PART = /[ \t]+|(?<joint>&&|\|\||[;|\n])|(?<word>(?!=)(?:[\w./:=,@%+-]+|'[^']*'|"[^"$`\\!]*")+)/y

/** Change what no program does. */
const SETTING = /^(LANG|LC_ALL|TZ|CI|NO_COLOR|FORCE_COLOR)=/

/** Only print what they are told or find, whatever their options. */
const READERS = 'ls cat head tail wc grep stat du df pwd echo basename dirname which true'.split(' ')

/** The same of git, but for some options. */
const GIT_READERS = 'status log show diff blame shortlog describe rev-parse ls-files ls-tree'.split(' ')
/** They write a file or start a program. Git takes options that are cut short, too. */
const GIT_WRITES = /^--(ou|ex|textc)/

/** Whether nobody needs to be asked: the command is plain, and only reads in these folders or speaks to the editor. */
export function isPlainAndHarmless(command: string, cwd: string, readable: readonly string[]): boolean {
  const mayRead = (word: string) => isInside(readable, resolve(cwd, fileIn(word)))
  const calls = plainCalls(command)
  return !!calls?.every(([program = '', ...words]) =>
    program === 'quobrix' ? reachesEditor(words) : READERS.includes(program) && words.every(mayRead),
  )
}

/**
 * What the person may allow for the rest of the chat, as "cat" or "git log". Nothing when a part of the command may
 * delete or overwrite: nearly every program does in some form, so a yes to one call says nothing about the next.
 */
export function lastingPermissions(command: string): string[] {
  const names = plainCalls(command)?.map(([program = '', subcommand = '', ...words]) => {
    if (READERS.includes(program)) return program
    const onlyReads =
      program === 'git' && GIT_READERS.includes(subcommand) && !words.some((word) => GIT_WRITES.test(word))
    return onlyReads ? `git ${subcommand}` : null
  })
  return names?.every((name) => name !== null) ? [...new Set(names)] : []
}

/** The programs with their words; nothing when the command holds more than plain words. */
function plainCalls(command: string): string[][] | undefined {
  const calls: string[][] = [[]]
  PART.lastIndex = 0
  while (PART.lastIndex < command.length) {
    const { joint, word } = PART.exec(command)?.groups ?? {}
    if (PART.lastIndex === 0) return undefined
    if (joint) calls.push([])
    else if (word && !(SETTING.test(word) && calls.at(-1)!.length === 0)) {
      calls.at(-1)!.push(word.replace(/'([^']*)'|"([^"]*)"/g, '$1$2'))
    }
  }
  const known = calls.filter(([program]) => program !== undefined)
  return known.some(([program]) => program!.includes('=')) ? undefined : known
}

/** As in `--file=/etc/hosts` and `-rf/etc/hosts`. */
function fileIn(word: string): string {
  return word.startsWith('-') ? word.replace(/^[^=/.]*=?/, '') : word
}

/** The commands of `quobrix` for the open project keep the rules of the chat; the engine works on any file. */
export function reachesEditor(argv: readonly string[]): boolean {
  const { command, engine } = splitEngineOptions(argv)
  const isForEngine = Object.keys(engine).length > 0 || /^(-|engine$|toolbelt$|mcp$)/.test(command[0] ?? '')
  return catalogOnly(argv) || !isForEngine
}
