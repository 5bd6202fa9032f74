import { expect, it } from 'vitest'
import { isPlainAndHarmless, mayAllowForGood } from './plain-command'

it.each([
  'ls -la media && cat project.json | grep -n "fps" | head -3',
  'LANG=C ls; wc -l project.json\npwd',
  `quobrix clip list --args '{"a": "rm -rf $x > /"}' && quobrix undo`,
  'quobrix engine edit --help',
  'grep -rn --exclude=a.ts frame /disk/media',
])('runs unasked: %s', (command) => {
  expect(isPlainAndHarmless(command, '/disk/film', ['/disk/film', '/disk/media'])).toBe(true)
})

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

it('lets no standing answer cover what deletes, overwrites or runs others', () => {
  const commands = [
    'npm install | tail -3',
    'ffmpeg -i a b',
    '/bin/rm a',
    'npm test; cp -l a b',
    'npm test > a',
    'bash a',
  ]
  expect(commands.filter(mayAllowForGood)).toEqual(['npm install | tail -3', 'ffmpeg -i a b'])
})
