/*
 * Lists the looks on one clip with their category and starting time, and removes one at the press
 * of a button. Names and looks come from the shared helpers of the library, and a removal goes to
 * the preset commands, so nothing is kept here.
 */
import { removePresetApplications } from '@/animation/presets/apply-presets'
import { presetAnchorFrame } from '@/animation/presets/preset-applications'
import type { PresetApplicationSummary } from '@/animation/records'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { formatFrameDuration } from '@/document/values/timecode'
import { CloseIcon } from '@/ui/kit/icons'
import { useTranslate } from '@/ui/kit/use-translate'
import { RowButton } from '../inspector/property-rows'
import { appliedPresets, presetNameOf } from './animation-entries'

/** The looks on a clip in the order in which they begin, each with the way to take it off. */
export function AppliedPresets({ clip }: { clip: TimelineItem }) {
  const translate = useTranslate()
  // Read once for each draw, without a subscription: whoever shows this list must draw it again
  // when the keyframes change.
  const keyframes = KeyframesStore.getState().getKeyframesForItem(clip.id)
  const looks = appliedPresets(clip)
    .map((look) => ({ look, frame: presetAnchorFrame(clip, keyframes, look) }))
    .sort((a, b) => (a.frame ?? 0) - (b.frame ?? 0))
  // Stands after the only hook, so the order of hooks is the same with and without looks.
  if (looks.length === 0) return null
  const detailOf = ({ slot }: PresetApplicationSummary, frame: number | undefined) => {
    const category = translate(`editor.motionPresets.categories.${slot}`)
    if (frame === undefined) return category
    // Clip start plus offset: 50 and 10 give the time of frame 60, at the frame rate the timeline
    // has now.
    return `${category} · ${formatFrameDuration(clip.from + frame, useTimelineStore.getState().fps)}`
  }
  return (
    <ul className="quobrix-applied-presets">
      {looks.map(({ look, frame }) => {
        const name = presetNameOf(translate, look)
        return (
          <li key={look.id}>
            <strong data-tooltip="">{name}</strong>
            <span>{detailOf(look, frame)}</span>
            <RowButton
              label={translate('textMotion.removePreset', { name })}
              icon={CloseIcon}
              onClick={() => removePresetApplications([{ itemId: clip.id, applicationId: look.id }])}
            />
          </li>
        )
      })}
    </ul>
  )
}
