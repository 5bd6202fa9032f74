/*
 * Checks that a scratch folder lasts only as long as its task, and that making one clears away
 * folders of ended processes.
 */
import { existsSync, mkdirSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { withScratchFolder } from './scratch-folder'
import { makeFolder } from './workspace-fixture'

it('goes after its task, and takes along what killed processes left', async () => {
  const parent = makeFolder()
  vi.stubEnv('TMPDIR', parent)
  // Both stay: the parent process still runs, and the second name holds no process number.
  const others = [`quobrix-render-${process.ppid}-a1B2c3`, 'quobrix-a1B2c3']
  for (const name of ['quobrix-browser-999999999-a1B2c3', ...others])
    mkdirSync(join(parent, name, 'films'), { recursive: true })
  const used = await withScratchFolder('speech', async (folder) => {
    expect(existsSync(folder)).toBe(true)
    expect(
      readdirSync(parent)
        .filter((name) => !folder.endsWith(name))
        .sort(),
    ).toEqual(others.sort())
    return folder
  })
  expect(existsSync(used)).toBe(false)
})
