/*
 * Checks which commands run without a question, which go to the person, and which programs a
 * standing answer covers. The first two tables share a working folder and expect opposite
 * outcomes; the third compares lists of names. The commands are only read as text, never run.
 */
import { expect, it } from 'vitest'
import { isPlainAndHarmless, lastingPermissions } from './plain-command'

it.each([
  'ls -la media && cat project.json | grep -n "fps" | head -3',
  'LANG=C ls; wc -l project.json\npwd',
  `quobrix clip list --args '{"a": "rm -rf $x > /"}' && quobrix undo`,
  'quobrix engine edit --help',
  'grep -rn --exclude=a.ts frame /disk/media',
])('runs unasked: %s', (command) => {
  expect(isPlainAndHarmless(command, '/disk/film', ['/disk/film', '/disk/media'])).toBe(true)
})

// Here `/disk/film` alone is readable, so `../other/secret`, resolved to `/disk/other/secret`,
// falls outside.
it.each([
  'cat ../other/secret',
  'cat ~/.ssh/id_rsa',
  'grep -rf/etc/passwd',
  'grep --file=/etc/passwd a',
  'npm install',
  'rm authoring/a',
  'echo x > project.json',
  'ls &',
  'ls media/*',
  'ls $(rm a)',
  'ls "$(rm a)"',
  'ls `rm a`',
  'ls {a,b}',
  'ls \\\nrm',
  'ls\u00a0a',
  'ls\ra',
  'PATH=authoring ls',
  'path=authoring ls',
  'cat =ls',
  'authoring/ls',
  'quobrix engine edit edits.json --project ../other/project.json --in-place',
  'quobrix clip list --project=../other/project.json',
  "cat 'unclosed",
])('is for the person: %j', (command) => {
  expect(isPlainAndHarmless(command, '/disk/film', ['/disk/film'])).toBe(false)
})

// One part that is not covered empties the whole list: `cat a; cp -l a b` gives nothing, not
// `cat`.
it.each([
  ['cat notes.txt | grep -n a && cat b', ['cat', 'grep']],
  ['git log --oneline -5; git status', ['git log', 'git status']],
  ['cat a > b', []],
  ['cat a; cp -l a b', []],
  ['git checkout HEAD file', []],
  ['git stash', []],
  ['git diff --output=project.json', []],
  ['git -c core.pager=rm log', []],
  ['git', []],
  ['ffmpeg -i a.mp4 b%d.png', []],
  ['npm run clean', []],
  ['sort -o a a', []],
  ['authoring/cat a', []],
])('lets a standing answer to %j cover %j', (command, covered) => {
  expect(lastingPermissions(command)).toEqual(covered)
})
