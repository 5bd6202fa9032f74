/*
 * Lays a button over each named part of a graphic and lets it be moved, scaled, turned or reworded
 * on the canvas. The boxes come from a cache filled by the drawn scene, and the mapping carries
 * them from px of the scene to the canvas and pointer positions back. While a drag runs, its
 * result lives in the preview override only; on release it is merged into the stored parts. Which
 * part is chosen is kept in the editing store, whereas typing is state of this component.
 */
import type { GraphicPartOverride } from '@quobrix/agent-core/graphics/parts'
import { useEffect, useState, useSyncExternalStore } from 'react'
import type { Point } from '@/base/geometry'
import { translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { updateItem } from '@/document/core/item-commands'
import { MarkersStore } from '@/document/core/markers-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import type { GraphicItem, ItemTransform } from '@/document/records'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { graphicFrameAt } from '@/render/layers/graphic-time'
import { partBoxCache } from '@/render/layers/part-box-cache'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'
import type { PartBox } from '@/render/records'
import { CanvasEditingStore } from './canvas-editing-store'
import { boxStyle } from './gizmo-box'
import { useGizmoWorldTransform } from './gizmo-transforms'
import { type GraphicMapping, graphicSceneMapping } from './graphic-mapping'
import { graphicPartDrag, type PartDragMode } from './graphic-part-drag'
import { type FrameHandle, LayerFrame } from './layer-frame'
import { takeNudge } from './layer-press'
import { clientToCanvasPoint, type OverlayView, overlayBoxRect } from './overlay-mapping'
import { startPropertyDrag } from './property-drag'

interface GraphicPartEditorProps {
  item: GraphicItem
  partId: string | null
  /** Of the timeline. */
  frame: number
  view: OverlayView
  openView(): OverlayView
}

/** The named parts of one graphic: a click picks one, a double click opens its words. */
export function GraphicPartEditor({ item, partId, frame, view, openView }: GraphicPartEditorProps) {
  const { transform } = useGizmoWorldTransform(item, frame)
  const tried = useStore(PreviewOverrideStore, ({ preview }) => preview[item.id]?.properties)
  const [isTyping, setTyping] = useState(false)
  const boxes = usePartBoxes(item, frame)
  const mapping = graphicSceneMapping(item, transform, view)
  // The preview wins over the stored parts, so boxes follow a running drag. Whatever is written
  // starts from item.parts instead, which the preview doesn't touch.
  const { parts = {} } = { ...item, ...tried } as GraphicItem
  const pick = (id: string | null) => {
    const { startEditing, stopEditing } = CanvasEditingStore.getState()
    // Ends typing first, so a newly picked part doesn't open with the words field of the last one.
    setTyping(false)
    if (id === null) stopEditing()
    else startEditing({ kind: 'graphicPart', itemId: item.id, partId: id })
  }
  const change = (id: string, override: GraphicPartOverride) => {
    // Merges field by field: a part stored as { x: 10, y: -5 } that is turned keeps its place and
    // gains a rotation. Other parts are carried over as they are.
    const next = { ...item.parts, [id]: { ...item.parts?.[id], ...override } }
    // Equal parts are not written, so a change that comes to nothing makes no update.
    if (JSON.stringify(next) !== JSON.stringify(item.parts)) updateItem(item.id, { parts: next })
  }
  const drag = (press: PointerEvent, box: PartBox, mode: PartDragMode) => {
    const stageView = openView()
    const from = mapping.toScene(clientToCanvasPoint(press.clientX, press.clientY, stageView))
    // Fixed at the press along with the starting point; each move is worked out anew from these
    // two, and the last override is what commit stores.
    const start = item.parts?.[box.id] ?? {}
    let override: GraphicPartOverride = {}
    startPropertyDrag(press, stageView, item.id, {
      move(point, { shiftKey }) {
        override = graphicPartDrag(mode, box, start, from, mapping.toScene(point), shiftKey)
        // Gives the whole record of parts, since the preview replaces that property as one; with
        // this part alone the others would lose their overrides while dragging.
        return { parts: { ...item.parts, [box.id]: { ...start, ...override } } }
      },
      commit: () => change(box.id, override),
    })
  }
  // The smallest part under the pointer is the one that is meant.
  const shown = boxes
    .filter(({ id, width, height }) => width > 0 && height > 0 && !parts[id]?.hidden)
    .sort((a, b) => b.width * b.height - a.width * a.height)
  // Sought among the shown boxes, so a part that is hidden or without size at this frame gets
  // neither handles nor a words field, even while it is still the chosen one.
  const selected = shown.find(({ id }) => id === partId)
  // Covers the track and the chosen part. A press on a box asks for that box's own lock too, as it
  // may not be the chosen one yet.
  const isLocked = isTrackLocked(item.trackId) || (partId !== null && parts[partId]?.locked === true)
  const placeOf = (box: PartBox) => partTransform(box, parts[box.id], mapping, transform, view)
  return (
    <>
      <button
        type="button"
        className="quobrix-part-ground"
        aria-label={translate('preview.graphicParts.leave')}
        tabIndex={-1}
        onPointerDown={(event) => {
          event.stopPropagation()
          pick(null)
        }}
      />
      {shown.map((box) => (
        <button
          key={box.id}
          type="button"
          className="quobrix-item-box quobrix-part-box"
          data-part={box.id}
          data-selected={box.id === partId || undefined}
          aria-label={box.text ?? box.id}
          style={boxStyle(placeOf(box), view)}
          onPointerDown={(event) => {
            if (event.button !== 0) return
            event.preventDefault()
            event.stopPropagation()
            // Focus is set by hand so that the arrow keys and Escape reach this button; the page
            // must not scroll to it.
            event.currentTarget.focus({ preventScroll: true })
            // Picking the same part again would close its words field and restart the editing.
            if (box.id !== partId) pick(box.id)
            if (!isLocked && !parts[box.id]?.locked) drag(event.nativeEvent, box, 'move')
          }}
          onDoubleClick={(event) => {
            event.stopPropagation()
            // Empty words still count as words; only a part that has no text at all can't be typed
            // into.
            setTyping(box.text !== undefined && !isLocked)
          }}
          onKeyDown={(event) => {
            const way = isLocked ? null : takeNudge(event)
            const { x = 0, y = 0 } = item.parts?.[box.id] ?? {}
            // The step counts in px of the scene, so in a scene shown four times as large a nudge
            // of 1 moves the part by 4 px of the canvas.
            if (way) change(box.id, { x: x + way.x, y: y + way.y })
            if (event.key !== 'Escape') return
            event.stopPropagation()
            pick(null)
          }}
        />
      ))}
      {selected && !isTyping && (
        <LayerFrame
          itemId={item.id}
          name="graphic-part-gizmo"
          transform={placeOf(selected)}
          view={view}
          isLocked={isLocked}
          sides={[]}
          cropRect={null}
          onHandlePress={(handle: FrameHandle, { nativeEvent }) =>
            drag(nativeEvent, selected, handle === 'rotate' ? 'rotate' : 'scale')
          }
        />
      )}
      {selected && isTyping && (
        <GraphicPartWordsField
          transform={placeOf(selected)}
          view={view}
          words={selected.text ?? ''}
          onDone={(words) => {
            setTyping(false)
            // Escape ends here as well, with the old words back in the field, and so stores
            // nothing.
            if (words !== selected.text) change(selected.id, { text: words })
          }}
        />
      )}
    </>
  )
}

interface GraphicPartWordsFieldProps {
  transform: ItemTransform
  view: OverlayView
  words: string
  onDone(words: string): void
}

/** The words of a part, typed where they stand. Enter and a click elsewhere keep them, Escape takes them back. */
function GraphicPartWordsField({ transform, view, words, onDone }: GraphicPartWordsFieldProps) {
  // The type is 0.6 of the shown height, kept between 11 and 48 px: a box 40 px high gives 24 px.
  const { height } = overlayBoxRect(transform, view)
  return (
    <input
      className="quobrix-part-words"
      dir="auto"
      // biome-ignore lint/a11y/noAutofocus: it opens to be typed into
      autoFocus
      defaultValue={words}
      maxLength={2000}
      aria-label={translate('preview.graphicParts.typeWords')}
      style={{ ...boxStyle(transform, view), fontSize: Math.min(48, Math.max(11, 0.6 * height)) }}
      onPointerDown={(event) => event.stopPropagation()}
      onDoubleClick={(event) => event.stopPropagation()}
      onKeyDown={(event) => {
        event.stopPropagation()
        const field = event.currentTarget
        if (event.key === 'Escape') field.value = words
        // Both keys leave through the blur, so onDone is called from one place, the same as for a
        // click elsewhere.
        if (event.key === 'Escape' || event.key === 'Enter') field.blur()
      }}
      onBlur={({ currentTarget }) => onDone(currentTarget.value)}
    />
  )
}

/** The boxes that the scene told last for this frame; asking for them has it drawn again. */
function usePartBoxes(item: GraphicItem, frame: number): readonly PartBox[] {
  const markers = useStore(MarkersStore, (state) => state.markers)
  const { revision } = item.scene
  // The cache is asked by the frame of the scene, not of the timeline. The markers are subscribed
  // to above because they take part in this conversion.
  const sceneFrame = String(graphicFrameAt(item, frame, openTimelineCanvas().fps, markers))
  const boxes = useSyncExternalStore(partBoxCache.subscribe, () =>
    partBoxCache.get(item.id, revision, sceneFrame),
  )
  useEffect(() => {
    const { setPropertiesPreviewNew, clearPreviewForItems } = PreviewOverrideStore.getState()
    // The entry is empty and so changes no property. It is made once per item, and the cleanup
    // removes the item's preview when the editor closes or turns to another item.
    setPropertiesPreviewNew({ [item.id]: {} })
    return () => clearPreviewForItems([item.id])
  }, [item.id])
  return boxes ?? NO_BOXES
}

const NO_BOXES: readonly PartBox[] = []

/** A part's box on the canvas, with what was changed by hand. */
function partTransform(
  { x, y, width, height }: PartBox,
  override: GraphicPartOverride | undefined,
  { toCanvas, scale }: GraphicMapping,
  layer: ItemTransform,
  { projectSize }: OverlayView,
): ItemTransform {
  const { x: right = 0, y: down = 0, scale: own = 1, rotation = 0 } = override ?? {}
  const centre: Point = toCanvas({ x: x + width / 2 + right, y: y + height / 2 + down })
  // A flip on one axis reverses the sense of turning; flips on both amount to a half turn and
  // don't. The second condition is for a missing flag beside a false one, which differ though
  // neither flips. In a mirrored layer at 30°, a part turned by 20° shows at 10°.
  const isMirrored =
    layer.flipHorizontal !== layer.flipVertical && (layer.flipHorizontal || layer.flipVertical)
  // A transform counts from the middle of the canvas, toCanvas from its top left corner: on 640 ×
  // 360, a centre at (240, 100) becomes (-80, -80).
  return {
    x: centre.x - projectSize.width / 2,
    y: centre.y - projectSize.height / 2,
    width: width * scale * own,
    height: height * scale * own,
    rotation: layer.rotation + (isMirrored ? -rotation : rotation),
    opacity: 1,
  }
}
