import type { GraphicSource } from '@quobrix/agent-core/graphics/records'
import type { EditGuard } from '@/base/abort-guard'
import { refuseInvalid, ToolCallError } from '@/executor/core/errors'
import { validateGeneratedLottie } from './generated-lottie'
import { takeStagedGraphicSource } from './source-drafts'
import { loadGraphicSourceFile } from './source-files'

/** The ways in which a call can name the source of a scene. */
interface SourceRequest {
  source?: GraphicSource | undefined
  sourceDraft?: { draftId: string; sourceHash: string } | undefined
  sourceFile?: string | undefined
  sourceScene?: string | undefined
}

/** The source that the call names; none when it names none. */
export async function requestedSource(
  { source, sourceDraft, sourceFile, sourceScene }: SourceRequest,
  projectId: string,
  guard: EditGuard,
): Promise<GraphicSource | undefined> {
  const found = sourceFile
    ? await loadGraphicSourceFile(projectId, sourceFile, guard, sourceScene)
    : sourceDraft
      ? await refusingMistakes(guard, takeStagedGraphicSource(projectId, sourceDraft, guard))
      : source
  guard.assertCurrent()
  if (found?.kind === 'lottie') validateGeneratedLottie(found)
  return found
}

/** What the graphic store finds wrong refuses the call in its own words; an abort ends it. */
export async function refusingMistakes<Result>(guard: EditGuard, work: Promise<Result>): Promise<Result> {
  try {
    return await work
  } catch (error) {
    guard.signal.throwIfAborted()
    if (!(error instanceof Error) || error instanceof ToolCallError) throw error
    return refuseInvalid(error.message)
  }
}
