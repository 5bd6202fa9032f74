/*
 * Draws small JPEG pictures of a plan's finished scenes and keeps them as object addresses. A
 * change of the plan starts a loop that draws one frame at a time and asks for the next missing
 * one after each. The store owns the addresses and revokes them when they are replaced or cleared,
 * as the browser would otherwise hold on to the images.
 */
import { createLogger } from '@/base/logger'
import { createStore } from '@/base/store'
import { PlanStore } from '@/document/core/plan-store'

interface ScenePreview {
  /** An object address that the store owns. */
  url: string
}

const LONG_EDGE = 480
const QUALITY = 0.85

const log = createLogger('PlanPreviews')

/** Pictures of built scenes, of one project at a time. */
export const PlanPreviewStore = createStore<{
  projectId: string | null
  scenes: ReadonlyMap<string, ScenePreview>
}>(() => ({ projectId: null, scenes: new Map() }))

export function setScenePreview(projectId: string, sceneId: string, preview: ScenePreview): void {
  if (PlanPreviewStore.getState().projectId !== projectId) clearScenePreviews()
  // Copied, not changed in place, so that the state gets a new map and the old one stays as it
  // was.
  const scenes = new Map(PlanPreviewStore.getState().scenes)
  const previous = scenes.get(sceneId)
  // An address that is set again is still in use and must not be revoked.
  if (previous && previous.url !== preview.url) URL.revokeObjectURL(previous.url)
  PlanPreviewStore.setState({ projectId, scenes: scenes.set(sceneId, preview) })
}

export function clearScenePreviews(): void {
  for (const { url } of PlanPreviewStore.getState().scenes.values()) URL.revokeObjectURL(url)
  PlanPreviewStore.setState({ projectId: null, scenes: new Map() })
}

/** Draws the frames that the scenes of the open plan name, one at a time, until the answer is called. */
export function drawPlanPreviews(projectId: string): () => void {
  const end = new AbortController()
  // The frame last tried for each scene. A scene counts as missing again once its build names
  // another frame.
  const drawn = new Map<string, number>()
  let isDrawing = false

  const nextPreview = () => {
    const { plan, projectId: owner } = PlanStore.getState()
    // Undefined ends the loop, here because another project's plan is in the store or drawing was
    // stopped.
    if (owner !== projectId || end.signal.aborted) return undefined
    return plan?.scenes
      .flatMap(({ id, build: { status, previewFrame: frame } = {} }) =>
        status === 'ready' && frame !== undefined ? { id, frame } : [],
      )
      .find(({ id, frame }) => drawn.get(id) !== frame)
  }
  const drawMissing = async () => {
    // A change during a run needs no second loop, since the running one reads the plan afresh
    // before each picture.
    if (isDrawing) return
    isDrawing = true
    for (let next = nextPreview(); next; next = nextPreview()) {
      const { id, frame } = next
      // Noted before drawing, so a frame that fails isn't tried over and over: if frame 120 fails,
      // the scene is passed over until it names another.
      drawn.set(id, frame)
      try {
        const picture = await drawFrame(frame, end.signal)
        // Drawing may finish after the stop; storing the picture then would fill the store again
        // after it was cleared.
        if (!end.signal.aborted) setScenePreview(projectId, id, { url: URL.createObjectURL(picture) })
      } catch (error) {
        if (!end.signal.aborted) log.warn('A scene of the plan has no picture', id, String(error))
      }
    }
    isDrawing = false
  }
  const unsubscribe = PlanStore.subscribe(() => void drawMissing())
  void drawMissing()
  return () => {
    end.abort()
    unsubscribe()
    // Another project may have taken over the store by now, and its pictures stay.
    if (PlanPreviewStore.getState().projectId === projectId) clearScenePreviews()
  }
}

async function drawFrame(frame: number, signal: AbortSignal): Promise<Blob> {
  const { drawSnapshotStill, visualReadSnapshot } = await import('@/executor/perception/visual-snapshot')
  // Loading the module doesn't heed the signal, so a stop in the meantime is caught here.
  signal.throwIfAborted()
  const canvas = await drawSnapshotStill(visualReadSnapshot([frame]), frame, LONG_EDGE, signal)
  return canvas.convertToBlob({ type: 'image/jpeg', quality: QUALITY })
}
