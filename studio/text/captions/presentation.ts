/*
 * Merges the layers of a caption look without changing any of its inputs. A line's flat fields are
 * sorted into word styles and laid over the look of its captions, while a patch from the editor is
 * laid over the stored look. In both, an undefined field means "keep what is below", so gaps are
 * removed before objects are spread. The result is still a presentation; its recipe is resolved
 * elsewhere.
 */
import { withoutGaps } from '@quobrix/agent-core/plain-data'
import type { CaptionPresentation, CaptionWordStyle, CuePresentation } from '@/document/records'
import { readCuePresentation } from '@/document/records/captions'
import { DEFAULT_CAPTION_POSITION } from './placement'
import { mergeCaptionWordStyles } from './word-styles'

/** One line's own look over that of its captions; the same object when the line has none. */
export function mergeCuePresentation(
  captions: CaptionPresentation,
  cue: CuePresentation | undefined,
): CaptionPresentation {
  if (!cue) return captions
  const { fontFamily, fontWeight, color, backgroundColor, letterSpacing } = cue
  // The flat fields of a line go to three word styles: an `emphasisScale` of 1.5 becomes
  // `fontSizeMultiplier` 1.5 of `emphasis`, and `spotlightColor` colours `secondary`. A gap left
  // in would hide the captions' value.
  const words: Record<'default' | 'emphasis' | 'secondary', CaptionWordStyle> = {
    default: withoutGaps({ fontFamily, fontWeight, color, backgroundColor, letterSpacing }),
    emphasis: withoutGaps({ color: cue.emphasisColor, fontSizeMultiplier: cue.emphasisScale }),
    secondary: withoutGaps({ color: cue.spotlightColor }),
  }
  // Empty styles are taken out, so that a line with nothing but a casing adds no `wordStyles`.
  const styles = Object.fromEntries(
    Object.entries(words).filter(([, style]) => Object.keys(style).length > 0),
  )
  const { recipeId, casing, canvasScale, canvasRotation } = cue
  const own: Partial<CaptionPresentation> = {
    ...withoutGaps({ recipeId, casing, canvasScale, canvasRotation }),
    ...(cue.motion && { motion: { ...captions.motion, ...cue.motion } }),
    ...(Object.keys(styles).length > 0 && {
      wordStyles: mergeCaptionWordStyles(captions.wordStyles, styles),
    }),
  }
  // When a line names another recipe, the captions' snapshot stays in the result;
  // `resolveCaptionRecipe` passes over it because its id differs.
  return Object.keys(own).length > 0 ? { ...captions, ...own } : captions
}

/** Taken from the patch whole, or kept. */
const PLAIN_FIELDS = [
  ...(['casing', 'punctuation', 'fontSizeMultiplier', 'background', 'stroke', 'shadow'] as const),
  ...(['timingOffsetSeconds', 'keywordHighlights', 'fillGaps'] as const),
  ...(['canvasScale', 'canvasRotation', 'writingMode'] as const),
]

/** A patch over a stored presentation; null when neither names a recipe. */
export function mergeCaptionPresentation(
  current: CaptionPresentation | undefined,
  patch: Partial<CaptionPresentation>,
): CaptionPresentation | null {
  const recipeId = patch.recipeId ?? current?.recipeId
  if (!recipeId) return null
  // A snapshot is a copy of one recipe, so the stored one is kept only while the recipe id stays
  // the same.
  const snapshot =
    patch.recipeSnapshot ?? (current?.recipeId === recipeId ? current.recipeSnapshot : undefined)
  // Null counts as a value here: it takes away a stored background, where undefined would keep it.
  const plain = PLAIN_FIELDS.map((field) => [
    field,
    patch[field] === undefined ? current?.[field] : patch[field],
  ])
  // Merges one level deep, so a patch of one motion keeps the others. A key that is present but
  // undefined in the patch still overwrites the stored one.
  const merged = <Field extends 'grouping' | 'emoji' | 'motion'>(field: Field) =>
    patch[field] || current?.[field] ? { [field]: { ...current?.[field], ...patch[field] } } : {}
  // The default position lies at the bottom, so a first patch with `yPercent` alone still gets an
  // x.
  return {
    recipeId,
    recipeVersion: 1,
    ...(snapshot && { recipeSnapshot: snapshot }),
    ...withoutGaps(Object.fromEntries(plain)),
    ...merged('grouping'),
    ...merged('emoji'),
    ...merged('motion'),
    ...((patch.position || current?.position) && {
      position: { ...DEFAULT_CAPTION_POSITION, ...current?.position, ...patch.position },
    }),
    ...((patch.wordStyles || current?.wordStyles) && {
      wordStyles: mergeCaptionWordStyles(current?.wordStyles, patch.wordStyles),
    }),
  }
}

/** What can be used of a line's own look, within its limits. */
export function normalizeCuePresentation(patch: Partial<CuePresentation>): Partial<CuePresentation> {
  return readCuePresentation(patch) ?? {}
}

/** The patch for a few plain wishes. */
export function captionStyleChange(change: {
  recipeId?: string
  fontSizeMultiplier?: number
  xPercent?: number
  yPercent?: number
  color?: string
  casing?: CaptionPresentation['casing']
}): Partial<CaptionPresentation> {
  const { recipeId, fontSizeMultiplier, xPercent, yPercent, color, casing } = change
  // One percentage alone leaves the other as it is: patches are merged field by field.
  const position = withoutGaps({ xPercent, yPercent }) as CaptionPresentation['position'] & object
  // Wishes that are not given leave no key; an empty position would otherwise make the merge store
  // the default one.
  return {
    ...withoutGaps({ recipeId, fontSizeMultiplier, casing }),
    ...(Object.keys(position).length > 0 && { position }),
    ...(color !== undefined && { wordStyles: { default: { color } } }),
  }
}
