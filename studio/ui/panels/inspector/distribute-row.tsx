/*
 * Offers two buttons that even out the gaps between the selected layers, across or down. Only
 * boxed items count towards showing the row, and a press passes on those that `moveBlockOf` does
 * not hold back, with the axis and the current frame.
 */
import { AlignHorizontalSpaceBetween, AlignVerticalSpaceBetween } from 'lucide'
import { PlaybackStore } from '@/document/core/playback-store'
import type { TimelineItem } from '@/document/records'
import { FEWEST_DISTRIBUTED } from '@/ui/canvas/distribute-evenly'
import { distributeLayers } from '@/ui/canvas/layer-drags'
import { isBoxed, moveBlockOf } from '@/ui/canvas/shown-items'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { PropertyRow } from './property-rows'

const AcrossIcon = createIcon(AlignHorizontalSpaceBetween, 'DistributeAcrossIcon')
const DownIcon = createIcon(AlignVerticalSpaceBetween, 'DistributeDownIcon')

/** Several layers with equal gaps between them. */
export function DistributeRow({ items }: { items: readonly TimelineItem[] }) {
  const translate = useTranslate()
  const boxes = items.filter(isBoxed)
  // The count is of boxed layers, whether or not one of them is blocked from moving.
  if (boxes.length < FEWEST_DISTRIBUTED) return null
  // The frame is read at the press instead of subscribed to, so playback does not redraw the row
  // and the layers are spaced for the frame showing at that moment.
  const distribute = (axis: 'x' | 'y') =>
    distributeLayers(
      boxes.filter((item) => !moveBlockOf(item)),
      axis,
      PlaybackStore.getState().currentFrame,
    )
  // `as const` keeps `axis` as the literals `x` and `y`, which `distribute` requires.
  const buttons = [
    {
      axis: 'x',
      name: translate('editor.inspector.distributeAcross'),
      icon: AcrossIcon,
    },
    {
      axis: 'y',
      name: translate('editor.inspector.distributeDown'),
      icon: DownIcon,
    },
  ] as const
  return (
    <PropertyRow label={translate('editor.inspector.distribute')}>
      {buttons.map(({ axis, name, icon: Icon }) => (
        <Button
          key={axis}
          variant="secondary"
          size="icon-xs"
          aria-label={name}
          data-tooltip={name}
          onClick={() => distribute(axis)}
        >
          <Icon />
        </Button>
      ))}
    </PropertyRow>
  )
}
