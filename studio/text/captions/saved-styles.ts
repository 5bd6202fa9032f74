import { newId } from '@/base/ids'
import { createLogger } from '@/base/logger'
import { createStore } from '@/base/store'
import type { CaptionPresentation } from '@/document/records'
import { readCaptionPresentation } from '@/document/values/caption-fields'
import { isRecord } from '@/document/values/stored-fields'
import { currentWorkspaceRoot } from '@/storage/session'
import { readJson, withWorkspaceLock, writeJsonAtomic } from '@/storage/workspace/workspace-files'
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

interface SavedCaptionStyles {
  presets: SavedCaptionStyle[]
  loadPresets(): Promise<void>
  /** In place of one of the same name. False when nothing was saved. */
  savePreset(name: string, presentation: CaptionPresentation): Promise<boolean>
}

const FORMAT = 'quobrix-caption-style'
const STYLES_PATH = ['app', 'caption-styles.json']

const log = createLogger('SavedCaptionStyles')

export const SavedCaptionStyleStore = createStore<SavedCaptionStyles>((set) => ({
  presets: [],
  async loadPresets() {
    try {
      set({ presets: await readStyles() })
    } catch (error) {
      log.warn('Could not read the saved caption styles', error)
    }
  },
  async savePreset(name, presentation) {
    try {
      return await withWorkspaceLock('caption-styles', async () => {
        const styles = await readStyles()
        const isSameName = (style: SavedCaptionStyle) =>
          style.name.toLowerCase() === name.trim().toLowerCase()
        const earlier = styles.find(isSameName)
        const style = makeCaptionStyle({
          id: earlier?.id ?? newId(),
          name,
          presentation,
          createdAt: earlier?.createdAt ?? Date.now(),
          updatedAt: Date.now(),
        })
        if (!style) return false
        const presets = earlier
          ? styles.map((entry) => (entry === earlier ? style : entry))
          : [...styles, style]
        await writeJsonAtomic(currentWorkspaceRoot(), STYLES_PATH, { presets })
        set({ presets })
        return true
      })
    } catch (error) {
      log.error(`Could not save the caption style "${name}"`, error)
      return false
    }
  },
}))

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
  const recipeId = `saved-${id}`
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

async function readStyles(): Promise<SavedCaptionStyle[]> {
  const stored = await readJson(currentWorkspaceRoot(), STYLES_PATH)
  const presets = isRecord(stored) && Array.isArray(stored.presets) ? stored.presets : []
  return presets.filter(isCaptionStyle).flatMap((style) => {
    const presentation = readCaptionPresentation(style.presentation)
    return presentation && resolveCaptionRecipe(presentation) ? [{ ...style, presentation }] : []
  })
}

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
