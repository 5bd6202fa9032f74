/*
 * Reports where a text asks for a font family, feature or axis value that it won't get. The text's
 * own style is looked at first, then its spans. A family that isn't available gives one finding
 * and ends the matter there; an available one has its features and axes compared with what the
 * catalogue knows of it. Nothing is changed: the caller gets a list, empty if there is nothing to
 * tell, whose entries point to a field and say how to mend it.
 */
import { nearestText } from '@quobrix/agent-core/wording/nearest-text'
import type { TextItem } from '@/document/records'
import { textDefaults } from '@/document/values/text-spans'
import { isFontAvailable } from '@/executor/edits/finishing/font-options'
import { fontCatalogue, fontOptionsOf, mayHaveFeature } from '@/text/fonts/catalogue'
import { embeddedFontFaces } from '@/text/fonts/project-faces'

export interface FontFinding {
  code: 'missing_font' | 'unsupported_font_setting'
  /** A JSON pointer to the field. */
  path: string
  family: string
  message: string
  fix: string
}

type FontStyle = Pick<TextItem, 'fontFamily' | 'fontFeatures' | 'fontAxes'>

/** What a text asks of its fonts and does not get. */
export function checkFontSettings(
  style: FontStyle & Pick<Partial<TextItem>, 'textSpans'>,
  path: string,
): FontFinding[] {
  const family = style.fontFamily ?? textDefaults.fontFamily
  const own = checkFamily(family, style, path)
  const spans = (style.textSpans ?? []).flatMap((span, index) => {
    // A span without a family takes the text's. If that one is available, the span's own features
    // and axes are still checked, under a path that ends like /textSpans/0/fontAxes/wght.
    const spanFamily = span.fontFamily ?? family
    // The whole text has told of its own family already.
    if (spanFamily === family && !isFontAvailable(family)) return []
    return checkFamily(spanFamily, span, `${path}/textSpans/${index}`)
  })
  return [...own, ...spans]
}

function checkFamily(family: string, style: FontStyle, path: string): FontFinding[] {
  if (isFontAvailable(family)) return checkSettings(family, style, path)
  const nearest = nearestText(family, knownFamilies(), 1)
  const alternative = nearest ? `, such as “${nearest}”` : ''
  return [
    {
      code: 'missing_font',
      path: `${path}/fontFamily`,
      family,
      message: `“${family}” is neither a catalog font nor embedded in the project; its text paints with a fallback face.`,
      fix: `Import the font into the project (import_fonts, or quobrix engine import <file> --project <project> --in-place), or use a family it has${alternative}.`,
    },
  ]
}

function checkSettings(
  family: string,
  { fontFeatures = {}, fontAxes = {} }: FontStyle,
  path: string,
): FontFinding[] {
  const { axes } = fontOptionsOf(family)
  const finding = (field: string, tag: string, message: string): FontFinding => ({
    code: 'unsupported_font_setting',
    path: `${path}/${field}/${tag}`,
    family,
    message,
    fix: `Remove ${tag}, or use a family that offers it (list_finishing_options fonts).`,
  })
  const unknownFeatures = Object.keys(fontFeatures).filter((tag) => !mayHaveFeature(family, tag))
  return [
    ...unknownFeatures.map((tag) =>
      finding('fontFeatures', tag, `${family} has no ${tag} feature, so it does nothing.`),
    ),
    ...Object.entries(fontAxes).flatMap(([tag, value]) => {
      const axis = axes.find((candidate) => candidate.tag === tag)
      if (!axis) return finding('fontAxes', tag, `${family} has no ${tag} axis, so it does nothing.`)
      // Both ends belong to the range: on an axis from 100 to 900, a value of 900 passes and 950
      // is reported.
      if (value >= axis.min && value <= axis.max) return []
      const range = `runs from ${axis.min} to ${axis.max}; ${value} paints at the nearest end.`
      return finding('fontAxes', tag, `${family}'s ${tag} axis ${range}`)
    }),
  ]
}

/**
 * Embedded families count as well, so a suggestion can name a font that just this project has.
 */
function knownFamilies(): string[] {
  return [...fontCatalogue, ...embeddedFontFaces()].map(({ family }) => family)
}
