/*
 * Turns ducking on or off for one clip and sets its depth. Switching on measures the voiced ranges
 * first and commits afterwards, so the switch, which reads the clip, shows as on only once the
 * patch is in. Switching off removes the whole record, measured ranges included.
 */
import { useState } from 'react'
import { createLogger } from '@/base/logger'
import type { TimelineItem } from '@/document/records'
import { measureVoicedRanges } from '@/executor/edits/finishing/voiced-ranges'
import { useTranslate } from '@/ui/kit/use-translate'
import { SwitchRow } from './choice-rows'
import { PlainNumberRow } from './plain-number-row'
import { commitPatch } from './property-edits'

const log = createLogger('AudioProcessing')

/**
 * The depth a clip starts with; -12 dB is about a quarter of the amplitude.
 */
const USUAL_DUCKING_DB = -12
/** Nearer to 0 nothing would be lowered. */
const LEAST_DUCKING_DB = -1

/** While the clip speaks, the other tracks are lowered. */
export function DuckingRows({ item }: { item: TimelineItem }) {
  const translate = useTranslate()
  // Disables the switch while measuring, so a second press cannot start another measurement.
  const [isMeasuring, setMeasuring] = useState(false)
  const { audioDucking: ducking } = item
  const duckOthers = async () => {
    setMeasuring(true)
    // A failed measurement is logged and becomes `undefined`, so ducking is still switched on and
    // the switch is enabled again.
    const voicedRanges = await measureVoicedRanges(item, new AbortController().signal).catch((error) => {
      log.warn('Could not measure the voice for ducking', { error, itemId: item.id })
      return undefined
    })
    // Spreading `undefined` adds nothing, so after a failure the record has no `voicedRanges` key
    // at all.
    const next = { duckOthersDb: USUAL_DUCKING_DB, ...(voicedRanges && { voicedRanges }) }
    commitPatch([item.id], () => ({ audioDucking: next }))
    setMeasuring(false)
  }
  // The depth row caps what is entered: 0 is stored as -1, while -6 stays -6. It spreads the old
  // record so that the measured ranges survive a change of depth.
  return (
    <>
      <SwitchRow
        label={translate('editor.audioProcessing.duckOthers')}
        checked={ducking !== undefined}
        disabled={isMeasuring}
        onChange={(on) => {
          if (on) duckOthers()
          else commitPatch([item.id], () => ({ audioDucking: undefined }))
        }}
      />
      {ducking && (
        <PlainNumberRow
          items={[item]}
          label={translate('editor.audioProcessing.duckDepth')}
          min={-40}
          max={LEAST_DUCKING_DB}
          step={0.5}
          unit="dB"
          read={({ audioDucking }) => audioDucking?.duckOthersDb}
          patchOf={({ audioDucking }, duckOthersDb) => ({
            audioDucking: { ...audioDucking, duckOthersDb: Math.min(LEAST_DUCKING_DB, duckOthersDb) },
          })}
        />
      )}
    </>
  )
}
