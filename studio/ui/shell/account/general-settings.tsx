/*
 * Stacks the rows for theme, language and updates; it holds no state, and each control is left to
 * deal with its own setting.
 */
import { useTranslate } from '@/ui/kit/use-translate'
import { LanguageMenu } from '../home/language-menu'
import { ThemeSwitch } from '../home/theme-switch'
import { SettingsRow } from './settings-row'
import { UpdateSetting } from './update-setting'

export function GeneralSettings() {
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
