/*
 * Records a path for a layer by hand: while the film plays, the pointer carries the layer and its
 * place is noted for each frame. A press on the pad starts playback and a drag together. Both the
 * playhead and the pointer call the same recording step, which shares the last known place and a
 * map of samples. At release the samples become keys through the motion sketch assistant; a
 * cancelled drag only puts the earlier preview back.
 */
import { useEffect } from 'react'
import type { Point, Size } from '@/base/geometry'
import { lookUp } from '@/base/known-entries'
import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { useElement } from '@/base/use-element'
import { useStore } from '@/base/use-store'
import { coversFrame } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import type { TimelineItem } from '@/document/records'
import { motionSketch } from '@/editing/keys/assistants'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'
import { CanvasEditingStore } from './canvas-editing-store'
import { startFrameThrottledDrag } from './drag-sessions'
import { gizmoTransformsAt, resolveGizmoLocalTransform } from './gizmo-transforms'
import { clientToCanvasPoint, type OverlayView } from './overlay-mapping'
import { worldPointToLocalValue } from './transform-commit'

interface MotionSketchPadProps {
  itemId: string
  playerSize: Size
  projectSize: Size
}

/** px by which the keys may stray from the hand. */
const TOLERANCE = 2

/** Lies over the picture until a path is recorded: the film plays while the pointer drags the layer. */
export function MotionSketchPad({ itemId, playerSize, projectSize }: MotionSketchPadProps) {
  const overlay = useElement<HTMLDivElement>()
  const item = useStore(ItemsStore, ({ itemById }) => itemById.get(itemId))
  const isGone = item === undefined
  useEffect(() => {
    const { stopEditing } = CanvasEditingStore.getState()
    // A layer removed in the meantime ends the mode, which would otherwise stay on with nothing to
    // draw.
    if (isGone) return stopEditing()
    const leave = (event: KeyboardEvent) => {
      // An Escape that another handler has already used doesn't close the pad.
      if (event.key === 'Escape' && !event.defaultPrevented) stopEditing()
    }
    window.addEventListener('keydown', leave)
    return () => window.removeEventListener('keydown', leave)
  }, [isGone])
  if (!item) return null
  return (
    <div ref={overlay} className="quobrix-canvas-gizmos">
      <button
        type="button"
        className="quobrix-part-ground quobrix-sketch-ground"
        data-gizmo="motion-sketch"
        aria-label={translate('preview.motionSketch.start')}
        onPointerDown={(event) => {
          event.stopPropagation()
          if (event.button !== 0) return
          // Measured at each press, as the overlay may have moved since it was drawn.
          const { left, top } = overlay.current.getBoundingClientRect()
          recordSketch(event.nativeEvent, item, { playerSize, projectSize, origin: { x: left, y: top } })
        }}
      />
      <output className="quobrix-tool-hint">{translate('preview.motionSketch.hint')}</output>
    </div>
  )
}

function recordSketch(press: PointerEvent, item: TimelineItem, view: OverlayView): void {
  // Whether the film was already running is kept, so that only playback started here is paused at
  // the end.
  const { currentFrame, isPlaying, play, pause, setCurrentFrame } = PlaybackStore.getState()
  const isInside = (frame: number) => coversFrame(item, frame)
  if (!isInside(currentFrame)) setCurrentFrame(item.from)
  // Read again: the state taken above is a snapshot and still holds the frame before the jump.
  const first = PlaybackStore.getState().currentFrame
  const start = lookUp(gizmoTransformsAt([item], first), item.id)
  const from = clientToCanvasPoint(press.clientX, press.clientY, view)
  const { setItemPreview, preview } = PreviewOverrideStore.getState()
  const earlier = preview[item.id] ?? null
  // By frame of the clip. Several moves within one frame leave just the last place.
  const drawn = new Map<number, Point>()
  let place: Point = { x: start.x, y: start.y }

  const record = () => {
    const frame = PlaybackStore.getState().currentFrame
    // The film may run past the clip's end while the pointer is still down; such frames give no
    // sample.
    if (!isInside(frame)) return
    // The hand moves the layer in the world, while keys hold local values, so a parent is reckoned
    // with at each frame anew.
    const { x, y } = worldPointToLocalValue({
      item,
      frame,
      worldPoint: place,
      currentValue: resolveGizmoLocalTransform(item, frame),
    })
    drawn.set(frame - item.from, { x, y })
    setItemPreview(item.id, { ...earlier, transform: { ...earlier?.transform, x, y } })
  }
  // Records a resting pointer too: the frame goes on without any move.
  const stopFollowing = PlaybackStore.subscribe((state, previous) => {
    if (state.currentFrame !== previous.currentFrame) record()
  })
  const stop = () => {
    stopFollowing()
    if (!isPlaying) pause()
  }
  const showStored = () => setItemPreview(item.id, earlier)
  // Notes the starting place before the first move, so the path begins where the layer stood.
  record()
  startFrameThrottledDrag(press, view, {
    move(point) {
      // The layer keeps its distance to the pointer: from 100, pressed at 40 and now at 55, it
      // goes to 115.
      place = { x: start.x + point.x - from.x, y: start.y + point.y - from.y }
      record()
    },
    async commit() {
      // Comes first, so that no further frame is recorded while the assistant is awaited.
      stop()
      const samples = Array.from(drawn, ([frame, value]) => ({ frame, value }))
      const result = await motionSketch(item.id, samples, TOLERANCE)
      // The drawn place stays in the preview until the assistant has answered, then gives way to
      // the stored motion.
      showStored()
      // On failure the pad stays open for another try.
      if (result.ok) CanvasEditingStore.getState().stopEditing()
      else if (result.reason === 'separated') notices.error(translate('preview.motionSketch.separated'))
      else notices.info(translate('preview.motionSketch.tooShort'))
    },
    cancel() {
      stop()
      showStored()
    },
  })
  // Starts last, when the recording already follows the playhead and the drag is listening.
  if (!isPlaying) play()
}
