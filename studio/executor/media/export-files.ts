/*
 * Saves the captions of a range, or the colour grade of a clip, as a text file in the project's
 * exports folder. Both tools first check their arguments and make the whole text in memory, so a
 * request that cannot be met is refused before the person is asked. They then share one last step,
 * which asks for approval, writes the file and returns the name for the receipt.
 */
import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { reasonOf } from '@/base/text-error'
import { coversFrame, itemEnd } from '@/document/core/item-rules'
import { bakeClipGradeLut } from '@/media/export/grade-lut'
import { writeTimelineSubtitles } from '@/media/export/subtitle-export'
import { writeExportFile } from '@/storage/workspace/exports'
import { findClip } from '../core/edit-transaction'
import { refuseInvalid } from '../core/errors'
import { fact } from '../core/facts'
import type { HandlerContext, ToolResult } from '../records'

export async function exportSubtitles(
  call: ToolCall<'export_subtitles'>,
  context: HandlerContext,
): Promise<ToolResult> {
  const { format, fileName, range, source } = call.args
  const { fromFrame, toFrame } = range
  // Ranges are half-open, so equal frames hold nothing and are refused like reversed ones.
  if (toFrame <= fromFrame) refuseInvalid('The range is empty: toFrame must be after fromFrame.')
  const { text, captionCount } = writeTimelineSubtitles({
    format,
    source,
    inPoint: fromFrame,
    outPoint: toFrame,
  })
  if (captionCount === 0) refuseInvalid(`No captions are visible in frames ${fromFrame}–${toFrame}.`)
  // The format decides the extension: "Words.srt" asked for as vtt is saved as "Words.vtt".
  const saved = await saveTextFile(call, context, {
    fileName: `${fileName.replace(/\.(srt|vtt)$/i, '')}.${format}`,
    text,
    content: `${captionCount} captions of frames ${fromFrame}–${toFrame}`,
  })
  return {
    summary: `Saved ${captionCount} captions as ${saved.relPath}.`,
    data: { ...saved, captionCount },
  }
}

export async function exportLut(call: ToolCall<'export_lut'>, context: HandlerContext): Promise<ToolResult> {
  const { itemId, fileName, frame, size } = call.args
  const clip = findClip(itemId)
  const bakeFrame = frame ?? clip.from
  // The end is exclusive: a clip from 10 to 20 can be baked at frames 10–19, as the message tells.
  if (!coversFrame(clip, bakeFrame)) {
    refuseInvalid(
      `Frame ${bakeFrame} lies outside the clip: choose one of ${clip.from}–${itemEnd(clip) - 1}.`,
    )
  }
  const stem = fileName.replace(/\.cube$/i, '')
  // A label of nothing but spaces counts as none, and the file name takes its place.
  const grade = { frame: bakeFrame, size, title: clip.label.trim() || stem }
  // An error of the bake, such as a clip without a colour effect, becomes a refusal with its
  // reason.
  const { text, baked, leftOut } = await bakeClipGradeLut(clip, grade).catch((error: Error) =>
    refuseInvalid(reasonOf(error)),
  )
  const missing = leftOut.length > 0 ? ` A LUT cannot carry ${leftOut.join(', ')}.` : ''
  const saved = await saveTextFile(call, context, {
    fileName: `${stem}.cube`,
    text,
    content: `the grade of ${grade.title} (${baked.join(', ')})`,
  })
  return {
    summary: `Saved the grade (${baked.join(', ')}) as ${saved.relPath}.${missing}`,
    data: { ...saved, baked, leftOut },
  }
}

async function saveTextFile(
  { scope: { projectId } }: CapabilityCall,
  { approve, signal, assertScope }: HandlerContext,
  { fileName, text, content }: { fileName: string; text: string; content: string },
): Promise<{ fileName: string; relPath: string }> {
  // Must be awaited before the write: where approval throws, no file is made.
  await approve({
    summary: `Save ${fileName}`,
    details: [
      fact('file', `Writes ${content} into the project's exports folder. No edit, upload or credit charge.`, {
        name: fileName,
      }),
    ],
  })
  // Time may pass during the approval, so the write gets the means to notice a stop or a changed
  // scope.
  const guard = { signal, assertCurrent: assertScope }
  const saved = await writeExportFile(projectId, fileName, new Blob([text], { type: 'text/plain' }), guard)
  // Beside the project, wherever that lies.
  return { fileName: saved.fileName, relPath: `exports/${saved.fileName}` }
}
