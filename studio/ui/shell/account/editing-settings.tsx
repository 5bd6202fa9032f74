/*
 * Draws the editing settings: the autosave interval, the import of image sequences and the
 * filmstrips. Both components read their values from StudioSettingsStore and write each change
 * straight back with setSetting, so there is no draft and no save step. The choice of a frame rate
 * appears only while sequence import is on.
 */
import { StudioSettingsStore } from '@/base/settings'
import { useStore } from '@/base/use-store'
import { frameRateText } from '@/ui/kit/number-text'
import { Choice } from '@/ui/kit/select'
import { Switch } from '@/ui/kit/switch'
import { useTranslate } from '@/ui/kit/use-translate'
import { FRAME_RATES } from '../home/frames'
import { SettingsRow } from './settings-row'

/** 0 takes the rate of the project. */
const SEQUENCE_RATES = [0, ...FRAME_RATES.filter((rate) => rate <= 60)]

/** Minutes; 0 turns autosave off. */
const AUTOSAVE_INTERVALS = [0, 1, 2, 5, 10, 30]

export function EditingSettings() {
  const translate = useTranslate()
  const { autoSaveInterval, showFilmstrips, setSetting } = useStore(StudioSettingsStore, (state) => state)
  // The stored interval is merged in so that the list has an entry for it: 3 gives 0, 1, 2, 3, 5,
  // 10, 30, while 5 is already there and the Set drops the repeat. The comparison by number is
  // needed because a plain sort() compares as text and would put 10 before 2.
  const intervals = [...new Set([...AUTOSAVE_INTERVALS, autoSaveInterval])].sort((a, b) => a - b)
  // The select works with strings, so minutes are turned into text for the value and the options
  // alike, and back into a number before they are stored.
  return (
    <>
      <SettingsRow
        label={translate('account.autosave')}
        description={translate('account.autosaveDescription')}
      >
        <Choice
          aria-label={translate('account.autosave')}
          value={String(autoSaveInterval)}
          options={intervals.map((minutes) => [
            String(minutes),
            minutes === 0
              ? translate('account.autosaveOff')
              : translate('account.autosaveEvery', { count: minutes }),
          ])}
          onChange={(minutes) => setSetting('autoSaveInterval', Number(minutes))}
        />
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

/**
 * Switching the import off hides the rate but does not reset it, so the earlier rate is back when
 * the import is switched on again.
 */
function ImageSequenceImportOptions() {
  const translate = useTranslate()
  const { importImageSequences, imageSequenceFps, setSetting } = useStore(
    StudioSettingsStore,
    (state) => state,
  )
  // Both labels are used twice, as the visible text of the row and as the accessible name of the
  // control in it.
  const label = translate('mediaImport.sequences')
  const rateLabel = translate('mediaImport.sequenceFps')
  // The rate makes the same trip through text as the autosave interval; 0 is shown as the
  // project's rate and not as a number.
  return (
    <>
      <SettingsRow label={label} description={translate('mediaImport.sequencesDescription')}>
        <Switch
          aria-label={label}
          checked={importImageSequences}
          onCheckedChange={(isOn) => setSetting('importImageSequences', isOn)}
        />
      </SettingsRow>
      {importImageSequences && (
        <SettingsRow label={rateLabel}>
          <Choice
            aria-label={rateLabel}
            value={String(imageSequenceFps)}
            options={SEQUENCE_RATES.map((rate) => [
              String(rate),
              rate === 0 ? translate('mediaImport.projectRate') : frameRateText(rate),
            ])}
            onChange={(rate) => setSetting('imageSequenceFps', Number(rate))}
          />
        </SettingsRow>
      )}
    </>
  )
}
