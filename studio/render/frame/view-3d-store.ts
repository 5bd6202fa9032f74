import { createStore } from '@/base/store'
import { CurrentProjectStore } from '@/document/core/project-store'
import type { AxisView, OrthoFraming, PerspectiveView } from '@/scene3d/math/views'

export type View3D = 'camera' | AxisView | 'custom'
export type GizmoMode = 'move' | 'rotate' | 'scale'
export type CameraTool = 'orbit' | 'pan' | 'dolly'

/** How one composition is looked at. */
export interface SceneViewport {
  view: View3D
  /** Of the views along an axis that have been moved. */
  ortho: Partial<Record<AxisView, OrthoFraming>>
  custom: PerspectiveView | null
}

interface View3DState {
  /** By composition id; `main` is the main timeline. */
  viewports: Readonly<Record<string, SceneViewport>>
  gizmoMode: GizmoMode
  /** The angles that turning a layer changes. */
  turnInto: 'rotation' | 'orientation'
  axisSpace: 'local' | 'world'
  /** Moves the view instead of the layers. */
  cameraTool: CameraTool | null
  setView(compositionKey: string, view: View3D): void
  setOrthoView(compositionKey: string, view: AxisView, framing: OrthoFraming): void
  setCustomView(compositionKey: string, view: PerspectiveView): void
  setGizmoMode(mode: GizmoMode): void
  setTurnInto(angles: View3DState['turnInto']): void
  setAxisSpace(space: View3DState['axisSpace']): void
  setCameraTool(tool: CameraTool | null): void
  /** Every composition is seen through its camera again. */
  resetViews(): void
}

const THROUGH_CAMERA: SceneViewport = { view: 'camera', ortho: {}, custom: null }

export const View3DStore = createStore<View3DState>((set, get) => {
  const change = (key: string, patch: Partial<SceneViewport>) =>
    set({ viewports: { ...get().viewports, [key]: { ...viewportOf(get(), key), ...patch } } })
  return {
    viewports: {},
    gizmoMode: 'move',
    turnInto: 'rotation',
    axisSpace: 'local',
    cameraTool: null,
    setView: (key, view) => change(key, { view }),
    setOrthoView: (key, view, framing) =>
      change(key, { ortho: { ...viewportOf(get(), key).ortho, [view]: framing } }),
    setCustomView: (key, custom) => change(key, { custom }),
    setGizmoMode: (gizmoMode) => set({ gizmoMode }),
    setTurnInto: (turnInto) => set({ turnInto }),
    setAxisSpace: (axisSpace) => set({ axisSpace }),
    setCameraTool: (cameraTool) => set({ cameraTool }),
    resetViews: () => set({ viewports: {}, cameraTool: null }),
  }
})

// The main timelines of all films have the same key.
CurrentProjectStore.subscribe(({ currentProject }, previous) => {
  if (currentProject?.id !== previous.currentProject?.id) View3DStore.getState().resetViews()
})

export function viewportOf(
  { viewports }: Pick<View3DState, 'viewports'>,
  compositionKey: string,
): SceneViewport {
  return viewports[compositionKey] ?? THROUGH_CAMERA
}
