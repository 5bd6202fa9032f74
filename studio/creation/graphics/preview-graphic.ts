/*
 * Draws chosen frames of an HTML scene and hands them to the agent as labelled pictures. The
 * source named by the call is found and its kind and frames are checked first, so a wrong call is
 * refused before the person is asked. Only after approval are the scene's files loaded and a
 * session opened. That one session draws the frames in the order asked, each is flattened onto
 * grey, and all are shared together at the end.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { context2D } from '@/base/canvas-pool'
import { refuseInvalid } from '@/executor/core/errors'
import { fact } from '@/executor/core/facts'
import { type CaptureCell, shareCapture } from '@/executor/perception/shared-capture'
import type { HandlerContext, ToolResult } from '@/executor/records'
import { openGraphicSession } from './graphic-session'
import { refusingMistakes, requestedSource } from './requested-source'
import { loadSceneFiles } from './scene-files'
import { emptyBackground } from './scene-revision'

/** Pictures of a scene that lies on no timeline. */
export async function previewGraphic(
  call: ToolCall<'preview_graphic'>,
  context: HandlerContext,
): Promise<ToolResult> {
  const { frames, values, ...request } = call.args
  const { projectId } = call.scope
  const scene = await requestedSource(request, projectId, context)
  if (scene?.kind !== 'html') {
    return refuseInvalid('Only HTML scenes are previewed. Place the animation and read its frames.')
  }
  // Frames count from 0: a scene of 90 frames has 0 to 89, so 90 is refused.
  if (frames.some((frame) => frame >= scene.durationFrames)) {
    refuseInvalid(`Choose frames below ${scene.durationFrames}, where the scene ends.`)
  }
  await context.approve({
    summary: `Share ${frames.length} preview frame${frames.length > 1 ? 's' : ''} with the selected agent`,
    details: [
      fact(
        'name',
        `Draws frames ${frames.join(', ')} of “${scene.name}” and sends the pictures through your selected reasoning provider.`,
        { name: scene.name },
      ),
      'The scene runs in a sandbox with no network or file access. Nothing is placed; no timeline change.',
    ],
  })
  const files = await refusingMistakes(context, loadSceneFiles(projectId, scene, context))
  const session = await openGraphicSession(scene, files, context.signal)
  try {
    const cells: CaptureCell[] = []
    for (const frame of frames) {
      const picture = await session.image(frame, values, emptyBackground(scene))
      context.assertCurrent()
      cells.push({ canvas: onGrey(picture), label: `Frame ${frame}`, metadata: { frame } })
    }
    // Awaited here so that the session stays open until sharing has ended; returning the bare
    // promise would run `finally` first.
    return await shareCapture(cells, { kind: 'graphic', name: scene.name }, context)
  } finally {
    session.close()
  }
}

/** JPEG has no transparency, and black text on black shows nothing. */
function onGrey(picture: ImageBitmap): OffscreenCanvas {
  const canvas = new OffscreenCanvas(picture.width, picture.height)
  const context = context2D(canvas)
  context.fillStyle = '#808080'
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.drawImage(picture, 0, 0)
  // The pixels are on the canvas by now, so the bitmap's memory can go at once. The caller can't
  // use the picture afterwards.
  picture.close()
  return canvas
}
