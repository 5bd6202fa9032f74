/*
 * Plays the account service in memory: it answers sign-in, session, sign-out and the handover to
 * the desktop app, and records what it was sent. Signing in goes through a redirect that sets the
 * session at once and leads back to the callback address. The recorded lists grow for as long as
 * the instance lives.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import { text } from 'node:stream/consumers'

const PERSON = {
  id: 'ada',
  name: 'Ada Lovelace',
  email: 'ada@example.com',
  onboardedAt: '2026-01-01T00:00:00Z',
}
const HOUR_MS = 3_600_000

/** Answers for the maker's service, with one person and a Google that never asks. */
export class AccountService {
  isSignedIn = false
  private expiresAt = 0
  /** What the desktop app was handed. */
  readonly deliveries: unknown[] = []
  readonly transfers: { query: URLSearchParams; account: string | undefined }[] = []

  readonly handle = async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    const url = new URL(request.url ?? '/', 'http://localhost')
    const body = await text(request)
    const answer = (data: unknown, status = 200, headers = {}) => {
      response.writeHead(status, { 'Content-Type': 'application/json', ...headers }).end(JSON.stringify(data))
    }
    switch (`${request.method} ${url.pathname}`) {
      case 'GET /api/runtime':
        return answer({ telemetry: { enabled: true, consentRequired: true } })
      case 'GET /api/auth/get-session': {
        const session = { expiresAt: new Date(this.expiresAt).toISOString() }
        // Only the flag decides between the person and a 401. A session past its expiry is still
        // answered with 200, so a test that wants it refused must clear the flag itself.
        return answer(this.isSignedIn ? { user: PERSON, session } : null, this.isSignedIn ? 200 : 401)
      }
      case 'POST /api/auth/sign-in/social': {
        const back = encodeURIComponent(JSON.parse(body).callbackURL)
        return answer({ url: `http://${request.headers.host}/api/google?back=${back}` })
      }
      case 'GET /api/google':
        this.signIn()
        return answer(null, 302, { Location: url.searchParams.get('back') })
      case 'POST /api/auth/sign-out':
        this.isSignedIn = false
        return answer({})
      case 'POST /api/auth/desktop/transfer':
        this.transfers.push({
          query: url.searchParams,
          account: request.headers['x-quobrix-transfer']?.toString(),
        })
        // The slash shows whether the receiver encodes the code: in a link it has to become
        // one%2Ftime.
        return answer({ code: 'one/time' })
      case 'POST /__quobrix-desktop/auth':
        this.deliveries.push(JSON.parse(body))
        return answer({})
      default:
        return answer({}, 404)
    }
  }

  /**
   * A negative number of hours gives a session that is already over.
   */
  signIn(hours = 24): void {
    this.isSignedIn = true
    this.expiresAt = Date.now() + hours * HOUR_MS
  }
}
