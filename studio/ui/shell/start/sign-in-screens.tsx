/*
 * Draws the full-page screens that stand in for the app: a titled page, a bare sign of progress
 * and a message that the service is out of reach. The offline screen fills the titled page with
 * texts chosen by the browser's online state, while the progress screen draws its own frame and
 * remembers only whether the wait has grown long. Neither tries again by itself: the button calls
 * the `onRetry` it was given, and without one there is no button.
 */
import { type ReactNode, useEffect, useState, useSyncExternalStore } from 'react'
import { Button } from '@/ui/kit/button'
import { ProductMark } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import './sign-in-screens.css'

const OFFER_RETRY_AFTER_MS = 8_000

interface SignInPageLayoutProps {
  title: string
  description: string
  /** A failure speaks up; a state is only announced. */
  isProblem?: boolean
  children?: ReactNode
  footer?: ReactNode
}

/** A screen in place of the app: what holds it up and the way on. */
export function SignInPageLayout(props: SignInPageLayoutProps) {
  const { title, description, isProblem, children, footer } = props
  return (
    <div className="quobrix-product quobrix-sign-in" data-session-exit-screen="">
      <div className="quobrix-window-drag" />
      <section aria-labelledby="auth-title">
        <ProductMark />
        <h1 id="auth-title">{title}</h1>
        <p role={isProblem ? 'alert' : 'status'}>{description}</p>
        {children}
      </section>
      {footer && <footer>{footer}</footer>}
    </div>
  )
}

interface SignInStatusScreenProps {
  /** What happens, for those who don't see the sign; connecting where nothing else is said. */
  label?: string
  detail?: string
  onRetry?(): void
}

/** Only the product's sign while something opens; with a way to try again when that takes long. */
export function SignInStatusScreen({ label, detail, onRetry }: SignInStatusScreenProps) {
  const translate = useTranslate()
  const connecting = translate('auth.connecting')
  const [isSlow, setIsSlow] = useState(false)
  // The empty dependency list starts the eight seconds once, at mount, so a new `label` or
  // `detail` does not begin the wait again. Leaving earlier clears the timer.
  useEffect(() => {
    const timer = setTimeout(() => setIsSlow(true), OFFER_RETRY_AFTER_MS)
    return () => clearTimeout(timer)
  }, [])
  return (
    <div className="quobrix-product quobrix-sign-in" data-session-exit-screen="">
      <div className="quobrix-window-drag" />
      <div className="quobrix-sign-in-status" role="status" aria-busy="true" aria-label={label ?? connecting}>
        <ProductMark />
      </div>
      {detail && <p>{detail}</p>}
      {isSlow && onRetry && (
        <p>
          {connecting}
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
  // `subscribeOnline` lives outside the component so that it stays the same function between
  // renders; a new one each time would make React subscribe again.
  const isOnline = useSyncExternalStore(subscribeOnline, () => navigator.onLine)
  // The key picks a pair of texts: with `navigator.onLine` false it reads `auth.offlineTitle` and
  // `auth.offlineDescription`. A device that is online gets the `unreachable` pair, and the words
  // change by themselves when the connection does.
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

function subscribeOnline(listener: () => void): () => void {
  addEventListener('online', listener)
  addEventListener('offline', listener)
  return () => {
    removeEventListener('online', listener)
    removeEventListener('offline', listener)
  }
}
