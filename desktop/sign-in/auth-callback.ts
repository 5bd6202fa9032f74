import { createHash } from 'node:crypto'
import type { BuildInfo } from '@quobrix/desktop-bridge/bridge'
import { createLogger } from '@/base/logger'
import type { StudioWindow } from '../shell/desktop-shell'
import type { AccountClient } from './account-client'

const REMEMBERED_LINKS = 32

const log = createLogger('Desktop')

/** Answers a taker of links to the app: true for a sign-in link that was accepted, now or before. */
export function acceptAuthCallback(
  { authProtocol }: Pick<BuildInfo, 'authProtocol'>,
  client: Pick<AccountClient, 'authenticate'>,
  getWindow: () => Pick<StudioWindow, 'show'> | null,
  onSignedIn: () => void,
): (url: string) => Promise<boolean> {
  const start = `${authProtocol}://auth/callback#token=`
  /** Hashes, as a link holds a code. */
  const accepted: string[] = []
  let checking: { hash: string; answer: Promise<boolean> } | null = null

  async function check(token: string, hash: string): Promise<boolean> {
    try {
      await client.authenticate(token)
    } catch {
      // Neither the link nor the failure may reach a log: both can hold the code.
      log.warn('desktop.auth.callback-rejected')
      return false
    }
    accepted.push(hash)
    if (accepted.length > REMEMBERED_LINKS) accepted.shift()
    onSignedIn()
    getWindow()?.show()
    return true
  }

  return async (url) => {
    if (!url.startsWith(start)) return false
    const hash = createHash('sha256').update(url).digest('hex')
    if (accepted.includes(hash)) {
      getWindow()?.show()
      return true
    }
    if (checking) return checking.hash === hash ? checking.answer : false
    const answer = check(url.slice(start.length), hash).finally(() => {
      checking = null
    })
    checking = { hash, answer }
    return answer
  }
}
