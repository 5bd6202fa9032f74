import { hostedSignInClient } from './hosted-sign-in'
import { localSignInClient } from './local-sign-in'

/** Where the desktop app sends the browser to sign in. */
export const DESKTOP_SIGN_IN_PATH = '/sign-in/desktop'

/** Whether this build names an account service; without one nobody is asked to sign in. */
export const HAS_ACCOUNT_SERVICE = !!import.meta.env.VITE_API_ORIGIN

export interface SignedInSession {
  user: { id: string; name: string; email?: string; image?: string; onboardedAt: number | null }
  /** Milliseconds since the epoch; infinite for an account that needs no service. */
  session: { expiresAt: number }
}

export interface SessionQuery {
  /** Null when nobody is signed in, and until the first answer. */
  data: SignedInSession | null
  /** True until the first answer; a check of a known session happens in the background. */
  isPending: boolean
  error: Error | null
  refetch(): Promise<void>
}

export interface SignInClient {
  /** Accounts of different realms are different people, whatever their ids. */
  realm: string
  useSession(): SessionQuery
  signInWithGoogle(options: {
    callbackURL: string
    query?: Record<string, string>
    signal?: AbortSignal
  }): Promise<void>
  signOut(): Promise<void>
  /** The code that the desktop app exchanges for a session of its own. */
  transferToDesktop(query: Record<string, string>, header: string, signal: AbortSignal): Promise<string>
}

/** The maker's service where the build names it; else the person is the local account of this browser profile. */
export const signInClient: SignInClient = HAS_ACCOUNT_SERVICE ? hostedSignInClient : localSignInClient
