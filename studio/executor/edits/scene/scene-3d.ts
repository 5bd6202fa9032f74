import { isSameData } from '@quobrix/agent-core/plain-data'
import { setCompositionScene3d, updateProjectMetadata } from '@/document/compositions/canvas-and-controls'
import { CompositionsStore } from '@/document/core/compositions-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { effectiveScene3d, mergeScene3d, type ScenePatch } from '@/scene3d/placement/scene-settings'
import { refuseInvalid } from '../../core/errors'

/** Lays the settings over those of the composition, or of the project for the main timeline. */
export function applySceneSettings(compositionId: string | null, settings: ScenePatch): void {
  const project = CurrentProjectStore.getState().currentProject?.metadata.scene3d
  if (compositionId === null) {
    if (!CurrentProjectStore.getState().currentProject) {
      refuseInvalid('Open a project before changing its 3D settings.')
    }
    const merged = mergeScene3d(project ?? {}, settings)
    if (!isSameData(merged, project ?? {})) updateProjectMetadata({ scene3d: merged })
    return
  }
  const own = CompositionsStore.getState().getComposition(compositionId)?.scene3d
  const merged = mergeScene3d(effectiveScene3d(own, project), settings)
  // A null keeps what the project turns on out of the composition.
  const { bloom = null, ambientOcclusion = null } = merged
  setCompositionScene3d(compositionId, { ...merged, bloom, ambientOcclusion })
}
