/*
 * Draws one stock result as a button with its picture, ratio, duration and an icon for the state
 * of adding. It keeps no state: the parent passes in which result is being added or was just
 * added, and `onAdd` reports a press.
 */
import { LoaderCircle, Plus } from 'lucide'
import type { StockResult } from '@/creation/generation/stock'
import { formatDurationText } from '@/document/values/timecode'
import { createIcon } from '@/ui/kit/icon'
import { CheckIcon } from '@/ui/kit/icons'
import { useTranslate } from '@/ui/kit/use-translate'
import { aspectRatioLabel } from '@/ui/shell/home/frames'
import type { AddingStatus } from './adding-status'

const AddIcon = createIcon(Plus, 'AddIcon')
const BusyIcon = createIcon(LoaderCircle, 'BusyIcon')

/**
 * `addingId` concerns the whole list: while it is not null every tile is disabled, and only the
 * one with that id shows the spinner.
 */
interface StockResultTileProps extends Pick<AddingStatus, 'addingId' | 'justAddedId'> {
  result: StockResult
  onAdd(): void
}

/** A press puts it onto the timeline. */
export function StockResultTile({ result, addingId, justAddedId, onAdd }: StockResultTileProps) {
  const translate = useTranslate()
  const { id, kind, width, height, thumbnail, duration, label, attribution } = result
  // Both sides must be above zero, or the ratio would be meaningless; 1920 by 0 gets the 4 / 3 box
  // and no label.
  const hasSize = width > 0 && height > 0
  return (
    <button
      type="button"
      className="quobrix-stock-tile"
      style={{ aspectRatio: hasSize ? `${width} / ${height}` : '4 / 3' }}
      aria-label={translate('stockBrowser.addToTimeline', {
        kind: translate(`stockBrowser.kinds.${kind}`),
        id: attribution.sourceId,
      })}
      data-tooltip={`${label} · ${attribution.author}`}
      disabled={addingId !== null}
      onClick={onAdd}
    >
      <img src={thumbnail} alt="" crossOrigin="anonymous" loading="lazy" draggable={false} />
      {hasSize && <span data-at="start">{aspectRatioLabel(width, height)}</span>}
      <span data-at="end">
        {addingId === id ? (
          <BusyIcon size={12} className="quobrix-spinning" />
        ) : justAddedId === id ? (
          <CheckIcon size={12} />
        ) : (
          <AddIcon size={12} />
        )}
      </span>
      {duration !== undefined && <span data-at="bottom">{formatDurationText(duration)}</span>}
    </button>
  )
}
