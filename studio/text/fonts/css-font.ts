import { DEFAULT_FONT_FAMILY } from './shipped-faces'

/** A family name as CSS takes it, whatever letters it holds. */
export function cssFamily(family: string): string {
  return `"${family.replaceAll(/["\\]/g, '\\$&').replaceAll(/[\n\r\f]/g, ' ')}"`
}

/** The font shorthand with its families in the order in which they are asked for a letter. */
export function cssFontOf(font: {
  fontStyle: string
  fontWeight: number
  fontSize: number
  families: readonly string[]
}): string {
  const families = [...new Set([...font.families, DEFAULT_FONT_FAMILY])].map(cssFamily)
  return `${font.fontStyle} ${font.fontWeight} ${font.fontSize}px ${families.join(', ')}, sans-serif`
}

/** The family that a font shorthand of ours names first. */
export function firstFamilyOf(cssFont: string): string {
  const quoted = /"((?:[^"\\]|\\.)*)"/.exec(cssFont)?.[1] ?? ''
  return quoted.replaceAll(/\\(.)/g, '$1')
}

export function fontSizeOf(cssFont: string): number {
  return Number(/([\d.]+)px/.exec(cssFont)?.[1] ?? 0)
}
