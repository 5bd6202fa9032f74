/*
 * Asks for approval, composes the piece and imports the file with its attribution, in that order,
 * so nothing is composed while the question is open.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { fact } from '../core/facts'
import type { HandlerContext, ToolResult } from '../records'
import { composeMusic } from './generated-music'

/** Composes music on this device and brings it into the library. */
export async function makeMusic(
  { args: { expectedRevision: _, ...request } }: ToolCall<'make_music'>,
  { signal, assertScope, onProgress, approve, importAsset }: HandlerContext,
): Promise<ToolResult> {
  const { style, durationSeconds } = request
  await approve({
    summary: `Make ${style} music, ${durationSeconds} s`,
    details: [
      fact(
        'length',
        'Composed on this device and added to Assets; the music is yours. No uploads, paid work or credits.',
        { seconds: durationSeconds },
      ),
      'No timeline placement or undo entry.',
    ],
  })
  onProgress('Composing music')
  const { file, attribution, grid } = await composeMusic(request, signal)
  // Composing takes time, so the scope is checked again before anything is imported.
  assertScope()
  const imported = await importAsset(file, attribution)
  const { bpm, bars, finalHit } = grid
  // The import's own fields stay, but its summary is replaced. Its data is spread first and gains
  // a music entry with the style and the whole grid.
  return {
    ...imported,
    summary: `Made ${durationSeconds} s of ${style} music at ${bpm} BPM: ${bars} bars, the final hit at ${finalHit} s. Place it with fit_music.`,
    data: { ...(imported.data as object), music: { style, ...grid } },
  }
}
