/*
 * Lays boxes and handles over the preview and turns presses on them into selections and drags. The
 * items and transforms worked out for the current frame feed the boxes, the handles of a single
 * selected layer, the frame round several, and the stage that a drag starts from. A press on a box
 * settles the selection in the shared store first; the drag reads that selection again when it
 * begins. Snap lines that a drag finds come back through state held here.
 */
import { type PointerEvent, useMemo, useRef, useState } from 'react'
import type { Size } from '@/base/geometry'
import { useStore } from '@/base/use-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import type { TimelineItem } from '@/document/records'
import type { SnapLine } from '@/editing/interaction/layer-snapping'
import { shownFrameOf } from '../preview/interaction'
import { CanvasEditingStore } from './canvas-editing-store'
import { startDragAfterThreshold } from './drag-sessions'
import { useGizmoDisplayTransforms } from './gizmo-transforms'
import { GroupFrame } from './group-frame'
import { beginLayerMove, type GizmoStage } from './layer-drags'
import { SelectableItemBox } from './selectable-item-box'
import { SelectedLayer } from './selected-layer'
import { moveBlockOf, useShownItems } from './shown-items'
import { SnapLines } from './snap-lines'
import './canvas-gizmos.css'

interface CanvasSizes {
  /** As the picture is shown. */
  playerSize: Size
  /** Of the composition. */
  projectSize: Size
}

/** A selected layer lies above the others, unless it would cover them all. */
const LARGEST_RAISED_SHARE = 0.9

/** Everything on the picture that can be taken hold of. Lay it over the preview; while the timeline plays it rests. */
export function CanvasGizmos(sizes: CanvasSizes) {
  // Returning null unmounts StandingGizmos, so its subscriptions to the frame and the selection
  // end during playback, and its snap lines start out empty afterwards.
  const isPlaying = useStore(PlaybackStore, (state) => state.isPlaying)
  return isPlaying ? null : <StandingGizmos {...sizes} />
}

function StandingGizmos({ playerSize, projectSize }: CanvasSizes) {
  const overlay = useRef<HTMLDivElement>(null)
  const [snapLines, setSnapLines] = useState<readonly SnapLine[]>([])
  const frame = useStore(PlaybackStore, shownFrameOf)
  const items = useShownItems(frame)
  const transforms = useGizmoDisplayTransforms(items, frame)
  const selectedIds = useStore(SelectionStore, (state) => state.selectedItemIdSet)
  const isEditing = useStore(CanvasEditingStore, ({ editing }) => editing !== null)
  // Keeps the same object until one of the two sizes is a new object; the comparison is by
  // identity, not by width and height.
  const view = useMemo(() => ({ playerSize, projectSize }), [playerSize, projectSize])
  // Drawn from the items shown at this frame. With two layers selected and one of them out of
  // view, the other gets the handles of a single layer.
  const selected = items.filter(({ id }) => selectedIds.has(id))

  // Measures the overlay when a drag starts, since it may have moved on the page since the last
  // render. The ref is set by then, because this is called from pointer handlers of the mounted
  // overlay.
  const openStage = (): GizmoStage => {
    const { left, top } = overlay.current!.getBoundingClientRect()
    const placed = { ...view, origin: { x: left, y: top } }
    return { overlay: overlay.current!, view: placed, frame, items, transforms, showSnapLines: setSnapLines }
  }
  // Compares areas alone, so place and rotation don't count. On a canvas of 1920 by 1080 the limit
  // is 1,866,240: a layer of 1600 by 1080 (1,728,000) is raised, one that fills the canvas is not
  // and leaves smaller layers within reach.
  const covers = (item: TimelineItem) => {
    const { width, height } = transforms.get(item.id)!
    return width * height > projectSize.width * projectSize.height * LARGEST_RAISED_SHARE
  }
  const [only, ...others] = selected
  return (
    <div
      ref={overlay}
      className="quobrix-canvas-gizmos"
      onPointerDown={({ button, target, currentTarget }) => {
        // Presses on the boxes bubble up to here. Without the comparison they would clear the
        // selection that the box has just made.
        if (button === 0 && target === currentTarget) SelectionStore.getState().clearSelection()
      }}
    >
      {!isEditing &&
        items.map((item) => {
          const blockedLabel = moveBlockOf(item)
          const isSelected = selectedIds.has(item.id)
          return (
            <SelectableItemBox
              key={item.id}
              item={item}
              transform={transforms.get(item.id)!}
              view={view}
              isSelected={isSelected}
              isRaised={isSelected && !covers(item)}
              blockedLabel={blockedLabel}
              onPress={(event) => pressLayer(item, event, blockedLabel !== undefined, openStage)}
            />
          )
        })}
      {!isEditing && only && others.length === 0 && (
        <SelectedLayer
          key={only.id}
          item={only}
          transform={transforms.get(only.id)!}
          view={view}
          frame={frame}
          openStage={openStage}
        />
      )}
      {!isEditing && others.length > 0 && (
        <GroupFrame items={selected} transforms={transforms} view={view} openStage={openStage} />
      )}
      <SnapLines snapLines={snapLines} view={view} />
    </div>
  )
}

/** Selects the layer, and moves the selection once the pointer is on its way. */
function pressLayer(
  item: TimelineItem,
  { nativeEvent: press }: PointerEvent<HTMLElement>,
  isBlocked: boolean,
  openStage: () => GizmoStage,
): void {
  const { selectedItemIds, selectItems } = SelectionStore.getState()
  const wasSelected = selectedItemIds.includes(item.id)
  const isAdding = press.shiftKey || press.ctrlKey || press.metaKey
  // With a modifier held the press only adds the layer or takes it out; no drag follows.
  if (isAdding) {
    selectItems(wasSelected ? selectedItemIds.filter((id) => id !== item.id) : [...selectedItemIds, item.id])
    return
  }
  // A layer that is already selected keeps the others selected with it, so that the whole group
  // can be dragged. Only a press that ends as a click narrows the selection to this layer.
  if (!wasSelected) selectItems([item.id])
  if (isBlocked) return
  // The stage is opened once the threshold is passed, so a mere click never measures the overlay.
  startDragAfterThreshold(press, () => moveSelection(item, press, openStage()), {
    onClick: () => selectItems([item.id]),
  })
}

/** The layer under the pointer leads. */
function moveSelection(item: TimelineItem, press: globalThis.PointerEvent, stage: GizmoStage): void {
  const { selectedItemIdSet } = SelectionStore.getState()
  // Read from the store again, as the press may have changed the selection. Selected layers that
  // aren't shown at this frame, and those whose move is blocked, stay where they are.
  const others = stage.items.filter(({ id }) => id !== item.id && selectedItemIdSet.has(id))
  beginLayerMove(press, [item, ...others.filter((other) => moveBlockOf(other) === undefined)], stage)
}
