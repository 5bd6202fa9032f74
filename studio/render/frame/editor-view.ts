/*
 * Finds the camera that the preview uses when its viewport is not set to the active one. The
 * viewport is looked up under the key of the open composition, and `cameraOfView` turns it into a
 * custom or an axis view for the canvas.
 */
import type { Size } from '@/base/geometry'
import { isIn3D } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { axisViewCamera, customViewCamera, type PerspectiveView } from '@/scene3d/math/views'
import type { CameraRecord } from '@/scene3d/records'
import { type SceneViewport, View3DStore, viewportOf } from './view-3d-store'

const CUSTOM_VIEW = { yaw: 30, pitch: 22 }
/** Of the composition's width. */
const CUSTOM_VIEW_DISTANCE = 1.6

/** What the preview looks through in place of the active camera. */
export function editorViewCamera(): CameraRecord | undefined {
  const viewport = viewportOf(View3DStore.getState(), openCompositionKey())
  // Without any 3D item the chosen view is ignored.
  if (viewport.view === 'camera' || !ItemsStore.getState().items.some(isIn3D)) return undefined
  return cameraOfView(viewport, openTimelineCanvas()) ?? undefined
}

/**
 * Until a custom view is stored, it aims at the middle of the canvas: for 1920 by 1080 the target
 * is [960, 540, 0] and the distance 3072.
 */
export function customViewOf({ custom }: SceneViewport, { width, height }: Size): PerspectiveView {
  return (
    custom ?? { ...CUSTOM_VIEW, target: [width / 2, height / 2, 0], distance: CUSTOM_VIEW_DISTANCE * width }
  )
}

export function cameraOfView(viewport: SceneViewport, canvas: Size): CameraRecord | null {
  const { view, ortho } = viewport
  if (view === 'camera') return null
  return view === 'custom'
    ? customViewCamera(customViewOf(viewport, canvas), canvas)
    : axisViewCamera(view, ortho[view], canvas)
}

export function openCompositionKey(): string {
  return CompositionNavigationStore.getState().activeCompositionId ?? 'main'
}
