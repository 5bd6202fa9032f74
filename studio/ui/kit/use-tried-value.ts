import { startTransition, useState } from 'react'
import { tellView } from '@/base/late-views'

/**
 * What a control shows while it is moved. Of a large edit the views tell a moment after the commit: until then it keeps
 * what was chosen, instead of jumping back to the value from before.
 */
export function useTriedValue<Value>() {
  const [tried, setTried] = useState<{ value: Value } | null>(null)
  return {
    tried: tried?.value ?? null,
    setTried: (value: Value | null) => setTried(value === null ? null : { value }),
    commitTried(value: Value, commit: (value: Value) => void) {
      const last = { value }
      setTried(last)
      commit(value)
      // Not what has been tried since.
      tellView(() => startTransition(() => setTried((now) => (now === last ? null : now))))
    },
  }
}
