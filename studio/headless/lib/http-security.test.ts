/*
 * Checks the path and byte-range helpers of ./http-security. Names and containment are judged by
 * spelling alone, while resolveContained runs against real folders and links that makeFolder and
 * symlinkSync put on disk.
 */
import { mkdirSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { isContained, isSinglePathComponent, parseSingleByteRange, resolveContained } from './http-security'
import { makeFolder } from './workspace-fixture'

it.each(['', '.', '..', 'a/b', 'a\\b', 'c:x', 'a\0', 7, undefined])(
  'takes %j for no single name',
  (value) => {
    expect(isSinglePathComponent(value)).toBe(false)
  },
)

it('keeps a folder apart from one whose name begins alike', () => {
  expect(isContained('/w/media', '/w/media')).toBe(true)
  // A name may begin with two dots: only ".." itself, or ".." followed by a separator, leads out
  // of the root.
  expect(isContained('/w/media', '/w/media/..x')).toBe(true)
  expect(isContained('/w/media', '/w/media2/x')).toBe(false)
})

it('lets no path out of its root, however it is written', () => {
  const folder = makeFolder({ 'root/page.html': '', 'secret.txt': '' })
  const root = join(folder, 'root')
  mkdirSync(join(root, 'inside'))
  // This link leads to the folder above root, so out/secret.txt passes the check by spelling and
  // is refused only once links are followed. The same holds for out/new/x, which does not exist.
  symlinkSync(folder, join(root, 'out'))
  symlinkSync(join(root, 'inside'), join(root, 'in'))

  expect(resolveContained(root, 'in/new/file')).toBe(join(root, 'inside/new/file'))
  expect(resolveContained(root, 'inside/../page.html')).toBe(join(root, 'page.html'))
  for (const path of [
    '../secret.txt',
    '/etc/passwd',
    'inside/../../secret.txt',
    'out/secret.txt',
    'out/new/x',
  ]) {
    expect(() => resolveContained(root, path), path).toThrow(expect.objectContaining({ statusCode: 403 }))
  }
})

it.each([
  [undefined, undefined],
  ['bytes=0-', { start: 0, end: 999 }],
  ['bytes=0-99999', { start: 0, end: 999 }],
  ['bytes=-500', { start: 500, end: 999 }],
  ['bytes=-5000', { start: 0, end: 999 }],
  ['bytes=999-999', { start: 999, end: 999 }],
  ['bytes=1000-', false],
  ['bytes=5-2', false],
  ['bytes=-0', false],
  ['bytes=-', false],
  ['bytes=0-1,5-6', false],
  ['bytes=99999999999999999999-', false],
])('reads the range %j of 1000 bytes', (header, range) => {
  expect(parseSingleByteRange(header, 1000)).toEqual(range)
  // An empty file has no byte to serve, so even bytes=0- is refused.
  if (header) expect(parseSingleByteRange(header, 0)).toBe(false)
})
