/*
 * Runs the file helpers against real files in folders made for the purpose: a symbolic link,
 * permission bits, a folder and a named pipe. The writes have to leave the link and the mode as
 * they were, and the refusals have to say what stands in the way.
 */
import { execFileSync } from 'node:child_process'
import { chmodSync, lstatSync, mkdirSync, readFileSync, statSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { readText, writeJson } from './files'
import { makeFolder } from './lib/workspace-fixture'

it('writes through a link, keeps who may read the file, and names a folder in its way', async () => {
  const folder = makeFolder({ 'film.json': {} })
  const [film, link] = ['film.json', 'link.json'].map((name) => join(folder, name)) as [string, string]
  // 0o640 is not the mode that a new file usually gets, so finding it again at the end shows that
  // it was taken over from the old file.
  chmodSync(film, 0o640)
  symlinkSync(film, link)
  expect(await writeJson(link, ['edited'])).toBe(link)
  expect(lstatSync(link).isSymbolicLink()).toBe(true)
  expect(JSON.parse(readFileSync(film, 'utf8'))).toEqual(['edited'])
  expect(statSync(film).mode & 0o777).toBe(0o640)

  mkdirSync(join(folder, 'reels.json'))
  await expect(writeJson(join(folder, 'reels.json'), {})).rejects.toThrow('is a folder. Name a file.')
})

it('waits for no pipe', async () => {
  const pipe = join(makeFolder({}), 'pipe.json')
  // Node has no call that makes a pipe. Nobody writes to this one, so a plain read would hang the
  // test instead of failing it.
  execFileSync('mkfifo', [pipe])
  expect(() => readText(pipe, 'Project')).toThrow('a pipe or a device')
  await expect(writeJson(pipe, {})).rejects.toThrow('is a pipe. Name a file.')
})

it('tells a missing file from one that can not be read', () => {
  const folder = makeFolder({})
  expect(() => readText(join(folder, 'none.json'), 'Project')).toThrow(
    expect.objectContaining({ code: 'not_found' }),
  )
  expect(() => readText(folder, 'Project')).toThrow(
    expect.objectContaining({ code: 'invalid_input', message: expect.stringContaining('it is a folder') }),
  )
})
