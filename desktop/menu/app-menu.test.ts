import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import type { MessageBox } from '../shell/desktop-shell'
import { buildAppMenu } from './app-menu'

const folder = mkdtempSync(join(tmpdir(), 'quobrix-menu-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

/**
 * The button is the answer to every box: 0 agrees, 1 cancels. This test file serves as the command
 * line because installing first checks that such a file exists.
 */
function openMenu(button: number, commandLine = import.meta.filename) {
  const seen: string[] = []
  const shell = {
    showPath: (path: string) => void seen.push(path),
    async ask({ message }: MessageBox) {
      seen.push(message)
      return { button, isChecked: false }
    },
  }
  const about = () => ({ type: 'info', message: 'Quobrix Studio', buttons: ['OK'] }) as never
  const places = { about, logsFolder: folder, binFolder: join(folder, 'bin'), commandLine }
  return { seen, run: buildAppMenu(shell, places) }
}

test('the command line is installed when the person agrees, and uninstalled from the same place', async () => {
  const refused = openMenu(1)
  expect(await refused.run('install-command-line')).toEqual({ hasCommandLine: false })
  // A second menu over the same bin folder, with a list of messages of its own.
  const { seen, run } = openMenu(0)
  expect(await run('install-command-line')).toEqual({ hasCommandLine: true })
  expect(await run('state')).toEqual({ hasCommandLine: true })
  expect(await run('uninstall-command-line')).toEqual({ hasCommandLine: false })
  // Installing asks and then tells, uninstalling only tells, and 'state' shows nothing.
  expect(seen).toEqual([
    'Install the quobrix command line?',
    'The quobrix command line is installed.',
    'The quobrix command line is uninstalled.',
  ])
})

test('a build without the command line says so', async () => {
  // Button 0 would agree, but the missing file is noticed before the question, so the warning is
  // the only message.
  const { seen, run } = openMenu(0, join(folder, 'missing.js'))
  expect(await run('install-command-line')).toEqual({ hasCommandLine: false })
  expect(seen).toEqual(['This build has no quobrix command line to install.'])
})

test('the logs open in the file browser; nothing else is run', async () => {
  const { seen, run } = openMenu(0)
  await run('show-agent-logs')
  expect(seen).toEqual([join(folder, 'agent-runs')])
  // Plain objects inherit a 'constructor', so a bare lookup in the table of commands would find
  // something to run.
  await expect(run('constructor')).rejects.toThrow('Unknown menu command')
})
