/*
 * Draws one command in the list with its binding, the buttons to reset or clear it, and a notice
 * when its key clashes with another command's. The row keeps no state of its own: the parent tells
 * it whether it is chosen, listening or waiting for a decision, and gets every action back through
 * onChoose and onBind. Reset, clear and a captured key all pass through the parent's bind, which
 * looks for a clash first. Only the replace button writes the binding directly, as the person has
 * then agreed.
 */
import { Eraser, Undo2 } from 'lucide'
import { Fragment } from 'react'
import { HOTKEY_COMMANDS, type HotkeyCommand, hotkeyDisplayText, hotkeyLabels } from '@/base/hotkeys'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useKeyboardLayout } from '@/ui/kit/use-keyboard-layout'
import { useTranslate } from '@/ui/kit/use-translate'
import { otherCommandOn, rebindCommand } from './binding-edits'
import type { HotkeyMap } from './shortcut-sections'

interface ShortcutBindingProps {
  binding: string
  isActive?: boolean
  /** The next key becomes the binding. */
  isListening?: boolean
  isCustom?: boolean
  ariaLabel?: string
  onClick?(): void
}

const ResetIcon = createIcon(Undo2, 'ResetIcon')
const ClearIcon = createIcon(Eraser, 'ClearIcon')

/** A key that another command has, until the person decides. */
export interface TakenKey {
  binding: string
  holder: HotkeyCommand
}

interface ShortcutRowProps {
  command: HotkeyCommand
  hotkeys: HotkeyMap
  isCustom: boolean
  isChosen: boolean
  isListening: boolean
  /**
   * Only given to the chosen row, and null in the others.
   */
  taken: TakenKey | null
  /**
   * Without listen the command is merely chosen, which also ends a wait for a key and drops an
   * open question.
   */
  onChoose(command: HotkeyCommand, listen?: boolean): void
  /** Asks first where another command has the key. */
  onBind(command: HotkeyCommand, binding: string): void
}

export function ShortcutRow(props: ShortcutRowProps) {
  const { command, hotkeys, isCustom, isChosen, isListening, taken, onChoose, onBind } = props
  const translate = useTranslate()
  const nameOf = (id: HotkeyCommand) => translate(`hotkeys.commands.${id}`)
  const name = nameOf(command)
  // An empty string when the command has no key, which hides the clear button.
  const binding = hotkeys[command]
  /** An imported preset can give two commands the same key. */
  const rival = otherCommandOn(binding, command, hotkeys)
  // Choosing first clears the question, so the notice is gone when the new binding arrives. The
  // holder is passed along so that it gives up the key: after S is moved from SPLIT_AT_CURSOR to
  // RAZOR_TOOL, SPLIT_AT_CURSOR has an empty binding.
  const replace = ({ binding: wanted, holder }: TakenKey) => {
    onChoose(command)
    rebindCommand(command, wanted, holder)
  }
  // The icon buttons have no text, so the same sentence, with the command's name in it, serves as
  // tooltip and as name for screen readers.
  const labelled = (key: 'reset' | 'clear') => {
    const label = translate(`projects.settings.hotkeys.${key}`, { name })
    return { 'aria-label': label, 'data-tooltip': label }
  }
  return (
    <li data-command={command} data-chosen={isChosen || undefined}>
      <span>{name}</span>
      {isCustom && (
        <Button
          variant="ghost"
          size="icon-xs"
          {...labelled('reset')}
          onClick={() => onBind(command, HOTKEY_COMMANDS[command].binding)}
        >
          <ResetIcon />
        </Button>
      )}
      {binding && (
        <Button variant="ghost" size="icon-xs" {...labelled('clear')} onClick={() => onBind(command, '')}>
          <ClearIcon />
        </Button>
      )}
      <ShortcutBinding
        binding={binding}
        isActive={isChosen}
        isListening={isListening}
        isCustom={isCustom}
        ariaLabel={`${name}: ${hotkeyLabels(binding).join(' ') || translate('projects.settings.hotkeys.unassigned')}`}
        onClick={() => onChoose(command, true)}
      />
      {taken ? (
        <div className="quobrix-shortcuts-conflict" role="alert">
          <p>
            {translate('projects.settings.hotkeys.taken', {
              keys: hotkeyDisplayText(taken.binding),
              name: nameOf(taken.holder),
            })}
          </p>
          <Button variant="ghost" size="xs" onClick={() => onChoose(command)}>
            {translate('common.cancel')}
          </Button>
          <Button size="xs" onClick={() => replace(taken)}>
            {translate('projects.settings.hotkeys.replace')}
          </Button>
        </div>
      ) : (
        rival && (
          <p className="quobrix-shortcuts-conflict">
            {translate('projects.settings.hotkeys.taken', {
              keys: hotkeyDisplayText(binding),
              name: nameOf(rival),
            })}
          </p>
        )
      )}
    </li>
  )
}

/** The keys of one command; pressed to change them. */
function ShortcutBinding(props: ShortcutBindingProps) {
  // The click starts the wait for a key. A click on the same button during the wait first ends it
  // through the pointer press and then starts it again.
  const { binding, isActive, isListening, isCustom, ariaLabel, onClick } = props
  const translate = useTranslate()
  useKeyboardLayout()
  const labels = hotkeyLabels(binding)
  // While listening, the prompt stands in for the keys and the custom mark, so the old binding
  // isn't mistaken for the new one.
  const shown = (
    <>
      {isListening && <em>{translate('projects.settings.hotkeys.pressKey')}</em>}
      {!isListening && labels.length === 0 && <em>{translate('projects.settings.hotkeys.unassigned')}</em>}
      {!isListening &&
        labels.map((label) => (
          <Fragment key={label}>
            {/* The button's own name tells them as one. */}
            <kbd aria-hidden={onClick !== undefined || undefined}>{label}</kbd>{' '}
          </Fragment>
        ))}
      {isCustom && !isListening && <small>{translate('projects.settings.hotkeys.custom')}</small>}
    </>
  )
  // Undefined leaves the attribute out, while false would be written as a value.
  const state = {
    className: 'quobrix-shortcut-binding',
    'data-active': isActive || undefined,
    'data-listening': isListening || undefined,
  }
  if (!onClick) return <span {...state}>{shown}</span>
  return (
    <button type="button" aria-label={ariaLabel} {...state} onClick={onClick}>
      {shown}
    </button>
  )
}
