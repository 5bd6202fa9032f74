import type { KeyboardEvent } from 'react'

/**
 * For a field: what is typed there means nothing to the lists and tabs around it. Shortcuts with a modifier, as the one
 * that saves, go on to the editor, and so do Enter and Escape, with which views close.
 */
export function keepTypedKeys<Field>(onKeyDown?: (event: KeyboardEvent<Field>) => void) {
  return (event: KeyboardEvent<Field>) => {
    onKeyDown?.(event)
    const isCommand = event.ctrlKey || event.metaKey || event.key === 'Enter' || event.key === 'Escape'
    if (!isCommand) event.stopPropagation()
  }
}
