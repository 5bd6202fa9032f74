import { useEffect } from 'react'
import { KeyboardLayoutStore, readKeyboardLayout } from '@/base/keyboard-layout'
import { useStore } from '@/base/use-store'

/** Draws the component again once it is known what the person's keys have printed on them. */
export function useKeyboardLayout(): void {
  useStore(KeyboardLayoutStore, ({ layout }) => layout)
  useEffect(readKeyboardLayout, [])
}
