import { setTimeout as delay } from 'node:timers/promises'
import type { Browser, KillableProcess } from '../records'

const BROWSER_CLOSE_MS = 15_000

/** A browser that doesn't close in time is killed; one whose close fails is gone already. */
export async function closeBrowser(
  browser: Pick<Browser, 'close' | 'process'>,
  { timeoutMs = BROWSER_CLOSE_MS }: { timeoutMs?: number } = {},
): Promise<'closed' | 'killed'> {
  const timer = new AbortController()
  const closed = browser.close().catch(() => {})
  const late = delay(timeoutMs, 'late', { signal: timer.signal }).catch(() => {})
  const outcome = await Promise.race([closed, late])
  timer.abort()
  if (outcome !== 'late') return 'closed'
  killProcess(browser.process())
  process.stderr.write(`  browser did not close within ${timeoutMs} ms: killed\n`)
  return 'killed'
}

/** Never fails, and no longer keeps this process alive for it. */
export function killProcess(child?: KillableProcess | null): void {
  if (!child) return
  try {
    child.kill('SIGKILL')
  } catch {
    // It has ended already.
  }
  for (const stream of child.stdio ?? []) stream?.destroy()
  child.unref?.()
}
