/*
 * Shows the controls above the animation library: the choice of slot, the preset settings, a
 * button that saves a clip's animation and the looks on a single selected clip. The shown slot
 * belongs to the parent and only passes through here. Looks are worked out from the clips and
 * their keyframes while drawing, so the top component listens to the keyframes on behalf of the
 * parts below it.
 */
import { Save, SlidersHorizontal } from 'lucide'
import { removePresetApplications } from '@/animation/presets/apply-presets'
import { presetAnchorFrame } from '@/animation/presets/preset-applications'
import type { PresetApplicationSummary } from '@/animation/records'
import { onlyOf } from '@/base/list-entries'
import { useStore } from '@/base/use-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { formatFrameDuration } from '@/document/values/timecode'
import { Button, IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { CloseIcon } from '@/ui/kit/icons'
import { Popover, PopoverContent, PopoverTrigger } from '@/ui/kit/popover'
import { useTranslate } from '@/ui/kit/use-translate'
import { PresetParameters } from '../presets/preset-parameters'
import { captureClipAnimation, requestPresetSave } from '../presets/save-animation-preset-dialog'
import { SlotChooser } from '../presets/slot-chooser'
import { appliedPresets, presetNameOf, type ShownSlot, shownSlotOf } from './animation-entries'
import { useSelectedClips } from './selected-clips'

const SaveIcon = createIcon(Save, 'SaveIcon')
const SettingsIcon = createIcon(SlidersHorizontal, 'SettingsIcon')
/**
 * The order in which the slots are offered; it follows a clip from its beginning to its end.
 */
const SLOTS: readonly ShownSlot[] = ['in', 'loop', 'out']

/**
 * The chosen slot is held outside, so that the parent can filter the entries with the same value.
 */
interface AnimationToolsProps {
  slot: ShownSlot
  onChooseSlot(slot: ShownSlot): void
}

/** Which animations are shown, what they are applied with, and the way to keep one of a clip. */
export function AnimationTools({ slot, onChooseSlot }: AnimationToolsProps) {
  const translate = useTranslate()
  const clips = useSelectedClips()
  // The list of looks is drawn for this one clip, while the slot marks cover all that are
  // selected.
  const only = onlyOf(clips)
  // The looks of a clip stand in its keys, too.
  useStore(KeyframesStore, (state) => state.keyframes)
  // Folded to the three shown slots, as the chooser knows no others. One clip with a look in a
  // slot is enough to mark it.
  const used = new Set(clips.flatMap((clip) => appliedPresets(clip).map(shownSlotOf)))
  const settings = translate('editor.animateStages.presetParameters')
  return (
    <>
      <div className="quobrix-animation-tools">
        <SlotChooser
          slots={SLOTS}
          shown={slot}
          applied={(entry) => used.has(entry)}
          onChoose={onChooseSlot}
        />
        <Popover>
          <PopoverTrigger asChild>
            <IconButton icon={SettingsIcon} label={settings} />
          </PopoverTrigger>
          <PopoverContent aria-label={settings} align="end">
            <PresetParameters />
          </PopoverContent>
        </Popover>
        <SaveAnimationButton clips={clips} />
      </div>
      {only && <AppliedPresets clip={only} />}
    </>
  )
}

function SaveAnimationButton({ clips }: { clips: readonly TimelineItem[] }) {
  const translate = useTranslate()
  const [clip, ...others] = clips
  // Exactly one clip, and it must have an animation that can be captured. The length check comes
  // before the capture, so a large selection costs nothing here.
  const canSave = clip !== undefined && others.length === 0 && captureClipAnimation(clip) !== undefined
  const label = translate('presets.saved.saveAnimation')
  // The tooltip sits on a wrapper because a disabled button may get no pointer events, and that is
  // just when the reason has to be shown.
  return (
    <span data-tooltip={canSave ? label : translate('presets.saved.noAnimation')}>
      <Button
        variant="ghost"
        size="icon-xs"
        aria-label={label}
        disabled={!canSave}
        onClick={() => clip && requestPresetSave({ itemId: clip.id })}
      >
        <SaveIcon />
      </Button>
    </span>
  )
}

/** The looks on a clip in the order in which they begin, each with the way to take it off. */
function AppliedPresets({ clip }: { clip: TimelineItem }) {
  const translate = useTranslate()
  // Read without listening; the component above draws this one again when keyframes change.
  const keyframes = KeyframesStore.getState().getKeyframesForItem(clip.id)
  // Looks without a known frame count as 0: frames 30, none and 12 become none, 12, 30. The sort
  // works on the mapped array, so the remembered list keeps its order.
  const looks = appliedPresets(clip)
    .map((look) => ({ look, frame: presetAnchorFrame(clip, keyframes, look) }))
    .sort((a, b) => (a.frame ?? 0) - (b.frame ?? 0))
  if (looks.length === 0) return null
  // The frame counts from the start of the clip. With a clip at 100 and a look at 12, the time
  // shown is that of frame 112 on the timeline. Without a frame only the category is left.
  const detailOf = ({ slot }: PresetApplicationSummary, frame: number | undefined) => {
    const category = translate(`editor.motionPresets.categories.${slot}`)
    if (frame === undefined) return category
    return `${category} · ${formatFrameDuration(clip.from + frame, useTimelineStore.getState().fps)}`
  }
  return (
    <ul className="quobrix-applied-presets">
      {looks.map(({ look, frame }) => {
        // One preset can be on a clip more than once, so the row's key and the removal use the id
        // of the application, not that of the preset.
        const name = presetNameOf(translate, look)
        return (
          <li key={look.id}>
            <strong data-tooltip="">{name}</strong>
            <span>{detailOf(look, frame)}</span>
            <IconButton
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
