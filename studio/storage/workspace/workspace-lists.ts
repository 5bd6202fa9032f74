/*
 * Loads and saves the blueprint and preset files of the current workspace, and merges the personal
 * lists of one workspace into another. The root is asked for on each load or write, so these
 * follow a change of workspace, whereas the merge works on the two roots it is given.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import { createLogger } from '@/base/logger'
import { currentWorkspaceRoot } from '../session'
import {
  BLUEPRINTS_PATH,
  CAPTION_STYLES_PATH,
  EASING_PRESETS_PATH,
  EFFECT_PRESETS_PATH,
  PRESETS_PATH,
  TRANSITION_PRESETS_PATH,
} from './paths'
import { CorruptJsonError, readJson, withWorkspaceLock, writeJsonAtomic } from './workspace-files'

export interface BlueprintFile {
  load(): Promise<unknown[]>
  /** Replaces the whole list. */
  write(list: readonly unknown[]): Promise<void>
}

export const blueprintFile: BlueprintFile = {
  async load() {
    const list = await readJson(currentWorkspaceRoot(), BLUEPRINTS_PATH)
    // A missing file or a value of another shape gives an empty list; a damaged file still throws.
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

/** What the person keeps for all projects, a list of entries with ids each. */
const OWN_LISTS = [
  PRESETS_PATH,
  EFFECT_PRESETS_PATH,
  TRANSITION_PRESETS_PATH,
  EASING_PRESETS_PATH,
  CAPTION_STYLES_PATH,
  BLUEPRINTS_PATH,
]

const log = createLogger('WorkspaceLists')

/** Adds what the lists of one workspace hold to those of another. A damaged list stays as it is. */
export async function mergeOwnLists(
  from: FileSystemDirectoryHandle,
  to: FileSystemDirectoryHandle,
): Promise<void> {
  // A failure other than a damaged list ends the loop, and lists merged before it stay merged.
  for (const path of OWN_LISTS) {
    const merge = async () => {
      const [stored, brought] = [await readJson(to, path), await readJson(from, path)]
      const known = new Set(entriesOf(stored).map(({ id }) => id))
      // On equal ids the stored entry wins: a and b stored, b and c brought, adds c alone.
      const added = entriesOf(brought).filter(({ id }) => !known.has(id))
      if (added.length === 0) return
      const entries = [...entriesOf(stored), ...added]
      const file = stored ?? brought
      // Keeps the form of the stored file, or of the brought one if none is stored; a record keeps
      // its other fields.
      await writeJsonAtomic(to, path, isRecord(file) ? { ...file, presets: entries } : entries)
    }
    await withWorkspaceLock(path.join('/'), merge).catch((error) => {
      if (!(error instanceof CorruptJsonError)) throw error
      log.warn(`Could not merge ${path.join('/')}`, error)
    })
  }
}

function entriesOf(stored: unknown): Record<string, unknown>[] {
  // Lists come in two forms, a bare array or a record with the array under `presets`.
  const list = isRecord(stored) ? stored.presets : stored
  return Array.isArray(list) ? list.filter(isRecord) : []
}
