/*
 * Shows the children at once, or first the onboarding questions. The state starts as `checking` or
 * `in`; the runtime settings or a timer lead from `checking` to `asking` or `in`, and closing the
 * flow leads to `in`. Apart from that, answers left from an earlier start are sent again.
 */
import { type ReactNode, useEffect, useState } from 'react'
import { getDesktopBridge } from '@/base/desktop-bridge'
import { currentAccount } from '@/storage/session'
import { lazyPart } from '@/ui/kit/lazy-part'
import { useTranslate } from '@/ui/kit/use-translate'
import { deliverPendingAnswers, readOnboardingRecord, submitOnboardingAnswers } from './onboarding-answers'
import { loadRuntimeSettings } from './runtime-settings'
import { signInClient } from './sign-in-client'
import { SignInStatusScreen } from './sign-in-screens'

const OnboardingFlow = lazyPart(async () => (await import('./onboarding-flow')).default, CheckingScreen)

const LONGEST_CHECK_MS = 3_000

/** Asks a newly signed-in person a few questions, once, where the service wants to know. */
export function OnboardingGate({ children }: { children: ReactNode }) {
  const user = signInClient.useSession().data?.user
  const accountKey = currentAccount()?.key
  // Worked out at the first render only. Just null in `onboardedAt` calls for a check: the local
  // session has 0 there and goes straight in.
  const [state, setState] = useState<'checking' | 'asking' | 'in'>(() => {
    const isKnown = !accountKey || !user || user.onboardedAt !== null || readOnboardingRecord(accountKey)
    return isKnown ? 'in' : 'checking'
  })

  useEffect(() => {
    if (accountKey) void deliverPendingAnswers(accountKey)
  }, [accountKey])

  useEffect(() => {
    if (state !== 'checking') return
    let isCurrent = true
    const decide = (asks: boolean) => isCurrent && setState(asks ? 'asking' : 'in')
    // Slow settings let the person in unasked. No record is written then, so a later start can
    // still ask.
    const timer = setTimeout(() => decide(false), LONGEST_CHECK_MS)
    void loadRuntimeSettings().then(({ flags }) => decide(flags.onboarding === true))
    return () => {
      // Once the settings or the timer have decided, the other can no longer change the state.
      isCurrent = false
      clearTimeout(timer)
    }
  }, [state])

  if (state === 'in' || !accountKey) return children
  if (state === 'checking') return <CheckingScreen />
  // ` Ada Lovelace` gives `Ada`, and an empty name stays empty. Skipping submits too, with at
  // least `surface`.
  return (
    <OnboardingFlow
      firstName={user?.name.trim().split(/\s+/, 1)[0] ?? ''}
      onSubmit={(answers) =>
        submitOnboardingAnswers(accountKey, { ...answers, surface: getDesktopBridge() ? 'desktop' : 'web' })
      }
      onClose={() => setState('in')}
    />
  )
}

function CheckingScreen() {
  const translate = useTranslate()
  return <SignInStatusScreen label={translate('onboarding.checking')} />
}
