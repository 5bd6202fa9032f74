import type { GraphicSceneReference } from '@quobrix/agent-core/graphics/stored-scenes'
import { readGraphicSceneRevision, type SceneRevision } from '@/storage/workspace/scene-revisions'

/** Where the files of a stored scene come from: the workspace, unless a page without one fills this anew. */
export const graphicPorts: {
  readScene(scene: GraphicSceneReference): Promise<SceneRevision>
} = {
  readScene: (scene) => readGraphicSceneRevision(scene.projectId, scene),
}
