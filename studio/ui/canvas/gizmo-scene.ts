/*
 * Evaluates the 3D scene of the open composition at a frame and picks the camera to look through.
 * The reader takes its values straight from the stores, and the hook subscribes to stores only to
 * learn when to read again. Whoever makes the reader depend on another store must therefore add it
 * to the hook as well, or the handles keep an old scene.
 */
import { useMemo } from 'react'
import { useStore } from '@/base/use-store'
import { isIn3D } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { liveTimeline } from '@/document/core/open-timeline'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { cameraOfView, openCompositionKey } from '@/render/frame/editor-view'
import { type SceneViewport, View3DStore, viewportOf } from '@/render/frame/view-3d-store'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'
import { evaluateScene3d } from '@/scene3d/placement/scene-at-frame'
import type { Scene3DResolver } from '@/scene3d/placement/scene-resolver'
import type { CameraRecord } from '@/scene3d/records'

/** The open composition's scene at a frame, as it is looked at. */
export interface GizmoScene {
  compositionKey: string
  viewport: SceneViewport
  scene: Scene3DResolver
  camera: CameraRecord
  /** Of the timeline. */
  frame: number
}

/** Null for a composition of flat layers. */
function readGizmoScene(frame: number): GizmoScene | null {
  const timeline = liveTimeline()
  // One layer in 3D is enough for a scene; without any, the evaluation is skipped.
  if (!timeline.items.some(isIn3D)) return null
  const canvas = openTimelineCanvas()
  const { preview } = PreviewOverrideStore.getState()
  // Only transforms are passed on; a preview without one becomes an empty change.
  const previews = Object.fromEntries(
    Object.entries(preview).map(([id, { transform }]) => [id, transform ?? {}]),
  )
  const scene = evaluateScene3d({ ...timeline, ...canvas, previews }, frame)
  const compositionKey = openCompositionKey()
  const viewport = viewportOf(View3DStore.getState(), compositionKey)
  // The camera of the chosen view comes first; where the view has none, the scene's own is used.
  return { compositionKey, viewport, scene, camera: cameraOfView(viewport, canvas) ?? scene.camera, frame }
}

/** The scene for a component, which is drawn again when it changes. */
export function useGizmoScene(frame: number): GizmoScene | null {
  const items = useStore(ItemsStore, (state) => state.items)
  const tracks = useStore(ItemsStore, (state) => state.tracks)
  const keyframes = useStore(KeyframesStore, (state) => state.keyframes)
  const viewports = useStore(View3DStore, (state) => state.viewports)
  // While this is false the selector below keeps returning null, so a drag of flat layers doesn't
  // redraw the component.
  const hasScene = useMemo(() => items.some(isIn3D), [items])
  // Flat layers are dragged without asking here.
  const previews = useStore(PreviewOverrideStore, ({ preview }) => (hasScene ? preview : null))
  const openId = useStore(CompositionNavigationStore, (state) => state.activeCompositionId)
  // biome-ignore lint/correctness/useExhaustiveDependencies: what the scene is read from
  return useMemo(() => readGizmoScene(frame), [frame, items, tracks, keyframes, viewports, previews, openId])
}
