/*
 * Decides between the app and the screens for signing in, opening a workspace, being offline and
 * leaving. The sign-in query starts `connectSession`, whose results arrive through
 * `SessionConnectionStore`. Once account and workspace are open, the children stay mounted and are
 * merely hidden while the session is in doubt or closing. A different person leads to a session
 * switch, never to a new account under the running app.
 */
import { type ReactNode, useEffect, useState, useSyncExternalStore } from 'react'
import { useStore } from '@/base/use-store'
import {
  getSessionSwitchState,
  isSessionClosing,
  requestSessionSwitch,
  resumeSessionSwitch,
  subscribeSessionSwitch,
} from '@/storage/session-switch'
import { Button } from '@/ui/kit/button'
import { lazyPart } from '@/ui/kit/lazy-part'
import { useTranslate } from '@/ui/kit/use-translate'
import { useHiddenPortals } from './hide-app'
import { connectSession, retryConnection, SessionConnectionStore } from './session-connection'
import { type SessionQuery, signInClient } from './sign-in-client'
import { OfflineScreen, SignInPageLayout, SignInStatusScreen } from './sign-in-screens'

const SignInScreen = lazyPart(async () => (await import('./sign-in-screen')).default, SignInStatusScreen)
const WorkspaceScreen = lazyPart(async () => (await import('./workspace-screen')).default, SignInStatusScreen)

/**
 * A browser timer holds its delay in 32 bits; beyond this, about 24.8 days, it would fire at once.
 */
const LONGEST_TIMER_MS = 2 ** 31 - 1

/** Shows the app to a signed-in person with an open workspace; hides it, still mounted, while that is in doubt. */
export function SessionGate({ children }: { children: ReactNode }) {
  const query = signInClient.useSession()
  const { account, workspace } = useStore(SessionConnectionStore, (state) => state)
  const isClosing = useSyncExternalStore(subscribeSessionSwitch, isSessionClosing)
  const hasExpired = useExpiry(query)
  const userId = query.data?.user.id

  useEffect(() => {
    if (userId && !account) void connectSession(userId)
    // Pending or failed queries prove nothing about who is there. A settled answer without a user
    // does count, so signing out elsewhere also leaves the account.
    const isSomebodyElse = account && !query.isPending && !query.error && userId !== account.userId
    if (isSomebodyElse) void requestSessionSwitch({ reason: 'account-changed' })
  }, [userId, account, query])

  const isOpen = account !== null && workspace?.state === 'open'
  const isHidden = isOpen && (isClosing || hasExpired || query.error !== null)
  // Called before the early return below, because hooks must run in the same order at each
  // drawing.
  useHiddenPortals(isHidden)

  if (!isOpen) return <SignedOutView query={query} />
  // `contents` takes the wrapper out of the layout, so the app is laid out as if it weren't there.
  // While hidden, closing has precedence over offline.
  return (
    <>
      <div
        style={{ display: isHidden ? 'none' : 'contents' }}
        inert={isHidden}
        aria-hidden={isHidden || undefined}
      >
        {children}
      </div>
      {isHidden && (isClosing ? <SessionExitScreen /> : <OfflineScreen onRetry={query.refetch} />)}
    </>
  )
}

function SignedOutView({ query }: { query: SessionQuery }) {
  const needsPerson = useStore(
    SessionConnectionStore,
    ({ workspace, error }) => error !== null || workspace !== null,
  )
  // The order matters. A known person waits here until the connection yields a workspace or an
  // error, even if the query failed meanwhile. Offline shows only when nobody is known, and the
  // sign-in screen only after an answer without an error.
  if (query.data && !needsPerson) return <SignInStatusScreen onRetry={retryConnection} />
  if (query.isPending) return <SignInStatusScreen onRetry={query.refetch} />
  if (!query.data && query.error) return <OfflineScreen onRetry={query.refetch} />
  return query.data ? <WorkspaceScreen /> : <SignInScreen />
}

/** Whether the session has run out; then it is asked for again. */
function useExpiry({ data, refetch }: SessionQuery): boolean {
  // Without a session there is no end, and the effect sets no timer.
  const expiresAt = data?.session.expiresAt ?? Number.POSITIVE_INFINITY
  // Keeps the time that ran out, not a flag: when a renewed session brings another `expiresAt`,
  // the comparison below is false in that same drawing and nothing needs a reset.
  const [expiredAt, setExpiredAt] = useState<number | null>(null)
  useEffect(() => {
    if (!Number.isFinite(expiresAt)) return
    const expire = () => {
      if (Date.now() < expiresAt) return
      setExpiredAt(expiresAt)
      void refetch()
    }
    // A session that is already over gives a negative difference, which is raised to 0 and expires
    // right away.
    const timer = setTimeout(expire, Math.min(LONGEST_TIMER_MS, Math.max(0, expiresAt - Date.now())))
    return () => clearTimeout(timer)
  }, [expiresAt, refetch])
  return expiredAt === expiresAt
}

/** While the page leaves its account or workspace; a failure asks before anything is lost. */
function SessionExitScreen() {
  const translate = useTranslate()
  const { phase, error } = useSyncExternalStore(subscribeSessionSwitch, getSessionSwitchState)
  // In any other phase no button is drawn, so a running save can't be interrupted from here.
  const hasFailed = phase === 'save-error' || phase === 'action-error'
  return (
    <SignInPageLayout
      title={translate(hasFailed ? 'auth.closingErrorTitle' : 'auth.closingTitle')}
      description={error ?? translate('auth.closingDescription')}
      isProblem={hasFailed}
    >
      {hasFailed && <Button onClick={() => resumeSessionSwitch()}>{translate('common.retry')}</Button>}
      {phase === 'save-error' && (
        <Button variant="secondary" onClick={() => resumeSessionSwitch(true)}>
          {translate('auth.leaveWithoutSaving')}
        </Button>
      )}
      {phase === 'action-error' && (
        <Button variant="secondary" onClick={() => location.assign('/projects')}>
          {translate('auth.reloadStudio')}
        </Button>
      )}
    </SignInPageLayout>
  )
}
