import type { GraphicValues } from '@quobrix/agent-core/graphics/controls'
import type { GraphicSceneReference } from '@quobrix/agent-core/graphics/stored-scenes'
import { downscaleForThumbnail } from '@/base/canvas-pool'
import {
  createSceneFrameSource,
  type SceneFrameSource,
  validateGraphicFrameRequest,
} from '@/media/export/graphic-frames'
import type { GraphicFrame, GraphicFrameRequest } from '@/media/records'
import { partBoxCache } from '@/render/layers/part-box-cache'
import { subscribeSession } from '@/storage/session'
import { openStoredScene } from './graphic-session'

const MAX_OPEN_SCENES = 8
const RETRY_AFTER_MS = 5000
const POSTER_HEIGHT = 180

/** By project and revision, the least recently drawn first. */
const sources = new Map<string, SceneFrameSource>()

// The scenes of one account or workspace are not those of the next.
subscribeSession(() => {
  for (const key of [...sources.keys()]) closeSource(key)
})

/** A frame of a code-layer scene; the caller closes its picture. */
export async function getGraphicFrame(request: GraphicFrameRequest): Promise<GraphicFrame> {
  validateGraphicFrameRequest(request, request.scene)
  return sceneSource(request.scene).frame(request)
}

/** A still of the scene for clips and lists. */
export async function scenePoster(
  request: { projectId: string; scene: GraphicSceneReference; frame: number; values: GraphicValues },
  signal?: AbortSignal,
): Promise<Blob> {
  signal?.throwIfAborted()
  const { image, width, height } = await getGraphicFrame({ ...request, cache: false })
  try {
    signal?.throwIfAborted()
    const scale = Math.min(1, POSTER_HEIGHT / height)
    const picture = downscaleForThumbnail(
      image,
      Math.max(1, Math.round(width * scale)),
      Math.max(1, Math.round(height * scale)),
    )
    return await picture.convertToBlob({ type: 'image/webp', quality: 0.8 })
  } finally {
    image.close()
  }
}

function sceneSource(scene: GraphicSceneReference): SceneFrameSource {
  const key = `${scene.projectId}:${scene.revision}`
  const source = sources.get(key) ?? openSource(key, scene)
  sources.delete(key)
  sources.set(key, source)
  const [oldest] = sources.keys()
  if (sources.size > MAX_OPEN_SCENES && oldest !== undefined) closeSource(oldest)
  return source
}

function openSource(key: string, scene: GraphicSceneReference): SceneFrameSource {
  const source = createSceneFrameSource(async () => {
    try {
      return await openStoredScene(scene, new AbortController().signal, (boxes, frame, asker) => {
        if (asker) partBoxCache.set(`${asker.itemId}:${scene.revision}`, String(frame), boxes)
      })
    } catch (error) {
      // Its file may still arrive; until then every frame would load the scene in vain.
      setTimeout(() => sources.get(key) === source && closeSource(key), RETRY_AFTER_MS)
      throw error
    }
  })
  return source
}

function closeSource(key: string): void {
  sources.get(key)?.dispose()
  sources.delete(key)
}
