import { withoutGaps } from '@quobrix/agent-core/plain-data'
import type {
  CaptionGrouping,
  CaptionItem,
  CaptionPresentation,
  CaptionRecipe,
  CaptionWordStyles,
} from '@/document/records'
import { isNumber } from '@/document/values/stored-fields'
import { textDefaults } from '@/document/values/text-spans'
import { DESIGNED_LOOKS } from './designed-looks'
import { EVERYDAY_LOOKS } from './everyday-looks'
import { mergeCaptionWordStyles } from './word-styles'

/** In the order of the gallery. */
export const captionRecipes: readonly CaptionRecipe[] = [...DESIGNED_LOOKS, ...EVERYDAY_LOOKS]

/** Of captions that name none. */
export const DEFAULT_CAPTION_RECIPE_ID = 'clean-highlight'

const DEFAULT_LOOK: CaptionPresentation = { recipeId: DEFAULT_CAPTION_RECIPE_ID, recipeVersion: 1 }

/** As many as a line of a subtitle file may have. */
const WHOLE_LINES = {
  maxWordsPerPage: 24,
  maxLinesPerPage: 6,
  maxCharactersPerLine: 120,
  pauseBreakSeconds: 10,
}

const recipeById = new Map(captionRecipes.map((recipe) => [recipe.id, recipe]))

const GROUPING_LIMITS: Readonly<Record<keyof CaptionGrouping, readonly [low: number, high: number]>> = {
  maxWordsPerPage: [1, 24],
  maxLinesPerPage: [1, 6],
  maxCharactersPerLine: [4, 120],
  pauseBreakSeconds: [0.02, 10],
}

/** What changes of a look build on. Subtitles of a file go on as they are: whole lines in their own style. */
export function captionLookOf(item: Omit<CaptionItem, 'cues'>): CaptionPresentation {
  if (item.captionPresentation) return item.captionPresentation
  if (item.source.type !== 'subtitle-import') return DEFAULT_LOOK
  const { fontFamily, fontWeight, fontStyle, color, textShadow = null, stroke = null } = item
  return {
    recipeId: 'plain-subtitle',
    recipeVersion: 1,
    grouping: WHOLE_LINES,
    wordStyles: withoutGaps({
      default: withoutGaps({ fontFamily, fontWeight, fontStyle, color }),
      emphasis: resolveCaptionRecipe(DEFAULT_LOOK)?.wordStyles.emphasis,
    }),
    shadow: textShadow,
    stroke,
    fillGaps: false,
  }
}

export function findCaptionRecipe(id: string): CaptionRecipe | null {
  return recipeById.get(id) ?? null
}

/** The looks that a gallery offers for a style filter. */
export function captionGalleryRecipes(family = 'all'): CaptionRecipe[] {
  return captionRecipes.filter(
    (recipe) => recipe.galleryVisible !== false && (family === 'all' || recipe.family === family),
  )
}

/** The recipe with the presentation's grouping, casing, punctuation and word styles; null when it is unknown. */
export function resolveCaptionRecipe(presentation?: CaptionPresentation): CaptionRecipe | null {
  if (!presentation) return null
  const { recipeId, recipeSnapshot, grouping, casing, punctuation, wordStyles } = presentation
  const recipe = recipeSnapshot?.id === recipeId ? recipeSnapshot : findCaptionRecipe(recipeId)
  if (!recipe) return null
  return {
    ...recipe,
    grouping: resolveGrouping(recipe.grouping, grouping),
    casing: casing === 'upper' || casing === 'lower' ? casing : recipe.casing,
    punctuation: punctuation === 'hide' ? 'hide' : recipe.punctuation,
    wordStyles: mergeCaptionWordStyles(recipe.wordStyles, wordStyles),
  }
}

const familiesByPresentation = new WeakMap<CaptionPresentation, readonly (string | undefined)[]>()

/** Hundreds of captions share one look. */
function familiesOfLook(presentation: CaptionPresentation = DEFAULT_LOOK): readonly (string | undefined)[] {
  let families = familiesByPresentation.get(presentation)
  if (!families) {
    const recipe = resolveCaptionRecipe(presentation) ?? findCaptionRecipe(DEFAULT_CAPTION_RECIPE_ID)
    families = [...familiesOf(recipe?.wordStyles), ...familiesOf(presentation.wordStyles)]
    familiesByPresentation.set(presentation, families)
  }
  return families
}

/** Every family that its words, styles and lines of their own may show. */
export function captionStyleFamilies(item: CaptionItem): string[] {
  const { captionPresentation, cues } = item
  const families = [
    item.fontFamily ?? textDefaults.fontFamily,
    ...familiesOfLook(captionPresentation),
    ...cues.flatMap(({ presentation: own, words = [] }) => [
      ...familiesOf(findCaptionRecipe(own?.recipeId ?? '')?.wordStyles),
      own?.fontFamily,
      ...words.map((word) => word.style?.fontFamily),
    ]),
  ]
  // The looks of single lines and words are kept as they were stored.
  return [...new Set(families.filter((family) => typeof family === 'string'))]
}

function familiesOf(styles: Partial<CaptionWordStyles> = {}): (string | undefined)[] {
  return Object.values(styles).map((style) => style?.fontFamily)
}

function resolveGrouping(recipe: CaptionGrouping, own: Partial<CaptionGrouping> = {}): CaptionGrouping {
  const entries = Object.entries(GROUPING_LIMITS).map(([name, [low, high]]) => {
    const field = name as keyof CaptionGrouping
    const wanted = own[field]
    const value = isNumber(wanted) ? Math.min(high, Math.max(low, wanted)) : recipe[field]
    return [field, field === 'pauseBreakSeconds' ? value : Math.round(value)]
  })
  return Object.fromEntries(entries) as CaptionGrouping
}
