import type { SessionQuery, SignInClient } from './sign-in-client'

/**
 * Always the same id: a folder that holds the person's projects opens again in another browser, or after this
 * one lost its data.
 */
const LOCAL_SESSION: SessionQuery = {
  data: {
    user: { id: 'local', name: '', onboardedAt: 0 },
    session: { expiresAt: Number.POSITIVE_INFINITY },
  },
  isPending: false,
  error: null,
  refetch: async () => {},
}

export const localSignInClient: SignInClient = {
  realm: 'local',
  useSession: () => LOCAL_SESSION,
  signInWithGoogle: refuse,
  signOut: refuse,
  transferToDesktop: refuse,
}

async function refuse(): Promise<never> {
  throw new Error('This build has no account service.')
}
