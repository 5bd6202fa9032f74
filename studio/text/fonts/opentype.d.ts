/**
 * Types just the part of opentype.js used for outlines: parsing a file, mapping letters to glyphs,
 * and moving a glyph along the axes of a variable font.
 */
declare module 'opentype.js' {
  import type { GlyphCommand } from '@/text/records'

  export interface Glyph {
    index: number
    advanceWidth?: number
    path: { commands: readonly GlyphCommand[] }
  }

  export interface Font {
    unitsPerEm: number
    /** Only where the file has axes. */
    tables: { fvar?: { axes: readonly { tag: string; minValue: number; maxValue: number }[] } }
    variation?: { getTransform(glyph: Glyph, axes: Readonly<Record<string, number>>): Glyph }
    charToGlyphIndex(letter: string): number
    stringToGlyphs(text: string): Glyph[]
  }

  export function parse(file: ArrayBuffer): Font
}
