import { statSync } from 'node:fs'
import { basename, resolve } from 'node:path'
import { isInside } from './folders'
import { gitDanger } from './git-command'
import { type ShellSegment, type ShellWord, splitShellCommand } from './tokens'

export interface ShellJudgement {
  destructive: boolean
  /** What the command runs, each once, in order. */
  programs: string[]
  reason?: string
}

export interface ShellSurroundings {
  /** The folders that the agent may change freely. */
  safe: readonly string[]
  home: string
}

const MAX_PROGRAMS = 12
const MAX_DEPTH = 4

const RISKY_WORDS =
  /\b(rm|rmdir|unlink|shred|dd|mkfs\S*|truncate|mv|sudo|doas|chmod|chown|kill|pkill|killall|git|curl|wget|eval|find|xargs)\b|>/

const SHELLS = ['sh', 'bash', 'zsh', 'dash', 'ksh', 'fish']
const DOWNLOADERS = ['curl', 'wget', 'fetch', 'aria2c']
const DELETERS = ['rm', 'rmdir', 'unlink', 'shred']

/** Words before a program that are not it. */
const KEYWORDS = ['if', 'then', 'else', 'elif', 'fi', 'do', 'done', 'while', 'until', '!', '{', '}', 'time']
const LISTS = ['for', 'case', 'select', 'function']
const WRAPPERS = ['env', 'command', 'builtin', 'exec', 'nohup', 'nice', 'timeout', 'caffeinate', 'xargs']

const DANGEROUS_PROGRAMS = new Map([
  ['sudo', 'Runs with administrator rights'],
  ['doas', 'Runs with administrator rights'],
  ['su', 'Runs as another user'],
  ['dd', 'Overwrites files or disks'],
  ['mkfs', 'Erases a disk'],
  ['diskutil', 'Changes disks'],
  ['kill', 'Stops other programs'],
  ['pkill', 'Stops other programs'],
  ['killall', 'Stops other programs'],
  ['shutdown', 'Turns the computer off'],
  ['reboot', 'Restarts the computer'],
  ['crontab', 'Changes what the computer runs by itself'],
  ['launchctl', 'Changes what the computer runs by itself'],
  ['systemctl', 'Changes what the computer runs by itself'],
  ['osascript', 'Controls other apps'],
])

const DELETES = 'Deletes files'
const OVERWRITES = 'Overwrites files outside its own folder'
const DOWNLOADED = 'Runs code downloaded from the internet'
const HARMLESS_TARGETS = /^\/dev\/(null|stdout|stderr|tty)$/

/** Interpreters with the flag that hands them a program as text. */
const INLINE_CODE: Readonly<Record<string, string>> = {
  python: 'c',
  node: 'e',
  perl: 'e',
  ruby: 'e',
  php: 'r',
}
const RISKY_CODE =
  /rmtree|unlink|\bremove|rmdir|rmSync|\brm\(|delete|truncate|system|subprocess|child_process|exec|spawn/i

/** Reads on from segment to segment; `cwd` is unknown after a change to a computed folder. */
interface Reading extends ShellSurroundings {
  cwd: string | undefined
  /** The last change of folder may have failed. */
  isFolderUnsure: boolean
  depth: number
  programs: string[]
  reason?: string
}

/** Tells a routine command from one that destroys something outside the agent's own folders. */
export function readShellCommand(
  command: string,
  cwd: string | undefined,
  surroundings: ShellSurroundings,
  depth = 0,
): ShellJudgement {
  const split = splitShellCommand(command)
  if (!split) return judgeUnread(command)
  const reading: Reading = { ...surroundings, cwd, depth, isFolderUnsure: false, programs: [] }
  for (const [index, segment] of split.segments.entries()) {
    readSegment(reading, segment, split.segments[index - 1])
  }

  const runsText = reading.programs.some((program) => SHELLS.includes(program) || program === 'eval')
  // A nested command may run before the folder changes or after it.
  const nestedFolder = reading.cwd === cwd ? cwd : undefined
  for (const nested of split.nested) {
    const inner = readNested(reading, nested, nestedFolder)
    if (runsText && DOWNLOADERS.includes(inner.programs[0] ?? '')) reading.reason = DOWNLOADED
  }
  const { reason } = reading
  const programs = [...new Set(reading.programs)].slice(0, MAX_PROGRAMS)
  return { destructive: reason !== undefined, programs, ...(reason !== undefined && { reason }) }
}

function judgeUnread(command: string): ShellJudgement {
  const destructive = RISKY_WORDS.test(command)
  return { destructive, programs: [], ...(destructive && { reason: 'Could not read this command safely' }) }
}

function readNested(reading: Reading, command: string, cwd: string | undefined): ShellJudgement {
  const inner =
    reading.depth > MAX_DEPTH
      ? judgeUnread(command)
      : readShellCommand(command, cwd, reading, reading.depth + 1)
  reading.programs.push(...inner.programs)
  if (inner.destructive) reading.reason ??= inner.reason ?? DELETES
  return inner
}

function readSegment(reading: Reading, segment: ShellSegment, before: ShellSegment | undefined): void {
  const { joinedBy } = segment
  const isAfterChange = /^(cd|pushd)$/.test(before?.words[0]?.text ?? '')
  // In a pipe or beside others, a change of folder is not for this segment.
  const isElsewhere = isAfterChange && !['&&', ';', '\n'].includes(joinedBy)
  if (isElsewhere || (joinedBy !== '&&' && reading.isFolderUnsure)) reading.cwd = undefined
  if (!areSafe(reading, segment.redirects)) reading.reason ??= OVERWRITES
  readProgram(reading, segment.words, segment, before)
}

function readProgram(
  reading: Reading,
  given: readonly ShellWord[],
  segment: ShellSegment,
  before: ShellSegment | undefined,
): void {
  const start = given.findIndex(({ text }) => !KEYWORDS.includes(text) && !/^\w+\+?=/.test(text))
  const [first, ...words] = start < 0 ? [] : given.slice(start)
  if (!first || LISTS.includes(first.text)) return
  const program = basename(first.text)
  reading.programs.push(program)
  const files = words.filter(({ text }) => !text.startsWith('-'))
  const danger = first.isComputed
    ? 'Runs a program that is only known as it runs'
    : (DANGEROUS_PROGRAMS.get(program.replace(/^mkfs\..*/, 'mkfs')) ??
      RULES.get(program.replace(/[\d.]+$/, ''))?.(reading, { program, words, files, segment, before }))
  if (danger) reading.reason ??= danger
}

interface ProgramCall {
  program: string
  words: readonly ShellWord[]
  /** The words that are no options. */
  files: readonly ShellWord[]
  segment: ShellSegment
  before: ShellSegment | undefined
}

/** Why a call of the program needs the person. */
type Rule = (reading: Reading, call: ProgramCall) => string | undefined

const needsSafe =
  (reason: string, pick = (files: readonly ShellWord[]) => files): Rule =>
  (reading, { files }) =>
    areSafe(reading, pick(files)) ? undefined : reason

const last = (files: readonly ShellWord[]) => files.slice(-1)
const afterFirst = (files: readonly ShellWord[]) => files.slice(1)

const RULES = new Map<string, Rule>([
  ...['cd', 'pushd'].map((program): [string, Rule] => [program, changeFolder]),
  ['popd', leaveFolder],
  ...WRAPPERS.map((program): [string, Rule] => [program, dangerOfWrapped]),
  ...[...SHELLS, 'eval'].map((program): [string, Rule] => [program, dangerOfText]),
  ...Object.keys(INLINE_CODE).map((program): [string, Rule] => [program, dangerOfCode]),
  ...DELETERS.map((program): [string, Rule] => [program, needsSafe(DELETES)]),
  ['find', dangerOfFind],
  ['git', dangerOfGit],
  ['mv', needsSafe('Moves files outside its own folder')],
  ['cp', needsSafe(OVERWRITES, last)],
  ['install', needsSafe(OVERWRITES, last)],
  ['rsync', needsSafe(OVERWRITES, last)],
  ['tee', needsSafe(OVERWRITES)],
  ['truncate', needsSafe(OVERWRITES)],
  ['chmod', needsSafe('Changes who may use files', afterFirst)],
  ['chown', needsSafe('Changes who may use files', afterFirst)],
  [
    'sed',
    (reading, call) => {
      const isInPlace = call.words.some(({ text }) => /^(-[a-zA-Z]*i|--in-place)/.test(text))
      return isInPlace ? needsSafe(OVERWRITES, afterFirst)(reading, call) : undefined
    },
  ],
])

function dangerOfWrapped(reading: Reading, { program, words, segment, before }: ProgramCall) {
  const inner = wrappedCommand(words)
  if (program === 'xargs' && DELETERS.includes(basename(inner[0]?.text ?? ''))) return DELETES
  readProgram(reading, inner, segment, before)
  return undefined
}

/** A shell that is handed its commands as text. */
function dangerOfText(reading: Reading, { program, words, segment, before }: ProgramCall) {
  const isPiped = segment.joinedBy.startsWith('|') && segment.joinedBy !== '||'
  if (isPiped && DOWNLOADERS.includes(basename(before?.words[0]?.text ?? ''))) return DOWNLOADED
  const text = program === 'eval' ? words.map((word) => word.text).join(' ') : flagValue(words, 'c')
  const command = text ?? segment.heredoc
  if (command !== undefined) readNested(reading, command, reading.cwd)
  else if (isPiped) return 'Runs commands that are only known as it runs'
  return undefined
}

function dangerOfCode(_: Reading, { program, words, segment }: ProgramCall) {
  const code = flagValue(words, INLINE_CODE[program.replace(/[\d.]+$/, '')]!) ?? segment.heredoc
  return code && RISKY_CODE.test(code) ? 'Runs code that may delete files or start programs' : undefined
}

function dangerOfGit(reading: Reading, { words }: ProgramCall) {
  const enter = (cwd: string | undefined, word: ShellWord) => folderOf(reading, cwd, word)
  return gitDanger(words, reading.cwd, enter, (folder) => isInside(reading.safe, folder))
}

function dangerOfFind(reading: Reading, { words, segment, before }: ProgramCall) {
  const firstTest = words.findIndex(({ text }) => /^[-(!]/.test(text))
  const roots = firstTest < 0 ? words : words.slice(0, firstTest)
  const started = words.findIndex(({ text }) => /^-(exec|execdir|ok|okdir)$/.test(text))
  const inner = started < 0 ? [] : words.slice(started + 1)
  const deletes =
    words.some(({ text }) => text === '-delete') || DELETERS.includes(basename(inner[0]?.text ?? ''))
  if (!deletes) {
    readProgram(reading, inner, segment, before)
    return undefined
  }
  const searched = roots.length > 0 ? roots : [{ text: '.', isComputed: false }]
  return areSafe(reading, searched) ? undefined : DELETES
}

/** What follows the options, settings and numbers of a program that runs another one. */
function wrappedCommand(words: readonly ShellWord[]): readonly ShellWord[] {
  const start = words.findIndex(({ text }) => !/^(-.*|\w+=.*|[\d.]+[smhd]?|\{\})$/.test(text))
  return start < 0 ? [] : words.slice(start)
}

/** The value of a short flag, joined to it or as the next word. */
function flagValue(words: readonly ShellWord[], letter: string): string | undefined {
  for (const [index, { text }] of words.entries()) {
    if (text === '--') return undefined
    if (/^-[a-zA-Z]+$/.test(text) && text.endsWith(letter)) return words[index + 1]?.text
    if (text.startsWith(`-${letter}`)) return text.slice(2)
  }
  return undefined
}

function changeFolder(reading: Reading, { files: [target] }: ProgramCall): undefined {
  reading.cwd = folderOf(reading, reading.cwd, target ?? { text: reading.home, isComputed: false })
  reading.isFolderUnsure = reading.cwd !== undefined && !isFolder(reading.cwd)
}

function leaveFolder(reading: Reading): undefined {
  reading.cwd = undefined
}

function folderOf(
  reading: Reading,
  cwd: string | undefined,
  { text, isComputed }: ShellWord,
): string | undefined {
  if (isComputed || text === '-') return undefined
  const path = text.replace(/^~(?=\/|$)/, reading.home)
  if (path.startsWith('~')) return undefined
  if (cwd === undefined) return path.startsWith('/') ? path : undefined
  return resolve(cwd, path)
}

function areSafe(reading: Reading, files: readonly ShellWord[]): boolean {
  return files.every((file) => {
    const path = folderOf(reading, reading.cwd, file)
    return path !== undefined && (HARMLESS_TARGETS.test(path) || isInside(reading.safe, path))
  })
}

function isFolder(path: string): boolean {
  return statSync(path, { throwIfNoEntry: false })?.isDirectory() ?? false
}
