/*
 * Offers the controls for looking at a 3D scene and for choosing what its handles do. The choices
 * live in View3DStore: the toolbar renders from them and writes back through the store's setters,
 * with the view kept for each composition. A handle mode counts as on only while no camera tool
 * is, yet the mode is remembered beneath the tool. Framing gathers points from the scene and
 * stores a view fitted to them.
 */
import type { ReactNode } from 'react'
import { translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { SelectionStore } from '@/document/core/selection-store'
import type { TimelineItem } from '@/document/records'
import { fitOrthoViewToPoints, fitPerspectiveViewToPoints } from '@/scene3d/math/views'
import { customViewOf } from '../frame/editor-view'
import { type CameraTool, type GizmoMode, type SceneView, View3DStore } from '../frame/view-3d-store'
import type { GizmoScene } from './gizmo-scene'
import type { OverlayView } from './overlay-mapping'

/**
 * The order is that of the list on screen, and each name also completes a translation key, so a
 * new view needs a text of its own.
 */
const VIEWS: readonly SceneView[] = ['camera', 'top', 'front', 'left', 'custom']
/** Of a square of 16. */
const ICONS: Record<GizmoMode | CameraTool | 'frameSelected', string> = {
  move: 'M8 2v12M2 8h12M6.2 3.8 8 2l1.8 1.8M6.2 12.2 8 14l1.8-1.8M3.8 6.2 2 8l1.8 1.8M12.2 6.2 14 8l-1.8 1.8',
  rotate: 'M13 8a5 5 0 1 1-1.5-3.6M13 2.5v2.7h-2.7',
  scale: 'M2.5 9.5h4v4h-4zM9 2.5h4.5V7M13.5 2.5 8 8',
  orbit: 'M2 8c0-1.7 2.7-3 6-3s6 1.3 6 3-2.7 3-6 3M8 11l1.8-1.6M8 11l1.8 1.6M8 2.5v2M8 12.5v1',
  pan: 'M5 8V4.2a1 1 0 0 1 2 0V7m0-3.6a1 1 0 0 1 2 0V7m0-2.6a1 1 0 0 1 2 0V9c0 2.8-1.4 4.5-3.6 4.5C5 13.5 4.5 11.5 3 9.300a1 1 0 0 1 1.6-1L5 9',
  dolly: 'M7 12A5 5 0 1 0 7 2a5 5 0 0 0 0 10M10.6 10.6 14 14M7 5v4M5 7h4',
  frameSelected: 'M2.5 5.500v-3h3M10.5 2.500h3v3M13.5 10.500v3h-3M5.5 13.500h-3v-3M6 6h4v4H6z',
}

interface SceneToolbarProps {
  gizmoScene: GizmoScene
  items: readonly TimelineItem[]
  view: OverlayView
}

/** How the 3D scene is looked at, and what its handles do. */
export function SceneToolbar({ gizmoScene, items, view }: SceneToolbarProps) {
  // Takes the whole state, so a change to any part of the store renders the toolbar again.
  const store = useStore(View3DStore, (state) => state)
  // The view shown comes from the scene's viewport, while the other choices are read straight from
  // the store.
  const { compositionKey, viewport } = gizmoScene
  const { gizmoMode, cameraTool, axisSpace, turnInto } = store
  return (
    <fieldset
      className="quobrix-scene-toolbar"
      aria-label={translate('scene3d.toolbar.label')}
      onPointerDown={(event) => event.stopPropagation()}
    >
      <Choice
        label={translate('scene3d.toolbar.view')}
        value={viewport.view}
        options={VIEWS.map((name) => [name, translate(`scene3d.view.${name}`)] as const)}
        onChange={(name) => store.setView(compositionKey, name)}
      />
      {viewport.view !== 'camera' && (
        <Tool
          name="frameSelected"
          label={translate('scene3d.toolbar.frameSelected')}
          onClick={() => frameSelection(gizmoScene, items, view)}
        />
      )}
      {(['move', 'rotate', 'scale'] as const).map((mode) => (
        <Tool
          key={mode}
          name={mode}
          label={translate(`scene3d.gizmo.${mode}`)}
          isOn={gizmoMode === mode && cameraTool === null}
          onClick={() => {
            // Both calls are needed. With orbit on, setting the mode to move alone would leave
            // orbit in charge, and the move button would stay unpressed. Camera tools need only
            // one call, as pressing an active one sets null and brings the remembered mode back.
            store.setGizmoMode(mode)
            store.setCameraTool(null)
          }}
        />
      ))}
      {(['orbit', 'pan', 'dolly'] as const).map((tool) => (
        <Tool
          key={tool}
          name={tool}
          label={translate(`scene3d.tool.${tool}`)}
          isOn={cameraTool === tool}
          onClick={() => store.setCameraTool(cameraTool === tool ? null : tool)}
        />
      ))}
      <Choice
        label={translate('scene3d.gizmo.axes')}
        value={axisSpace}
        options={[
          ['local', translate('scene3d.gizmo.localAxes')],
          ['world', translate('scene3d.gizmo.worldAxes')],
        ]}
        onChange={store.setAxisSpace}
      />
      {gizmoMode === 'rotate' && (
        <Choice
          label={translate('scene3d.gizmo.turnInto')}
          value={turnInto}
          options={[
            ['rotation', translate('scene3d.gizmo.rotation')],
            ['orientation', translate('scene3d.gizmo.orientation')],
          ]}
          onChange={store.setTurnInto}
        />
      )}
    </fieldset>
  )
}

interface ToolProps {
  name: keyof typeof ICONS
  label: string
  /**
   * Left out for a button that acts once. React then writes no aria-pressed, and the button isn't
   * announced as a toggle.
   */
  isOn?: boolean
  onClick(): void
}

function Tool({ name, label, isOn, onClick }: ToolProps): ReactNode {
  return (
    <button
      type="button"
      data-tool={name}
      title={label}
      aria-label={label}
      aria-pressed={isOn}
      onClick={onClick}
    >
      <svg viewBox="0 0 16 16" aria-hidden="true">
        <path d={ICONS[name]} />
      </svg>
    </button>
  )
}

interface ChoiceProps<Value extends string> {
  label: string
  value: Value
  /**
   * The value comes first and serves as the option's key as well, so it must occur only once in a
   * list.
   */
  options: readonly (readonly [value: Value, label: string])[]
  onChange(value: Value): void
}

/**
 * The DOM hands back a plain string. The cast to Value holds because each option is made from a
 * typed value of the list.
 */
function Choice<Value extends string>({ label, value, options, onChange }: ChoiceProps<Value>): ReactNode {
  return (
    <select
      value={value}
      title={label}
      aria-label={label}
      onChange={({ target }) => onChange(target.value as Value)}
    >
      {options.map(([option, name]) => (
        <option key={option} value={option}>
          {name}
        </option>
      ))}
    </select>
  )
}

/** The view shows what is selected, or else everything. */
function frameSelection(
  { compositionKey, viewport, scene }: GizmoScene,
  items: readonly TimelineItem[],
  { projectSize }: OverlayView,
): void {
  // Read at the click and not subscribed to, since the selection matters only at that moment.
  const { selectedItemIdSet } = SelectionStore.getState()
  // Selected layers that aren't among the given items don't count; if none is left, all the items
  // are framed.
  const selected = items.filter(({ id }) => selectedItemIdSet.has(id))
  // Cameras and lights add the single point where they stand, other layers their corners. A light
  // and a layer selected together are thus framed so that the layer's whole extent counts, not
  // just its middle.
  const points = (selected.length > 0 ? selected : items).flatMap((item) =>
    item.type === 'camera' || item.type === 'light' ? [scene.positionInWorld(item.id)] : scene.corners(item),
  )
  const { setCustomView, setOrthoView } = View3DStore.getState()
  const { view } = viewport
  // The custom view is a perspective one and is fitted starting from how it looks now. Top, front
  // and left are orthographic and are fitted from the direction alone. The camera view is left as
  // it is, which is why the toolbar offers no framing button for it.
  if (view === 'custom') {
    setCustomView(
      compositionKey,
      fitPerspectiveViewToPoints(customViewOf(viewport, projectSize), points, projectSize),
    )
  } else if (view !== 'camera') {
    setOrthoView(compositionKey, view, fitOrthoViewToPoints(view, points, projectSize))
  }
}
