import { startTransition, useState } from 'react'
import { tellView } from '@/base/late-views'

/**
 * What a control shows while it is moved. Of a large edit the views tell a moment after the commit: until then it keeps
 * what was chosen, instead of jumping back to the value from before.
 */
export function useTriedValue<Value>() {
  const [tried, setTried] = useState<Value | null>(null)
  const settle = () => tellView(() => startTransition(() => setTried(null)))
  return { tried, setTried, settle }
}
