import { StudioSettingsStore } from '@/base/settings'
import { useStore } from '@/base/use-store'
import { Select, SelectContent, SelectItem, SelectTrigger } from '@/ui/kit/select'
import { Switch } from '@/ui/kit/switch'
import { useTranslate } from '@/ui/kit/use-translate'
import { ImageSequenceImportOptions } from './image-sequence-options'
import { SettingsRow } from './settings-row'

/** Minutes; 0 turns autosave off. */
const AUTOSAVE_INTERVALS = [0, 1, 2, 5, 10, 30]

export function EditingSettings() {
  const translate = useTranslate()
  const { autoSaveInterval, showFilmstrips, setSetting } = useStore(StudioSettingsStore, (state) => state)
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
      <ImageSequenceImportOptions />
      <SettingsRow
        label={translate('account.showFilmstrips')}
        description={translate('account.showFilmstripsDescription')}
      >
        <Switch
          aria-label={translate('account.showFilmstrips')}
          checked={showFilmstrips}
          onCheckedChange={(isOn) => setSetting('showFilmstrips', isOn)}
        />
      </SettingsRow>
    </>
  )
}
