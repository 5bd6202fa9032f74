/*
 * Builds the sound controls of the inspector, and picks from a selection the clips they are meant
 * for. Level, pan, gain, fades and pitch apply to all given clips, while the ducking rows appear
 * for a single clip alone. Pitch is shown as one number but stored in two fields. Turning ducking
 * on waits for a measurement of the voice before it commits.
 */
import { useState } from 'react'
import { onlyOf } from '@/base/list-entries'
import { createLogger } from '@/base/logger'
import type { TimelineItem } from '@/document/records'
import { measureVoices } from '@/executor/edits/finishing/voiced-ranges'
import { isSilentMedia } from '@/storage/library/media-lookup'
import { useTranslate } from '@/ui/kit/use-translate'
import { SwitchRow } from './choice-rows'
import { idsOf } from './clip-ids'
import { FadeRows } from './fades-section'
import { PlainNumberRow } from './plain-number-row'
import { commitPatch } from './property-edits'
import { NumberRow, SliderRow } from './property-fields'
import { PropertySection } from './property-rows'

const log = createLogger('AudioProcessing')

const USUAL_DUCKING_DB = -12

/** Nearer to 0 nothing would be lowered. */
const LEAST_DUCKING_DB = -1

/** A picture clip whose sound lies in a clip of its own leaves it to that one; a silent film has none. */
export function soundItemsOf(items: readonly TimelineItem[]): TimelineItem[] {
  // One audio clip is enough to leave out every video: a video and an audio clip together give
  // just the audio clip. Without any, videos stay unless their media is silent; one with no
  // mediaId stays too.
  const sounds = items.filter(({ type }) => type === 'audio')
  return sounds.length > 0
    ? sounds
    : items.filter(({ type, mediaId }) => type === 'video' && !(mediaId && isSilentMedia(mediaId)))
}

export function SoundSection({ items }: { items: readonly TimelineItem[] }) {
  const translate = useTranslate()
  const only = onlyOf(items)
  const itemIds = idsOf(items)
  // 2 semitones and 50 cents are read as 2.5, and pitchFields splits a typed 2.5 again. The id as
  // key gives each clip ducking rows of its own, so a measurement under way for one does not
  // disable the switch of the next.
  return (
    <PropertySection title={translate('editor.inspector.sound')}>
      <SliderRow itemIds={itemIds} property="volume" label={translate('editor.inspector.volume')} />
      <NumberRow itemIds={itemIds} property="audioPan" label={translate('editor.inspector.pan')} />
      <NumberRow itemIds={itemIds} property="audioGainLeft" label={translate('editor.inspector.gainLeft')} />
      <NumberRow
        itemIds={itemIds}
        property="audioGainRight"
        label={translate('editor.inspector.gainRight')}
      />
      <FadeRows items={items} fades={['audioFadeIn', 'audioFadeOut']} />
      <PlainNumberRow
        items={items}
        label={translate('editor.inspector.pitch')}
        unit={translate('editor.inspector.semitones')}
        min={-24}
        max={24}
        read={({ audioPitchSemitones = 0, audioPitchCents = 0 }) =>
          audioPitchSemitones + audioPitchCents / 100
        }
        patchOf={(_, pitch) => pitchFields(pitch)}
      />
      {only && <DuckingRows key={only.id} item={only} />}
    </PropertySection>
  )
}

/** Whole semitones, and the rest in hundredths. */
function pitchFields(pitch: number) {
  // Truncation goes toward 0, so both parts share a sign: -1.25 gives -1 and -25. A part of 0
  // becomes undefined, so a pitch of 0 sets neither field.
  const semitones = Math.trunc(pitch)
  return {
    audioPitchSemitones: semitones || undefined,
    audioPitchCents: Math.round((pitch - semitones) * 100) || undefined,
  }
}

/** While the clip speaks, the other tracks are lowered. */
function DuckingRows({ item }: { item: TimelineItem }) {
  const translate = useTranslate()
  const [isMeasuring, setMeasuring] = useState(false)
  const { audioDucking: ducking } = item
  const duckOthers = async () => {
    // The switch is disabled until the commit, so that a second click cannot start another
    // measurement.
    setMeasuring(true)
    // A failed measurement is logged and gives undefined; ducking is then still switched on, with
    // the usual depth alone.
    const voices = await measureVoices([item], new AbortController().signal).catch((error) => {
      log.warn('Could not measure the voice for ducking', { error, itemId: item.id })
      return undefined
    })
    // Spreading undefined adds nothing, so a clip without a measured voice gets { duckOthersDb:
    // -12 }.
    const next = { duckOthersDb: USUAL_DUCKING_DB, ...voices?.get(item.mediaId ?? '') }
    commitPatch([item.id], () => ({ audioDucking: next }))
    setMeasuring(false)
  }
  // A new depth keeps the other ducking fields, and Math.min holds a typed -0.2 at -1.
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
