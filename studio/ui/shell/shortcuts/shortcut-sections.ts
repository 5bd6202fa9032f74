/*
 * Groups the commands that can have a key into titled sections and searches them. The sections are
 * built once at load by walking the command catalogue in order, so that order decides both the
 * grouping and the order on screen. Bindings aren't part of the sections: they change with the
 * settings, so callers read them as a separate map and pass it to the search.
 */
import {
  HOTKEY_COMMANDS,
  type HotkeyCommand,
  hotkeyBinding,
  hotkeyDisplayText,
  KEYLESS_COMMANDS,
  normalizeBinding,
} from '@/base/hotkeys'
import { lastOf } from '@/base/known-entries'
import { foldText } from '@/base/names'
import type { TextIn, TextKey, translate } from '@/base/translate'

interface ShortcutItem {
  labelKey: TextKey
  /** The commands that the row stands for. */
  keys: readonly HotkeyCommand[]
}

export interface ShortcutSection {
  titleKey: TextKey
  items: readonly ShortcutItem[]
}

/** The effective binding of each command. */
export type HotkeyMap = Readonly<Record<HotkeyCommand, string>>

/** Each section ends where the next one's first command stands in the catalogue. */
type SectionStarts = Partial<Record<HotkeyCommand, TextIn<'projects.settings.hotkeys.sections'>>>

/**
 * Starting commands have to be in HOTKEY_COMMAND_IDS: if one were keyless, its section would never
 * open and its commands would join the one before.
 */
const SECTION_STARTS = {
  SAVE: 'project',
  TOGGLE_TOOLS_PANEL: 'view',
  PLAY_PAUSE: 'playback',
  SELECTION_TOOL: 'tools',
  SPLIT_AT_PLAYHEAD: 'editing',
  ADD_MARKER: 'markers',
  CLEAR_KEYFRAMES: 'keyframes',
} satisfies SectionStarts

export const HOTKEY_COMMAND_IDS = (Object.keys(HOTKEY_COMMANDS) as HotkeyCommand[]).filter(
  (command) => !KEYLESS_COMMANDS.has(command),
)

/**
 * Runs at load and so must stay below SECTION_STARTS and HOTKEY_COMMAND_IDS, which it reads.
 */
export const SHORTCUT_SECTIONS: readonly ShortcutSection[] = buildSections()

/**
 * A snapshot, to be read again after the overrides change. Keyless commands have no entry.
 */
export function readHotkeyMap(): HotkeyMap {
  return Object.fromEntries(
    HOTKEY_COMMAND_IDS.map((command) => [command, hotkeyBinding(command)]),
  ) as HotkeyMap
}

interface ShortcutSearch {
  query: string
  sections: readonly ShortcutSection[]
  hotkeys: HotkeyMap
  translate: typeof translate
}

/** Finds by what a command or its section is called, by its id and by its keys. */
export function searchShortcuts({
  query,
  sections,
  hotkeys,
  translate,
}: ShortcutSearch): { section: ShortcutSection; item: ShortcutItem }[] {
  const wanted = foldText(query.trim())
  if (!wanted) return []
  // Lets a typed combination match however it is spelled: "Cmd + Shift + Z" finds REDO by its
  // normalized form.
  const pressed = normalizeBinding(wanted)
  const contains = (text: string) => foldText(text).includes(wanted)
  return sections.flatMap((section) => {
    // A match on the title brings in the whole section, so "keyframes" also finds EASY_EASE.
    const isSectionWanted = contains(translate(section.titleKey))
    return section.items
      .filter(
        ({ labelKey, keys }) =>
          isSectionWanted ||
          contains(translate(labelKey)) ||
          keys.some(
            (key) =>
              contains(key) ||
              contains(hotkeyDisplayText(hotkeys[key])) ||
              contains(hotkeys[key]) ||
              (pressed && hotkeys[key] === pressed),
          ),
      )
      .map((item) => ({ section, item }))
  })
}

function buildSections(): ShortcutSection[] {
  const sections: { titleKey: TextKey; items: ShortcutItem[] }[] = []
  for (const command of HOTKEY_COMMAND_IDS) {
    const start = (SECTION_STARTS as SectionStarts)[command]
    // SAVE opens the project section, and what follows joins it until TOGGLE_TOOLS_PANEL opens
    // view. The first command listed has to open a section, since each command is added to the
    // last one.
    if (start) sections.push({ titleKey: `projects.settings.hotkeys.sections.${start}`, items: [] })
    lastOf(sections).items.push({ labelKey: `hotkeys.commands.${command}`, keys: [command] })
  }
  return sections
}
