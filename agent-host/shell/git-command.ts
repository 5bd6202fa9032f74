/*
 * Tells why the words after `git` call for the person's answer. `gitDanger` steps over the global
 * options while it follows the folder they lead to, then judges the subcommand by the words behind
 * it. A push that rewrites or deletes on the remote counts wherever it runs; a command that
 * discards work counts unless `isSafe` accepts the folder reached. Other forms give undefined.
 */
import { DANGERS, type Danger } from '@/base/run-texts'
import type { ShellWord } from './tokens'

const GLOBAL_WITH_VALUE = ['-c', '--git-dir', '--work-tree', '--namespace', '--exec-path', '--config-env']

const REWRITES_REMOTE = ['--force', '-f', '--force-with-lease', '--mirror', '--delete', '-d']

/** Whether a form of a git command gives up work that nobody can bring back. */
const DISCARDING: Readonly<Record<string, (words: readonly string[]) => boolean>> = {
  clean: (words) => !words.some((word) => word === '--dry-run' || hasLetter(word, 'n')),
  reset: (words) => includesAny(words, ['--hard', '--merge', '--keep']),
  checkout: (words) => includesAny(words, ['--', '.', '-f', '--force']),
  // With `--staged` alone, only the index changes; `-SW` names both, so the files are overwritten
  // too.
  restore: (words) => !includesAny(words, ['--staged', '-S']) || includesAny(words, ['--worktree', '-W']),
  switch: (words) => includesAny(words, ['-f', '--force', '--discard-changes']),
  stash: ([first]) => first === 'drop' || first === 'clear',
  branch: (words) => includesAny(words, ['-D', '-f', '--force']),
  rm: (words) => !words.includes('--cached'),
}

/** Why a git command needs the person; `isSafe` tells of a folder that the agent may change freely. */
export function gitDanger(
  words: readonly ShellWord[],
  folder: string | undefined,
  enter: (folder: string | undefined, word: ShellWord) => string | undefined,
  isSafe: (folder: string | undefined) => boolean,
): Danger | undefined {
  let place = folder
  let at = 0
  while (words[at]?.text.startsWith('-')) {
    const option = words[at]!.text
    if (option === '-C' && words[at + 1]) place = enter(place, words[at + 1]!)
    // The files may now lie elsewhere than in the followed folder, so it counts as unknown.
    if (option === '--git-dir' || option === '--work-tree') place = undefined
    if (/^--(git-dir|work-tree)=/.test(option)) place = undefined
    at += option === '-C' || GLOBAL_WITH_VALUE.includes(option) ? 2 : 1
  }
  const subcommand = words[at]?.text ?? ''
  const rest = words.slice(at + 1).map(({ text }) => text)
  if (subcommand === 'push') {
    // A refspec such as `+main` forces the push and `:main` deletes the branch, with no option at
    // all.
    const rewrites =
      includesAny(rest, REWRITES_REMOTE) || rest.some((word) => /^([+:]|--force-with-lease=)/.test(word))
    return rewrites ? DANGERS.remote : undefined
  }
  const discards = Object.hasOwn(DISCARDING, subcommand) && DISCARDING[subcommand]!(rest)
  return discards && !isSafe(place) ? DANGERS.discards : undefined
}

function hasLetter(word: string, letter: string): boolean {
  return /^-[a-zA-Z]+$/.test(word) && word.includes(letter)
}

/** Git takes the beginning of a long option, and letters in one word, for the options themselves. */
function includesAny(words: readonly string[], wanted: readonly string[]): boolean {
  return words.some((word) =>
    wanted.some((option) => {
      if (option === word) return true
      if (/^-[a-zA-Z]$/.test(option)) return hasLetter(word, option.slice(1))
      // `--har` stands for `--hard`, while `--` and `--f` are too short to count as a beginning.
      return option.length > 2 && word.length > 3 && option.startsWith(word)
    }),
  )
}
