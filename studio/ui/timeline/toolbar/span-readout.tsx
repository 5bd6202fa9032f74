/*
 * Shows two spans of time on the timeline, both read live from the document's stores: the in and
 * out points as a button, and the reach of the selected clips as plain output. Each renders
 * nothing when it has nothing to tell, and each turns frames into text with the `fps` it is given.
 */
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { clearInOutPoints } from '@/document/core/marker-commands'
import { MarkersStore } from '@/document/core/markers-store'
import { SelectionStore } from '@/document/core/selection-store'
import { timecodeText } from '@/document/values/timecode'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'

interface ReadoutProps {
  fps: number
  totalFrames: number
}

/** The time between the in and out points; a press clears them. */
export function SpanReadout({ fps, totalFrames }: ReadoutProps) {
  const translate = useTranslate()
  const { inPoint, outPoint } = useStore(MarkersStore, (state) => state)
  // Frame 0 is a valid point, so the test is against null.
  if (inPoint === null && outPoint === null) return null
  // With 300 frames and only an in point at 120, the text runs from 120 to 300.
  const [start, end] = [inPoint ?? 0, outPoint ?? totalFrames]
  return (
    <Button
      variant="ghost"
      size="xs"
      className="quobrix-timeline-readout"
      data-tooltip={translate('timeline.header.clearInOutPoints')}
      onClick={clearInOutPoints}
    >
      {`[ ${timecodeText(start, fps)} – ${timecodeText(end, fps)} ]`}
    </Button>
  )
}

/** How long the selected clips last together; linked ones count as one. */
export function SelectionReadout({ fps, totalFrames }: ReadoutProps) {
  const translate = useTranslate()
  const selectedIds = useStore(SelectionStore, (state) => state.selectedItemIds)
  const itemById = useStore(ItemsStore, (state) => state.itemById)
  // An id without an item in the store becomes an empty array and drops out.
  const items = selectedIds.flatMap((id) => itemById.get(id) ?? [])
  // Two clips of one linked group and a loose one give 2.
  const { size } = new Set(items.map(({ linkedGroupId, id }) => linkedGroupId ?? id))
  if (size < 2) return null
  const start = items.reduce((first, item) => Math.min(first, item.from), totalFrames)
  // Gaps count too: clips at 0–30 and 90–120 give 120 frames, not 60.
  const end = items.reduce((last, item) => Math.max(last, item.from + item.durationInFrames), 0)
  const count = translate('editor.propertiesSidebar.clipsSelected', { count: size })
  return (
    <output className="quobrix-timeline-readout">{`${count} · ${timecodeText(end - start, fps)}`}</output>
  )
}
