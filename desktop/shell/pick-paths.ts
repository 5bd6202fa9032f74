/*
 * Lets the person choose files or folders and resolves to their absolute paths, or to an empty
 * list when they cancel. With a screen, the platform's dialog programs are tried in turn; the
 * first that gives an answer ends the search, and a cancelled dialog is an answer too. If none of
 * them works, or there is no screen, the person walks through folders in a list that is asked anew
 * after each step. That list reads the folder from disk each round, so it shows what is there at
 * that moment.
 */
import { spawn } from 'node:child_process'
import { readdir, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import type { PickOptions } from './desktop-shell'
import type { DrawnAnswer, DrawnQuestion } from './drawn-question'

type Ask = (question: DrawnQuestion) => Promise<DrawnAnswer>

/**
 * An answer names its button by position in this list, so the order here and the three numbers
 * below must change together.
 */
const BUTTONS = ['Choose', 'Parent Folder', 'Cancel']
const [CHOOSE, PARENT, CANCEL] = [0, 1, 2]

/** Asks by the system's own dialog, else by a list that the page draws. */
export async function pickPaths(
  options: PickOptions,
  ask: Ask,
  { hasScreen }: { hasScreen: boolean },
): Promise<string[]> {
  if (hasScreen) {
    // An empty list is truthy, so a dialog that was closed returns here and no second one opens.
    // Undefined alone moves on to the next program.
    for (const [program, ...args] of systemDialogs(options)) {
      const paths = await runDialog(program, args)
      if (paths) return paths
    }
  }
  return pickFromList(options, ask)
}

/** Programs that print the chosen paths, one a line. */
function systemDialogs({ kind, title, multiple, startIn = homedir() }: PickOptions): [string, ...string[]][] {
  const isFolder = kind === 'folder'
  if (process.platform === 'darwin') {
    const several = multiple ? ' with multiple selections allowed' : ''
    // Title and start folder reach the script as arguments and not as part of its text, so quotes
    // in either can't break it.
    const choose = `choose ${kind} with prompt (item 1 of argv) default location POSIX file (item 2 of argv)`
    const script = `on run argv
      set chosen to ${choose}${several}
      if class of chosen is not list then set chosen to {chosen}
      set paths to ""
      repeat with each in chosen
        set paths to paths & POSIX path of each & linefeed
      end repeat
      return paths
    end run`
    return [['osascript', '-e', script, title, startIn]]
  }
  // With no program to try, the loop in pickPaths does nothing and the drawn list takes over.
  if (process.platform === 'win32') return []
  // zenity is tried before kdialog. The slash that join puts behind startIn tells zenity to open
  // inside that folder.
  return [
    [
      'zenity',
      ...['--file-selection', `--title=${title}`, `--filename=${join(startIn, '/')}`, '--separator=\n'],
      ...(isFolder ? ['--directory'] : []),
      ...(multiple ? ['--multiple'] : []),
    ],
    [
      'kdialog',
      ...['--title', title, ...(multiple && !isFolder ? ['--multiple', '--separate-output'] : [])],
      ...[isFolder ? '--getexistingdirectory' : '--getopenfilename', startIn],
    ],
  ]
}

/** Nothing when the program isn't there or can't show itself; no paths when the person closed it. */
function runDialog(program: string, args: readonly string[]): Promise<string[] | undefined> {
  return new Promise((answer) => {
    let output = ''
    const child = spawn(program, args, { stdio: ['ignore', 'pipe', 'ignore'] })
    child.on('error', () => answer(undefined))
    child.stdout.setEncoding('utf8').on('data', (text) => {
      output += text
    })
    // Waits for close and not for exit, as output may still arrive after the process has ended.
    // When the program could not start, error has already settled the promise and a later answer
    // changes nothing.
    child.on('close', (code) => {
      // Code 1 is what these programs give for a cancelled dialog; nothing was printed then, so
      // the answer is an empty list. Another code, or null after a signal, counts as no answer.
      const isAnswered = code === 0 || code === 1
      answer(
        isAnswered
          ? output
              .split('\n')
              .filter(Boolean)
              .map((path) => resolve(path))
          : undefined,
      )
    })
  })
}

/** A double click goes into a folder. */
async function pickFromList({ kind, title, multiple, startIn }: PickOptions, ask: Ask): Promise<string[]> {
  // The folder changes from round to round, and the loop ends by a return. From /home/a, opening
  // Films asks again in /home/a/Films, and Parent Folder leads back to /home/a. At the root,
  // dirname gives the root again.
  let folder = startIn ?? homedir()
  for (;;) {
    const entries = await entriesOf(folder, kind)
    const { button, chosen, opened } = await ask({
      message: title,
      detail: folder,
      buttons: BUTTONS,
      defaultButton: CHOOSE,
      cancelButton: CANCEL,
      list: { entries, isMultiple: multiple === true },
    })
    // Matters when files are wanted: Choose on a folder goes into it, while Choose on a.mp4 in
    // /home/a returns /home/a/a.mp4. With nothing chosen no branch applies, and the same folder is
    // asked again. When a folder is wanted, an empty choice means the folder on view.
    const onlyFolder = entries.find(({ name, isFolder }) => isFolder && chosen[0] === name)
    if (opened !== undefined) folder = join(folder, opened)
    else if (button === PARENT) folder = dirname(folder)
    else if (button === CANCEL) return []
    else if (kind === 'folder') return chosen.length > 0 ? chosen.map((name) => join(folder, name)) : [folder]
    else if (onlyFolder) folder = join(folder, onlyFolder.name)
    else if (chosen.length > 0) return chosen.map((name) => join(folder, name))
  }
}

/** Nothing of a folder that can't be read. */
async function entriesOf(
  folder: string,
  kind: PickOptions['kind'],
): Promise<{ name: string; isFolder: boolean }[]> {
  const names = (await readdir(folder).catch(() => [])).filter((name) => !name.startsWith('.'))
  const entries = await Promise.all(
    names.map(async (name) => {
      // A link to a folder counts as a folder. An entry that can't be looked up, such as a broken
      // link, counts as a file.
      const found = await stat(join(folder, name)).catch(() => undefined) // through links
      return { name, isFolder: found?.isDirectory() === true }
    }),
  )
  // Numbers in names sort by value, so film 2 comes before film 10. Folders come before files
  // whatever their names.
  const compare = new Intl.Collator(undefined, { numeric: true }).compare
  return entries
    .filter(({ isFolder }) => isFolder || kind === 'file')
    .sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || compare(a.name, b.name))
}
