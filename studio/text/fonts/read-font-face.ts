/*
 * Reads a font file into the description a project stores, or into a refusal with a code and a
 * reason. The leading tags settle the format before anything is unpacked; then the name table
 * gives the names, OS/2 the weight, slant and permissions, and fvar the axes. The parsing helpers
 * throw on damage, and readFontFace turns that into a refusal.
 */
import { newReason } from '@/base/text-error'
import type { ImportedFontRecord } from '@/document/records'
import type { FontReading, ReadFont } from '@/storage/ports'
import { featuresIn } from './feature-tables'
import { toSfntBytes } from './font-file'
import { DAMAGED_FONT, readSfntTables, SfntReader } from './sfnt'

const REFUSALS = {
  not_a_font: newReason('errors.notAFont'),
  collection: newReason('errors.fontCollection'),
  malformed: newReason('errors.fontDamaged'),
  restricted: newReason('errors.fontRestricted'),
}

const FORMATS: ReadonlyMap<string, ImportedFontRecord['format']> = new Map([
  ['\0\u0001\0\0', 'truetype'],
  ['OTTO', 'opentype'],
  ['wOFF', 'woff'],
  ['wOF2', 'woff2'],
])
const COLLECTION = 'ttcf'
const MAX_AXES = 64

const NAME = { copyright: 0, family: 1, licenseUrl: 14, typographicFamily: 16, widthFamily: 21 }
const WINDOWS = 3
const MACINTOSH = 1
const ENGLISH = 0x409

type NameOf = (id: number) => string | undefined

/** What a foreign font file tells of its one face, or why no project can hold it. */
export async function readFontFace(bytes: Uint8Array<ArrayBuffer>): Promise<FontReading> {
  const [signature, flavor] = [tagAt(bytes, 0), tagAt(bytes, 4)]
  const format = FORMATS.get(signature)
  const isPacked = format === 'woff' || format === 'woff2'
  // Must come before the format check: the collection tag isn't among the formats, so a plain
  // collection would otherwise be refused as no font at all.
  if (signature === COLLECTION || (isPacked && flavor === COLLECTION)) return refuse('collection')
  if (!format) return refuse('not_a_font')
  try {
    const face = readFace(format, readSfntTables(await toSfntBytes(bytes)))
    return face.license.embedding === 'restricted' ? refuse('restricted') : { ok: true, face }
  } catch {
    return refuse('malformed')
  }
}

function refuse(code: keyof typeof REFUSALS): FontReading {
  return { ok: false, code, ...REFUSALS[code] }
}

function tagAt(bytes: Uint8Array, start: number): string {
  // A file shorter than four bytes gives a shorter string, which matches no format.
  return String.fromCharCode(...bytes.subarray(start, start + 4))
}

function readFace(format: ReadFont['format'], tables: ReadonlyMap<string, Uint8Array>): ReadFont {
  const [names, metrics, variations] = [tables.get('name'), tables.get('OS/2'), tables.get('fvar')]
  if (!names || !metrics) throw new Error(DAMAGED_FONT)
  const nameOf = namesIn(names)
  // The broadest family name wins, so that styles which the older name 1 splits into separate
  // families stay together.
  const family = nameOf(NAME.widthFamily) ?? nameOf(NAME.typographicFamily) ?? nameOf(NAME.family)
  if (!family) throw new Error(DAMAGED_FONT)
  const axes = variations ? readAxes(variations, nameOf) : []
  const features = featuresIn(tables).map((tag) => ({ tag }))
  const weights = axes.find(({ tag }) => tag === 'wght')
  // A weight of 0 counts as 400. It is used only where the font has no wght axis, whose range goes
  // first.
  const weight = new SfntReader(metrics, 4).u16() || 400
  const [url, copyright] = [nameOf(NAME.licenseUrl), nameOf(NAME.copyright)]
  return {
    format,
    family,
    style: isSlanted(metrics) ? 'italic' : 'normal',
    weight: weights ? { min: weights.min, max: weights.max } : { min: weight, max: weight },
    ...(axes.length > 0 && { axes }),
    ...(features.length > 0 && { features }),
    license: { embedding: embeddingOf(metrics), ...(url && { url }), ...(copyright && { copyright }) },
  }
}

function isSlanted(metrics: Uint8Array): boolean {
  const [italic, oblique] = [1, 1 << 9]
  return (new SfntReader(metrics, 62).u16() & (italic | oblique)) !== 0
}

/** Of several permissions the widest holds. One for bitmaps alone forbids the outlines. */
function embeddingOf(metrics: Uint8Array): string {
  const permissions = new SfntReader(metrics, 8).u16()
  // Tested before the others, because a font with 0x200 and 0x8 would otherwise pass as editable.
  if (permissions & 0x200) return 'restricted'
  if (permissions & 0x8) return 'editable'
  if (permissions & 0x4) return 'preview-print'
  return permissions & 0x2 ? 'restricted' : 'installable'
}

function readAxes(table: Uint8Array, nameOf: NameOf): NonNullable<ReadFont['axes']> {
  const header = new SfntReader(table, 4)
  const start = header.u16()
  header.u16()
  const [count, size] = [header.u16(), header.u16()]
  // Checked before the array is made, as the count comes from the file.
  if (count > MAX_AXES) throw new Error(DAMAGED_FONT)
  return Array.from({ length: count }, (_, at) => {
    // Steps by the record size that the table states, so longer records are read correctly too.
    const reader = new SfntReader(table, start + at * size)
    const tag = reader.tag()
    const [min, initial, max] = [fixed(reader), fixed(reader), fixed(reader)]
    reader.u16()
    const name = nameOf(reader.u16())
    return { tag, min, max, default: initial, ...(name && { name }) }
  })
}

function fixed(reader: SfntReader): number {
  // A signed 16.16 number: | 0 brings back the sign, so 0xFFF40000 becomes -786432, and divided by
  // 65536 that is -12.
  return (reader.u32() | 0) / 65536
}

/** English names where the font has them. */
function namesIn(table: Uint8Array): NameOf {
  const reader = new SfntReader(table, 2)
  const [count, texts] = [reader.u16(), reader.u16()]
  const names = Array.from({ length: count }, () => {
    const [platform, , language, id] = [reader.u16(), reader.u16(), reader.u16(), reader.u16()]
    const [length, offset] = [reader.u16(), reader.u16()]
    // Text offsets count from the start of the text storage, not of the table. subarray cuts off
    // at the table's end instead of throwing.
    return { platform, language, id, text: table.subarray(texts + offset, texts + offset + length) }
  })
  return (id) => {
    const own = names.filter((name) => name.id === id)
    // Windows English first, then any name not from the Macintosh platform, then whatever comes
    // first.
    const name =
      own.find(({ platform, language }) => platform === WINDOWS && language === ENGLISH) ??
      own.find(({ platform }) => platform !== MACINTOSH) ??
      own[0]
    if (!name) return undefined
    const encoding = name.platform === MACINTOSH ? 'macintosh' : 'utf-16be'
    // A blank name becomes undefined, so that the ?? chain in readFace moves on to the next one.
    return new TextDecoder(encoding).decode(name.text).trim() || undefined
  }
}
