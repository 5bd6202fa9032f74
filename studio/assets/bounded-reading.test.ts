/*
 * Checks that the JSON and ZIP readers accept what keeps to their limits and refuse the rest with
 * the fitting code. The limits are tiny, so that short inputs made in place can cross one of them
 * at a time.
 */
import { strToU8, zipSync } from 'fflate'
import { describe, expect, it } from 'vitest'
import { readBoundedArchive } from './archive'
import { parseBoundedJson } from './bounded-reading'

describe('parseBoundedJson', () => {
  const limits = { maxLength: 40, maxDepth: 2, maxValues: 4 }

  it('reads what keeps to the limits, whatever stands inside its texts', () => {
    // Five values: the object, two keys, one text and one comma. The brackets, commas and the
    // escaped quote inside the text must not count.
    expect(parseBoundedJson('{"a":1,"b":"[[[,,,\\"{"}', { ...limits, maxValues: 5 })).toEqual({
      a: 1,
      b: '[[[,,,"{',
    })
  })

  // The quotes make the first text 42 characters long. The second isn't JSON at all, which shows
  // that depth is checked before parsing. The third counts one array and four commas.
  it.each([
    ['too_large', `"${'x'.repeat(40)}"`],
    ['too_deep', '[[[not json'],
    ['too_many', '[1,2,3,4,5]'],
    ['malformed', '[1,'],
  ])('refuses what is %s', (code, text) => {
    expect(() => parseBoundedJson(text, limits)).toThrow(expect.objectContaining({ code }))
  })
})

describe('readBoundedArchive', () => {
  const limits = { maxEntries: 2, maxEntryBytes: 1000, maxTotalBytes: 1500 }
  const zip = (sizes: number[], level: 0 | 6 = 6) =>
    zipSync(Object.fromEntries(sizes.map((size, at) => [`${at}.txt`, new Uint8Array(size)])), { level })

  it('answers the files by name', () => {
    const files = readBoundedArchive(zipSync({ 'a/b.txt': strToU8('hello') }))
    expect(new TextDecoder().decode(files.get('a/b.txt'))).toBe('hello')
  })

  it.each([
    ['too many files', zip([1, 1, 1]), 'too_many'],
    ['one large file', zip([1001]), 'too_large'],
    ['large files together', zip([900, 900]), 'too_large'],
    ['no archive', strToU8('PK but not really'), 'malformed'],
  ])('refuses %s', (_, bytes, code) => {
    expect(() => readBoundedArchive(bytes, limits)).toThrow(expect.objectContaining({ code }))
  })

  it('counts a stored file by its real size when its header declares none', () => {
    const bytes = zip([1200], 0)
    // The end record takes 22 bytes and holds the directory's offset at byte 16, hence 6 from the
    // end. Byte 24 of a directory entry is the unpacked size.
    const directory = new DataView(bytes.buffer).getUint32(bytes.length - 6, true)
    new DataView(bytes.buffer).setUint32(directory + 24, 0, true)
    expect(() => readBoundedArchive(bytes, limits)).toThrow(expect.objectContaining({ code: 'too_large' }))
  })
})
