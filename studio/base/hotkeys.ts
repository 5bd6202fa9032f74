import { capitalized } from '@quobrix/agent-core/wording/capitalized'
import { focusedPlace } from './focused-place'
import { characterOnKey } from './keyboard-layout'
import { StudioSettingsStore } from './settings'
import { translateOr } from './translate'

/**
 * Every command that has a key. A binding is written `mod+alt+shift+key`: `mod` is Command on a Mac and
 * Control elsewhere. Together with it the key is the letter that it types, so that undo lies where every
 * program has it; without it the key is named by its place, so that J, K and L stay side by side.
 */
export const HOTKEY_COMMANDS = {
  SAVE: { label: 'Save', binding: 'mod+s' },
  EXPORT: { label: 'Export', binding: 'mod+e' },
  UNDO: { label: 'Undo', binding: 'mod+z' },
  REDO: { label: 'Redo', binding: 'mod+shift+z' },

  TOGGLE_TOOLS_PANEL: { label: 'Show or hide the side panel', binding: 'mod+b' },
  TOGGLE_ASSISTANT_PANEL: { label: 'Show or hide the assistant', binding: 'mod+j' },
  TOGGLE_LEFT_SIDE: { label: 'Show or hide the left side', binding: 'mod+backslash' },
  TOGGLE_TIMELINE: { label: 'Show or hide the timeline', binding: 'shift+t' },
  TOGGLE_FOCUS_MODE: { label: 'Focus mode', binding: 'backquote' },
  WORKSPACE_EDIT: { label: 'Edit workspace', binding: 'shift+1' },
  WORKSPACE_COLOR: { label: 'Color workspace', binding: 'shift+2' },
  WORKSPACE_ANIMATE: { label: 'Motion workspace', binding: 'shift+3' },
  OPEN_SCENE_BROWSER: { label: 'Search scenes', binding: 'mod+shift+f' },
  SHOW_SHORTCUTS: { label: 'Keyboard shortcuts', binding: 'shift+slash' },

  PLAY_PAUSE: { label: 'Play or pause', binding: 'space' },
  SHUTTLE_BACKWARD: { label: 'Shuttle backward', binding: 'j' },
  SHUTTLE_STOP: { label: 'Stop the shuttle', binding: 'k' },
  SHUTTLE_FORWARD: { label: 'Shuttle forward', binding: 'l' },
  PREVIOUS_FRAME: { label: 'Previous frame', binding: 'left' },
  NEXT_FRAME: { label: 'Next frame', binding: 'right' },
  JUMP_BACKWARD: { label: 'Back by one second', binding: 'shift+left' },
  JUMP_FORWARD: { label: 'Forward by one second', binding: 'shift+right' },
  PREVIOUS_CUT: { label: 'Previous cut', binding: 'up' },
  NEXT_CUT: { label: 'Next cut', binding: 'down' },
  GO_TO_START: { label: 'Go to the start', binding: 'home' },
  GO_TO_END: { label: 'Go to the end', binding: 'end' },

  SELECTION_TOOL: { label: 'Selection tool', binding: 'v' },
  TRIM_EDIT_TOOL: { label: 'Trim tool', binding: 't' },
  RAZOR_TOOL: { label: 'Razor tool', binding: 'c' },
  RATE_STRETCH_TOOL: { label: 'Rate stretch tool', binding: 'r' },
  SLIP_TOOL: { label: 'Slip tool', binding: 'y' },
  SLIDE_TOOL: { label: 'Slide tool', binding: 'u' },
  TOGGLE_SNAP: { label: 'Snapping', binding: 'n' },
  ZOOM_IN_TIMELINE: { label: 'Zoom the timeline in', binding: 'equal' },
  ZOOM_OUT_TIMELINE: { label: 'Zoom the timeline out', binding: 'minus' },
  FIT_TIMELINE: { label: 'Fit the timeline', binding: 'shift+z' },

  SPLIT_AT_PLAYHEAD: { label: 'Split at the playhead', binding: 'mod+k' },
  SPLIT_AT_CURSOR: { label: 'Split under the pointer', binding: 's' },
  ADD_CROSSFADE: { label: 'Crossfade at the cut', binding: 'shift+d' },
  JOIN_CLIPS: { label: 'Join clips', binding: 'shift+j' },
  LINK_AUDIO_VIDEO: { label: 'Link clips', binding: 'mod+l' },
  UNLINK_AUDIO_VIDEO: { label: 'Unlink clips', binding: 'mod+shift+l' },
  INSERT_FREEZE_FRAME: { label: 'Insert freeze frame', binding: 'shift+f' },
  GROUP_LAYERS: { label: 'Group', binding: 'mod+g' },
  UNGROUP_LAYERS: { label: 'Ungroup', binding: 'mod+shift+g' },
  CUT: { label: 'Cut', binding: 'mod+x' },
  COPY: { label: 'Copy', binding: 'mod+c' },
  PASTE: { label: 'Paste', binding: 'mod+v' },
  DUPLICATE: { label: 'Duplicate', binding: 'mod+d' },
  SELECT_ALL: { label: 'Select all', binding: 'mod+a' },
  CLEAR_SELECTION: { label: 'Clear the selection', binding: 'escape' },
  DELETE: { label: 'Delete', binding: 'delete' },
  RIPPLE_DELETE: { label: 'Delete and close the gap', binding: 'mod+delete' },

  ADD_MARKER: { label: 'Add marker', binding: 'm' },
  ADD_CLIP_MARKER: { label: 'Add marker on the clip', binding: 'shift+m' },
  REMOVE_MARKER: { label: 'Remove marker', binding: 'alt+m' },
  PREVIOUS_MARKER: { label: 'Previous marker', binding: 'shift+up' },
  NEXT_MARKER: { label: 'Next marker', binding: 'shift+down' },
  MARK_IN: { label: 'Set in point', binding: 'i' },
  MARK_OUT: { label: 'Set out point', binding: 'o' },
  MARK_IN_AT_POINTER: { label: 'Set in point under the pointer', binding: 'shift+i' },
  MARK_OUT_AT_POINTER: { label: 'Set out point under the pointer', binding: 'shift+o' },
  CLEAR_IN_OUT: { label: 'Clear in and out points', binding: 'alt+x' },

  CLEAR_KEYFRAMES: { label: 'Clear keyframes', binding: 'alt+k' },
  EASY_EASE: { label: 'Easy ease', binding: 'f9' },
  EASY_EASE_IN: { label: 'Easy ease in', binding: 'shift+f9' },
  EASY_EASE_OUT: { label: 'Easy ease out', binding: 'mod+shift+f9' },
} satisfies Record<string, { label: string; binding: string }>

export type HotkeyCommand = keyof typeof HOTKEY_COMMANDS

/** Tools whose key is off: they are chosen in their menu. */
export const KEYLESS_COMMANDS: ReadonlySet<HotkeyCommand> = new Set(['SLIP_TOOL', 'SLIDE_TOOL'])

/** Names that presets of other editors use for the same command. */
const COMMAND_ALIASES: Record<string, HotkeyCommand> = {
  BLADE_TOOL: 'RAZOR_TOOL',
  PLAY: 'PLAY_PAUSE',
  RIPPLE_EDIT_TOOL: 'TRIM_EDIT_TOOL',
  TOGGLE_SNAPPING: 'TOGGLE_SNAP',
  WORKSPACE_MOTION: 'WORKSPACE_ANIMATE',
}

const commandById = new Map<string, HotkeyCommand>([
  ...Object.entries(COMMAND_ALIASES),
  ...(Object.keys(HOTKEY_COMMANDS) as HotkeyCommand[]).map((command) => [command, command] as const),
])

/** The command of an id that may come from outside, as in an imported preset. */
export function findHotkeyCommand(id: string): HotkeyCommand | undefined {
  return commandById.get(id)
}

/** The person's binding, else the default; empty when the command is unbound. */
export function hotkeyBinding(command: HotkeyCommand): string {
  const overrides = StudioSettingsStore.getState().hotkeyOverrides
  const override = Object.hasOwn(overrides, command) ? overrides[command] : undefined
  return override ?? HOTKEY_COMMANDS[command].binding
}

interface HotkeyOptions {
  enabled?: boolean
  /** Also while the person types or a modal dialog is open. */
  inFormFields?: boolean
  /** Before the handlers inside the page. */
  capture?: boolean
}

interface BoundHotkey extends HotkeyOptions {
  command: HotkeyCommand
  handler: (event: KeyboardEvent) => void
}

const boundHotkeys: BoundHotkey[] = []

/**
 * Runs the handler on the person's key until released. A press runs one command: the one bound last, whose
 * view lies on top. Presses that a part of the page has handled itself pass by.
 */
export function bindHotkey(
  command: HotkeyCommand,
  handler: (event: KeyboardEvent) => void,
  options: HotkeyOptions = {},
): () => void {
  const bound: BoundHotkey = { ...options, command, handler }
  if (boundHotkeys.length === 0) {
    window.addEventListener('keydown', runCapturingHotkey, { capture: true })
    window.addEventListener('keydown', runHotkey)
  }
  boundHotkeys.push(bound)
  return () => {
    const index = boundHotkeys.indexOf(bound)
    if (index >= 0) boundHotkeys.splice(index, 1)
    if (boundHotkeys.length > 0) return
    window.removeEventListener('keydown', runCapturingHotkey, { capture: true })
    window.removeEventListener('keydown', runHotkey)
  }
}

const runCapturingHotkey = (event: KeyboardEvent) => runBoundHotkey(event, true)
const runHotkey = (event: KeyboardEvent) => runBoundHotkey(event, false)

function runBoundHotkey(event: KeyboardEvent, capture: boolean): void {
  if (event.defaultPrevented) return
  const pressed = bindingFromEvent(event)
  if (!pressed) return
  const target = event.composedPath()[0] ?? event.target
  const keyBelongsToTarget = target instanceof Element && takesKeys(target, pressed)
  const bound = boundHotkeys.findLast(
    (hotkey) =>
      hotkey.enabled !== false &&
      (hotkey.capture ?? false) === capture &&
      (hotkey.inFormFields || !keyBelongsToTarget) &&
      hotkeyBinding(hotkey.command) === pressed,
  )
  if (!bound) return
  event.preventDefault()
  bound.handler(event)
}

/** Lists with several choices are part of a panel and leave the keys that they don't need. */
const TYPING_PLACES =
  'input:not([type=checkbox], [type=radio], [type=button], [type=range]), textarea, select, [role=textbox], [role=menu], [role=listbox]:not([aria-multiselectable=true]), [aria-modal=true]'
/** A closed list: letters, arrows and the space bar choose from it, but undoing the choice is up to the editor. */
const CHOOSING_PLACES = '[role=combobox]'
const PRESSABLE = 'button, a[href], summary, [role=button], [role=switch], [role=checkbox], [role=tab]'

/** Space and Enter press what the keyboard has reached; after a click they are commands again. */
function takesKeys(target: Element, pressed: string): boolean {
  if (target instanceof HTMLElement && target.isContentEditable) return true
  if (target.closest(TYPING_PLACES)) return true
  if (target.matches(CHOOSING_PLACES)) return !pressed.startsWith('mod+')
  const place = focusedPlace()
  const isReached = place?.element === target && place.isReachedByKeyboard
  return (pressed === 'space' || pressed === 'enter') && isReached && target.matches(PRESSABLE)
}

const MODIFIERS = ['mod', 'alt', 'shift'] as const
type Modifier = (typeof MODIFIERS)[number]

const NAMED_CODES: Record<string, string> = {
  Space: 'space',
  Enter: 'enter',
  NumpadEnter: 'enter',
  Escape: 'escape',
  Tab: 'tab',
  // Small keyboards have only one of the two.
  Backspace: 'delete',
  Delete: 'delete',
  Insert: 'insert',
  Home: 'home',
  End: 'end',
  PageUp: 'pageup',
  PageDown: 'pagedown',
  ArrowLeft: 'left',
  ArrowRight: 'right',
  ArrowUp: 'up',
  ArrowDown: 'down',
  Comma: 'comma',
  Period: 'period',
  NumpadDecimal: 'period',
  Slash: 'slash',
  NumpadDivide: 'slash',
  Backslash: 'backslash',
  Semicolon: 'semicolon',
  Quote: 'quote',
  Backquote: 'backquote',
  Minus: 'minus',
  NumpadSubtract: 'minus',
  Equal: 'equal',
  NumpadAdd: 'equal',
  BracketLeft: 'bracketleft',
  BracketRight: 'bracketright',
}

const NAMED_KEYS = new Set(Object.values(NAMED_CODES))

/** Other spellings of keys and modifiers, as people type them and presets write them. */
const TOKEN_ALIASES = new Map(
  Object.entries({
    ctrl: 'mod',
    control: 'mod',
    cmd: 'mod',
    command: 'mod',
    meta: 'mod',
    '⌘': 'mod',
    option: 'alt',
    opt: 'alt',
    '⌥': 'alt',
    '⇧': 'shift',
    ' ': 'space',
    spacebar: 'space',
    esc: 'escape',
    return: 'enter',
    del: 'delete',
    backspace: 'delete',
    arrowleft: 'left',
    arrowright: 'right',
    arrowup: 'up',
    arrowdown: 'down',
    ',': 'comma',
    '.': 'period',
    '/': 'slash',
    '\\': 'backslash',
    ';': 'semicolon',
    "'": 'quote',
    '`': 'backquote',
    '-': 'minus',
    '=': 'equal',
    '[': 'bracketleft',
    ']': 'bracketright',
  }),
)

/** The key's name by its place on the keyboard; null for a modifier alone and for keys that can't be bound. */
export function keyFromEvent(event: KeyboardEvent): string | null {
  const named = Object.hasOwn(NAMED_CODES, event.code) ? NAMED_CODES[event.code] : undefined
  if (named) return named
  const [, place] = /^(?:Key(?=[A-Z])|(?:Digit|Numpad)(?=\d))(.)$/.exec(event.code) ?? []
  if (place) return place.toLowerCase()
  const key = toToken(event.key)
  return isKeyName(key) ? key : null
}

/** The binding that a press stands for; null when its key can't be bound. */
export function bindingFromEvent(event: KeyboardEvent): string | null {
  const key = keyFromEvent(event)
  const [mod, other] = isMac() ? [event.metaKey, event.ctrlKey] : [event.ctrlKey, event.metaKey]
  if (!key || other) return null
  const modifiers = { mod, alt: event.altKey, shift: event.shiftKey }
  return joinTokens(modifiers, mod ? typedKey(key, event.key) : key)
}

/** The key of a binding that lies in a place of the person's keyboard. */
export function keyInPlace(place: string, hasMod: boolean): string {
  return hasMod ? typedKey(place, characterOnKey(place) ?? '') : place
}

/** Keyboards without Latin letters, and digits that need Shift, count by their place. */
function typedKey(place: string, character: string): string {
  const typed = toToken(character)
  const isLetterPlace = /^[a-z]$/.test(place)
  return /^[a-z]$/.test(typed) || (isLetterPlace && isKeyName(typed)) ? typed : place
}

/** The normal form of a typed or stored binding; empty for "none", null when it names no possible press. */
export function normalizeBinding(text: string): string | null {
  const trimmed = text.trim()
  if (trimmed === '' || /^(none|unbound)$/i.test(trimmed)) return ''
  const tokens = trimmed.split('+').map((token) => toToken(token.trim() || token))
  const key = tokens.pop()!
  const modifiers = new Set<string>(tokens)
  const isPossible =
    isKeyName(key) && modifiers.size === tokens.length && tokens.every((token) => isModifier(token))
  if (!isPossible) return null
  return joinTokens(
    { mod: modifiers.has('mod'), alt: modifiers.has('alt'), shift: modifiers.has('shift') },
    key,
  )
}

/** The modifiers that a binding has, then its key; none for an unbound command. */
export function bindingTokens(binding: string): string[] {
  return binding ? binding.split('+') : []
}

/** For menus and tooltips: "⌘⇧Z" on a Mac, "Ctrl+Shift+Z" elsewhere. */
export function hotkeyDisplayText(binding: string): string {
  return hotkeyLabels(binding).join(isMac() ? '' : '+')
}

/** What stands on the keys of a binding. */
export function hotkeyLabels(binding: string): string[] {
  const tokens = bindingTokens(binding)
  const isTyped = tokens[0] === 'mod'
  return tokens.map((token) => (isTyped && /^[a-z]$/.test(token) ? token.toUpperCase() : keyCapLabel(token)))
}

/** Other languages have texts for what their keyboards print otherwise. */
const TOKEN_LABELS: Record<string, string> = {
  mod: 'Ctrl',
  escape: 'Esc',
  delete: 'Del',
  insert: 'Ins',
  pageup: 'PgUp',
  pagedown: 'PgDn',
  left: '←',
  right: '→',
  up: '↑',
  down: '↓',
  comma: ',',
  period: '.',
  slash: '/',
  backslash: '\\',
  semicolon: ';',
  quote: "'",
  backquote: '`',
  minus: '-',
  equal: '=',
  bracketleft: '[',
  bracketright: ']',
}

const MAC_SIGNS: Record<string, string> = {
  mod: '⌘',
  alt: '⌥',
  shift: '⇧',
  delete: '⌫',
  enter: '↩',
  tab: '⇥',
}

/** What the person's keyboard has printed on the key in a place. */
export function keyCapLabel(place: string): string {
  const character = characterOnKey(place)
  if (character) {
    const capital = character.toUpperCase()
    return capital.length === character.length ? capital : character
  }
  const sign = isMac() ? MAC_SIGNS[place] : undefined
  if (sign) return sign
  const english = TOKEN_LABELS[place] ?? capitalized(place)
  return place.length > 1 ? translateOr(`hotkeys.keys.${place}`, english) : english
}

function toToken(text: string): string {
  const lower = text.toLowerCase()
  return TOKEN_ALIASES.get(lower) ?? lower
}

function isModifier(token: string): token is Modifier {
  return (MODIFIERS as readonly string[]).includes(token)
}

function isKeyName(token: string): boolean {
  return /^([a-z0-9]|f([1-9]|1[0-9]|2[0-4]))$/.test(token) || NAMED_KEYS.has(token)
}

function joinTokens(modifiers: Record<Modifier, boolean>, key: string): string {
  return [...MODIFIERS.filter((modifier) => modifiers[modifier]), key].join('+')
}

export function isMac(): boolean {
  return /Mac|iPhone|iPad/.test(globalThis.navigator?.platform ?? '')
}
