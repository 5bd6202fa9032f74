import { isRecord } from '@quobrix/agent-core/plain-data'
import { createLogger } from '@/base/logger'
import { isSameName } from '@/base/names'
import { createStore, type Store } from '@/base/store'
import { currentWorkspaceRoot } from '../session'
import { readJson, withWorkspaceLock, writeJsonAtomic } from './workspace-files'

interface Named {
  id: string
  name: string
}

export interface PresetList<Preset extends Named> {
  presets: readonly Preset[]
  load(): Promise<void>
  /** False when the edit answers null, and so refuses. */
  change(edit: (presets: Preset[]) => Preset[] | null): Promise<boolean>
  /** False when another preset has the name. */
  rename(id: string, name: string): Promise<boolean>
  remove(id: string): Promise<boolean>
}

interface PresetFile<Preset extends Named> {
  path: readonly string[]
  /** The valid presets of the file. */
  read(stored: unknown): Preset[]
  withName?(preset: Preset, name: string): Preset
}

const log = createLogger('Presets')

/** What the person keeps under names. Each change reads the file first, as other windows write it too. */
export function createPresetStore<Preset extends Named>(file: PresetFile<Preset>): Store<PresetList<Preset>> {
  const { path, read, withName = (preset, name) => ({ ...preset, name }) } = file
  return createStore<PresetList<Preset>>((set, get) => ({
    presets: [],
    async load() {
      try {
        set({ presets: read(await readJson(currentWorkspaceRoot(), path)) })
      } catch (error) {
        log.warn(`Could not read ${path.join('/')}`, error)
      }
    },
    change: (edit) =>
      withWorkspaceLock(path.join('/'), async () => {
        const stored = await readJson(currentWorkspaceRoot(), path)
        const presets = edit(read(stored))
        if (!presets) return false
        const fields = isRecord(stored) ? stored : { presets: stored }
        const list: unknown[] = Array.isArray(fields.presets) ? fields.presets : []
        // What only a newer studio can read stays in the file.
        const unread = list.filter((entry) => read({ presets: [entry] }).length === 0)
        await writeJsonAtomic(currentWorkspaceRoot(), path, { ...fields, presets: [...presets, ...unread] })
        set({ presets })
        return true
      }),
    rename: (id, name) =>
      get().change((presets) => {
        const namesake = findNamed(presets, name)
        if (namesake && namesake.id !== id) return null
        return presets.map((preset) => (preset.id === id ? withName(preset, name) : preset))
      }),
    remove: (id) => get().change((presets) => presets.filter((preset) => preset.id !== id)),
  }))
}

export function findNamed<Preset extends Named>(
  presets: readonly Preset[],
  name: string,
): Preset | undefined {
  return presets.find((preset) => isSameName(preset.name, name))
}
