/*
 * Builds the menu rows for fitting a clip to the canvas and for working on the clicks and scenes
 * of a video. The fitting submenu depends on differsFromCanvas, which compares the aspect of the
 * picture with that of the open canvas. Inside it, the row for faces needs a video and the vision
 * framework, and each motion track of the clip adds a row. The rows for clicks and scenes need a
 * video with media that is neither reversed nor time-remapped.
 */
import { hasVisionFramework } from '@/base/desktop-bridge'
import { getItemIntrinsicSize } from '@/document/core/item-rules'
import type { TimelineItem } from '@/document/records'
import { hasTimeRemapKeys } from '@/editing/clips/time-lanes'
import { openCanvas } from '@/executor/tracking/timeline-shape'
import { DropdownMenuSub, DropdownMenuSubContent, DropdownMenuSubTrigger } from '@/ui/kit/dropdown-menu'
import { useTranslate } from '@/ui/kit/use-translate'
import { MenuRow } from '@/ui/timeline/menu-row'
import { reframeOnCanvas, splitAtSceneChanges, zoomOnClicks } from './footage-actions'

/** Of the aspect: below it nobody sees the difference. */
const SAME_SHAPE = 0.02

/** How footage is fitted to a canvas of another shape, and what brings a screen recording closer. */
export function ReframeRows({ item }: { item: TimelineItem }) {
  const translate = useTranslate()
  // A clip without tracks gets an empty list, so the submenu simply has no rows for them.
  const { id, type, motionTracks = [] } = item
  return (
    <>
      {differsFromCanvas(item) && (
        <DropdownMenuSub>
          <DropdownMenuSubTrigger>{translate('tracking.reframe.title')}</DropdownMenuSubTrigger>
          <DropdownMenuSubContent>
            <MenuRow
              label={translate('tracking.reframe.center')}
              onSelect={() => void reframeOnCanvas(id, { kind: 'center' })}
            />
            {type === 'video' && hasVisionFramework() && (
              <MenuRow
                label={translate('tracking.reframe.faces')}
                onSelect={() => void reframeOnCanvas(id, { kind: 'face' })}
              />
            )}
            {motionTracks.map(({ id: trackId, label }) => (
              <MenuRow
                key={trackId}
                label={translate('tracking.reframe.track', { name: label })}
                onSelect={() => void reframeOnCanvas(id, { kind: 'track', trackId })}
              />
            ))}
          </DropdownMenuSubContent>
        </DropdownMenuSub>
      )}
      {type === 'video' && item.mediaId && !item.isReversed && !hasTimeRemapKeys(id) && (
        <>
          <MenuRow label={translate('tracking.reframe.clicks')} onSelect={() => void zoomOnClicks(id)} />
          <MenuRow
            label={translate('timeline.contextMenu.detectScenesAndSplit')}
            onSelect={() => void splitAtSceneChanges(id)}
          />
        </>
      )}
    </>
  )
}

export function differsFromCanvas(item: TimelineItem): boolean {
  // Only videos and images are asked for a size. Other items, and those whose size is not known,
  // count as fitting, which hides the submenu.
  const size = item.type === 'video' || item.type === 'image' ? getItemIntrinsicSize(item) : null
  if (!size) return false
  const canvas = openCanvas()
  // Multiplied crosswise, this is the aspect of the picture divided by that of the canvas. A
  // picture of 1920 by 1080 on a canvas of 1080 by 1920 gives about 3.16, which differs from 1 by
  // 2.16 and counts as another shape. On 1280 by 720 it gives exactly 1 and does not.
  return Math.abs((size.width * canvas.height) / (size.height * canvas.width) - 1) > SAME_SHAPE
}
