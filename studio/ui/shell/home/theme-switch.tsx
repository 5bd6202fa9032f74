/*
 * Draws the switch between light, dark and system theme: the store gives the current preference,
 * each preference is offered with its icon and translated name, and a pick goes straight back to
 * the store, which renders the switch anew.
 */
import { Monitor, Moon, Sun } from 'lucide'
import { useStore } from '@/base/use-store'
import { createIcon } from '@/ui/kit/icon'
import { Segmented } from '@/ui/kit/segmented'
import { useTranslate } from '@/ui/kit/use-translate'
import { THEME_PREFERENCES, ThemePreferenceStore } from '../start/theme-preference'

const ICONS = {
  light: createIcon(Sun, 'LightIcon'),
  dark: createIcon(Moon, 'DarkIcon'),
  system: createIcon(Monitor, 'SystemIcon'),
}

export function ThemeSwitch() {
  const translate = useTranslate()
  const { preference, setPreference } = useStore(ThemePreferenceStore, (state) => state)
  return (
    <Segmented
      label={translate('theme.label')}
      value={preference}
      onChange={setPreference}
      options={THEME_PREFERENCES.map((value) => [value, ICONS[value], translate(`theme.${value}`)])}
    />
  )
}
