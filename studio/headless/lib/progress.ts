import { AsyncLocalStorage } from 'node:async_hooks'
import { setTimeout as delay } from 'node:timers/promises'
import type { Page } from '../records'

const BETWEEN_LINES_MS = 2000
const BETWEEN_LOOKS_MS = 5000
/** A heavy frame of a large picture takes most of it where the processor draws. */
const STUCK_MS = 120_000

const STUCK =
  'Nothing was drawn for two minutes, so the engine stopped. Something in the picture is too heavy for this computer: look for a very large blur or a shader that repeats too often.'

/** Whoever waits for a command that runs in a process of others. */
interface Client {
  /** Aborts when the client goes before it has its answer; what runs in a page for it then ends. */
  signal: AbortSignal
  tell(line: string): void
}

const clients = new AsyncLocalStorage<Client>()

export function runForClient<T>(client: Client, work: () => Promise<T>): Promise<T> {
  return clients.run(client, work)
}

export function clientSignal(): AbortSignal | undefined {
  return clients.getStore()?.signal
}

export function tellProgress(line: string): void {
  const client = clients.getStore()
  if (client) client.tell(line)
  else process.stderr.write(`  ${line}\n`)
}

/** Tells every now and then how much of some work is done, in percent. */
export async function tellShares<Result>(
  done: string,
  share: () => number,
  work: Promise<Result>,
): Promise<Result> {
  const telling = setInterval(() => {
    const percent = Math.floor(share() * 100)
    if (percent < 100) tellProgress(`${percent} % ${done}`)
  }, BETWEEN_LINES_MS)
  return work.finally(() => clearInterval(telling))
}

/** Tells how far a render or check in the page is. Answers why to end what runs there, once it gets no further. */
export async function awaitStandstill(
  page: Pick<Page, 'evaluate'>,
  signal: AbortSignal,
  { betweenMs = BETWEEN_LOOKS_MS, stuckMs = STUCK_MS } = {},
): Promise<string> {
  for (let told: string | null = null; ; ) {
    await delay(betweenMs, undefined, { signal })
    const progress = page.evaluate(() => window.quobrix.awaitProgress(), undefined).catch(() => null)
    const answered = new AbortController()
    const waiting = { signal: AbortSignal.any([signal, answered.signal]) }
    const line = await Promise.race([progress, delay(stuckMs, STUCK, waiting)])
    answered.abort()
    if (line === STUCK) return STUCK
    if (line === null || line === told) continue
    told = line
    tellProgress(line)
  }
}
