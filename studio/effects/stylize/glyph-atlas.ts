/*
 * Draws up to 64 characters in one row of square cells on an offscreen canvas and hands the pixels
 * back as texture data. What counts is the alpha of the canvas, which is copied into all four
 * channels. Without a 2D context no glyph is drawn, and each cell stays fully covered.
 */
import type { DataTextureImage } from '@/document/records'
import { ASCII_FONT_FAMILY } from '@/text/fonts/ascii-face'

export const ASCII_GLYPH_CELL_PX = 24
export const ASCII_MAX_GLYPHS = 64

export const GLYPH_FONT_PX = Math.round(ASCII_GLYPH_CELL_PX * 0.82)

/** By the values of the ASCII effect's `font` parameter. */
const FONT_STACKS: Readonly<Record<string, string>> = {
  monospace: `"${ASCII_FONT_FAMILY}", monospace`,
  courier: '"Courier New", Courier, monospace',
  consolas: 'Consolas, "Lucida Console", monospace',
  lucida: '"Lucida Console", Monaco, monospace',
}

/** The glyphs side by side, each in a square cell, with their cover in all four channels. */
export function buildAsciiGlyphAtlas(characters: string, font: string): DataTextureImage {
  const glyphs = [...characters].slice(0, ASCII_MAX_GLYPHS)
  // At least one cell wide, as an empty string would otherwise ask for a canvas and a texture of
  // no width.
  const width = Math.max(glyphs.length, 1) * ASCII_GLYPH_CELL_PX
  const height = ASCII_GLYPH_CELL_PX
  const data = new Uint8Array(width * height * 4).fill(255)
  const context =
    typeof OffscreenCanvas === 'undefined' ? null : new OffscreenCanvas(width, height).getContext('2d')
  if (context) {
    context.fillStyle = '#fff'
    context.font = `${GLYPH_FONT_PX}px ${FONT_STACKS[font] ?? FONT_STACKS.monospace}`
    context.textAlign = 'center'
    context.textBaseline = 'middle'
    glyphs.forEach((glyph, index) => {
      context.fillText(glyph, (index + 0.5) * ASCII_GLYPH_CELL_PX, ASCII_GLYPH_CELL_PX / 2 + 1)
    })
    const pixels = context.getImageData(0, 0, width, height).data
    // The index with its two lowest bits set is the alpha byte of the same pixel: 4 to 7 all read
    // byte 7.
    for (let index = 0; index < data.length; index++) data[index] = pixels[index | 3]!
  }
  return { width, height, depth: 1, data }
}
