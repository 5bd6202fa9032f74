import type { GraphicValues } from '@quobrix/agent-core/graphics/controls'
import type { GraphicScene } from '@quobrix/agent-core/graphics/records'
import type { GraphicSceneReference } from '@quobrix/agent-core/graphics/stored-scenes'
import { newId } from '@/base/ids'
import type { GraphicItem } from '@/document/records'
import { findEditableClip } from '@/executor/core/edit-transaction'
import { refuseInvalid } from '@/executor/core/errors'
import { referenceTo } from '@/storage/workspace/scene-revisions'

/** Until the scene is stored. */
const NO_REVISION = '0'.repeat(64)

/** Of the timeline; a scene has a rate of its own. */
export function sceneLengthIn(
  fps: number,
  { durationFrames, fps: sceneFps }: Pick<GraphicScene, 'durationFrames' | 'fps'>,
): number {
  return Math.max(1, Math.round((durationFrames * fps) / sceneFps))
}

/** A clip that shows the whole scene. */
export function makeGraphicItem(
  scene: GraphicScene,
  {
    projectId,
    values,
    ...place
  }: Pick<GraphicItem, 'trackId' | 'from' | 'durationInFrames'> & {
    projectId: string
    values: GraphicValues
  },
): GraphicItem {
  return {
    id: newId(),
    type: 'graphic',
    ...place,
    label: scene.name,
    values,
    ...sceneFields(referenceTo(scene, projectId, NO_REVISION)),
  }
}

/** What a clip keeps of its scene when it shows all of it. */
export function sceneFields(scene: GraphicSceneReference) {
  const { durationFrames, fps, width, height } = scene
  return {
    scene,
    sourceStart: 0,
    sourceEnd: durationFrames,
    sourceDuration: durationFrames,
    sourceFps: fps,
    sourceWidth: width,
    sourceHeight: height,
  }
}

/** A clip that an edit of its scene is for. */
export function editableGraphic(itemId: string): GraphicItem {
  const clip = findEditableClip(itemId)
  return clip.type === 'graphic'
    ? clip
    : refuseInvalid(`${itemId} is not a graphic clip. Read list_clips for graphic IDs.`)
}
