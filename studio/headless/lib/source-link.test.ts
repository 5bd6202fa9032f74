/*
 * Writes links into a temporary folder of its own for each test and checks which of them
 * `readSourceLink` follows.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { readSourceLink, SOURCE_LINK } from './source-link'

let folder: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quobrix-links-'))
})

afterEach(() => rmSync(folder, { recursive: true }))

it('follows a link to footage, and to nothing else', () => {
  const film = join(folder, 'Harbour.MOV')
  const key = join(folder, 'id_rsa')
  for (const file of [film, key]) writeFileSync(file, 'x')
  const linked = (path: unknown) => {
    writeFileSync(join(folder, SOURCE_LINK), JSON.stringify({ version: 1, path }))
    return readSourceLink(folder)
  }
  expect(linked(film)).toBe(film)
  // The key and the folder lack a media extension; the relative and the vanished film fail in the
  // search for a moved file, as no `metadata.json` lies here.
  for (const path of [key, 'Harbour.MOV', join(folder, 'gone.mov'), folder, 7, undefined]) {
    expect(linked(path)).toBeUndefined()
  }
  writeFileSync(join(folder, SOURCE_LINK), '{"pa')
  expect(readSourceLink(folder)).toBeUndefined()
})
