/*
 * Takes a person in the browser from the desktop app's request to a finished sign-in there. The
 * page first checks the request in the address, then waits for the session, and then leaves the
 * rest to HandOff. That part asks which account to use, or goes straight to the delivery when this
 * tab has just come back from the Google sign-in it began. One abort controller covers both the
 * sign-in and the delivery, and it is aborted when HandOff unmounts.
 */
import { useCallback, useEffect, useState } from 'react'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import {
  deliverDesktopSignIn,
  isReturnOfStartedSignIn,
  startGoogleDesktopSignIn,
  validateDesktopSignInRequest,
} from './desktop-sign-in'
import { type SignedInSession, signInClient } from './sign-in-client'
import { AttentionRing, GoogleMark, SignInTipCard } from './sign-in-details'
import { OfflineScreen, SignInPageLayout, SignInStatusScreen } from './sign-in-screens'

/**
 * Runs from asking over delivering to delivered. A failure leads back to asking with hasFailed
 * set, so the person can try again from the same buttons.
 */
type Step =
  | { state: 'asking'; hasFailed: boolean }
  | { state: 'delivering' }
  | { state: 'delivered'; callbackURL: string; delivery: 'completed' | 'protocol' }

/** The browser's side of a sign-in to the desktop app; nothing else of the studio is on this page. */
export default function DesktopSignInPage() {
  const translate = useTranslate()
  const { data, isPending, error, refetch } = signInClient.useSession()
  // Stands after the hooks, since React needs them to run in the same order on every draw.
  if (!validateDesktopSignInRequest(location.search)) {
    return (
      <SignInPageLayout
        title={translate('auth.desktop.title')}
        description={translate('auth.desktop.invalid')}
        isProblem
      />
    )
  }
  if (isPending) return <SignInStatusScreen onRetry={refetch} />
  if (error) return <OfflineScreen onRetry={refetch} />
  return <HandOff user={data?.user ?? null} />
}

function HandOff({ user }: { user: SignedInSession['user'] | null }) {
  const translate = useTranslate()
  // Made in the state's initializer, so that redraws keep the same controller and the callbacks
  // below stay stable.
  const [leaving] = useState(() => new AbortController())
  const [step, setStep] = useState<Step>({ state: 'asking', hasFailed: false })
  const userId = user?.id
  useEffect(() => () => leaving.abort(), [leaving])

  const fail = useCallback(() => {
    // Unmounting aborts the calls, which then reject too. That is no failure to show.
    if (!leaving.signal.aborted) setStep({ state: 'asking', hasFailed: true })
  }, [leaving])
  const signIn = () => startGoogleDesktopSignIn(leaving.signal).catch(fail)
  const deliver = useCallback(
    async (id: string) => {
      setStep({ state: 'delivering' })
      try {
        setStep({ state: 'delivered', ...(await deliverDesktopSignIn(id, leaving.signal)) })
      } catch {
        fail()
      }
    },
    [fail, leaving],
  )

  // Depends on the id and not on the user object, so a refetched session of the same account
  // doesn't deliver twice. The saved request is dropped once the service has given a code, so a
  // reload after that asks first.
  useEffect(() => {
    if (userId && isReturnOfStartedSignIn()) void deliver(userId)
  }, [userId, deliver])

  if (step.state === 'delivering') {
    const label = translate('auth.desktop.opening')
    return <SignInStatusScreen label={label} detail={label} />
  }
  // With 'protocol' the browser was merely sent to the app's address and can't tell whether the
  // app opened, hence the button to try again. With 'completed' the app has confirmed the token.
  if (step.state === 'delivered') {
    return (
      <SignInPageLayout
        title={translate('auth.desktop.doneTitle')}
        description={translate('auth.desktop.doneDescription')}
      >
        {step.delivery === 'protocol' && (
          <>
            <Button variant="secondary" onClick={() => location.assign(step.callbackURL)}>
              {translate('auth.desktop.openAgain')}
            </Button>
            <SignInTipCard textKey="auth.desktop.openTip" />
          </>
        )}
      </SignInPageLayout>
    )
  }
  // The ring marks the suggested button: the known account if there is one, otherwise Google.
  return (
    <SignInPageLayout
      title={translate('auth.desktop.title')}
      description={translate(step.hasFailed ? 'auth.desktop.failed' : 'auth.desktop.description')}
      isProblem={step.hasFailed}
    >
      {user && (
        <div className="quobrix-attention">
          <Button onClick={() => deliver(user.id)}>
            {translate('auth.desktop.continueAs', { name: user.name || user.email })}
          </Button>
          <AttentionRing rounding="8px" />
        </div>
      )}
      <div className="quobrix-attention">
        <Button variant="outline" onClick={signIn}>
          <GoogleMark />
          {translate(user ? 'auth.desktop.otherAccount' : 'auth.signInWithGoogle')}
        </Button>
        {!user && <AttentionRing rounding="8px" />}
      </div>
    </SignInPageLayout>
  )
}
