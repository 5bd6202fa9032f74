import type { BuildInfo } from '@quobrix/desktop-bridge/bridge'
import type { DesktopShell, StudioWindow } from '../shell/desktop-shell'
import { AccountClient, authClientOptions } from './account-client'
import { acceptAuthCallback } from './auth-callback'
import { openSecretStore } from './secret-store'

/** Who works in the window, as the host itself knows it. */
export interface DesktopSignIn {
  realm: string
  verifyUser(): Promise<string | null>
  /** Answers a sign-in request of the page; null for any other one. `path` begins with `/`. */
  answer(path: string, request: Request): Promise<Response | null>
  /** Takes a link that opened the app; false when it signs nobody in. */
  acceptLink(url: string): Promise<boolean>
  /** The headers that a request of the page needs on its way to the account service. */
  authorization(): Record<string, string>
}

/** The one person of a build without an account service, whom the page knows by the same id. */
const LOCAL_SIGN_IN: DesktopSignIn = {
  realm: 'local',
  verifyUser: async () => 'local',
  answer: async () => null,
  acceptLink: async () => false,
  authorization: () => ({}),
}

export async function openSignIn(
  build: BuildInfo,
  {
    file,
    shell,
    getWindow,
    onSignedIn,
    onSignedOut,
  }: {
    /** Keeps the sign-in between starts. */
    file: string
    shell: Pick<DesktopShell, 'openLink'>
    getWindow(): StudioWindow | null
    onSignedIn(): void
    /** Closes all that the person had open. */
    onSignedOut(): Promise<void>
  },
): Promise<DesktopSignIn> {
  if (!build.apiOrigin) return LOCAL_SIGN_IN
  const store = await openSecretStore(file, build.profileName)
  const client = new AccountClient(authClientOptions(build), store, shell.openLink)
  const acceptLink = acceptAuthCallback(build, client, getWindow, onSignedIn)
  return {
    realm: build.authRealm,
    verifyUser: async () => (await client.session())?.user.id ?? null,
    authorization: () => client.authorization(),
    acceptLink,
    async answer(path, request) {
      const route = `${request.method} ${path}`
      if (route === 'GET /api/auth/get-session') return Response.json(await client.session())
      if (route === 'POST /api/auth/sign-in/social') client.signIn()
      else if (route === 'POST /api/auth/sign-out') {
        await client.signOut()
        await onSignedOut()
      } else if (path.startsWith('/api/auth/')) {
        // Whatever else the service tells of a sign-in may hold its token.
        return new Response(null, { status: 404 })
      } else return null
      return Response.json({})
    },
  }
}
