import { StudioSettingsStore } from '@/base/settings'
import { useStore } from '@/base/use-store'
import { Select, SelectContent, SelectItem, SelectTrigger } from '@/ui/kit/select'
import { Switch } from '@/ui/kit/switch'
import { useTranslate } from '@/ui/kit/use-translate'
import { SettingsRow } from './settings-row'

/** Minutes; 0 turns autosave off. */
const AUTOSAVE_INTERVALS = [0, 1, 2, 5, 10, 30]

const SWITCHES = ['importImageSequences', 'showFilmstrips'] as const

export function EditingSettings() {
  const translate = useTranslate()
  const settings = useStore(StudioSettingsStore, (state) => state)
  const { autoSaveInterval, setSetting } = settings
  const intervals = [...new Set([...AUTOSAVE_INTERVALS, autoSaveInterval])].sort((a, b) => a - b)
  return (
    <>
      <SettingsRow
        label={translate('account.autosave')}
        description={translate('account.autosaveDescription')}
      >
        <Select
          value={String(autoSaveInterval)}
          onValueChange={(minutes) => setSetting('autoSaveInterval', Number(minutes))}
        >
          <SelectTrigger aria-label={translate('account.autosave')} />
          <SelectContent>
            {intervals.map((minutes) => (
              <SelectItem key={minutes} value={String(minutes)}>
                {minutes === 0
                  ? translate('account.autosaveOff')
                  : translate('account.autosaveEvery', { count: minutes })}
              </SelectItem>
            ))}
          </SelectContent>
        </Select>
      </SettingsRow>
      {SWITCHES.map((name) => (
        <SettingsRow
          key={name}
          label={translate(`account.${name}`)}
          description={translate(`account.${name}Description`)}
        >
          <Switch
            aria-label={translate(`account.${name}`)}
            checked={settings[name]}
            onCheckedChange={(isOn) => setSetting(name, isOn)}
          />
        </SettingsRow>
      ))}
    </>
  )
}
