/*
 * Offers the things a message can be about: a box drawn on the picture, the marked span of the
 * timeline, or the current selection. The span and the selection are pinned at once through
 * `pointAt`. The box only starts an editing mode here, and is pinned later by the overlay that
 * answers to that mode.
 */
import { AtSign } from 'lucide'
import { useStore } from '@/base/use-store'
import { selectedTarget } from '@/conversation/targets/message-targets'
import { isSameTarget, PointedTargetStore } from '@/conversation/targets/pointed-targets'
import { MarkersStore } from '@/document/core/markers-store'
import { activeTimelineEnd } from '@/document/core/open-timeline'
import { PlaybackStore } from '@/document/core/playback-store'
import { CanvasEditingStore } from '@/ui/canvas/canvas-editing-store'
import { IconButton } from '@/ui/kit/button'
import { ButtonMenu, DropdownMenuItem } from '@/ui/kit/dropdown-menu'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { pointAt } from './point-at'

const PointIcon = createIcon(AtSign, 'PointIcon')

/** What the message can be about beside the selection, which goes with it by itself. */
export function PointMenu() {
  const translate = useTranslate()
  const { inPoint, outPoint } = useStore(MarkersStore, (state) => state)
  const pointAtSpan = () => {
    // A missing mark falls back to that end of the timeline: an in point of 30 alone gives 30 to
    // the timeline's end, an out point of 90 alone gives 0 to 90. With neither mark the row is
    // disabled.
    const endFrame = outPoint ?? activeTimelineEnd()
    pointAt({ kind: 'span', startFrame: inPoint ?? 0, endFrame })
  }
  const drawBox = () => {
    // `PointedBoxPicker` reads the current frame only when the box is picked, so playback must
    // stop first or the box could land on a later frame.
    PlaybackStore.getState().pause()
    CanvasEditingStore.getState().startEditing({ kind: 'pointedBox' })
  }
  return (
    <ButtonMenu
      button={<IconButton icon={PointIcon} label={translate('agentPanel.pointAt.title')} />}
      side="top"
      align="start"
    >
      <DropdownMenuItem onSelect={drawBox}>{translate('agentPanel.pointAt.box')}</DropdownMenuItem>
      <DropdownMenuItem disabled={inPoint === null && outPoint === null} onSelect={pointAtSpan}>
        {translate('agentPanel.pointAt.span')}
      </DropdownMenuItem>
      <KeepSelectionRow />
    </ButtonMenu>
  )
}

/** The next selection then comes on top of it. */
function KeepSelectionRow() {
  const translate = useTranslate()
  const selection = selectedTarget()
  // Compares with `isSameTarget` and not by identity, so a selection that is already pinned
  // disables the row.
  const isPinned = PointedTargetStore.getState().targets.some((target) => isSameTarget(target, selection))
  return (
    <DropdownMenuItem disabled={!selection || isPinned} onSelect={() => selection && pointAt(selection)}>
      {translate('agentPanel.pointAt.selection')}
    </DropdownMenuItem>
  )
}
