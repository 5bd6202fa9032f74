/*
 * Draws the controls that choose the view of a 3D scene, the mode of its handles and the camera
 * tool, and fits an editor view around items. The controls write to View3DStore and are drawn
 * again from it, except for the view, whose current value comes from gizmoScene. Views are stored
 * under the composition's key, while modes, tools and axes are set without one. Pointer presses
 * stop at the fieldset, so handlers of React parents don't take them for presses on the canvas.
 */
import { Hand, Move, Orbit, Rotate3d, Scaling, Scan, ZoomIn } from 'lucide'
import { translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { SelectionStore } from '@/document/core/selection-store'
import type { TimelineItem } from '@/document/records'
import { customViewOf } from '@/render/frame/editor-view'
import { type CameraTool, type GizmoMode, type View3D, View3DStore } from '@/render/frame/view-3d-store'
import { fitOrthoViewToPoints, fitPerspectiveViewToPoints } from '@/scene3d/math/views'
import { IconButton } from '@/ui/kit/button'
import { createIcon, type IconComponent } from '@/ui/kit/icon'
import { CompactChoice } from '@/ui/kit/select'
import type { GizmoScene } from './gizmo-scene'
import type { OverlayView } from './overlay-mapping'

/**
 * In the order of the menu. The type doesn't check that the list is complete, so a view added to
 * View3D is offered only once it is added here too. Each name also ends a translation key, as in
 * scene3d.view.top.
 */
const VIEWS: readonly View3D[] = ['camera', 'top', 'front', 'left', 'custom']
/**
 * The key type demands an icon for each mode and tool, so a new one fails to compile until it has
 * an entry. Made once here, the components keep their identity between renders.
 */
const ICONS: Record<GizmoMode | CameraTool | 'frameSelected', IconComponent> = {
  move: createIcon(Move, 'MoveIcon'),
  rotate: createIcon(Rotate3d, 'RotateIcon'),
  scale: createIcon(Scaling, 'ScaleIcon'),
  orbit: createIcon(Orbit, 'OrbitIcon'),
  pan: createIcon(Hand, 'PanIcon'),
  dolly: createIcon(ZoomIn, 'DollyIcon'),
  frameSelected: createIcon(Scan, 'FrameSelectedIcon'),
}

interface SceneToolbarProps {
  gizmoScene: GizmoScene
  /**
   * Both what the selection is looked up in and what is framed when nothing here is selected.
   */
  items: readonly TimelineItem[]
  /**
   * Needed just for its projectSize, when a view is fitted.
   */
  view: OverlayView
}

/** How the 3D scene is looked at, and what its handles do. */
export function SceneToolbar({ gizmoScene, items, view }: SceneToolbarProps) {
  const store = useStore(View3DStore, (state) => state)
  const { compositionKey, viewport } = gizmoScene
  // Mode and tool are kept apart, but at most one of their six buttons is lit. With mode rotate
  // and tool pan only pan is lit; pressing pan again sets the tool to null and rotate lights up
  // again. The choice of turnInto follows the mode alone, so it stays while a tool is on.
  const { gizmoMode, cameraTool, axisSpace, turnInto } = store
  return (
    <fieldset
      className="quobrix-scene-toolbar"
      aria-label={translate('scene3d.toolbar.label')}
      onPointerDown={(event) => event.stopPropagation()}
    >
      <CompactChoice
        aria-label={translate('scene3d.toolbar.view')}
        data-tooltip={translate('scene3d.toolbar.view')}
        data-tooltip-side="bottom"
        value={viewport.view}
        options={VIEWS.map((name) => [name, translate(`scene3d.view.${name}`)])}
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
            // Both must be set: a camera tool left on would keep taking the presses in pressScene,
            // and this button would stay unlit.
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
      <CompactChoice
        aria-label={translate('scene3d.gizmo.axes')}
        data-tooltip={translate('scene3d.gizmo.axes')}
        data-tooltip-side="bottom"
        value={axisSpace}
        options={[
          ['local', translate('scene3d.gizmo.localAxes')],
          ['world', translate('scene3d.gizmo.worldAxes')],
        ]}
        onChange={store.setAxisSpace}
      />
      {gizmoMode === 'rotate' && (
        <CompactChoice
          aria-label={translate('scene3d.gizmo.turnInto')}
          data-tooltip={translate('scene3d.gizmo.turnInto')}
          data-tooltip-side="bottom"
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
   * Left out for a plain action, so that aria-pressed stays unset and the button is no toggle.
   */
  isOn?: boolean
  onClick(): void
}

function Tool({ name, label, isOn, onClick }: ToolProps) {
  return (
    <IconButton
      icon={ICONS[name]}
      size="icon-sm"
      data-tooltip-side="bottom"
      label={label}
      aria-pressed={isOn}
      onClick={onClick}
    />
  )
}

/** The view shows what is selected, or else everything. */
function frameSelection(
  { compositionKey, viewport, scene }: GizmoScene,
  items: readonly TimelineItem[],
  { projectSize }: OverlayView,
): void {
  const { selectedItemIdSet } = SelectionStore.getState()
  // Selected ids that are not among the items drop out. Of items a, b and c, a selected b frames b
  // alone, while a selection of just z frames all three.
  const selected = items.filter(({ id }) => selectedItemIdSet.has(id))
  // A camera or light counts as the one point where it stands, everything else by its corners.
  const points = (selected.length > 0 ? selected : items).flatMap((item) =>
    item.type === 'camera' || item.type === 'light' ? [scene.positionInWorld(item.id)] : scene.corners(item),
  )
  const { setCustomView, setOrthoView } = View3DStore.getState()
  const { view } = viewport
  // The custom view is fitted starting from how it looks now, a flat view from its axis alone. The
  // camera view is left as it is, since it shows what a camera item sees.
  if (view === 'custom') {
    setCustomView(
      compositionKey,
      fitPerspectiveViewToPoints(customViewOf(viewport, projectSize), points, projectSize),
    )
  } else if (view !== 'camera') {
    setOrthoView(compositionKey, view, fitOrthoViewToPoints(view, points, projectSize))
  }
}
