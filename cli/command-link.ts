/*
 * Puts a starter for the command into a folder, takes it away again and tells whether it is there.
 * On Windows the starter is a small batch file, elsewhere a symbolic link. Linking and unlinking
 * both refuse when the name is taken by something that does not lead to a file called like the
 * command. Errors while writing or removing come back as results with exit code 1.
 */
import { lstatSync, mkdirSync, readFileSync, readlinkSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { basename, delimiter, dirname, join, resolve } from 'node:path'
import type { CommandLineResult } from '@quobrix/agent-core/commands/host'
import { ROOT } from '@/headless/paths'

const COMMAND = join(ROOT, 'cli', 'quobrix.mjs')
const IS_WINDOWS = process.platform === 'win32'
const LINK_NAME = IS_WINDOWS ? 'quobrix.cmd' : 'quobrix'

/** Where terminals find the command once it is installed. */
export function commandFolder(env: NodeJS.ProcessEnv = process.env): string {
  return resolve(env.QUOBRIX_BIN_DIR || join(homedir(), '.local', 'bin'))
}

export function isCommandLinked(folder: string): boolean {
  // Compares whole paths, so a link to another copy gives false here, although linkCommand may
  // replace it.
  return linkedCommand(join(folder, LINK_NAME)) === COMMAND
}

/** Lets every terminal run this build of `quobrix`. */
export function linkCommand(folder: string, env: NodeJS.ProcessEnv = process.env): CommandLineResult {
  const link = join(folder, LINK_NAME)
  if (belongsToOthers(link)) return othersProgram(link)
  try {
    mkdirSync(folder, { recursive: true })
    // An old link has to go first, as symlinkSync fails on a name that exists; `force` lets a
    // missing one pass.
    rmSync(link, { force: true })
    if (IS_WINDOWS) writeFileSync(link, `@node "${COMMAND}" %*\r\n`)
    else symlinkSync(COMMAND, link)
  } catch (error) {
    return { exit: 1, text: `quobrix could not be linked in ${folder}: ${(error as Error).message}` }
  }
  const isOnPath = (env.PATH ?? '').split(delimiter).includes(folder)
  const next = isOnPath ? 'Terminals can run it now.' : `Add ${folder} to your PATH to run it in terminals.`
  return { exit: 0, text: `quobrix is linked in ${folder}. ${next}` }
}

export function unlinkCommand(folder: string): CommandLineResult {
  const link = join(folder, LINK_NAME)
  if (belongsToOthers(link)) return othersProgram(link)
  try {
    rmSync(link, { force: true })
  } catch (error) {
    return { exit: 1, text: `${link} could not be removed: ${(error as Error).message}` }
  }
  return { exit: 0, text: `quobrix is no longer linked in ${folder}.` }
}

function belongsToOthers(link: string): boolean {
  // lstat also sees a link whose target is gone, so a stale link is judged by the name it points
  // to instead of passing for a free place.
  return lstatSync(link, { throwIfNoEntry: false }) !== undefined && linkedCommand(link) === undefined
}

function othersProgram(link: string): CommandLineResult {
  return { exit: 1, text: `${link} is another program. Set QUOBRIX_BIN_DIR to a folder without one.` }
}

/** The `quobrix` that a link starts, of this copy of the studio or of another one. */
function linkedCommand(link: string): string | undefined {
  try {
    const target = IS_WINDOWS
      ? /^@node "(.+)" %\*/.exec(readFileSync(link, 'utf8'))?.[1]
      : resolve(dirname(link), readlinkSync(link))
    // Only the file name has to match: `/gone/cli/quobrix.mjs` is recognised even when that copy
    // no longer exists.
    return target && basename(target) === basename(COMMAND) ? target : undefined
  } catch {
    // Reading a link fails for a regular file as well as for a missing one; belongsToOthers tells
    // these two apart with lstat.
    return undefined
  }
}
