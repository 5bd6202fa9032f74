import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import { translate } from '@/base/translate'
import {
  setCompositionCanvasSettings,
  setCompositionScene3d,
  updateProjectMetadata,
} from '@/document/compositions/canvas-and-controls'
import { allCompositions, getTimelineForComposition } from '@/document/compositions/compositions'
import { captureCompositionSnapshot, restoreCompositionSnapshot } from '@/document/core/composition-snapshots'
import { CompositionsStore } from '@/document/core/compositions-store'
import { runInTurn } from '@/document/core/history'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import type { Composition, CompositionSnapshot, ProjectMetadata, Scene3DSettings } from '@/document/records'
import { checkCanvas } from '@/document/values/canvas-rules'
import { clipsAtFrameRate } from '@/editing/clips/clip-copies'
import { resizeCanvasInSteps, resizeCanvasWithConstraints } from '@/editing/structure/canvas-resize'

/** Clips count in frames: with another rate they would last longer or shorter than their sources. */
export function canChangeFrameRate(): boolean {
  const timelines = [getTimelineForComposition(null), ...allCompositions()]
  return timelines.every(({ items }) => items.length === 0)
}

/** Compositions would have to be taken along, each with the clips that play it. */
export function canMatchFrameRate(): boolean {
  return allCompositions().length === 0 || canChangeFrameRate()
}

/**
 * One undo step; the layers follow another size by their constraints, and begin and end at the same moments at another
 * frame rate.
 */
export function changeProjectSettings(patch: Partial<ProjectMetadata>): void {
  const before = CurrentProjectStore.getState().currentProject?.metadata
  if (!before) return
  const next = { ...before, ...patch }
  const problem = checkCanvas(next)
  if (problem) {
    notices.error(translate('editor.canvasPanel.updateFailed'), { description: errorText(problem) })
    return
  }
  const change = function* () {
    const timeline = captureCompositionSnapshot(null)
    if (!updateProjectMetadata(patch)) return
    if (next.fps !== before.fps) restoreCompositionSnapshot(timelineAtFrameRate(timeline, next.fps))
    yield* resizeCanvasInSteps(before, next)
  }
  void runInTurn('UPDATE_PROJECT_METADATA', change, { fields: Object.keys(patch) })
}

function timelineAtFrameRate(timeline: CompositionSnapshot, fps: number): CompositionSnapshot {
  const frameOf = (frame: number) => Math.round((frame * fps) / timeline.fps)
  const { currentFrame, inPoint, outPoint } = timeline
  return {
    ...clipsAtFrameRate(timeline, fps),
    currentFrame: frameOf(currentFrame),
    inPoint: inPoint && frameOf(inPoint),
    outPoint: outPoint && frameOf(outPoint),
  }
}

/** The open compound clip, which has a 3D scene of its own; sequences share the project's. */
export function openOwnScene(): Composition | undefined {
  const { activeCompositionId, breadcrumbs } = CompositionNavigationStore.getState()
  const open = CompositionsStore.getState().getComposition(activeCompositionId ?? '')
  return breadcrumbs.length > 1 || open?.editorKind === 'composite-2d' ? open : undefined
}

export function changeSceneSettings(patch: Partial<Scene3DSettings>): void {
  const own = openOwnScene()
  if (own) {
    setCompositionScene3d(own.id, { ...own.scene3d, ...patch })
    return
  }
  const scene3d = CurrentProjectStore.getState().currentProject?.metadata.scene3d
  changeProjectSettings({ scene3d: { ...scene3d, ...patch } })
}

/** Of the compound clip that is open. */
export function changeOpenCanvas(
  patch: Partial<Pick<Composition, 'width' | 'height' | 'backgroundColor'>>,
): void {
  const openId = CompositionNavigationStore.getState().activeCompositionId
  if (openId) setCompositionCanvasSettings(openId, patch, resizeCanvasWithConstraints)
}
