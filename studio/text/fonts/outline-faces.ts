/*
 * Turns runs of text into glyph outlines read from the font files themselves. A run's sources are
 * filtered by the letters they cover, each file is parsed once through a cache keyed by address,
 * and the parsed font is then bound to axis values and a synthesis. Shaping waits until glyphsOf
 * is called, so faces at different weights can share one parsed font.
 */
import type { Font, Glyph } from 'opentype.js'
import { LruCache } from '@/base/lru-cache'
import type { GlyphCommand, TextRun } from '../records'
import { coversText, type FaceSource, fontSourcesFor, weightWithin } from './face-sources'
import { toSfntBytes } from './font-file'
import { codePointsOf } from './loading'
import { type Synthesis, synthesisFor, synthesizeOutline } from './synthetic-outlines'

/** A font file at the weight and the axes that a run of text asks for. */
export interface OutlineFace {
  /** Equal keys have equal outlines. */
  key: string
  unitsPerEm: number
  covers(text: string): boolean
  glyphsOf(text: string): readonly ShapedGlyph[]
}

/** In units of the font. */
interface ShapedGlyph {
  id: number
  advance: number
  commands: readonly GlyphCommand[]
}

const KEPT_FILES = 32
const BLANK = /^[\s\p{C}\p{M}]$/u

const files = new LruCache<string, Promise<Font>>({ maxEntries: KEPT_FILES })

/** The faces that draw this text; it throws when none of their files can be read. */
export async function outlineFacesFor({
  font,
  fontSize,
  text,
}: Pick<TextRun, 'font' | 'fontSize' | 'text'>): Promise<OutlineFace[]> {
  const { family, weight, style, axes = {} } = font
  const letters = codePointsOf(text)
  const sources = await fontSourcesFor(family, weight, style, Object.keys(axes))
  const loaded = await Promise.allSettled(
    sources
      .filter((source) => coversText(source, letters))
      .map(async (source) => {
        // Of a range such as "75% 125%" parseFloat takes the first number, 75.
        const wdth = Number.parseFloat(source.stretch ?? '100')
        // Order matters: the run's own axes may replace wdth and opsz, but wght comes last, so
        // they can't replace the weight worked out for this source.
        const wanted = { wdth, opsz: fontSize, ...axes, wght: weightWithin(source, weight) }
        return faceOf(source, await loadFile(source), wanted, synthesisFor(source, font))
      }),
  )
  const [first] = loaded
  // With no sources at all nothing is thrown and the answer is an empty list.
  if (first?.status === 'rejected' && loaded.every(({ status }) => status === 'rejected')) throw first.reason
  return loaded.flatMap((face) => (face.status === 'fulfilled' ? face.value : []))
}

function loadFile({ src, bytes }: FaceSource): Promise<Font> {
  const known = files.get(src)
  if (known) return known
  const loading = readFile(src, bytes)
  // A failed read leaves the cache, so the next call tries again; the caller still gets the
  // rejection from the returned promise.
  loading.catch(() => files.delete(src))
  files.set(src, loading)
  return loading
}

async function readFile(src: string, bytes: FaceSource['bytes']): Promise<Font> {
  const { parse } = await import('opentype.js')
  // slice() makes a copy with a buffer of its own, since .buffer of a view would hand over
  // everything around it.
  return parse((await toSfntBytes(bytes ?? (await fetchFile(src)))).slice().buffer)
}

async function fetchFile(src: string): Promise<Uint8Array<ArrayBuffer>> {
  const response = await fetch(src)
  if (!response.ok) throw new Error(`The font file answered ${response.status}.`)
  return new Uint8Array(await response.arrayBuffer())
}

function faceOf(
  { src }: FaceSource,
  font: Font,
  wanted: Readonly<Record<string, number>>,
  synthesis: Synthesis,
): OutlineFace {
  const axes = (font.tables.fvar?.axes ?? []).flatMap(({ tag, minValue, maxValue }) => {
    const value = wanted[tag]
    return value === undefined ? [] : [[tag, Math.min(maxValue, Math.max(minValue, value))] as const]
  })
  const place = Object.fromEntries(axes)
  // Built from the clamped values of axes that the file has: where it has no opsz, sizes 12 and 80
  // share one key.
  const key = `${src}|${JSON.stringify([place, synthesis])}`
  const shape = (glyph: Glyph): ShapedGlyph => {
    const shown = axes.length > 0 && font.variation ? font.variation.getTransform(glyph, place) : glyph
    const commands = synthesizeOutline(shown.path.commands, synthesis, font.unitsPerEm)
    return { id: glyph.index, advance: shown.advanceWidth ?? 0, commands }
  }
  return {
    key,
    unitsPerEm: font.unitsPerEm,
    // Glyph 0 is the one for missing letters. Spaces, control characters and combining marks never
    // count as missing.
    covers: (text) => [...text].every((letter) => BLANK.test(letter) || font.charToGlyphIndex(letter) > 0),
    glyphsOf: (text) => font.stringToGlyphs(text).map(shape),
  }
}
