/*
 * Draws two settings rows bound to StudioSettingsStore: a switch for importing image sequences
 * and, only while it is on, a menu for their frame rate. The controls keep no state of their own;
 * a change goes out through setSetting and comes back with the next render.
 */
import { StudioSettingsStore } from '@/base/settings'
import { useStore } from '@/base/use-store'
import { frameRateText } from '@/ui/kit/number-text'
import { Select, SelectContent, SelectItem, SelectTrigger } from '@/ui/kit/select'
import { Switch } from '@/ui/kit/switch'
import { useTranslate } from '@/ui/kit/use-translate'
import { FRAME_RATES } from '../home/frames'
import { SettingsRow } from './settings-row'

/** 0 takes the rate of the project. */
const SEQUENCE_RATES = [0, ...FRAME_RATES.filter((rate) => rate <= 60)]

/**
 * The menu deals in strings, so the stored number goes out through String and comes back through
 * Number: picking the first entry hands over '0' and stores 0, which reads as the project rate.
 * Switching the import off hides the menu but leaves imageSequenceFps as it was.
 */
export function ImageSequenceImportOptions() {
  const translate = useTranslate()
  const { importImageSequences, imageSequenceFps, setSetting } = useStore(
    StudioSettingsStore,
    (state) => state,
  )
  const label = translate('mediaImport.sequences')
  const rateLabel = translate('mediaImport.sequenceFps')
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
          <Select
            value={String(imageSequenceFps)}
            onValueChange={(rate) => setSetting('imageSequenceFps', Number(rate))}
          >
            <SelectTrigger aria-label={rateLabel} />
            <SelectContent>
              {SEQUENCE_RATES.map((rate) => (
                <SelectItem key={rate} value={String(rate)}>
                  {rate === 0 ? translate('mediaImport.projectRate') : frameRateText(rate)}
                </SelectItem>
              ))}
            </SelectContent>
          </Select>
        </SettingsRow>
      )}
    </>
  )
}
