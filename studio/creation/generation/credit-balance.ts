import { useEffect, useState } from 'react'
import { hostedApiJson } from '@/base/hosted-api'
import { hostedAccount } from '@/storage/session'

/** The credits that the account has left, asked anew whenever the price changes. Unknown without a hosted account. */
export function useCreditBalance(price: number): number | undefined {
  const [balance, setBalance] = useState<number>()
  useEffect(() => {
    const account = hostedAccount()
    if (price === 0 || !account) return
    const stop = new AbortController()
    hostedApiJson<{ balance: unknown }>('/api/credits', { method: 'GET' }, account, stop.signal).then(
      (answer) => setBalance(Number.isFinite(answer.balance) ? (answer.balance as number) : undefined),
      () => {}, // the price is told without it
    )
    return () => stop.abort()
  }, [price])
  return balance
}
