import { isEasingId } from '@quobrix/agent-core/catalogue/easings'
import type { EasingPreset } from '@/animation/values/easing'
import { notices } from '@/base/notices'
import { createStore } from '@/base/store'
import { keepValue, storedList } from '@/base/stored-value'
import { translate } from '@/base/translate'
import type { EasingConfig } from '@/document/records'

const STORAGE_KEY = 'quobrix-easing-presets'

/** The person's own curves on this device, the newest last. */
export const SavedEasingPresetsStore = createStore<{ presets: readonly EasingPreset[] }>(() => ({
  presets: storedList(STORAGE_KEY, (stored) => (isEasingPreset(stored) ? stored : null)) ?? [],
}))

/** Answers the preset; a curve that needs no name of its own is not saved. */
export function saveNamedEasingPreset(typedName: string, config: EasingConfig): EasingPreset | null {
  const name = typedName.trim()
  if (!name) {
    notices.error(translate('timeline.keyframeEditor.presetNameRequired'))
    return null
  }
  const preset = presetOf(name, config)
  if (!preset) return null
  const { presets } = SavedEasingPresetsStore.getState()
  store([...presets.filter((saved) => saved.name !== name), preset])
  return preset
}

export function deleteEasingPreset(name: string): void {
  store(SavedEasingPresetsStore.getState().presets.filter((preset) => preset.name !== name))
}

export function canBeSaved(config: EasingConfig): boolean {
  return presetOf('', config) !== null
}

function presetOf(name: string, config: EasingConfig): EasingPreset | null {
  const { type, bezier, spring } = config
  if (type === 'custom') return { name, type: 'Easing', easing: type, easingConfig: config }
  if (type === 'cubic-bezier' && bezier) return { name, type: 'Easing', bezier }
  return type === 'spring' && spring ? { name, type: 'Spring', spring } : null
}

function store(presets: readonly EasingPreset[]): void {
  SavedEasingPresetsStore.setState({ presets })
  keepValue(STORAGE_KEY, presets)
}

function isEasingPreset(value: unknown): value is EasingPreset {
  if (typeof value !== 'object' || value === null) return false
  const { name, type, easing, bezier, spring } = value as Record<string, unknown>
  if (typeof name !== 'string') return false
  if (type === 'Spring') return hasNumbers(spring, ['tension', 'friction', 'mass'])
  if (type !== 'Easing') return false
  return typeof easing === 'string' ? isEasingId(easing) : hasNumbers(bezier, ['x1', 'y1', 'x2', 'y2'])
}

function hasNumbers(value: unknown, names: readonly string[]): boolean {
  const record = value as Record<string, unknown> | null | undefined
  return typeof record === 'object' && names.every((name) => Number.isFinite(record?.[name]))
}
