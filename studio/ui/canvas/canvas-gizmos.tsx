/*
 * Lays handles over the preview and decides which of them stand at the moment. While the timeline
 * rests, the frame on show picks the items: those with a box can be pressed, and what is selected
 * adds a frame, a motion path or scene handles. An open edit puts the handles of the edited layer,
 * or the pen, in their place. A press becomes a drag through a stage measured at that moment, and
 * the drag hands its snap lines back as state to be drawn here. Selection, playback and the open
 * edit are read from shared stores.
 */
import { Fragment, type SyntheticEvent, useEffect, useMemo, useState } from 'react'
import type { Point, Size } from '@/base/geometry'
import { lookUp } from '@/base/known-entries'
import { useElement } from '@/base/use-element'
import { useStore } from '@/base/use-store'
import { isIn3D } from '@/document/core/item-rules'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import type { SnapLine } from '@/editing/interaction/layer-snapping'
import { shownFrameOf } from '@/render/preview/interaction'
import { SlipPreview, TrimPairPreview } from '@/render/preview/trim-preview'
import { CanvasEditingStore } from './canvas-editing-store'
import { CaptionHandles } from './caption-handles'
import { hasPlacedLines } from './caption-targets'
import { EffectShapeGizmos } from './effect-shape-gizmo'
import { useGizmoScene } from './gizmo-scene'
import { useGizmoDisplayTransforms } from './gizmo-transforms'
import { GroupFrame } from './group-frame'
import { beginLayerMove, type GizmoStage, nudgeLayers } from './layer-drags'
import { pressLayer } from './layer-press'
import { MotionPathHandles } from './motion-path-handles'
import { MotionSketchPad } from './motion-sketch'
import { OpenedLayer, openedLayerIdOf, openLayer } from './opened-layer'
import { type OverlayView, overlayViewScale } from './overlay-mapping'
import { PenTool } from './pen-tool'
import { SceneGizmos } from './scene-gizmos'
import { pressScene } from './scene-press'
import { SceneToolbar } from './scene-toolbar'
import { SelectableItemBox } from './selectable-item-box'
import { SelectedLayer } from './selected-layer'
import { isBoxed, moveBlockOf, useItemsAt } from './shown-items'
import './canvas-gizmos.css'

interface CanvasSizes {
  /** As the picture is shown. */
  playerSize: Size
  /** Of the composition. */
  projectSize: Size
}

type Selection = Pick<ReturnType<typeof SelectionStore.getState>, 'selectedItemIdSet'>

/** A selected layer lies above the others, unless it would cover them all. */
const LARGEST_RAISED_SHARE = 0.9

/** Everything on the picture that can be taken hold of. Lay it over the preview; while the timeline plays it rests. */
export function CanvasGizmos(sizes: CanvasSizes) {
  const isPlaying = useStore(PlaybackStore, (state) => state.isPlaying)
  const fps = useStore(useTimelineStore, (state) => state.fps)
  const editing = useStore(CanvasEditingStore, (state) => state.editing)
  // The id of the layer whose motion is being sketched. While it is set the sketch pad replaces
  // the standing handles, and unlike them it stays when the timeline plays.
  const sketched = editing?.kind === 'motionSketch' ? editing.itemId : null
  // Subscribed here and not in StandingGizmos, which is unmounted during playback: a change of
  // selection must end the edit then too.
  useEffect(() => SelectionStore.subscribe(stopEditingDeselected), [])
  return (
    <>
      {!isPlaying && sketched === null && <StandingGizmos {...sizes} />}
      {sketched !== null && <MotionSketchPad key={sketched} itemId={sketched} {...sizes} />}
      <TrimPairPreview fps={fps} />
      <SlipPreview fps={fps} />
    </>
  )
}

/** Whoever turns to another layer is done with the one that was open. */
function stopEditingDeselected(now: Selection, before: Selection): void {
  const { editing, stopEditing } = CanvasEditingStore.getState()
  // An edit without an itemId belongs to no layer, so no change of selection ends it.
  if (!editing || !('itemId' in editing)) return
  const { itemId } = editing
  // The layer has to have been selected before. An edit of a layer that was not selected survives
  // changes among the others.
  if (before.selectedItemIdSet.has(itemId) && !now.selectedItemIdSet.has(itemId)) stopEditing()
}

function StandingGizmos({ playerSize, projectSize }: CanvasSizes) {
  const overlay = useElement<HTMLDivElement>()
  const [snapLines, setSnapLines] = useState<readonly SnapLine[]>([])
  const frame = useStore(PlaybackStore, shownFrameOf)
  const shown = useItemsAt(frame)
  // The lists are memoized because the transforms and the caption handles are worked out from
  // them; a new array on each render would make them do it again.
  const items = useMemo(() => shown.filter(isBoxed), [shown])
  const captions = useMemo(() => shown.filter(hasPlacedLines), [shown])
  const transforms = useGizmoDisplayTransforms(items, frame)
  const selectedIds = useStore(SelectionStore, (state) => state.selectedItemIdSet)
  const editing = useStore(CanvasEditingStore, (state) => state.editing)
  const gizmoScene = useGizmoScene(frame)
  const view = useMemo(() => ({ playerSize, projectSize }), [playerSize, projectSize])
  const selected = items.filter(({ id }) => selectedIds.has(id))

  // Measures the overlay when a drag or press needs it, not while rendering, since scrolling or a
  // new layout moves the origin without a render. The plain view has no origin and serves for
  // drawing; pointer positions need the one made here.
  const openStage = (): GizmoStage => {
    const { left, top } = overlay.current.getBoundingClientRect()
    const placed = { ...view, origin: { x: left, y: top } }
    return { overlay: overlay.current, view: placed, frame, items, transforms, showSnapLines: setSnapLines }
  }
  // A subtitle file's box covers most of the picture, whatever it says.
  const isFoundByPointer = ({ type, id }: TimelineItem) => type !== 'subtitle' || selectedIds.has(id)
  // Compares areas, not edges. On a canvas of 1920 by 1080 the limit is 1,866,240 square px: a
  // selected layer of 1600 by 900 (1,440,000) is raised, one that fills the canvas (2,073,600) is
  // not and leaves the layers above it within reach.
  const covers = (item: TimelineItem) => {
    const { width, height } = lookUp(transforms, item.id)
    return width * height > projectSize.width * projectSize.height * LARGEST_RAISED_SHARE
  }
  // With nothing selected, only is undefined and others is empty, so neither the single frame nor
  // the group frame appears.
  const [only, ...others] = selected
  // The sound of a film is selected with it.
  const selectedLayers = shown.filter(({ id, type }) => type !== 'audio' && selectedIds.has(id))
  // Looked for among the shown items and not in selected, which holds just those with a box. With
  // several layers selected this is the first in 3D; its path and effect handles then stay away,
  // but a double click still opens it.
  const selectedIn3D = selectedLayers.find(isIn3D)
  const openedId = openedLayerIdOf(editing)
  // Searched among the items of this frame. When the playhead leaves the edited layer this becomes
  // undefined and the usual handles return, though the store still holds the edit.
  const editedItem = openedId === null ? undefined : shown.find(({ id }) => id === openedId)
  const isEditing = editing?.kind === 'pen' || editedItem !== undefined
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: layers have handles of their own for the keys
    <div
      ref={overlay}
      className="quobrix-canvas-gizmos"
      onPointerDownCapture={(event) => {
        // Runs in the capture phase, before the boxes see the press, so that a scene object can
        // take it although a flat box lies over it. Handles and buttons are let through by
        // isPicture.
        if (event.button !== 0 || !gizmoScene || isEditing || !isPicture(event)) return
        // A press that hits nothing in the scene goes on to the boxes; one that was taken must be
        // stopped below, or a box would begin a second drag.
        if (!pressScene(event.nativeEvent, gizmoScene, openStage().view)) return
        event.preventDefault()
        event.stopPropagation()
      }}
      onPointerDown={({ button, target, currentTarget }) => {
        // Presses on boxes and handles bubble up to here as well, so the target is compared: just
        // the bare overlay clears the selection.
        if (button === 0 && target === currentTarget) SelectionStore.getState().clearSelection()
      }}
      onDoubleClick={() => selectedIn3D && openLayer(selectedIn3D)}
    >
      {!isEditing &&
        items.filter(isFoundByPointer).map((item) => {
          // A layer with a reason not to move keeps its box and can be pressed, but gets neither a
          // drag nor the arrow keys.
          const blockedLabel = moveBlockOf(item)
          const isSelected = selectedIds.has(item.id)
          return (
            <SelectableItemBox
              key={item.id}
              item={item}
              transform={lookUp(transforms, item.id)}
              view={view}
              isSelected={isSelected}
              isRaised={isSelected && !covers(item)}
              blockedLabel={blockedLabel}
              onPress={({ nativeEvent: press }) =>
                pressLayer(
                  item.id,
                  press,
                  blockedLabel ? undefined : () => moveSelection(item, press, openStage()),
                )
              }
              onDoubleClick={() => openLayer(item)}
              {...(!blockedLabel && {
                // The arrow keys move the whole selection, not just the box that has the focus,
                // and leave out its blocked layers.
                onNudge: (way: Point) =>
                  nudgeLayers(
                    selected.filter((other) => !moveBlockOf(other)),
                    way,
                    frame,
                  ),
              })}
            />
          )
        })}
      {!isEditing && only && others.length === 0 && (
        <Fragment key={only.id}>
          <SelectedLayer
            item={only}
            transform={lookUp(transforms, only.id)}
            view={view}
            frame={frame}
            openStage={openStage}
          />
          <MotionPathHandles item={only} view={view} openStage={openStage} />
          <EffectShapeGizmos item={only} frame={frame} view={view} openView={() => openStage().view} />
        </Fragment>
      )}
      {!isEditing && others.length > 0 && (
        <GroupFrame items={selected} transforms={transforms} view={view} openStage={openStage} />
      )}
      {!isEditing && gizmoScene && (
        <>
          {selectedIn3D && selectedLayers.length === 1 && (
            <Fragment key={selectedIn3D.id}>
              <MotionPathHandles
                item={selectedIn3D}
                gizmoScene={gizmoScene}
                view={view}
                openStage={openStage}
              />
              <EffectShapeGizmos
                item={selectedIn3D}
                gizmoScene={gizmoScene}
                frame={frame}
                view={view}
                openView={() => openStage().view}
              />
            </Fragment>
          )}
          <SceneGizmos gizmoScene={gizmoScene} items={shown} view={view} openView={() => openStage().view} />
          <SceneToolbar gizmoScene={gizmoScene} items={shown} view={view} />
        </>
      )}
      {!isEditing && captions.length > 0 && (
        <CaptionHandles items={captions} frame={frame} view={view} openStage={openStage} />
      )}
      {editing && editedItem && (
        <OpenedLayer
          key={editedItem.id}
          editing={editing}
          item={editedItem}
          gizmoScene={gizmoScene}
          frame={frame}
          view={view}
          openStage={openStage}
        />
      )}
      {editing?.kind === 'pen' && <PenTool view={view} openView={() => openStage().view} />}
      <SnapLines snapLines={snapLines} view={view} />
    </div>
  )
}

/** Neither a handle nor a button lies under the pointer. */
function isPicture({ target, currentTarget }: SyntheticEvent<HTMLElement>): boolean {
  // Caption boxes carry the same class, so a scene object can take a press from them too.
  return target === currentTarget || (target as Element).classList.contains('quobrix-item-box')
}

/** The layer under the pointer leads. */
function moveSelection(item: TimelineItem, press: PointerEvent, stage: GizmoStage): void {
  // Read from the store at the time of the call, since the press itself may have changed the
  // selection after the last render.
  const { selectedItemIdSet } = SelectionStore.getState()
  // Stage items are those on screen with a box; selected layers elsewhere on the timeline do not
  // move along.
  const others = stage.items.filter(({ id }) => id !== item.id && selectedItemIdSet.has(id))
  // The pressed item goes first and is not checked here: the caller offers no move for a blocked
  // one.
  beginLayerMove(press, [item, ...others.filter((other) => moveBlockOf(other) === undefined)], stage)
}

/** The lines that hold a dragged layer. */
function SnapLines({ snapLines, view }: { snapLines: readonly SnapLine[]; view: OverlayView }) {
  // Positions are px of the canvas and are scaled to the overlay: at a scale of 0.5 a line at 960
  // is drawn at 480. The type serves as key, so the list may hold one line of each direction at
  // most.
  const scale = overlayViewScale(view)
  return snapLines.map(({ type, position, label }) => (
    <div
      key={type}
      className="quobrix-snap-line"
      data-direction={type}
      style={{ [type === 'vertical' ? 'left' : 'top']: position * scale }}
    >
      <span>{label}</span>
    </div>
  ))
}
