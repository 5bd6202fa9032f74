import { useEffect, useEffectEvent } from 'react'
import { bindingFromEvent } from '@/base/hotkeys'

/** Hands over the next key press instead of letting it act; Escape and a press elsewhere end the wait. */
export function useKeyCapture(isListening: boolean, onCapture: (binding: string | null) => void): void {
  const capture = useEffectEvent(onCapture)
  useEffect(() => {
    if (!isListening) return
    const take = (event: KeyboardEvent) => {
      event.preventDefault()
      event.stopImmediatePropagation()
      if (event.key === 'Escape') capture(null)
      const binding = bindingFromEvent(event)
      if (binding && event.key !== 'Escape' && !event.repeat) capture(binding)
    }
    // Before every other listener of the page, among them the one that closes the dialog.
    window.addEventListener('keydown', take, { capture: true })
    const leave = () => capture(null)
    window.addEventListener('pointerdown', leave, { capture: true })
    return () => {
      window.removeEventListener('keydown', take, { capture: true })
      window.removeEventListener('pointerdown', leave, { capture: true })
    }
  }, [isListening])
}
