import type { SavedPreset } from '@/animation/presets/records'
import {
  makeSavedPreset,
  normalizeSavedPresets,
  setWorkspacePresetSource,
} from '@/animation/presets/saved-presets'
import { newId } from '@/base/ids'
import { createLogger } from '@/base/logger'
import { createStore } from '@/base/store'
import { isRecord } from '@/document/values/stored-fields'
import { savedPresetFile } from '@/storage/workspace/workspace-lists'

interface SavedPresetState {
  presets: readonly SavedPreset[]
  load(): Promise<void>
  /** False when another preset has the name. */
  add(preset: Omit<SavedPreset, 'id'>): Promise<boolean>
  rename(id: string, name: string): Promise<boolean>
  remove(id: string): Promise<void>
}

const log = createLogger('SavedPresets')

/** The person's own presets; each change reads the workspace's file first, as other windows write it too. */
export const SavedPresetStore = createStore<SavedPresetState>((set) => {
  const change = async (edit: (presets: SavedPreset[]) => SavedPreset[] | null): Promise<boolean> => {
    const stored = await savedPresetFile.load()
    const presets = edit(normalizeSavedPresets(stored))
    if (!presets) return false
    const fields = isRecord(stored) ? stored : { presets: stored }
    const list: unknown[] = Array.isArray(fields.presets) ? fields.presets : []
    // What only a newer studio can read stays in the file.
    const unread = list.filter((entry) => normalizeSavedPresets([entry]).length === 0)
    await savedPresetFile.write({ ...fields, presets: [...presets, ...unread] })
    set({ presets })
    return true
  }
  return {
    presets: [],
    async load() {
      try {
        set({ presets: normalizeSavedPresets(await savedPresetFile.load()) })
      } catch (error) {
        log.warn('The saved presets could not be read', error)
      }
    },
    add: (preset) =>
      change((presets) =>
        isTaken(presets, preset.name) ? null : [...presets, makeSavedPreset({ ...preset, id: newId() })],
      ),
    rename: (id, name) =>
      change((presets) =>
        isTaken(presets, name, id)
          ? null
          : presets.map((preset) => (preset.id === id ? { ...preset, name } : preset)),
      ),
    async remove(id) {
      await change((presets) => presets.filter((preset) => preset.id !== id))
    },
  }
})

setWorkspacePresetSource(() =>
  SavedPresetStore.getState().presets.map((entry) => ({ entry, scope: 'workspace' })),
)

function isTaken(presets: readonly SavedPreset[], name: string, besides?: string): boolean {
  const wanted = name.trim().toLowerCase()
  return presets.some((preset) => preset.id !== besides && preset.name.trim().toLowerCase() === wanted)
}
