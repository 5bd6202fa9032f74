import {
  checkGraphicFrameInputs,
  graphicBackgroundFrameSchema,
} from '@quobrix/agent-core/graphics/frame-inputs'
import { graphicPartOverridesSchema } from '@quobrix/agent-core/graphics/parts'
import type { GraphicSceneReference } from '@quobrix/agent-core/graphics/stored-scenes'
import { clipSourceTiming, timelineFramesToSourceFrames } from '@/document/core/source-window'
import type { GraphicItem } from '@/document/records'
import type { GraphicFrame, GraphicFrameRequest, GraphicSession } from '../records'

/** Larger pictures cost more to keep than to draw. */
const MAX_KEPT_BYTES = 16 * 1024 * 1024

/** Pictures of code-layer scenes for a renderer that has no page of its own. */
export interface SceneFrameSource {
  /** The caller closes the picture. */
  frame(request: GraphicFrameRequest): Promise<GraphicFrame>
  /** Never fails. */
  warm(request: GraphicFrameRequest): void
  dispose(): void
}

/** Opens the scene when it is first asked for. */
export function createSceneFrameSource(open: () => Promise<GraphicSession>): SceneFrameSource {
  const ending = new AbortController()
  let state: SceneState | null = null

  async function openScene(): Promise<GraphicSession> {
    const session = await open()
    if (ending.signal.aborted) session.dispose()
    assertOpen()
    return session
  }
  function assertOpen(): void {
    if (ending.signal.aborted) throw new Error('The scene frame source is closed.')
  }
  function opened(): SceneState {
    state ??= { session: openScene() }
    return state
  }

  return {
    async frame(request) {
      assertOpen()
      const clone = request.cache ? (image: ImageBitmap) => createImageBitmap(image) : undefined
      return renderGraphicSceneFrame(opened(), request, ending.signal, clone)
    },
    warm(request) {
      if (ending.signal.aborted) return
      const { frame, values, background, inputs, parts } = request
      opened()
        .session.then((session) => session.warm(frame, values, background, inputs, parts))
        .catch(() => {})
    },
    dispose() {
      ending.abort()
      state?.session.then((session) => session.dispose()).catch(() => {})
      state?.kept?.frame.image.close()
    },
  }
}

/** A scene that draws, and its last picture. */
interface SceneState {
  session: Promise<GraphicSession>
  kept?: { key: string; frame: GraphicFrame }
}

/** With `clone` the last picture is kept, and handed out again as a copy. */
async function renderGraphicSceneFrame(
  state: SceneState,
  request: GraphicFrameRequest,
  signal: AbortSignal,
  clone?: (image: ImageBitmap) => Promise<ImageBitmap>,
): Promise<GraphicFrame> {
  const { frame, values, background, inputs, parts, asker } = request
  const sortedValues = Object.entries(values).sort(([a], [b]) => (a < b ? -1 : 1))
  const key = JSON.stringify([frame, sortedValues, parts ?? null])
  // What lies behind the scene and around it differs from frame to frame.
  const isKept = clone && !background && !inputs
  if (isKept && state.kept?.key === key) {
    const { frame: kept } = state.kept
    return { ...kept, image: await clone(kept.image) }
  }
  const session = await state.session
  signal.throwIfAborted()
  const drawn = await session.frame(frame, values, background, inputs, parts, asker)
  if (signal.aborted) drawn.image.close()
  signal.throwIfAborted()
  if (!isKept || drawn.width * drawn.height * 4 > MAX_KEPT_BYTES) return drawn
  state.kept?.frame.image.close()
  state.kept = { key, frame: drawn }
  return { ...drawn, image: await clone(drawn.image) }
}

/** What a message may take along instead of copying it. */
export function pixelBuffersOf({
  background,
  inputs,
}: Pick<GraphicFrameRequest, 'background' | 'inputs'>): ArrayBuffer[] {
  return [background, inputs?.matte].flatMap((picture) => (picture ? [picture.data] : []))
}

/** Throws on another project's scene, and on a frame or an input that the scene doesn't have. */
export function validateGraphicFrameRequest(
  request: GraphicFrameRequest,
  scene: GraphicSceneReference,
): void {
  const { frame, projectId, background, inputs, parts } = request
  if (!(frame >= 0 && frame < scene.durationFrames)) {
    throw new Error('Graphic frame is outside its source range.')
  }
  if (projectId !== scene.projectId) throw new Error('Graphic scene project identity changed.')
  if (background && scene.backgroundInput !== 'composition') {
    throw new Error('The graphic did not declare a composition background input.')
  }
  if (background) graphicBackgroundFrameSchema.parse(background)
  if (inputs) checkGraphicFrameInputs(inputs)
  if (parts) graphicPartOverridesSchema.parse(parts)
}

/** The scene frame that a graphic shows; any moment between two frames counts. */
export function graphicSceneSourceFrame(item: GraphicItem, timelineFrame: number, fps: number): number {
  if (!(Number.isFinite(fps) && fps > 0)) {
    throw new Error('Graphic playback requires a valid project frame rate.')
  }
  const { durationFrames, fps: sceneFps } = item.scene
  const { sourceStart, sourceEnd = durationFrames, speed } = clipSourceTiming(item)
  const step = timelineFramesToSourceFrames(1, speed, sceneFps, fps)
  const offset = (timelineFrame - item.from) * step
  const frame = item.isReversed ? sourceEnd - step - offset : sourceStart + offset
  return Math.max(0, Math.min(frame, durationFrames - Math.min(1, step)))
}
