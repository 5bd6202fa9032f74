import { type ReactNode, useEffect, useState, useSyncExternalStore } from 'react'
import { notices } from '@/base/notices'
import { Button } from '@/ui/kit/button'
import { ProductMark } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { signInClient } from './sign-in-client'
import './sign-in-screens.css'

const OFFER_RETRY_AFTER_MS = 8_000

interface SignInPageLayoutProps {
  title: string
  description: string
  /** A failure speaks up; a state is only announced. */
  isProblem?: boolean
  children?: ReactNode
}

/** A screen in place of the app: what holds it up and the way on. */
export function SignInPageLayout({ title, description, isProblem, children }: SignInPageLayoutProps) {
  return (
    <div className="quobrix-product quobrix-sign-in" data-session-exit-screen="">
      <div className="quobrix-window-drag" />
      <section aria-labelledby="auth-title">
        <ProductMark />
        <h1 id="auth-title">{title}</h1>
        <p role={isProblem ? 'alert' : 'status'}>{description}</p>
        {children}
      </section>
    </div>
  )
}

/** Only the product's sign while something opens; with a way to try again when that takes long. */
export function SignInStatusScreen({ onRetry }: { onRetry?(): void }) {
  const translate = useTranslate()
  const [isSlow, setIsSlow] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setIsSlow(true), OFFER_RETRY_AFTER_MS)
    return () => clearTimeout(timer)
  }, [])
  const label = translate('auth.connecting', { defaultValue: 'Connecting…' })
  return (
    <div className="quobrix-product quobrix-sign-in" data-session-exit-screen="">
      <div className="quobrix-window-drag" />
      <div className="quobrix-sign-in-status" role="status" aria-busy="true" aria-label={label}>
        <ProductMark />
      </div>
      {isSlow && onRetry && (
        <p>
          {label}
          <Button variant="secondary" size="sm" onClick={onRetry}>
            {translate('auth.retry')}
          </Button>
        </p>
      )}
    </div>
  )
}

export function OfflineScreen({ onRetry }: { onRetry?(): void }) {
  const translate = useTranslate()
  const isOnline = useSyncExternalStore(subscribeOnline, () => navigator.onLine)
  const key = isOnline ? 'unreachable' : 'offline'
  return (
    <SignInPageLayout
      title={translate(`auth.${key}Title`)}
      description={translate(`auth.${key}Description`)}
      isProblem
    >
      {onRetry && (
        <Button variant="secondary" onClick={onRetry}>
          {translate('auth.retry')}
        </Button>
      )}
    </SignInPageLayout>
  )
}

export function SignInScreen() {
  const translate = useTranslate()
  const [isStarting, setIsStarting] = useState(false)
  const signIn = async () => {
    setIsStarting(true)
    try {
      await signInClient.signInWithGoogle({ callbackURL: location.href })
    } catch {
      notices.error(translate('auth.signInFailed'))
      setIsStarting(false)
    }
  }
  return (
    <SignInPageLayout title={translate('auth.signInTitle')} description={translate('auth.signInDescription')}>
      <Button onClick={signIn} disabled={isStarting}>
        {translate('auth.signInWithGoogle')}
      </Button>
    </SignInPageLayout>
  )
}

function subscribeOnline(listener: () => void): () => void {
  addEventListener('online', listener)
  addEventListener('offline', listener)
  return () => {
    removeEventListener('online', listener)
    removeEventListener('offline', listener)
  }
}
