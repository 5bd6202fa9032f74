import type { PlanScene } from '@quobrix/agent-core/plan/records'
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
  const scenes = new Map(PlanPreviewStore.getState().scenes)
  const previous = scenes.get(sceneId)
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
  const drawn = new Map<string, number>()
  let isDrawing = false

  const nextScene = () => {
    const { plan, projectId: owner } = PlanStore.getState()
    if (owner !== projectId || end.signal.aborted) return undefined
    return plan?.scenes.find((scene) => {
      const frame = previewFrame(scene)
      return frame !== undefined && drawn.get(scene.id) !== frame
    })
  }
  const drawMissing = async () => {
    if (isDrawing) return
    isDrawing = true
    for (let scene = nextScene(); scene; scene = nextScene()) {
      const frame = previewFrame(scene)!
      drawn.set(scene.id, frame)
      try {
        const picture = await drawFrame(frame, end.signal)
        if (!end.signal.aborted) setScenePreview(projectId, scene.id, { url: URL.createObjectURL(picture) })
      } catch (error) {
        if (!end.signal.aborted) log.warn('A scene of the plan has no picture', scene.id, String(error))
      }
    }
    isDrawing = false
  }
  const unsubscribe = PlanStore.subscribe(() => void drawMissing())
  void drawMissing()
  return () => {
    end.abort()
    unsubscribe()
    if (PlanPreviewStore.getState().projectId === projectId) clearScenePreviews()
  }
}

function previewFrame({ build }: PlanScene): number | undefined {
  return build?.status === 'ready' ? build.previewFrame : undefined
}

async function drawFrame(frame: number, signal: AbortSignal): Promise<Blob> {
  const { drawSnapshotStill, visualReadSnapshot } = await import('@/executor/perception/visual-snapshot')
  signal.throwIfAborted()
  const canvas = await drawSnapshotStill(visualReadSnapshot([frame]), frame, LONG_EDGE, signal)
  return canvas.convertToBlob({ type: 'image/jpeg', quality: QUALITY })
}
