/*
 * Keeps named easing curves in a workspace file and hands them out through a preset store. Loading
 * first moves curves left in the browser's storage into that file; saving turns an easing config
 * into a preset and replaces the one of the same name. Both the file and the browser's entry pass
 * through the same check, which drops entries it can't use and keeps the rest.
 */
import { isEasingId } from '@quobrix/agent-core/catalogue/easings'
import { isRecord } from '@quobrix/agent-core/plain-data'
import type { EasingPreset } from '@/animation/values/easing'
import { newId } from '@/base/ids'
import { notices } from '@/base/notices'
import { forgetValue, storedValue } from '@/base/stored-value'
import { errorText } from '@/base/text-error'
import { translate } from '@/base/translate'
import type { EasingConfig } from '@/document/records'
import { EASING_PRESETS_PATH } from '@/storage/workspace/paths'
import { createPresetStore } from '@/storage/workspace/preset-store'

type SavedEasingPreset = EasingPreset & { id: string }

/** In the browser, where earlier versions kept them. */
const EARLIER_KEY = 'quobrix-easing-presets'

/** The person's own curves, the newest last. */
export const SavedEasingPresetsStore = createPresetStore({
  path: EASING_PRESETS_PATH,
  read: readEasingPresets,
})

export async function loadEasingPresets(): Promise<void> {
  const { load, change } = SavedEasingPresetsStore.getState()
  const earlier = storedValue(EARLIER_KEY, withIds, [])
  // Without earlier curves nothing is written, just read.
  if (earlier.length === 0) return load()
  const names = new Set(earlier.map(({ name }) => name))
  // On a shared name the earlier curve wins: Soft from the browser and Soft, Hard from the file
  // become Soft, Hard with the browser's Soft.
  const taking = change((presets) => [...earlier, ...presets.filter(({ name }) => !names.has(name))])
  // The browser's entry goes only after the change has succeeded. If it fails, the entry stays for
  // the next load, and the file is read as usual.
  await taking.then(() => forgetValue(EARLIER_KEY), load)
}

/** Answers the preset; a curve that needs no name of its own is not saved. */
export async function saveNamedEasingPreset(
  typedName: string,
  config: EasingConfig,
): Promise<EasingPreset | null> {
  // Trimmed before names are compared, so that " Hard " replaces Hard.
  const name = typedName.trim()
  if (!name) {
    notices.error(translate('timeline.keyframeEditor.presetNameRequired'))
    return null
  }
  const preset = presetOf(name, config)
  if (!preset) return null
  const saved = { ...preset, id: newId() }
  try {
    await SavedEasingPresetsStore.getState().change((presets) => [
      ...presets.filter((other) => other.name !== name),
      saved,
    ])
    return saved
  } catch (error) {
    notices.error(translate('editor.animatePresets.saveFailed'), { description: errorText(error as Error) })
    return null
  }
}

export function canBeSaved(config: EasingConfig): boolean {
  return presetOf('', config) !== null
}

/**
 * Null means that the config has no curve of its own to keep, or names a kind whose numbers are
 * absent.
 */
function presetOf(name: string, config: EasingConfig): EasingPreset | null {
  const { type, bezier, spring } = config
  if (type === 'custom') return { name, type: 'Easing', easing: type, easingConfig: config }
  if (type === 'cubic-bezier' && bezier) return { name, type: 'Easing', bezier }
  return type === 'spring' && spring ? { name, type: 'Spring', spring } : null
}

function withIds(stored: unknown): SavedEasingPreset[] {
  // Spreading null or a number yields an empty object, so such an entry gets just an id and then
  // fails the check of its name.
  const presets = Array.isArray(stored) ? stored.map((entry) => ({ ...entry, id: newId() })) : []
  return readEasingPresets({ presets })
}

function readEasingPresets(stored: unknown): SavedEasingPreset[] {
  const presets = isRecord(stored) && Array.isArray(stored.presets) ? stored.presets : []
  return presets.filter(isEasingPreset)
}

function isEasingPreset(value: unknown): value is SavedEasingPreset {
  if (!isRecord(value)) return false
  const { id, name, type, easing, bezier, spring } = value
  if (typeof id !== 'string' || typeof name !== 'string') return false
  if (type === 'Spring') return hasNumbers(spring, ['tension', 'friction', 'mass'])
  if (type !== 'Easing') return false
  // A named easing must be a known one, even where a bezier is given as well; without a name all
  // four numbers are needed.
  return typeof easing === 'string' ? isEasingId(easing) : hasNumbers(bezier, ['x1', 'y1', 'x2', 'y2'])
}

function hasNumbers(value: unknown, names: readonly string[]): boolean {
  // Number.isFinite converts nothing, so "1", NaN and a missing number all fail.
  return isRecord(value) && names.every((name) => Number.isFinite(value[name]))
}
