/*
 * Offers signing in with Google and a choice of language. The gate watches the session itself, so
 * nothing is handed back from here.
 */
import { useState } from 'react'
import { notices } from '@/base/notices'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { LanguageMenu } from '../home/language-menu'
import { signInClient } from './sign-in-client'
import { GoogleMark } from './sign-in-details'
import { SignInPageLayout } from './sign-in-screens'

/** To somebody who is not signed in, where the studio has an account service. */
export default function SignInScreen() {
  const translate = useTranslate()
  const [isStarting, setIsStarting] = useState(false)
  const signIn = async () => {
    // Blocks a second press while the first attempt is still starting.
    setIsStarting(true)
    try {
      // The current address is the way back, so somebody who opened a link to a project returns to
      // it.
      await signInClient.signInWithGoogle({ callbackURL: location.href })
    } catch {
      notices.error(translate('auth.signInFailed'))
    }
    // Runs after success and failure alike, so the button is usable again.
    setIsStarting(false)
  }
  return (
    <SignInPageLayout
      title={translate('auth.signInTitle')}
      description={translate('auth.signInDescription')}
      footer={<LanguageMenu variant="compact" />}
    >
      <Button variant="outline" onClick={signIn} disabled={isStarting}>
        <GoogleMark />
        {translate('auth.signInWithGoogle')}
      </Button>
    </SignInPageLayout>
  )
}
