import { useEffect } from 'react'
import { CanvasEditingStore } from './canvas-editing-store'

/** Enter and Escape end what is edited on the canvas, wherever the focus is but in a field or at a button. */
export function useEditingKeys(): void {
  useEffect(() => {
    const leave = (event: KeyboardEvent) => {
      if (event.defaultPrevented || (event.key !== 'Escape' && event.key !== 'Enter')) return
      if ((event.target as Element).closest('input, textarea, button:not(.quobrix-canvas-gizmos *)')) return
      event.preventDefault()
      CanvasEditingStore.getState().stopEditing()
    }
    window.addEventListener('keydown', leave)
    return () => window.removeEventListener('keydown', leave)
  }, [])
}
