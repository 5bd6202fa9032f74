/*
 * Keeps calls to the Copilot library from holding up a run: one function limits how long an answer
 * may take, the other shuts a client down, gently first and then by force. After the shutdown it
 * can also delete the files of one session from the profile.
 */
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { flattenProviderError } from '../provider-errors'
import type { CopilotClient, CopilotSession } from './library'

const CALL_MS = 30_000
const STOP_MS = 5000
const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i

/** A call of the library, which may never answer. */
export async function withCopilotTimeout<Value>(
  operation: Promise<Value>,
  signal: AbortSignal,
  limitMs = CALL_MS,
): Promise<Value> {
  // Aborted in `finally` to drop both the timer and the listener, so that a long-lived signal
  // doesn't gather listeners call by call.
  const over = new AbortController()
  const ended = new Promise<never>((_, fail) => {
    // A signal that is already aborted fires no further event, so the listener below would never
    // run.
    if (signal.aborted) fail(signal.reason)
    const options = { once: true, signal: over.signal }
    signal.addEventListener('abort', () => fail(signal.reason), options)
    const timer = setTimeout(() => fail(new Error('Copilot did not answer in time.')), limitMs)
    timer.unref()
    over.signal.addEventListener('abort', () => clearTimeout(timer), { once: true })
  })
  const failed = operation.catch((error: unknown) => {
    const words = flattenProviderError(error).trim().slice(0, 300)
    throw new Error(`Copilot could not do this${words ? `: ${words}` : '.'}`, { cause: error })
  })
  try {
    return await Promise.race([failed, ended])
  } catch (error) {
    // If the caller has aborted, its reason wins over whatever error came first.
    signal.throwIfAborted()
    throw error
  } finally {
    over.abort()
  }
}

/** Ends the client however it behaves, and removes what its session left in our profile. */
export async function stopCopilotClient(
  client: CopilotClient,
  session?: CopilotSession,
  profile?: string,
  sessionId?: string,
): Promise<void> {
  let timer: NodeJS.Timeout | undefined
  const force = () => client.forceStop().catch(() => {})
  const slow = new Promise<void>((stopped) => {
    timer = setTimeout(() => stopped(force()), STOP_MS)
    timer.unref()
  })
  // A quiet stop that fails is forced at once; one that hangs is forced after five seconds.
  await Promise.race([stopQuietly(client, session, sessionId).catch(force), slow])
  clearTimeout(timer)
  if (profile === undefined || sessionId === undefined) return
  // The id becomes part of a path that is deleted with all it holds, so a value such as `..` must
  // not get through.
  if (!UUID.test(sessionId)) throw new Error('A Copilot session has an unknown kind of id.')
  const states = join(profile, 'session-state')
  await rm(join(states, sessionId), { recursive: true, force: true, maxRetries: 2 })
  await rm(join(states, '.session-operation-locks', `${sessionId}.lock`), { force: true })
}

async function stopQuietly(
  client: CopilotClient,
  session: CopilotSession | undefined,
  sessionId: string | undefined,
): Promise<void> {
  // Errors are swallowed here and in the next step so that `stop` is still reached.
  await session?.disconnect().catch(() => {})
  if (sessionId !== undefined) await client.deleteSession(sessionId).catch(() => {})
  const errors = await client.stop()
  // `stop` hands back its errors as a list, so a partial failure has to be looked for.
  if (errors.length > 0) await client.forceStop()
}
