/*
 * Loads the font files that can draw a text and wraps each as a face that gives glyphs and their
 * path commands. Sources that cover the text are read through a shared cache of parsed fonts. Axis
 * values are applied only in the face, so several weights can share one cached file.
 */
import type { Font, Glyph } from 'opentype.js'
import { LruCache } from '@/base/lru-cache'
import { coversText, type FaceSource, fontSourcesFor } from '@/text/fonts/face-sources'
import { toSfntBytes } from '@/text/fonts/font-file'
import { codePointsOf } from '@/text/fonts/loading'
import type { FontRequest, GlyphCommand } from '@/text/records'

/** A font file at the weight and the axes that a run of text asks for. */
export interface OutlineFace {
  /** Equal keys have equal outlines. */
  key: string
  unitsPerEm: number
  covers(letter: string): boolean
  glyphsOf(text: string): Glyph[]
  commandsOf(glyph: Glyph): readonly GlyphCommand[]
}

const KEPT_FILES = 32
const BLANK = /^[\s\p{C}\p{M}]$/u

const files = new LruCache<string, Promise<Font>>({ maxEntries: KEPT_FILES })

/** The faces that draw this text, as far as they can be had. */
export async function outlineFacesFor(request: FontRequest, text: string): Promise<OutlineFace[]> {
  const { family, weight, style, axes = {} } = request
  const letters = codePointsOf(text)
  const sources = await fontSourcesFor(family, weight, style, Object.keys(axes))
  // A source that fails is left out while the others keep their order. A wght among the requested
  // axes wins over the weight.
  const loaded = await Promise.allSettled(
    sources
      .filter((source) => coversText(source, letters))
      .map(async (source) => faceOf(source, await loadFile(source), { wght: weight, ...axes })),
  )
  for (const l of loaded) if (l.status === 'rejected') console.log('FACE', String(l.reason?.stack ?? l.reason))
  console.log('FACES', family, weight, sources.length, loaded.length)
  return loaded.flatMap((face) => (face.status === 'fulfilled' ? face.value : []))
}

function loadFile({ src, bytes }: FaceSource): Promise<Font> {
  const known = files.get(src)
  if (known) return known
  const loading = readFile(src, bytes)
  // Forgets a failed load so that a later request tries again; the caller still gets this failure.
  loading.catch(() => files.delete(src))
  files.set(src, loading)
  return loading
}

async function readFile(src: string, bytes: FaceSource['bytes']): Promise<Font> {
  const { parse } = await import('opentype.js')
  // The copy gives a buffer with the font's bytes alone, even if the array was a view into a
  // larger one.
  return parse((await toSfntBytes(bytes ?? (await fetchFile(src)))).slice().buffer)
}

async function fetchFile(src: string): Promise<Uint8Array<ArrayBuffer>> {
  const response = await fetch(src)
  if (!response.ok) throw new Error(`The font file answered ${response.status}.`)
  return new Uint8Array(await response.arrayBuffer())
}

function faceOf({ src }: FaceSource, font: Font, wanted: Readonly<Record<string, number>>): OutlineFace {
  // Axes that the font lacks are dropped and the others clamped, so requests that end alike share
  // a key: weight 950 on an axis from 100 to 900 becomes 900.
  const axes = (font.tables.fvar?.axes ?? []).flatMap(({ tag, minValue, maxValue }) => {
    const value = wanted[tag]
    return value === undefined ? [] : [[tag, Math.min(maxValue, Math.max(minValue, value))] as const]
  })
  const place = Object.fromEntries(axes)
  return {
    key: `${src}|${JSON.stringify(place)}`,
    unitsPerEm: font.unitsPerEm,
    // Glyph 0 stands for a missing character; blanks and marks pass without a glyph.
    covers: (letter) => [...letter].every((unit) => BLANK.test(unit) || font.charToGlyphIndex(unit) > 0),
    glyphsOf: (text) => font.stringToGlyphs(text),
    commandsOf(glyph) {
      const shown = axes.length > 0 && font.variation ? font.variation.getTransform(glyph, place) : glyph
      return shown.path.commands
    },
  }
}
