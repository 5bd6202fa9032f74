/*
 * Shows the signed-in person with a button to sign out, taking the user from the session of
 * signInClient.
 */
import { requestSessionSwitch } from '@/storage/session-switch'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { signInClient } from '../start/sign-in-client'
import { AccountAvatar } from './account-avatar'
import { SettingsRow } from './settings-row'

/** Who is signed in, and the way out: open work is saved first. */
export function IdentitySettings() {
  const translate = useTranslate()
  const user = signInClient.useSession().data?.user
  // Covers both a session still loading and nobody signed in; it stands after the hooks so that
  // their order never changes.
  if (!user) return null
  const { name, email, image } = user
  // Passes the client's signOut on as a callback for after the save, and asks for other tabs to be
  // told.
  const signOut = () =>
    requestSessionSwitch({ reason: 'sign-out', notifyOtherTabs: true, afterSave: signInClient.signOut })
  return (
    <SettingsRow
      label={
        <span className="quobrix-identity">
          <AccountAvatar name={name} email={email} image={image} />
          <span>
            {name || email}
            {name && <small>{email}</small>}
          </span>
        </span>
      }
    >
      <Button variant="secondary" size="sm" onClick={signOut}>
        {translate('account.signOut')}
      </Button>
    </SettingsRow>
  )
}
