/*
 * Shows a context menu with a single row that closes a gap on a track. The request carries both
 * the place of the menu and the gap; while it is null, choosing the row does nothing.
 */
import type { Point } from '@/base/geometry'
import { ContextMenu } from '@/ui/kit/dropdown-menu'
import { useTranslate } from '@/ui/kit/use-translate'
import { closeGapAt } from '../clips/ripple-edits'
import { MenuRow } from '../menu-row'

export interface GapRequest {
  pointer: Point
  trackId: string
  frame: number
}

/** Offers to close the gap that was clicked. */
export function GapMenu({ request, onDismiss }: { request: GapRequest | null; onDismiss(): void }) {
  const translate = useTranslate()
  return (
    <ContextMenu at={request?.pointer ?? null} onClose={onDismiss}>
      <MenuRow
        label={translate('history.CLOSE_GAP')}
        onSelect={() => request && closeGapAt(request.trackId, request.frame)}
      />
    </ContextMenu>
  )
}
