/*
 * Decides, without running it, whether a shell command may destroy something outside the folders
 * that may be changed freely, and lists the programs it calls. The split command is read segment
 * by segment into one mutable `Reading`, which carries the current folder, the programs and the
 * reason found, so the segments must be read in order. Each program is looked up in tables of
 * dangers and rules. Wrappers, shells that are handed text, and substitutions lead back into the
 * same reading functions. A path that can't be worked out counts as unsafe, unless a sandbox
 * contains the command.
 */
import { accessSync, constants, existsSync, statSync } from 'node:fs'
import { basename, dirname, resolve } from 'node:path'
import { DANGERS, type Danger } from '@/base/run-texts'
import { isInside } from './folders'
import { gitDanger } from './git-command'
import { reachesEditor } from './plain-command'
import { HERE, type ShellSegment, type ShellWord, splitShellCommand } from './tokens'
import { isWrapper, wrappedCommand } from './wrappers'

export interface ShellJudgement {
  destructive: boolean
  /** What the command runs, each once, in order. */
  programs: string[]
  /**
   * Present exactly when `destructive` is true.
   */
  reason?: Danger
}

export interface ShellSurroundings {
  /** The folders that the agent may change freely. */
  safe: readonly string[]
  home: string
  /** A sandbox stops what can't be read, so that only harm that is known counts. */
  isContained?: boolean
}

/**
 * Limits only the list that is returned; programs beyond it are judged all the same.
 */
export const MAX_PROGRAMS = 12
const MAX_DEPTH = 4

/**
 * Used where a command isn't parsed. A `>` counts wherever it stands, even within quotes.
 */
const RISKY_WORDS =
  /\b(rm|rmdir|unlink|shred|dd|mkfs\S*|truncate|mv|sudo|doas|chmod|chown|kill|pkill|killall|git|curl|wget|eval|find|xargs)\b|>/

const SHELLS = ['sh', 'bash', 'zsh', 'dash', 'ksh', 'fish']
const DOWNLOADERS = ['curl', 'wget', 'fetch', 'aria2c']
const DELETERS = ['rm', 'rmdir', 'unlink', 'shred']

/** Words before a program that are not it. */
const KEYWORDS = ['if', 'then', 'else', 'elif', 'fi', 'do', 'done', 'while', 'until', '!', '{', '}']
const LISTS = ['for', 'case', 'select']

/** Where the programs of the system lie: a file of the same name elsewhere may be the agent's own. */
const SYSTEM_FOLDERS = ['/bin', '/usr/bin', '/usr/local/bin', '/opt/homebrew/bin', '/sbin', '/usr/sbin']

/**
 * These count as dangerous whatever their arguments are, and they take precedence over a rule of
 * the same name.
 */
const DANGEROUS_PROGRAMS = new Map<string, Danger>([
  ['sudo', DANGERS.administrator],
  ['doas', DANGERS.administrator],
  ['su', DANGERS.otherUser],
  ['dd', DANGERS.disks],
  ['mkfs', DANGERS.erasedDisk],
  ['diskutil', DANGERS.changedDisks],
  ['kill', DANGERS.programs],
  ['pkill', DANGERS.programs],
  ['killall', DANGERS.programs],
  ['shutdown', DANGERS.shutdown],
  ['reboot', DANGERS.restart],
  ['crontab', DANGERS.startup],
  ['launchctl', DANGERS.startup],
  ['systemctl', DANGERS.startup],
  ['osascript', DANGERS.apps],
])

/**
 * Reasons that stand for something unknown rather than for harm that was seen; `note` drops them
 * when a sandbox contains the command.
 */
const GUESSES: readonly Danger[] = [
  DANGERS.downloaded,
  DANGERS.unread,
  DANGERS.computed,
  DANGERS.computedProgram,
  DANGERS.code,
]
const HARMLESS_TARGETS = /^\/dev\/(null|stdin|stdout|stderr|tty)$/

/** How `chmod` is told what to change. */
const MODE = /^([0-7]+|[ugoa]*[-+=][^/]*)$/
/** A pattern for folders may lead through a link. */
const THROUGH_ANY_FOLDER = /[*?[].*\/|(^|\/)\.[*?[]/

/** Options that name a file to write, with the name when it is joined to them. */
const CURL_OUTPUT =
  /^(?:-[a-zA-Z#]*?[oDc]|--(?:output|output-dir|dump-header|cookie-jar|trace|trace-ascii|stderr)$)(.*)$/s
/**
 * The group holds what is joined to the option: `-Ofile` gives `file`, while a bare `-O` gives an
 * empty text, which sends `dangerOfDownload` on to the next word.
 */
const WGET_OUTPUT =
  /^(?:-[a-zA-Z]*?[OoaP]|--(?:output-document|output-file|append-output|directory-prefix)=?)(.*)$/s

/** Interpreters with the flag that hands them a program as text. */
const INLINE_CODE: Readonly<Record<string, string>> = {
  python: 'c',
  node: 'e',
  perl: 'e',
  ruby: 'e',
  php: 'r',
}
/**
 * Searches the program's text without parsing it, so a match within a string or a comment counts
 * too.
 */
const RISKY_CODE =
  /rmtree|unlink|\bremove|rmdir|rmSync|\brm\(|delete|truncate|system|subprocess|child_process|exec|spawn/i

/** Reads on from segment to segment; `cwd` is unknown after a change to a computed folder. */
interface Reading extends ShellSurroundings {
  /**
   * While this is undefined, relative paths can't be resolved, but absolute ones still can.
   */
  cwd: string | undefined
  /** The last change of folder may have failed. */
  isFolderUnsure: boolean
  /** Parts of it may not run, or more than once. */
  hasBranches: boolean
  depth: number
  programs: string[]
  reason?: Danger
}

/** Tells a routine command from one that destroys something outside the agent's own folders. */
export function readShellCommand(
  command: string,
  cwd: string | undefined,
  surroundings: ShellSurroundings,
  depth = 0,
): ShellJudgement {
  const split = splitShellCommand(command)
  if (!split) return judgeUnread(command, surroundings.isContained)
  // `readNested` passes a whole `Reading` as the surroundings, so the fields after the spread
  // start the folder, depth, flags and programs afresh.
  const reading: Reading = {
    ...surroundings,
    cwd,
    depth,
    isFolderUnsure: false,
    hasBranches: false,
    programs: [],
  }
  for (const [index, segment] of split.segments.entries()) {
    readSegment(reading, segment, split.segments[index - 1])
  }

  // Taken before the loop below adds the programs found in substitutions.
  const runsText = reading.programs.some((program) => SHELLS.includes(program) || program === 'eval')
  // A nested command may run before the folder changes or after it.
  const nestedFolder = reading.cwd === cwd ? cwd : undefined
  for (const nested of split.nested) {
    const inner = readNested(reading, nested, nestedFolder)
    const isDownloaded = runsText && DOWNLOADERS.includes(inner.programs[0] ?? '')
    // Assigned directly, because `note` would keep an earlier reason. In `bash -c "$(curl …)"` the
    // computed text was noted first, and the download tells more.
    if (isDownloaded && !reading.isContained) reading.reason = DANGERS.downloaded
  }
  const { programs, reason } = reading
  return {
    destructive: reason !== undefined,
    programs: [...new Set(programs)].slice(0, MAX_PROGRAMS),
    ...(reason !== undefined && { reason }),
  }
}

/**
 * The first reason stays; later ones are ignored.
 */
function note(reading: Reading, reason: Danger | undefined): void {
  if (reading.isContained && reason && GUESSES.includes(reason)) return
  reading.reason ??= reason
}

function judgeUnread(command: string, isContained = false): ShellJudgement {
  const destructive = !isContained && RISKY_WORDS.test(command)
  return { destructive, programs: [], ...(destructive && { reason: DANGERS.unread }) }
}

function readNested(reading: Reading, command: string, cwd: string | undefined): ShellJudgement {
  // The depth is compared before it is raised, so text at depth 5 is still parsed, and what is
  // nested within that is judged by its words alone.
  const inner =
    reading.depth > MAX_DEPTH
      ? judgeUnread(command, reading.isContained)
      : readShellCommand(command, cwd, reading, reading.depth + 1)
  reading.programs.push(...inner.programs)
  note(reading, inner.reason)
  return inner
}

function readSegment(reading: Reading, segment: ShellSegment, before: ShellSegment | undefined): void {
  const { joinedBy, redirects, words } = segment
  const folder = reading.cwd
  const isAfterChange = /^(cd|pushd)$/.test(before?.words[0]?.text ?? '')
  // In a pipe or beside others, a change of folder is not for this segment.
  const isElsewhere = isAfterChange && !['&&', ';', '\n'].includes(joinedBy)
  // In `cd authoring/missing; rm -rf *` the `rm` runs even if `cd` failed, so the folder is
  // forgotten. After `&&` it may be kept, as the command runs only if the change worked.
  if (isElsewhere || (joinedBy !== '&&' && reading.isFolderUnsure)) reading.cwd = undefined
  // Redirects are judged before the program is read, since a `cd` in this segment would change the
  // folder they resolve against.
  if (!areSafe(reading, redirects)) note(reading, DANGERS.overwrites)
  readProgram(reading, words, segment, before)
  // In a pipe it changed the folder for itself alone, and after "||" perhaps not at all.
  if (reading.cwd !== folder && joinedBy.startsWith('|')) reading.cwd = undefined
}

function readProgram(
  reading: Reading,
  given: readonly ShellWord[],
  segment: ShellSegment,
  before: ShellSegment | undefined,
): void {
  // The body of a function runs when its name does.
  const body = given[0]?.text === 'function' ? given.slice(2) : given
  // Stays set for the rest of the command, and from then on `changeFolder` no longer relies on any
  // `cd`.
  reading.hasBranches ||= body !== given || [...KEYWORDS, ...LISTS].includes(given[0]?.text ?? '')
  // Skips keywords and assignments: in `FPS=30 node a.js` the program is the second word.
  const start = body.findIndex(({ text }) => !KEYWORDS.includes(text) && !/^\w+\+?=/.test(text))
  const [first, ...words] = start < 0 ? [] : body.slice(start)
  // A segment of assignments alone runs nothing, and the words after `for`, `case` or `select` are
  // no program call.
  if (!first || LISTS.includes(first.text)) return
  const program = basename(first.text)
  // This decides only the name that is reported: `/bin/rm` becomes `rm`, while `./rm` keeps its
  // path. The rule is found by the base name in both cases.
  const isSystems = program === first.text || SYSTEM_FOLDERS.includes(dirname(first.text))
  reading.programs.push(isSystems ? program : first.text)
  const isOption = ({ text }: ShellWord) => /^-./.test(text)
  // Paths from options come last, so for `cp -t/etc a` the last file is `/etc`, which is the one
  // that the rule for `cp` checks.
  const files = [...words.filter((word) => !isOption(word)), ...words.filter(isOption).flatMap(fileInOption)]
  const call: ProgramCall = { program, words, files, segment, before }
  // A version at the end is cut off for the lookup, so `python3.12` finds the rule for `python`.
  const rule = isWrapper(program) ? dangerOfWrapped : RULES.get(program.replace(/[\d.]+$/, ''))
  const danger = first.isComputed
    ? DANGERS.computedProgram
    : (DANGEROUS_PROGRAMS.get(program.replace(/^mkfs\..*/, 'mkfs')) ?? rule?.(reading, call))
  note(reading, danger)
}

/** As in `--target-directory=/etc` and `-t/etc`. */
function fileInOption({ text, isComputed }: ShellWord): ShellWord[] {
  const file = text.startsWith('--') ? text.replace(/^[^=]*=?/, '') : text.slice(2)
  // Only text with a slash or tilde before another character is taken for a path; `--color=auto`
  // and `-rf` yield nothing.
  return /[/~]./.test(file) ? [{ text: file, isComputed }] : []
}

interface ProgramCall {
  program: string
  words: readonly ShellWord[]
  /** The words that are no options, then the paths in those that are. */
  files: readonly ShellWord[]
  segment: ShellSegment
  before: ShellSegment | undefined
}

/** Why a call of the program needs the person. */
type Rule = (reading: Reading, call: ProgramCall) => Danger | undefined

const needsSafe =
  (reason: Danger, pick = (files: readonly ShellWord[]) => files): Rule =>
  (reading, { files, words }) => {
    // With a separate `-t`, the target can stand anywhere among the files, so all of them are
    // checked. In `cp -t . authoring/a` the last file alone would look harmless.
    const namesTarget = words.some(({ text }) => /^-[a-zA-Z]*t$/.test(text))
    return areSafe(reading, namesTarget ? files : pick(files)) ? undefined : reason
  }

const last = (files: readonly ShellWord[]) => files.slice(-1)
const afterFirst = (files: readonly ShellWord[]) => files.slice(1)

/**
 * `mv` has its sources checked too, as they vanish from where they were, while `cp` only has its
 * target checked. For `chmod` the mode is left out of the files, and for `chown` the first word,
 * the owner.
 */
const RULES = new Map<string, Rule>([
  ...['cd', 'pushd'].map((program): [string, Rule] => [program, changeFolder]),
  ['popd', leaveFolder],
  ...[...SHELLS, 'eval'].map((program): [string, Rule] => [program, dangerOfText]),
  ...Object.keys(INLINE_CODE).map((program): [string, Rule] => [program, dangerOfCode]),
  ...DELETERS.map((program): [string, Rule] => [program, needsSafe(DANGERS.deletes)]),
  ...DOWNLOADERS.map((program): [string, Rule] => [program, dangerOfDownload]),
  ['find', dangerOfFind],
  ['git', dangerOfGit],
  ['ffmpeg', dangerOfConversion],
  ['quobrix', needOfEngine],
  ['mv', needsSafe(DANGERS.moves)],
  ['cp', needsSafe(DANGERS.overwrites, last)],
  ['install', needsSafe(DANGERS.overwrites, last)],
  ['rsync', needsSafe(DANGERS.overwrites, last)],
  ['tee', needsSafe(DANGERS.overwrites)],
  ['truncate', needsSafe(DANGERS.overwrites)],
  ['chmod', needsSafe(DANGERS.permissions, (files) => files.filter(({ text }) => !MODE.test(text)))],
  ['chown', needsSafe(DANGERS.permissions, afterFirst)],
  [
    'sed',
    (reading, call) => {
      const isInPlace = call.words.some(({ text }) => /^(-[a-zA-Z]*i|--in-place)/.test(text))
      // The first file word is taken for the script and left out.
      return isInPlace ? needsSafe(DANGERS.overwrites, afterFirst)(reading, call) : undefined
    },
  ],
])

function dangerOfWrapped(reading: Reading, { program, words, segment, before }: ProgramCall) {
  const inner = wrappedCommand(program, words)
  // When the wrapped command can't be made out, the name of a deleting program among the words is
  // enough.
  if (!inner) return words.some(({ text }) => DELETERS.includes(basename(text))) ? DANGERS.deletes : undefined
  const [first, ...others] = inner
  if (!first) return undefined
  // What xargs reads takes any place in the command.
  const isFilledIn = program === 'xargs'
  // Marking every argument as computed keeps its path from being resolved, so `ls media | xargs
  // rm` counts as deleting outside the free folders.
  const given = isFilledIn ? [...others, HERE].map((word) => ({ ...word, isComputed: true })) : others
  // The inner call notes its own danger, so there is nothing left to return.
  readProgram(reading, [first, ...given], segment, before)
  return undefined
}

/** A shell that is handed its commands as text. */
function dangerOfText(reading: Reading, { program, words, segment, before }: ProgramCall) {
  const isPiped = segment.joinedBy.startsWith('|') && segment.joinedBy !== '||'
  if (isPiped && DOWNLOADERS.includes(basename(before?.words[0]?.text ?? ''))) return DANGERS.downloaded
  // `eval` runs all its words as one text; a shell takes the value of `-c` or else its
  // here-document.
  const text = program === 'eval' ? joined(words) : (flagValue(words, 'c') ?? segment.heredoc)
  const command = text?.text
  if (command !== undefined) readNested(reading, command, reading.cwd)
  // A shell in a pipe without such text reads commands that only exist once the pipe runs.
  return text?.isComputed || (command === undefined && isPiped) ? DANGERS.computed : undefined
}

function dangerOfCode(_: Reading, { program, words, segment }: ProgramCall) {
  const code = flagValue(words, INLINE_CODE[program.replace(/[\d.]+$/, '')]!) ?? segment.heredoc
  return code && RISKY_CODE.test(code.text) ? DANGERS.code : undefined
}

function dangerOfGit(reading: Reading, { words }: ProgramCall) {
  // Lets `gitDanger` resolve folders by the same rules as other paths, starting from the current
  // one.
  const enter = (cwd: string | undefined, word: ShellWord) => pathOf(reading, cwd, word)
  return gitDanger(words, reading.cwd, enter, (folder) => isSafe(reading, folder))
}

function dangerOfDownload(reading: Reading, { program, words }: ProgramCall) {
  const output = program === 'curl' ? CURL_OUTPUT : WGET_OUTPUT
  const written = words.flatMap(({ text, isComputed }, at) => {
    // With `-O` the file's name comes from the address, so the current folder is judged in its
    // place.
    if (program === 'curl' && /^(-[a-zA-Z]*O|--remote-name)/.test(text)) return [HERE]
    const value = output.exec(text)?.[1]
    // A joined value is used as it is, an empty one means the next word, and no match means that
    // the word names no output.
    return value ? [{ text: value, isComputed }] : value === '' ? (words[at + 1] ?? []) : []
  })
  return areSafe(reading, written) ? undefined : DANGERS.overwrites
}

/** It replaces what it writes only when it is told to. */
function dangerOfConversion(reading: Reading, { words }: ProgramCall) {
  if (!words.some(({ text }) => text === '-y')) return undefined
  // Keeps words that may name a file to be replaced: inputs after `-i` and paths where nothing
  // exists yet drop out, while a path that can't be resolved stays in.
  const written = words.filter((word, at) => {
    const path = pathOf(reading, reading.cwd, word)
    return words[at - 1]?.text !== '-i' && (path === undefined || existsSync(path))
  })
  return areSafe(reading, written) ? undefined : DANGERS.overwrites
}

/** The engine's browser can't start within a sandbox. */
function needOfEngine({ isContained }: Reading, { words }: ProgramCall) {
  return isContained && !reachesEditor(words.map(({ text }) => text)) ? DANGERS.engine : undefined
}

function dangerOfFind(reading: Reading, { words: given, segment, before }: ProgramCall) {
  // These options stand before the folders and would otherwise be taken for the first test, which
  // leaves no folders to check.
  const words = given.filter(({ text }) => !/^-([HP]|O\d)$/.test(text))
  const firstTest = words.findIndex(({ text }) => /^[-(!]/.test(text))
  const [roots, tests] = firstTest < 0 ? [words, []] : [words.slice(0, firstTest), words.slice(firstTest)]
  const followsLinks = tests.some(({ text }) => text === '-L' || text === '-follow')
  const searched = roots.length > 0 ? roots : [HERE]
  // Followed links can lead anywhere, so the folders named no longer tell what is found.
  const found = followsLinks ? [{ ...HERE, isComputed: true }] : searched
  if (tests.some(({ text }) => text === '-delete') && !areSafe(reading, found)) return DANGERS.deletes
  for (const [at, { text }] of tests.entries()) {
    if (!/^-(exec|execdir|ok|okdir)$/.test(text)) continue
    const rest = tests.slice(at + 1)
    // A `+` ends the command only right after `{}`; elsewhere it is an argument.
    const end = rest.findIndex((word, index) => {
      return word.text === ';' || (word.text === '+' && rest[index - 1]?.text === '{}')
    })
    const inner = end < 0 ? rest : rest.slice(0, end)
    // Judges the call as if it were given the searched folders: `find media -exec rm {} \;` is
    // read as `rm media`.
    const filledIn = inner.flatMap((word) => (word.text.includes('{}') ? found : [word]))
    readProgram(reading, filledIn, segment, before)
  }
  return undefined
}

/** The value of a short flag, joined to it or as the next word. */
function flagValue(words: readonly ShellWord[], letter: string): ShellWord | undefined {
  for (const [index, { text, isComputed }] of words.entries()) {
    if (text === '--') return undefined
    // `-lc` ends with the letter, so the value is the next word; in `-c'ls'` it is joined and is
    // cut out below.
    if (/^-[a-zA-Z]+$/.test(text) && text.endsWith(letter)) return words[index + 1]
    if (text.startsWith(`-${letter}`)) return { text: text.slice(2), isComputed }
  }
  return undefined
}

function joined(words: readonly ShellWord[]): ShellWord {
  // One computed word makes the whole text computed.
  return {
    text: words.map(({ text }) => text).join(' '),
    isComputed: words.some(({ isComputed }) => isComputed),
  }
}

function changeFolder(reading: Reading, { words }: ProgramCall): undefined {
  const [target = { text: reading.home, isComputed: false }, ...more] = words
  // More than one target, an option or an earlier branch leaves the new folder unknown; without a
  // target, `cd` goes home.
  const isPlain = more.length === 0 && !/^-/.test(target.text) && !reading.hasBranches
  reading.cwd = isPlain ? pathOf(reading, reading.cwd, target) : undefined
  // What ran before may have removed it.
  const isFirst = reading.depth === 0 && reading.programs.length === 1
  // An unsure folder is kept only across `&&`; `readSegment` forgets it after any other joiner.
  reading.isFolderUnsure = reading.cwd !== undefined && !(isFirst && canEnter(reading.cwd))
}

function leaveFolder(reading: Reading): undefined {
  // The folders that `pushd` stacked aren't tracked, so where `popd` leads is unknown.
  reading.cwd = undefined
}

function pathOf(
  reading: Reading,
  cwd: string | undefined,
  { text, isComputed }: ShellWord,
): string | undefined {
  if (isComputed || text === '-') return undefined
  const path = text.replace(/^~(?=\/|$)/, reading.home)
  // Another user's home, as in `~name/x`, can't be worked out here.
  if (path.startsWith('~')) return undefined
  if (cwd === undefined) return path.startsWith('/') ? path : undefined
  // Resolving also folds `..`, which turns `authoring/../media` into `media` before it is
  // compared.
  return resolve(cwd, path)
}

function areSafe(reading: Reading, files: readonly ShellWord[]): boolean {
  // An empty list is safe, so a rule finds no danger in a call that names no files.
  return files.every((file) => {
    return isSafe(
      reading,
      THROUGH_ANY_FOLDER.test(file.text) ? undefined : pathOf(reading, reading.cwd, file),
    )
  })
}

function isSafe({ safe, isContained = false }: Reading, path: string | undefined): boolean {
  // An unknown path passes only within a sandbox.
  return path === undefined ? isContained : HARMLESS_TARGETS.test(path) || isInside(safe, path)
}

function canEnter(path: string): boolean {
  try {
    // For a folder, the right to execute is the right to enter it; a missing path throws and so
    // gives false.
    accessSync(path, constants.X_OK)
    return statSync(path).isDirectory()
  } catch {
    return false
  }
}
