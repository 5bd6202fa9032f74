/*
 * Draws the binding of one command as a row of key labels, or a prompt while it waits for a key,
 * or a word for unassigned. It is a button when a click handler is given and plain text otherwise.
 */
import { Fragment } from 'react'
import { hotkeyLabels } from '@/base/hotkeys'
import { useKeyboardLayout } from '@/ui/kit/use-keyboard-layout'
import { useTranslate } from '@/ui/kit/use-translate'

interface ShortcutBindingProps {
  binding: string
  isActive?: boolean
  /** The next key becomes the binding. */
  isListening?: boolean
  isCustom?: boolean
  ariaLabel?: string
  onClick?(): void
}

/** The keys of one command; pressed to change them. */
export function ShortcutBinding(props: ShortcutBindingProps) {
  const { binding, isActive, isListening, isCustom, ariaLabel, onClick } = props
  const translate = useTranslate()
  // Its result isn't used here; the hook is called for its effect on this component, ahead of the
  // labels.
  useKeyboardLayout()
  // An empty list means the command has no key and brings up the unassigned text. The labels also
  // serve as React keys, so they must differ within one binding.
  const labels = hotkeyLabels(binding)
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
  // False becomes undefined so that the attribute is left out altogether, and a style that tests
  // for its presence doesn't match.
  const state = {
    className: 'quobrix-shortcut-binding',
    'data-active': isActive || undefined,
    'data-listening': isListening || undefined,
  }
  // Without a handler the label for screen readers is dropped and the keys themselves are read
  // out.
  if (!onClick) return <span {...state}>{shown}</span>
  return (
    <button type="button" aria-label={ariaLabel} {...state} onClick={onClick}>
      {shown}
    </button>
  )
}
