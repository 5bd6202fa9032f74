/*
 * Answers a request for the authored source of one clip. A Lottie clip carries its graphic with it
 * and is answered at once; an HTML scene is first read through `graphicPorts`. The answer then
 * describes the scene with its parts, beats and text lengths, and holds either the whole source,
 * if it is small enough, or the one stretch of text asked for. A long text is read in steps, by
 * giving each `nextOffset` back as the next `offset`.
 */
import type { GraphicScene } from '@quobrix/agent-core/graphics/records'
import type { ToolArgs, ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import type { GraphicItem } from '@/document/records'
import { findClip, summarizeClip } from '@/executor/core/edit-transaction'
import { refuseInvalid } from '@/executor/core/errors'
import { workingCanvas } from '@/executor/edits/families'
import type { HandlerContext, ToolResult } from '@/executor/records'
import { clipBeats } from './clip-beats'
import { graphicPorts } from './ports'
import { refusingMistakes } from './requested-source'
import { readGraphicParts } from './scene-parts'

/** Characters of a whole source that a receipt carries. */
const MAX_INCLUDED_SOURCE = 48_000

export async function readGraphicHandler(
  call: ToolCall<'read_graphic'>,
  context: HandlerContext,
): Promise<ToolResult> {
  const args = call.args
  const clip = findClip(args.itemId)
  const { revision } = context
  const summary = `Read the source for ${outsideText(clip.label || clip.id)}.`
  const shared = { revision, clip: summarizeClip(clip) }
  // A Lottie clip without an authored graphic falls through to the refusal below.
  if (clip.type === 'lottie' && clip.graphic) {
    return { summary, data: { ...shared, graphic: clip.graphic } }
  }
  if (clip.type !== 'graphic') refuseInvalid('This clip has no authored graphic source.')
  const { source } = await refusingMistakes(context, graphicPorts.readScene(clip.scene))
  const { fps } = workingCanvas(call.scope.compositionId)
  // Asking for a stretch leaves the whole source out of the description, so the text isn't sent
  // twice.
  const sourceRange = readSourceRange(source, args)
  return {
    summary,
    data: {
      ...shared,
      graphic: describeGraphic(clip, source, fps, !sourceRange),
      ...(sourceRange && { sourceRange }),
    },
  }
}

function describeGraphic(clip: GraphicItem, source: GraphicScene, fps: number, isWhole: boolean): object {
  const { html, css, javascript, modules = {}, storyboard = [] } = source
  const lengthsOf = (texts: Readonly<Record<string, string>>) =>
    Object.fromEntries(Object.entries(texts).map(([name, text]) => [name, text.length]))
  // The limit applies to the source as JSON, with its quotes and escapes, not to the bare texts.
  // Above it `source` is left out, and `lengths` still tells how far each text can be read.
  return {
    ...(isWhole && JSON.stringify(source).length <= MAX_INCLUDED_SOURCE && { source }),
    scene: clip.scene,
    values: clip.values,
    sourceHash: clip.scene.revision,
    lengths: { ...lengthsOf({ html, css, javascript }), modules: lengthsOf(modules) },
    parts: readGraphicParts(html),
    beats: clipBeats(clip, storyboard, fps),
    ...(clip.parts && { editedParts: clip.parts }),
    ...(clip.pending && { placeholder: true }),
  }
}

/** A stretch of one text of the scene; none when none is asked for. */
function readSourceRange(source: GraphicScene, { field, module, offset, limit }: ToolArgs<'read_graphic'>) {
  if (field === undefined) return undefined
  const text = field === 'module' ? source.modules?.[module ?? ''] : source[field]
  if (text === undefined) return refuseInvalid('The requested source module does not exist.')
  // An offset equal to the length is allowed and gives an empty text, with null as `nextOffset`.
  if (offset > text.length) refuseInvalid('The source offset is outside this field.')
  const end = offset + limit
  return {
    field,
    ...(module !== undefined && { module }),
    offset,
    text: text.slice(offset, end),
    nextOffset: end < text.length ? end : null,
    total: text.length,
  }
}
