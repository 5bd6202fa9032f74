/*
 * Checks how the engine's options are split from a command line and turned back into words, which
 * lines need no project, and how the running app is found. No app is started: the last test writes
 * record files into a made-up home folder and hands that over together with an environment.
 */
import { join } from 'node:path'
import { afterEach, expect, it, vi } from 'vitest'
import { makeFolder } from '@/headless/lib/workspace-fixture'
import { attachment, catalogOnly, optionArgv, splitEngineOptions } from './engine-options'

afterEach(() => vi.unstubAllGlobals())

// The rows cover a value that holds `=`, options before the command, a flag that counts as set
// even with `=no`, a repeated option whose last value wins, and a `--project` at the end with no
// value.
it.each([
  ['clip list --project=a=b.json', ['clip', 'list'], { project: 'a=b.json' }],
  ['--project a.json clip trim --frames 3', ['clip', 'trim', '--frames', '3'], { project: 'a.json' }],
  ['look --build=no --head --project a --project b', ['look'], { build: true, head: true, project: 'b' }],
  ['look --sequence Main --project', ['look', '--sequence', 'Main'], { project: undefined }],
])('takes the options of the engine out of "%s"', (line, command, engine) => {
  expect(splitEngineOptions(line.split(' '))).toEqual({ command, engine })
})

it('turns them into words again', () => {
  const engine = { project: 'a.json', workspace: 'lib', head: true, dist: undefined } as const
  expect(optionArgv(engine, ['project'])).toEqual(['--workspace', 'lib', '--head'])
})

it.each([
  ['', true],
  ['search trim', true],
  ['docs chart', true],
  ['clip trim --help', true],
  ['clip search', false],
  ['clip -h', false],
])('knows whether "%s" needs a project', (line, isCatalogOnly) => {
  // Splitting an empty line gives one empty word; the filter drops it, which leaves the case of no
  // words.
  expect(catalogOnly(line.split(' ').filter(Boolean))).toBe(isCatalogOnly)
})

it('finds the running app by its environment, else by its record', () => {
  const record = { socket: '/tmp/app.sock', token: 'abc' }
  const home = makeFolder({
    '.config/Quobrix Studio/cli/attach.json': '{"socket": 5}',
    '.config/Quobrix Studio development/cli/attach.json': { ...record, pid: 3 },
  })
  // The support folder depends on the platform, so it is fixed for the `.config` paths to hold
  // everywhere.
  vi.stubGlobal('process', { ...process, platform: 'linux' })
  expect(attachment({ QUOBRIX_SOCKET: '/s', QUOBRIX_TOKEN: 't' }, home)).toEqual({ socket: '/s', token: 't' })
  // A socket without a token is passed over. The first record has a number as its socket and is
  // rejected, so the second is read, without its `pid`.
  expect(attachment({ QUOBRIX_SOCKET: '/s' }, home)).toEqual(record)
  expect(attachment({ XDG_CONFIG_HOME: join(home, 'none') }, home)).toBeUndefined()
})
