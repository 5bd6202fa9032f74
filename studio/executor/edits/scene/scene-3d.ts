import { setCompositionScene3d, updateProjectMetadata } from '@/document/compositions/canvas-and-controls'
import { CompositionsStore } from '@/document/core/compositions-store'
import { patchRecord } from '@/document/core/patch-record'
import { CurrentProjectStore } from '@/document/core/project-store'
import type { Scene3DSettings } from '@/document/records'

/** Lays the settings over those of the composition, or of the project for the main timeline. */
export function applySceneSettings(compositionId: string | null, settings: Partial<Scene3DSettings>): void {
  if (compositionId !== null) {
    const current = CompositionsStore.getState().getComposition(compositionId)?.scene3d ?? {}
    setCompositionScene3d(compositionId, patchRecord<Scene3DSettings>(current, settings))
    return
  }
  const current = CurrentProjectStore.getState().currentProject?.metadata.scene3d ?? {}
  updateProjectMetadata({ scene3d: patchRecord<Scene3DSettings>(current, settings) })
}
