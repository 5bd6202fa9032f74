/*
 * Keeps the saved animation presets in a store tied to one workspace path and feeds them to the
 * animation code. Saving goes in through the store's `change`; reading goes out through a source
 * registered once, when this module loads.
 */
import type { SavedPreset } from '@/animation/presets/records'
import {
  makeSavedPreset,
  normalizeSavedPresets,
  setWorkspacePresetSource,
} from '@/animation/presets/saved-presets'
import { newId } from '@/base/ids'
import { PRESETS_PATH } from '@/storage/workspace/paths'
import { createPresetStore, findNamed } from '@/storage/workspace/preset-store'

/** The animations that the person saved. */
export const SavedPresetStore = createPresetStore({ path: PRESETS_PATH, read: normalizeSavedPresets })

/** False when another preset has the name. */
export function saveAnimationPreset(preset: Omit<SavedPreset, 'id'>): Promise<boolean> {
  return SavedPresetStore.getState().change((presets) =>
    findNamed(presets, preset.name) ? null : [...presets, makeSavedPreset({ ...preset, id: newId() })],
  )
}

// Passed as a function, so each call reads the presets the store holds at that moment.
setWorkspacePresetSource(() =>
  SavedPresetStore.getState().presets.map((entry) => ({ entry, scope: 'workspace' })),
)
