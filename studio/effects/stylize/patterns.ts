import { ASCII_MAX_GLYPHS } from './glyph-atlas'

/** What the dither effect packs for each option. */
export const ditherPatternIndex = {
  bayer2: 0,
  bayer4: 1,
  bayer8: 2,
  halftone: 3,
  lines: 4,
  crosses: 5,
  dots: 6,
  grid: 7,
  scales: 8,
} as const
export const ditherModeIndex = { image: 0, linear: 1, radial: 2 } as const
export const ditherStyleIndex = { threshold: 0, scaled: 1 } as const
export const ditherShapeIndex = { circle: 0, square: 1, diamond: 2 } as const
export const ditherPaletteIndex = { bw: 0, gameboy: 1, cga: 2, sepia: 3 } as const

/** Character sets that are drawn as shapes. */
export const asciiShapeSetIndex = { standard: 0, simple: 1, blocks: 2, dots: 3, minimal: 4 } as const

/** From the densest glyph to the lightest. */
const asciiCharacterSets: Readonly<Record<string, string>> = {
  ascii: '@%#*+=-:. ',
  dense: '@WB#$oahkbn+=-:. ',
  binary: '01',
  symbols: '#@&$%*+!=;:-. ',
}

/** The fallback's own index for a value that the table lacks. */
export function patternIndex<Name extends string>(
  table: Readonly<Record<Name, number>>,
  value: unknown,
  fallback: Name,
): number {
  return table[Object.hasOwn(table, String(value)) ? (value as Name) : fallback]
}

/** Null where the set is drawn as shapes. */
export function resolveAsciiGlyphs(charSet: string, customChars: string): string | null {
  if (charSet === 'custom') return [...customChars].slice(0, ASCII_MAX_GLYPHS).join('') || null
  return Object.hasOwn(asciiCharacterSets, charSet) ? asciiCharacterSets[charSet]! : null
}
