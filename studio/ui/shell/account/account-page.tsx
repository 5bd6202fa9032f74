import { useNavigate, useSearch } from '@tanstack/react-router'
import { type ComponentType, useEffect } from 'react'
import { getDesktopBridge } from '@/base/desktop-bridge'
import { useTranslate } from '@/ui/kit/use-translate'
import { DashboardTabs } from '../home/dashboard-tabs'
import { LanguageMenu } from '../home/language-menu'
import { ThemeSwitch } from '../home/theme-switch'
import { ShortcutsSettings } from '../shortcuts/shortcuts-settings'
import { HAS_ACCOUNT_SERVICE } from '../start/sign-in-client'
import { EditingSettings } from './editing-settings'
import { FullAccessSetting } from './full-access-setting'
import { IdentitySettings } from './identity-settings'
import { PrivacySettings } from './privacy-settings'
import { SettingsRow } from './settings-row'
import { UpdateSetting } from './update-setting'
import './account-page.css'

const SETTINGS_BY_TAB = {
  general: GeneralSettings,
  editing: EditingSettings,
  keyboard: ShortcutsSettings,
  agents: FullAccessSetting,
  privacy: PrivacySettings,
  account: IdentitySettings,
} satisfies Record<string, ComponentType>

export type AccountTab = keyof typeof SETTINGS_BY_TAB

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
  tab: string
  onTabChange(tab: AccountTab): void
}

/** What the person sets for themselves; a tab is there when this studio has something for it. */
export function AccountPage({ tab, onTabChange }: AccountPageProps) {
  const translate = useTranslate()
  const isOffered: Record<AccountTab, boolean> = {
    general: true,
    editing: true,
    keyboard: true,
    agents: getDesktopBridge()?.agents !== undefined,
    privacy: HAS_ACCOUNT_SERVICE,
    account: HAS_ACCOUNT_SERVICE,
  }
  const tabs = (Object.keys(SETTINGS_BY_TAB) as AccountTab[]).filter((value) => isOffered[value])
  const chosen = tabs.find((value) => value === tab) ?? 'general'
  const label = translate(`account.tabs.${chosen}`)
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

function useWindowTitle(label: string): void {
  useEffect(() => {
    const earlier = document.title
    const title = `${label} – Quobrix Studio`
    document.title = title
    return () => {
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
