import type { GraphicValues } from '@quobrix/agent-core/graphics/controls'
import type { GraphicScene } from '@quobrix/agent-core/graphics/records'
import type { GraphicSceneReference } from '@quobrix/agent-core/graphics/stored-scenes'
import type { PreparationContext } from '@/executor/records'
import { type SceneRevision, storeGraphicSceneRevision } from '@/storage/workspace/scene-revisions'
import { openGraphicSession } from './graphic-session'
import { refusingMistakes } from './requested-source'
import { loadSceneFiles } from './scene-files'

const FILE_FIELDS = ['assets', 'fonts', 'libraries', 'resources'] as const
/** Which add-ons of a library go with a scene hangs on its scripts. */
const SCRIPT_FIELDS = ['html', 'javascript', 'modules'] as const

/** Keeps a scene as a revision of the project, once its first frame has been drawn. */
export async function buildHtmlSceneRevision(
  projectId: string,
  scene: GraphicScene,
  values: GraphicValues,
  context: PreparationContext,
  previous?: SceneRevision,
): Promise<GraphicSceneReference> {
  const fields = scene.libraries?.includes('three') ? [...FILE_FIELDS, ...SCRIPT_FIELDS] : FILE_FIELDS
  const hasSameFiles =
    previous !== undefined &&
    fields.every((field) => JSON.stringify(previous.source[field]) === JSON.stringify(scene[field]))
  const files = hasSameFiles
    ? previous.assets
    : await refusingMistakes(context, loadSceneFiles(projectId, scene, context, previous))
  context.assertCurrent()
  context.onProgress('Loading the graphic scene')
  const session = await openGraphicSession(scene, files, context.signal)
  try {
    const picture = await session.image(0, values, emptyBackground(scene))
    picture.close()
  } finally {
    session.close()
  }
  context.assertCurrent()
  return storeGraphicSceneRevision(projectId, scene, files, context)
}

/** For a scene that reads what lies under it, where nothing does. */
export function emptyBackground({ backgroundInput, width, height }: GraphicScene) {
  return backgroundInput && { width, height, data: new ArrayBuffer(width * height * 4) }
}
