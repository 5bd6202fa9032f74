import { currentWorkspaceRoot } from '../session'
import { BLUEPRINTS_PATH, PRESETS_PATH } from './paths'
import { readJson, writeJsonAtomic } from './workspace-files'

export interface BlueprintFile {
  load(): Promise<unknown[]>
  /** Replaces the whole list. */
  write(list: readonly unknown[]): Promise<void>
}

export const blueprintFile: BlueprintFile = {
  async load() {
    const list = await readJson(currentWorkspaceRoot(), BLUEPRINTS_PATH)
    return Array.isArray(list) ? list : []
  },
  async write(list) {
    await writeJsonAtomic(currentWorkspaceRoot(), BLUEPRINTS_PATH, list)
  },
}

/** The person's presets; animation's rules read the value. */
export const savedPresetFile = {
  load: (): Promise<unknown> => readJson(currentWorkspaceRoot(), PRESETS_PATH),
  async write(value: unknown): Promise<void> {
    await writeJsonAtomic(currentWorkspaceRoot(), PRESETS_PATH, value)
  },
}
