import type { GraphicScene } from '@quobrix/agent-core/graphics/records'
import type { GraphicSceneReference } from '@quobrix/agent-core/graphics/stored-scenes'
import { currentWorkspace } from '@/storage/session'
import { readGraphicSceneRevision } from '@/storage/workspace/scene-revisions'
import type { SceneFiles } from '../records'

export interface SceneResources {
  source: GraphicScene
  assets: { name: string; mimeType: string; bytes: Uint8Array }[]
}

/** By project and revision, for as long as the page lives. */
const resources = new Map<string, Promise<SceneResources>>()

/** Fetches what the code-layer scenes of a request need; a scene that is there or on its way is left alone. */
export function prefetchScenes(scenes: readonly SceneFiles[] = []): void {
  for (const scene of scenes) {
    const key = keyOf(scene)
    if (resources.has(key)) continue
    const pending = fetchScene(scene)
    resources.set(key, pending)
    // Whoever draws the scene hears of the failure; the next request tries again.
    pending.catch(() => resources.delete(key))
  }
}

export async function sceneResources(scene: GraphicSceneReference): Promise<SceneResources> {
  const served = resources.get(keyOf(scene))
  if (served) return served
  // A tool may have made it just now.
  if (currentWorkspace()) return readGraphicSceneRevision(scene.projectId, scene)
  throw new Error('The request came without this scene.')
}

async function fetchScene({ source, assets }: SceneFiles): Promise<SceneResources> {
  const fetched = assets.map(async ({ name, mimeType, url }) => {
    const response = await fetch(url)
    if (!response.ok) throw new Error(`Graphic resource ${name} is unavailable.`)
    return { name, mimeType, bytes: new Uint8Array(await response.arrayBuffer()) }
  })
  return { source, assets: await Promise.all(fetched) }
}

function keyOf({ projectId, revision }: Pick<SceneFiles, 'projectId' | 'revision'>): string {
  return `${projectId}:${revision}`
}
