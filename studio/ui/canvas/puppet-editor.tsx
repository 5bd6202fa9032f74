/*
 * Shows the pins of a layer and the wires of its bent mesh, and lets the pointer and keys change
 * them. A render finds the pin places at the frame, poses the mesh by them and maps both to the
 * screen. A press on the ground goes the other way, from the screen through the pose back to the
 * layer at rest, where pins are stored as fractions of its size. A pin drag shows through the
 * preview store until it ends.
 */
import { useMemo } from 'react'
import { posePuppetMesh, puppetPinPlaces, puppetRigFor, unposePoint } from '@/animation/puppet/puppet-mesh'
import { meshEdges } from '@/animation/puppet/rigid-systems'
import type { Point } from '@/base/geometry'
import { newId } from '@/base/ids'
import { translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { runHistoryCommand } from '@/document/core/history'
import { updateItem } from '@/document/core/item-commands'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { Puppet, TimelineItem } from '@/document/records'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { removeKeyframesForProperty } from '@/editing/keys/keyframe-commands'
import { beginPuppetPinDrag, movePuppetPin } from '@/editing/structure/puppet-pins'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'
import { previewPuppetPin } from '@/render/preview/puppet-pin-preview'
import { CanvasEditingStore } from './canvas-editing-store'
import { CanvasKnob } from './canvas-knob'
import { startFrameThrottledDrag } from './drag-sessions'
import { useGizmoWorldTransform } from './gizmo-transforms'
import { layerBoxMapping } from './layer-mapping'
import { clientToCanvasPoint, type OverlayView, overlayViewScale } from './overlay-mapping'

interface PuppetEditorProps {
  item: TimelineItem & { puppet?: Puppet }
  /** Of the timeline. */
  frame: number
  view: OverlayView
  /**
   * Asked anew at a press, whereas view is the one that the last render drew with.
   */
  openView(): OverlayView
}

/**
 * One shared object, so that a layer without pins hands the rig memo the same value at each
 * render.
 */
const NO_PUPPET: Puppet = { pins: [] }

/** The pins that bend a layer: a click sets one, a drag moves it at the playhead, Delete takes it away. */
export function PuppetEditor({ item, frame, view, openView }: PuppetEditorProps) {
  const stored = useStore(KeyframesStore, ({ keyframesByItemId }) => keyframesByItemId.get(item.id))
  // Set while a preview holds keyframes for the layer; these win over the stored ones, so knobs
  // and mesh follow a drag that isn't stored yet.
  const tried = useStore(PreviewOverrideStore, ({ preview }) => preview[item.id]?.keyframes)
  const selectedPinId = useStore(CanvasEditingStore, (state) => state.selectedPinId)
  const { transform } = useGizmoWorldTransform(item, frame)
  const { puppet = NO_PUPPET } = item
  const { width, height } = transform
  const { fps } = openTimelineCanvas()
  const mapping = layerBoxMapping(transform, view)
  // Keys count from the start of the layer: at frame 50, a layer that starts at 30 is read at 20.
  const places = puppetPinPlaces(item, tried ?? stored, frame - item.from, fps)
  const posed = posePuppetMesh(puppet, places, width, height)
  // Depends on the pins at rest and the aspect ratio but not on the places, so moving the playhead
  // poses the mesh again without building a new rig.
  const rig = useMemo(() => puppetRigFor(puppet, width / height), [puppet, width, height])
  const edges = useMemo(() => (rig ? meshEdges(rig.mesh) : []), [rig])
  const { selectPin, stopEditing } = CanvasEditingStore.getState()

  const addPin = ({ x, y }: Point) => {
    const [u, v] = mapping.toLayer({ x, y })
    // The press hits the bent layer while a pin belongs to the layer at rest. With a width of 320,
    // a press at u 0.25 is 80 px in; if the pose took that spot there from 60, the pin gets x
    // 0.1875. Without a pose or a rest point, u and v are used as they are.
    const rest = posed && unposePoint(posed, u * width, v * height)
    const pin = { id: newId(), x: rest ? rest.x / width : u, y: rest ? rest.y / height : v }
    // A press off the layer at rest ends the editing instead; the edges 0 and 1 still count as
    // inside.
    if (pin.x < 0 || pin.x > 1 || pin.y < 0 || pin.y > 1) return stopEditing()
    updateItem(item.id, { puppet: { ...puppet, pins: [...puppet.pins, pin] } })
    selectPin(pin.id)
  }
  const removePin = (pinId: string) => {
    const pins = puppet.pins.filter(({ id }) => id !== pinId)
    // Keys and pin go in one command so that they are undone together. Removing only the pin would
    // leave keyframes under the name of a pin that is gone.
    runHistoryCommand('UPDATE_ITEM', () => {
      for (const axis of ['x', 'y']) removeKeyframesForProperty(item.id, `puppetPin:${pinId}:${axis}`)
      // With the last pin the whole puppet goes, rather than staying as an empty list.
      updateItem(item.id, { puppet: pins.length > 0 ? { ...puppet, pins } : undefined })
    })
    selectPin(null)
  }
  const dragPin = (press: PointerEvent, pinId: string) => {
    selectPin(pinId)
    // Taken once for the whole drag, so that the press and the later points are measured in the
    // same view.
    const stageView = openView()
    const from = clientToCanvasPoint(press.clientX, press.clientY, stageView)
    const drag = beginPuppetPinDrag(item.id, pinId, from)
    if (!drag) return
    // Compared by identity in move: while drag.local is still this value, a way under 1 px of the
    // canvas is ignored, such as 0.6 px both across and down (0.85). Once it has changed, short
    // ways count too, so the pin can be brought back to where it began.
    const start = drag.local
    const leave = () => {
      drag.hold()
      PreviewOverrideStore.getState().clearPreviewForItems([item.id])
    }
    startFrameThrottledDrag(press, stageView, {
      move(point) {
        // A click only selects the pin.
        if (drag.local === start && Math.hypot(point.x - from.x, point.y - from.y) < 1) return
        movePuppetPin(drag, point)
        previewPuppetPin(item.id, pinId, drag.local)
      },
      commit: leave,
      cancel() {
        // Must come before leave, so that hold finds the place from the press and not the last one
        // tried.
        drag.local = start
        leave()
      },
    })
  }

  // Posed points are px of the layer and are divided by its size. The rest vertices, used where
  // there is no pose, have y as a fraction already and x in units that rig.width spans.
  const vertices = rig?.mesh.vertices.map((rest, index) => {
    const point = posed?.posed[index]
    const { x, y } = mapping.toScreen(
      point ? [point.x / width, point.y / height] : [rest.x / rig.width, rest.y],
    )
    return `${x} ${y}`
  })
  return (
    <>
      <button
        type="button"
        className="quobrix-part-ground"
        data-gizmo="puppet"
        aria-label={translate('preview.puppet.addPin')}
        onPointerDown={(event) => {
          event.stopPropagation()
          const { x, y } = clientToCanvasPoint(event.clientX, event.clientY, openView())
          // The mapping was built with view and takes px of the screen, so the canvas point is
          // scaled by that same view: at a scale of 0.5, canvas x 240 becomes 120.
          const scale = overlayViewScale(view)
          if (event.button === 0) addPin({ x: x * scale, y: y * scale })
        }}
      />
      <svg className="quobrix-canvas-lines quobrix-puppet-mesh" aria-hidden="true">
        <path d={vertices && edges.map(({ i, j }) => `M${vertices[i]}L${vertices[j]}`).join('')} />
      </svg>
      {puppet.pins.map(({ id, x, y }, at) => {
        const place = places.get(id) ?? { x, y }
        return (
          <CanvasKnob
            key={id}
            kind="handle"
            name={`pin-${at}`}
            at={mapping.toScreen([place.x, place.y])}
            isSelected={id === selectedPinId}
            label={translate('preview.puppet.pin', { number: at + 1 })}
            onPress={(press) => dragPin(press, id)}
            onKeyDown={(event) => {
              if (event.key === 'Escape') stopEditing()
              else if (event.key === 'Delete' || event.key === 'Backspace') removePin(id)
              else return
              // Reached by handled keys only; others return above and go on to whatever listens
              // further out.
              event.preventDefault()
              event.stopPropagation()
            }}
          />
        )
      })}
    </>
  )
}
