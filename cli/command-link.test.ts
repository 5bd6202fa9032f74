/*
 * Checks linking and unlinking by running the command line with its options and looking at real
 * files. QUOBRIX_BIN_DIR leads each run to a temporary folder, made anew for each test and removed
 * after it, so the default folder under the home directory is not used.
 */
import { lstatSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { isCommandLinked } from './command-link'
import { cli } from './run'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quobrix-bin-'))
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

const run = (option: string, bin = folder) => cli([option], { QUOBRIX_BIN_DIR: bin, PATH: '/usr/bin' })

test('the command is linked where the person wants it, and taken away again', async () => {
  const bin = join(folder, 'new', 'bin')
  expect(await run('--install', bin)).toEqual({
    exit: 0,
    text: `quobrix is linked in ${bin}. Add ${bin} to your PATH to run it in terminals.`,
  })
  // Reading follows the link, so this is the text of the program itself.
  expect(readFileSync(join(bin, 'quobrix'), 'utf8')).toContain('#!/usr/bin/env node')
  expect(isCommandLinked(bin)).toBe(true)
  expect(await run('--uninstall', bin)).toMatchObject({ exit: 0 })
  // lstat looks at the link and not at its target, so even a dangling link would be noticed here.
  expect(lstatSync(join(bin, 'quobrix'), { throwIfNoEntry: false })).toBeUndefined()
})

test('the link of a copy that has moved away is replaced, the program of somebody else is not', async () => {
  const link = join(folder, 'quobrix')
  // The target need not exist: its file name marks the link as one of this program, while its path
  // differs from that of this copy.
  symlinkSync('/gone/cli/quobrix.mjs', link)
  expect(isCommandLinked(folder)).toBe(false)
  expect(await run('--install')).toMatchObject({ exit: 0 })
  expect(isCommandLinked(folder)).toBe(true)
  rmSync(link)
  writeFileSync(link, 'mine')
  expect(await run('--install')).toMatchObject({ exit: 1 })
  expect(await run('--uninstall')).toMatchObject({ exit: 1 })
  expect(readFileSync(link, 'utf8')).toBe('mine')
})
