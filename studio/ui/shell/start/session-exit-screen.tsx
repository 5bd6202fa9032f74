/*
 * Shows how far the departure from an account or workspace has come, and offers the ways on when
 * it fails. It holds no state of its own; its buttons resume the switch or load the page anew.
 */
import { useSyncExternalStore } from 'react'
import { getSessionSwitchState, resumeSessionSwitch, subscribeSessionSwitch } from '@/storage/session-switch'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { SignInPageLayout } from './sign-in-screens'

/** While the page leaves its account or workspace; a failure asks before anything is lost. */
export function SessionExitScreen() {
  const translate = useTranslate()
  // React compares snapshots by identity, so `getSessionSwitchState` has to return the same object
  // until something changes.
  const { phase, error } = useSyncExternalStore(subscribeSessionSwitch, getSessionSwitchState)
  // Both failures can be retried. Only `save-error` offers leaving without saving.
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
