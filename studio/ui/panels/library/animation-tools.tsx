import { Save, SlidersHorizontal } from 'lucide'
import { onlyOf } from '@/base/list-entries'
import { useStore } from '@/base/use-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { TimelineItem } from '@/document/records'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { Popover, PopoverContent, PopoverTrigger } from '@/ui/kit/popover'
import { useTranslate } from '@/ui/kit/use-translate'
import { PresetParameters } from '../presets/preset-parameters'
import { captureClipAnimation, requestPresetSave } from '../presets/save-animation-preset-dialog'
import { SlotChooser } from '../presets/slot-chooser'
import { appliedPresets, type ShownSlot, shownSlotOf } from './animation-entries'
import { AppliedPresets } from './applied-presets'
import { useSelectedClips } from './selected-clips'

const SaveIcon = createIcon(Save, 'SaveIcon')
const SettingsIcon = createIcon(SlidersHorizontal, 'SettingsIcon')
const SLOTS: readonly ShownSlot[] = ['in', 'loop', 'out']

interface AnimationToolsProps {
  slot: ShownSlot
  onChooseSlot(slot: ShownSlot): void
}

/** Which animations are shown, what they are applied with, and the way to keep one of a clip. */
export function AnimationTools({ slot, onChooseSlot }: AnimationToolsProps) {
  const translate = useTranslate()
  const clips = useSelectedClips()
  const only = onlyOf(clips)
  // The looks of a clip stand in its keys, too.
  useStore(KeyframesStore, (state) => state.keyframes)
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
            <Button variant="ghost" size="icon-xs" aria-label={settings} data-tooltip={settings}>
              <SettingsIcon />
            </Button>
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
  const canSave = clip !== undefined && others.length === 0 && captureClipAnimation(clip) !== undefined
  const label = translate('presets.saved.saveAnimation')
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
