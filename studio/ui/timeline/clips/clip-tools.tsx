import { useStore } from '@/base/use-store'
import { SelectionStore } from '@/document/core/selection-store'
import type { TimelineItem } from '@/document/records'
import { FadeHandles } from './clip-fades'
import { clipNeighbours } from './clip-neighbours'
import { startPushDrag } from './push-drag'
import { VolumeLine } from './volume-line'

interface ClipToolsProps {
  item: TimelineItem
  fps: number
  isCompactWidth: boolean
  isVolumeDragged: boolean
}

/** What can be held on the clip under the pointer, besides its edges. */
export function ClipTools({ item, fps, isCompactWidth, isVolumeDragged }: ClipToolsProps) {
  const activeTool = useStore(SelectionStore, (state) => state.activeTool)
  if (activeTool === 'razor') return <span className="quobrix-razor-line" />
  if (activeTool === 'trim-edit' && clipNeighbours(item).hasGapBefore) {
    return (
      <span
        className="quobrix-clip-push cursor-track-push"
        onPointerDown={(event) => startPushDrag(event, item)}
      />
    )
  }
  if (activeTool !== 'select' || isCompactWidth) return null
  return (
    <div className="quobrix-clip-tools">
      {item.type === 'audio' && <VolumeLine item={item} isEditing={isVolumeDragged} />}
      <FadeHandles item={item} fps={fps} />
    </div>
  )
}
