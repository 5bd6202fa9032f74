/*
 * Draws a keyboard on which the modifiers are toggles: those switched on form a layer, and the
 * other keys show the command bound to them together with that layer. Picking a plain key hands it
 * with the layer to the parent, which passes the bindings in; this code changes none. Pointing at
 * a key lists the commands on it in all layers, below the keyboard.
 */
import { useState } from 'react'
import { bindingTokens, type HotkeyCommand, hotkeyDisplayText, keyCapLabel, keyInPlace } from '@/base/hotkeys'
import { useKeyboardLayout } from '@/ui/kit/use-keyboard-layout'
import { useTranslate } from '@/ui/kit/use-translate'
import { KEYBOARD_ROWS, type KeySpec } from './keyboard-rows'
import { HOTKEY_COMMAND_IDS, type HotkeyMap } from './shortcut-sections'

interface KeyCapProps {
  keySpec: KeySpec
  isActive?: boolean
  /** A modifier, which shows what the keys do together with it. */
  isLayerKey?: boolean
  displayLabel?: string | null
  ariaLabel?: string
  /** What the key does; also written on it where there is room. */
  tooltip?: string
  onClick?(): void
  onMouseEnter?(): void
  onMouseLeave?(): void
}

/**
 * The order matters: bindings are compared as whole strings, with mod before shift as in
 * mod+shift+t.
 */
const MODIFIERS = ['mod', 'alt', 'shift']

interface DrawnKeyboardProps {
  hotkeys: HotkeyMap
  chosen: HotkeyCommand | null
  /** With the modifiers that the keyboard shows. */
  onPickKey(token: string, modifiers: readonly string[]): void
}

/** Shows what each key does; the modifiers switch to what it does together with them. */
export function DrawnKeyboard({ hotkeys, chosen, onPickKey }: DrawnKeyboardProps) {
  const translate = useTranslate()
  useKeyboardLayout()
  const [layer, setLayer] = useState<readonly string[]>([])
  const [hovered, setHovered] = useState<string | null>(null)
  // Compares the last token alone, so it finds the key of a command whatever modifiers go with it.
  // The place is translated first, depending on whether the command starts with mod.
  const isKeyOf = (command: HotkeyCommand, place: string) => {
    const tokens = bindingTokens(hotkeys[command])
    return tokens.at(-1) === keyInPlace(place, tokens[0] === 'mod')
  }
  const nameOf = (command: HotkeyCommand) => translate(`hotkeys.commands.${command}`)
  // Asks for an exact match with the layer: with mod and shift on, a place that keyInPlace turns
  // into t is looked up as mod+shift+t.
  const commandOn = (token: string) => {
    const binding = [...layer, keyInPlace(token, layer.includes('mod'))].join('+')
    return HOTKEY_COMMAND_IDS.find((command) => hotkeys[command] === binding)
  }
  const pick = (token: string) => {
    if (MODIFIERS.includes(token)) {
      // Flips the picked modifier and keeps the order of MODIFIERS: with shift on, picking mod
      // keeps mod (false !== true) and shift (true !== false), drops alt, and gives mod, shift.
      setLayer(MODIFIERS.filter((one) => layer.includes(one) !== (one === token)))
      return
    }
    // Lets the text below go back to the hint until the pointer enters a key again.
    setHovered(null)
    onPickKey(keyInPlace(token, layer.includes('mod')), layer)
  }
  const uses = hovered ? HOTKEY_COMMAND_IDS.filter((id) => isKeyOf(id, hovered)) : []
  return (
    <div className="quobrix-keyboard">
      {KEYBOARD_ROWS.map((row, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the rows never change.
        <div key={at}>
          {row.map((keySpec, place) => {
            const { token } = keySpec
            const isLayerKey = token !== undefined && MODIFIERS.includes(token)
            const command = token && !isLayerKey ? commandOn(token) : undefined
            const label = token && keyCapLabel(token)
            // Plain keys light up for the chosen command in any layer, modifiers when they are
            // switched on.
            return (
              <KeyCap
                // biome-ignore lint/suspicious/noArrayIndexKey: nor do their keys.
                key={place}
                keySpec={keySpec}
                isLayerKey={isLayerKey}
                isActive={
                  isLayerKey
                    ? layer.includes(token)
                    : chosen !== null && token !== undefined && isKeyOf(chosen, token)
                }
                displayLabel={label}
                ariaLabel={command ? `${label}: ${nameOf(command)}` : label}
                tooltip={command && nameOf(command)}
                onClick={token ? () => pick(token) : undefined}
                onMouseEnter={() => setHovered(token ?? null)}
                onMouseLeave={() => setHovered(null)}
              />
            )
          })}
        </div>
      ))}
      <p>
        {uses.length > 0
          ? uses.map((id) => `${hotkeyDisplayText(hotkeys[id])}  ${nameOf(id)}`).join('   ·   ')
          : translate('projects.settings.hotkeys.keyboardHint')}
      </p>
    </div>
  )
}

/** One key of the drawn keyboard. */
function KeyCap({ keySpec, isActive, isLayerKey, displayLabel, tooltip, ...rest }: KeyCapProps) {
  const { isGap, width = 1, label, token } = keySpec
  // The grid counts in quarters of a key, so width 1 spans 4 columns and 1.5 spans 6.
  const style = { gridColumnEnd: `span ${width * 4}` }
  if (isGap) return <span style={style} />
  const face = (
    <>
      <span>{label ?? displayLabel}</span> {tooltip && <small>{tooltip}</small>}
    </>
  )
  const { ariaLabel, onClick, onMouseEnter, onMouseLeave } = rest
  // Without a token or a handler there is nothing to pick, so the key is a mere picture and hidden
  // from screen readers.
  if (!token || !onClick) {
    return (
      <span className="quobrix-keycap" style={style} aria-hidden="true">
        {face}
      </span>
    )
  }
  return (
    <button
      type="button"
      className="quobrix-keycap"
      style={style}
      aria-label={ariaLabel}
      aria-pressed={isActive ?? false}
      data-layer-key={isLayerKey || undefined}
      data-used={tooltip !== undefined || undefined}
      data-tooltip={tooltip}
      data-tooltip-side="top"
      onClick={onClick}
      onMouseEnter={onMouseEnter}
      onMouseLeave={onMouseLeave}
    >
      {face}
    </button>
  )
}
