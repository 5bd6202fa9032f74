/*
 * Draws the account page as tabs, each with its own settings component. AccountRoute takes the tab
 * from the address and writes a change back to it; AccountPage works out which tabs this studio
 * offers and renders the chosen one from SETTINGS_BY_TAB. The settings components take no props
 * and read and write shared stores or the session themselves, so switching tabs loses nothing but
 * their local state, such as an open question.
 */
import './account-page.css'
import { useNavigate, useSearch } from '@tanstack/react-router'
import { type ComponentType, useEffect, useState } from 'react'
import { getDesktopBridge } from '@/base/desktop-bridge'
import { StudioSettingsStore } from '@/base/settings'
import { useStore } from '@/base/use-store'
import { requestSessionSwitch } from '@/storage/session-switch'
import { Button } from '@/ui/kit/button'
import { Dialog, DialogCloseButton, DialogContent, DialogFooter, DialogHeading } from '@/ui/kit/dialog'
import { Switch } from '@/ui/kit/switch'
import { useTranslate } from '@/ui/kit/use-translate'
import { DashboardTabs } from '../home/dashboard-tabs'
import { LanguageMenu } from '../home/language-menu'
import { ThemeSwitch } from '../home/theme-switch'
import { ShortcutsSettings } from '../shortcuts/shortcuts-settings'
import { HAS_ACCOUNT_SERVICE, signInClient } from '../start/sign-in-client'
import { CONSENT_CATEGORIES, type ConsentCategory, TelemetryClient } from '../start/telemetry-consent'
import { AccountAvatar } from './account-avatar'
import { EditingSettings } from './editing-settings'
import { SettingsRow } from './settings-row'
import { UpdateSetting } from './update-setting'

/**
 * The order of the keys is the order of the tabs. With satisfies the keys stay literal, so
 * AccountTab can be derived from them, and a new entry does not compile until isOffered below has
 * one too.
 */
const SETTINGS_BY_TAB = {
  general: GeneralSettings,
  editing: EditingSettings,
  keyboard: ShortcutsSettings,
  agents: FullAccessSetting,
  privacy: PrivacySettings,
  account: IdentitySettings,
} satisfies Record<string, ComponentType>

export type AccountTab = keyof typeof SETTINGS_BY_TAB

/**
 * Replacing the history entry means that Back leaves the page instead of walking through the tabs
 * visited. An address without a tab shows the general one.
 */
export function AccountRoute() {
  const { tab } = useSearch({ from: '/home/account' })
  const navigate = useNavigate()
  return (
    <AccountPage
      tab={tab ?? 'general'}
      onTabChange={(next) => navigate({ to: '/account', search: { tab: next }, replace: true })}
    />
  )
}

interface AccountPageProps {
  /**
   * Wider than AccountTab on purpose of the check below, which accepts any string and settles on a
   * tab that exists.
   */
  tab: string
  onTabChange(tab: AccountTab): void
}

/** What the person sets for themselves; a tab is there when this studio has something for it. */
export function AccountPage({ tab, onTabChange }: AccountPageProps) {
  const translate = useTranslate()
  // The agents tab needs a desktop bridge that has agents; with no bridge the optional chain gives
  // undefined and the tab is left out.
  const isOffered: Record<AccountTab, boolean> = {
    general: true,
    editing: true,
    keyboard: true,
    agents: getDesktopBridge()?.agents !== undefined,
    privacy: HAS_ACCOUNT_SERVICE,
    account: HAS_ACCOUNT_SERVICE,
  }
  const tabs = (Object.keys(SETTINGS_BY_TAB) as AccountTab[]).filter((value) => isOffered[value])
  // A tab that is unknown or not offered falls back to general, which is offered in every case:
  // "privacy" without the account service shows the general settings. The address itself is not
  // corrected.
  const chosen = tabs.find((value) => value === tab) ?? 'general'
  const label = translate(`account.tabs.${chosen}`)
  // JSX treats a lowercase tag as an HTML element, so the component needs a capitalised variable.
  const Settings = SETTINGS_BY_TAB[chosen]
  useWindowTitle(label)
  return (
    <div className="quobrix-account">
      <header>
        <DashboardTabs
          label={translate('account.label')}
          value={chosen}
          options={tabs.map((value) => ({ value, label: translate(`account.tabs.${value}`) }))}
          onChange={onTabChange}
        />
      </header>
      <section role="tabpanel" aria-label={label}>
        <h1 className="quobrix-hidden-text">{label}</h1>
        <Settings />
      </section>
    </div>
  )
}

/**
 * Sets the window title while the page is shown. On a change of label the cleanup runs before the
 * next effect, so earlier is again the title from before the page: from "Home", going from one tab
 * to another passes through "Home" and does not stack the titles.
 */
function useWindowTitle(label: string): void {
  useEffect(() => {
    const earlier = document.title
    const title = `${label} – Quobrix Studio`
    document.title = title
    return () => {
      // A title that something else has set in the meantime is left alone.
      if (document.title === title) document.title = earlier
    }
  }, [label])
}

function GeneralSettings() {
  const translate = useTranslate()
  return (
    <>
      <SettingsRow label={translate('theme.label')}>
        <ThemeSwitch />
      </SettingsRow>
      <SettingsRow label={translate('language.label')}>
        <LanguageMenu variant="wide" />
      </SettingsRow>
      <UpdateSetting />
    </>
  )
}

/** What may be sent to the makers, one by one. */
function PrivacySettings() {
  const translate = useTranslate()
  const { consent, setConsent } = useStore(TelemetryClient, (state) => state)
  const allow = (category: ConsentCategory, isAllowed: boolean) => {
    // Any switch counts as an answer, also one that turns a category off.
    const next = { ...consent, [category]: isAllowed, answered: true }
    // Worked out from next and not from consent, which still holds the old values. With two
    // categories on, turning one off keeps enabled true; turning off the second makes it false.
    setConsent({ ...next, enabled: CONSENT_CATEGORIES.some((name) => next[name]) })
  }
  return CONSENT_CATEGORIES.map((category) => (
    <SettingsRow
      key={category}
      label={translate(`privacy.${category}`)}
      description={translate(`privacy.${category}Description`)}
    >
      <Switch
        aria-label={translate(`privacy.${category}`)}
        checked={consent[category]}
        onCheckedChange={(isAllowed) => allow(category, isAllowed)}
      />
    </SettingsRow>
  ))
}

/** Who is signed in, and the way out: open work is saved first. */
function IdentitySettings() {
  const translate = useTranslate()
  // There is no user before the session has loaded or when nobody is signed in, and then the row
  // is left out. The return comes after the hooks, which must run in the same order on each
  // render.
  const user = signInClient.useSession().data?.user
  if (!user) return null
  const { name, email, image } = user
  // The client's signOut is handed over uncalled, as the step that follows saving; calling it here
  // would end the session first.
  const signOut = () =>
    requestSessionSwitch({ reason: 'sign-out', notifyOtherTabs: true, afterSave: signInClient.signOut })
  // Without a name the address takes its place, and the small second line is dropped so that it
  // does not appear twice.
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

/** Whether the agent's own tools run without asking; turned on only after a second word. */
function FullAccessSetting() {
  const translate = useTranslate()
  const { keepFullAccess, setSetting } = useStore(StudioSettingsStore, (state) => state)
  const [isAsking, setIsAsking] = useState(false)
  // Turning on merely opens the question. The switch is bound to the stored setting, so it stays
  // off until confirm has run; turning off is stored at once.
  const change = (isOn: boolean) => (isOn ? setIsAsking(true) : setSetting('keepFullAccess', false))
  // The one place in this component that stores true. Cancelling or dismissing the dialog just
  // clears isAsking and leaves the setting as it was.
  const confirm = () => {
    setSetting('keepFullAccess', true)
    setIsAsking(false)
  }
  return (
    <SettingsRow
      label={translate('runMode.fullAccess')}
      description={translate('runMode.fullAccessSettingDescription')}
    >
      <Switch
        aria-label={translate('runMode.fullAccess')}
        checked={keepFullAccess}
        onCheckedChange={change}
      />
      <Dialog open={isAsking} onOpenChange={setIsAsking}>
        <DialogContent showCloseButton={false}>
          <DialogHeading
            title={translate('runMode.fullAccessConfirmTitle')}
            description={translate('runMode.fullAccessConfirmDescription')}
          />
          <DialogFooter>
            <DialogCloseButton>{translate('runMode.cancel')}</DialogCloseButton>
            <Button onClick={confirm}>{translate('runMode.fullAccessConfirm')}</Button>
          </DialogFooter>
        </DialogContent>
      </Dialog>
    </SettingsRow>
  )
}
