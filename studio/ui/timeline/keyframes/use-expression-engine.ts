/*
 * Loads the expression engine on first need and reports when it is ready; a failed load leaves the
 * answer false.
 */
import { useEffect, useState } from 'react'
import { loadExpressionEngine } from '@/animation/drivers/expressions'

/** Whether scripts can be run; loads what they need. */
export function useExpressionEngine(isNeeded: boolean): boolean {
  const [isReady, setReady] = useState(false)
  useEffect(() => {
    if (!isNeeded) return
    // Keeps a late load from setting state after the cleanup has run.
    let isShown = true
    loadExpressionEngine().then(
      () => isShown && setReady(true),
      () => {},
    )
    return () => {
      isShown = false
    }
  }, [isNeeded])
  return isReady
}
