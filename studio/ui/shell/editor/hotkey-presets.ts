/*
 * Turns a parsed preset of unknown shape into overrides for this studio's hotkeys. Each accepted
 * shape is first reduced to a list of command and binding pairs by `resolvePresetCommand`, and
 * `collectBindings` then validates, counts and merges them. Only a value that is no record throws;
 * bad entries inside one are merely counted.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import { findHotkeyCommand, HOTKEY_COMMANDS, type HotkeyCommand, normalizeBinding } from '@/base/hotkeys'
import { nameKey } from '@/base/names'

export interface HotkeyImport {
  /** Only what differs from the defaults; an empty text unbinds the command. */
  overrides: Partial<Record<HotkeyCommand, string>>
  /**
   * Counts entries, also those that equal the default, so it can be larger than the number of
   * overrides.
   */
  importedCommandCount: number
  ignoredCommandCount: number
  /** Of the imported ones: named in another way than this studio does. */
  remappedCommandCount: number
  sourceVersion: number | null
}

const PRESET_SCHEMA = 'quobrix-studio-hotkeys'

const commands = Object.entries(HOTKEY_COMMANDS) as [HotkeyCommand, { label: string; binding: string }][]
const commandByLabel = new Map(commands.map(([key, { label }]) => [nameKey(label), key]))
/**
 * Looked up with a normalized binding, so the defaults in `HOTKEY_COMMANDS` must be written in
 * that same form.
 */
const commandByBinding = new Map(commands.map(([key, { binding }]) => [binding, key]))

/** Reads a preset file, or a bare record from commands to bindings; entries that make no sense are counted. */
export function importHotkeyPreset(preset: unknown): HotkeyImport {
  if (!isRecord(preset)) throw new Error('Invalid hotkey preset format')
  // Without the schema the whole object is read as a keymap, and fields that name no command are
  // counted as ignored.
  if (preset.schema !== PRESET_SCHEMA) return importBareKeymap(preset)
  const sourceVersion = typeof preset.version === 'number' ? preset.version : null
  // Overrides win: if they are there, `commands` is not read at all. The spread comes first, so
  // that the preset's version replaces the null of the bare keymap.
  if (isRecord(preset.overrides)) return { ...importBareKeymap(preset.overrides), sourceVersion }
  const entries = Array.isArray(preset.commands) ? preset.commands : []
  return collectBindings(
    entries.map((entry) => ({
      ...(isRecord(entry) ? resolvePresetCommand(entry) : { key: null, wasRemapped: false }),
      binding: isRecord(entry) ? entry.binding : undefined,
    })),
    sourceVersion,
  )
}

function importBareKeymap(keymap: unknown): HotkeyImport {
  const entries = isRecord(keymap) ? Object.entries(keymap) : []
  return collectBindings(
    entries.map(([id, binding]) => ({ ...resolvePresetCommand({ id }), binding })),
    null,
  )
}

/** By its id, an earlier id, its label or its default binding, in this order. */
function resolvePresetCommand(entry: Record<string, unknown>): {
  key: HotkeyCommand | null
  wasRemapped: boolean
} {
  const id = [entry.id, entry.key].find((value) => typeof value === 'string')
  const named = id === undefined ? undefined : findHotkeyCommand(id as string)
  // A known id settles it, whatever the label says. An earlier name such as `BLADE_TOOL` comes
  // back as `RAZOR_TOOL`, and that difference marks it as remapped.
  if (named) return { key: named, wasRemapped: named !== id }
  const { label, defaultBinding } = entry
  // A field that is no text gives false and a failed lookup undefined, so either one falls through
  // to the next way.
  const key =
    (typeof label === 'string' && commandByLabel.get(nameKey(label))) ||
    (typeof defaultBinding === 'string' && commandByBinding.get(normalizeBinding(defaultBinding) ?? '')) ||
    null
  return { key, wasRemapped: key !== null }
}

interface PresetBinding {
  key: HotkeyCommand | null
  wasRemapped: boolean
  binding: unknown
}

function collectBindings(entries: readonly PresetBinding[], sourceVersion: number | null): HotkeyImport {
  const overrides: HotkeyImport['overrides'] = {}
  let importedCommandCount = 0
  let remappedCommandCount = 0
  for (const { key, wasRemapped, binding: text } of entries) {
    const binding = typeof text === 'string' ? normalizeBinding(text) : null
    // The binding is compared with null, not tested for truth, because an empty text is valid and
    // unbinds the command.
    if (!key || binding === null) continue
    importedCommandCount++
    if (wasRemapped) remappedCommandCount++
    // The last entry for a command wins. If `BLADE_TOOL` sets f2 and a later `RAZOR_TOOL` carries
    // the default, the delete removes the f2 again; both count as imported.
    if (binding === HOTKEY_COMMANDS[key].binding) delete overrides[key]
    else overrides[key] = binding
  }
  return {
    overrides,
    importedCommandCount,
    ignoredCommandCount: entries.length - importedCommandCount,
    remappedCommandCount,
    sourceVersion,
  }
}
