import { TextError } from '@/base/text-error'
import { ToolCallError } from '@/executor/core/errors'

/** The scene itself is at fault. */
export class GraphicSceneError extends Error {
  override name = 'GraphicSceneError'
}

/** A frame missed its deadline, also on a fresh page. */
export class FrameDeadlineError extends TextError {
  override name = 'FrameDeadlineError'
}

const MAX_MESSAGE_LENGTH = 1000

/** For the agent: without the addresses and folders that a scene's message may name. */
export function graphicSourceError(message: string): ToolCallError {
  const masked = message
    .replace(
      /data:([\w.+-]+\/[\w.+-]+)?[^\s"'<>)]*/gi,
      (_, type?: string) => `data:${type ? `${type},` : ''}…`,
    )
    .replace(/(?:blob:)?https?:\/\/[^\s"'<>)]*|blob:[^\s"'<>)]*/gi, '[resource]')
    .replace(/file:\/\/[^\s"'<>)]*|(?<![\w.\]-])\/(?:Users|home|private|var)\/[^\s"'<>)]*/g, '[local path]')
    .replace(/[\r\n\t]+/g, ' ')
    .slice(0, MAX_MESSAGE_LENGTH)
    .replace(/[\s.]+$/, '')
  return new ToolCallError(
    'invalid',
    `Graphic source error: ${masked}. Correct the source and retry; the existing clip is unchanged.`,
  )
}

/** For the agent; its cause tells the person. */
export function graphicFrameError(frame: number, cause: unknown): unknown {
  if (cause instanceof GraphicSceneError) {
    return Object.assign(graphicSourceError(`Frame ${frame}: ${cause.message}`), { cause })
  }
  if (!(cause instanceof FrameDeadlineError)) return cause
  const message = `Graphic frame ${frame} did not render after a restart. The saved clip is retained; check the scene for work that never finishes. If a minimal scene fails the same way, the editor is not drawing: tell the person rather than rewriting the scene.`
  return Object.assign(new ToolCallError('error', message), { cause })
}
