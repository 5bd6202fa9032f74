/*
 * Lists the font families at hand and tells whether a given one is among them. Embedded faces are
 * grouped by family name into one entry each, catalogue entries are mapped to the same shape, and
 * both take their axes and features from optionsOf.
 */
import { firstOf } from '@/base/known-entries'
import type { ImportedFontRecord } from '@/document/records'
import { fontCatalogue, fontOptionsOf, isCatalogueFamily } from '@/text/fonts/catalogue'
import { embeddedFontFaces } from '@/text/fonts/project-faces'

/** The families that the project embeds, then those of the catalogue. */
export function listFonts(): object[] {
  const faces = embeddedFontFaces()
  const embedded = [...new Set(faces.map(({ family }) => family))].map((name) =>
    embeddedFamily(
      name,
      faces.filter(({ family }) => family === name),
    ),
  )
  const catalogue = fontCatalogue.map(({ value, label, weights, styles = ['normal'] }) => ({
    id: value,
    label,
    weights,
    styles,
    ...optionsOf(value),
  }))
  return [...embedded, ...catalogue]
}

/**
 * Needs at least one face, as the licence comes from the first; listFonts meets this by taking
 * each name from a face.
 */
function embeddedFamily(family: string, faces: readonly ImportedFontRecord[]): object {
  // A range adds just its two ends: 100 to 900 gives 100 and 900, while 400 at both ends gives a
  // single 400.
  const weights = new Set(faces.flatMap(({ weight }) => [weight.min, weight.max]))
  return {
    id: family,
    label: family,
    embedded: true,
    weights: [...weights].sort((a, b) => a - b),
    styles: [...new Set(faces.map(({ style }) => style))],
    ...optionsOf(family),
    license: firstOf(faces).license,
  }
}

function optionsOf(family: string): object {
  const { axes, features } = fontOptionsOf(family)
  return { ...(axes.length > 0 && { axes }), ...(features.length > 0 && { features }) }
}

/** Of the catalogue, or embedded in the project. */
export function isFontAvailable(family: string): boolean {
  return isCatalogueFamily(family) || embeddedFontFaces().some((face) => face.family === family)
}
