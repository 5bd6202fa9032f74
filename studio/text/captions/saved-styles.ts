/*
 * Keeps named caption looks in the workspace through a preset store. Saving and renaming both
 * build the entry with `makeCaptionStyle`, which packs the resolved recipe into it, so an entry
 * can be shown without the gallery. Loading goes through `readStyles`, which keeps the entries
 * that still resolve to a recipe.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import { newId } from '@/base/ids'
import { createLogger } from '@/base/logger'
import type { CaptionPresentation } from '@/document/records'
import { readCaptionPresentation } from '@/document/records/captions'
import { CAPTION_STYLES_PATH } from '@/storage/workspace/paths'
import { createPresetStore, findNamed } from '@/storage/workspace/preset-store'
import { resolveCaptionRecipe } from './recipes'

/** A caption look that a person keeps under a name. */
export interface SavedCaptionStyle {
  format: typeof FORMAT
  version: 1
  id: string
  name: string
  presentation: CaptionPresentation
  createdAt: number
  updatedAt: number
}

/**
 * Written into each style and compared on loading; with another value, styles stored earlier would
 * be left out.
 */
const FORMAT = 'quobrix-caption-style'

const log = createLogger('SavedCaptionStyles')

export const SavedCaptionStyleStore = createPresetStore({
  path: CAPTION_STYLES_PATH,
  read: readStyles,
  // The entry is rebuilt because the label inside its snapshot must follow the name. If the new
  // name is blank, the style stays as it was.
  withName: (style, name) => makeCaptionStyle({ ...style, name, updatedAt: Date.now() }) ?? style,
})

/** In place of one of the same name. False when nothing was saved. */
export async function saveCaptionStyle(name: string, presentation: CaptionPresentation): Promise<boolean> {
  try {
    return await SavedCaptionStyleStore.getState().change((styles) => {
      const earlier = findNamed(styles, name)
      const now = Date.now()
      // A style that replaces another takes over its id and creation time, and below also its
      // place in the list.
      const { id, createdAt } = earlier ?? { id: newId(), createdAt: now }
      const style = makeCaptionStyle({ id, name, presentation, createdAt, updatedAt: now })
      // Null tells the store to leave the list alone, and the caller gets false.
      if (!style) return null
      return earlier ? styles.map((entry) => (entry === earlier ? style : entry)) : [...styles, style]
    })
  } catch (error) {
    log.error(`Could not save the caption style "${name}"`, error)
    return false
  }
}

/** With a copy of its recipe, so that later changes of the built-in looks leave it alone; null without a name or look. */
function makeCaptionStyle({
  id,
  name,
  presentation,
  createdAt,
  updatedAt = createdAt,
}: Pick<SavedCaptionStyle, 'id' | 'name' | 'presentation' | 'createdAt'> & {
  updatedAt?: number
}): SavedCaptionStyle | null {
  const label = name.trim()
  const recipe = resolveCaptionRecipe(presentation)
  if (!id || !label || !recipe) return null
  // The presentation and its snapshot must share this id: `resolveCaptionRecipe` ignores a
  // snapshot under another one, and no built-in look would answer to it.
  const recipeId = `saved-${id}`
  // The deep copy cuts the ties to the caller's presentation and to the shared built-in recipe.
  return {
    format: FORMAT,
    version: 1,
    id,
    name: label,
    presentation: structuredClone({
      ...presentation,
      recipeId,
      recipeVersion: 1,
      recipeSnapshot: {
        ...recipe,
        id: recipeId,
        label,
        description: 'A custom caption style saved in Quobrix Studio.',
        galleryVisible: false,
      },
    }),
    createdAt,
    updatedAt,
  }
}

function readStyles(stored: unknown): SavedCaptionStyle[] {
  const presets = isRecord(stored) && Array.isArray(stored.presets) ? stored.presets : []
  // Entries are judged one by one, so a damaged one is left out without losing the rest. The
  // stored presentation is replaced by the one that was read.
  return presets.filter(isCaptionStyle).flatMap((style) => {
    const presentation = readCaptionPresentation(style.presentation)
    return presentation && resolveCaptionRecipe(presentation) ? [{ ...style, presentation }] : []
  })
}

/**
 * Looks at the outer shape alone; the fields of the presentation are left to
 * `readCaptionPresentation`.
 */
function isCaptionStyle(value: unknown): value is SavedCaptionStyle {
  return (
    isRecord(value) &&
    value.format === FORMAT &&
    value.version === 1 &&
    typeof value.id === 'string' &&
    typeof value.name === 'string' &&
    isRecord(value.presentation)
  )
}
