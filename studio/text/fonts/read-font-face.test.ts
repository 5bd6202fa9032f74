/*
 * Checks readFontFace on real files and on damaged or altered copies of them. One packed Hebrew
 * font is read once and unpacked once; the helpers change a few bytes in copies, so the cases
 * don't disturb each other.
 */
import { readFile } from 'node:fs/promises'
import { expect, it } from 'vitest'
import { toSfntBytes } from './font-file'
import { readFontFace } from './read-font-face'
import { buildSfnt, readSfntTables } from './sfnt'

const fontFile = async (path: string) => new Uint8Array(await readFile(new URL(path, import.meta.url)))
const packed = await fontFile('../test-fonts/hebrew.woff2')
const plain = await toSfntBytes(packed)

/** The same font with other embedding permissions. */
function withPermissions(permissions: number): Uint8Array<ArrayBuffer> {
  // Each table is copied so that its buffer begins at the table itself: offset 8 below then means
  // byte 8 of OS/2, and the shared font stays unchanged.
  const tables = Array.from(readSfntTables(plain), ([tag, data]) => ({ tag, data: data.slice() }))
  const { data } = tables.find(({ tag }) => tag === 'OS/2')!
  new DataView(data.buffer).setUint16(8, permissions)
  return buildSfnt(0x00010000, tables)
}

function withTag(bytes: Uint8Array<ArrayBuffer>, start: number, tag: string): Uint8Array<ArrayBuffer> {
  const copy = bytes.slice()
  copy.set(new TextEncoder().encode(tag), start)
  return copy
}

it('reads names, weights, axes and features of a packed variable font', async () => {
  const inter = '../../../node_modules/@fontsource-variable/inter/files/inter-latin-wght-normal.woff2'
  const reading = await readFontFace(await fontFile(inter))
  expect(reading).toMatchObject({
    ok: true,
    face: {
      format: 'woff2',
      family: 'Inter',
      style: 'normal',
      weight: { min: 100, max: 900 },
      axes: [{ tag: 'wght', min: 100, max: 900, default: 400 }],
      license: { embedding: 'installable' },
    },
  })
  expect(reading.ok && reading.face.features?.map(({ tag }) => tag)).toContain('tnum')
})

// A restricted font is refused, so its code is compared where the others give their embedding. 0x2
// | 0x8 shows that the wider permission wins.
it.each([
  [0, 'installable'],
  [0x4, 'preview-print'],
  [0x2 | 0x8, 'editable'],
  [0x2, 'restricted'],
  [0x200, 'restricted'],
])('takes a font with the permissions %i as %s', async (permissions, embedding) => {
  const reading = await readFontFace(withPermissions(permissions))
  expect(reading.ok ? reading.face.license.embedding : reading.code).toBe(embedding)
})

// A packed file names its inner flavor at byte 4. In a plain file the table records start at byte
// 12 and take 16 bytes each, tag first, so overwriting that tag hides the name table while its
// data stays in place.
it.each([
  ['an empty file', new Uint8Array(), 'not_a_font'],
  ['a picture', withTag(packed, 0, 'GIF8'), 'not_a_font'],
  ['a collection', withTag(plain, 0, 'ttcf'), 'collection'],
  ['a packed collection', withTag(packed, 4, 'ttcf'), 'collection'],
  ['half a file', plain.slice(0, plain.length / 2), 'malformed'],
  ['half a packed file', packed.slice(0, packed.length / 2), 'malformed'],
  [
    'a font without names',
    withTag(plain, 12 + 16 * [...readSfntTables(plain).keys()].indexOf('name'), 'nix '),
    'malformed',
  ],
])('refuses %s', async (_what, bytes, code) => {
  expect(await readFontFace(bytes)).toMatchObject({ ok: false, code })
})
