/*
 * Plans the switch of caption lines to their native style, to an existing code layer or to a
 * generated HTML look. linesOf settles which cues are meant and lookOf which look, both before a
 * plan is returned, so a bad request is refused early. For an HTML look, validate stores the scene
 * and leaves its reference in a variable that commit reads, so validate has to finish first.
 * Commit then resolves the lines again and hands each caption clip to applyLook within one agent
 * edit.
 */
import type { GraphicSceneReference } from '@quobrix/agent-core/graphics/stored-scenes'
import type { ToolArgs, ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { ItemsStore } from '@/document/core/items-store'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { storeGraphicSceneRevision } from '@/storage/workspace/scene-revisions'
import { isTranscriptCaption } from '@/text/captions/caption-items'
import { attachCaptionLook, releaseCaptionLook } from '@/text/captions/commands'
import { buildCaptionLookScene, captionLookTemplates } from '@/text/captions/look-templates'
import { readSceneFonts } from '@/text/fonts/scene-fonts'
import { findClips, findEditableClip, findEditableClips, runAgentEdit } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import type { HandlerContext, ToolPlan } from '../../records'
import { findCaption } from '../caption-styles'
import { clipName } from '../edit-targets'

/** The lines of one caption clip that take the look. */
interface LookLines {
  /**
   * The caption item itself, not the clip it follows, although a request may name that clip.
   */
  captionId: string
  cueIds: string[]
}

type Look =
  { kind: 'native' } | { kind: 'graphic'; graphicId: string } | { kind: 'html'; id: string; label: string }

export async function setCaptionLook(
  call: ToolCall<'set_caption_look'>,
  context: HandlerContext,
): Promise<ToolPlan> {
  const args = call.args
  const lines = linesOf(args)
  const look = lookOf(args, lines)
  const lineCount = lines.reduce((sum, { cueIds }) => sum + cueIds.length, 0)
  // All three entries are built whatever the kind, so the label has to be probed before it is
  // read.
  const name = { native: 'their own style', graphic: 'a code layer', html: 'label' in look ? look.label : '' }
  const summary = `Show ${lineCount} caption lines in ${name[look.kind]}`
  let scene: GraphicSceneReference | undefined
  return {
    summary,
    details: [
      ...lines.map(({ captionId, cueIds }) => `${cueIds.length} lines of ${clipName(captionId)}`),
      'The words and their timing stay as they are. One Undo step; no uploads or paid work.',
    ],
    async validate() {
      if (look.kind !== 'html') return
      const canvas = openTimelineCanvas()
      const source = buildCaptionLookScene(look.id, canvas, canvas.fps)
      scene = await storeGraphicSceneRevision(
        call.scope.projectId,
        source,
        await readSceneFonts(source.fonts),
        context,
      )
    },
    commit: () =>
      runAgentEdit(call.callId, summary, () => {
        // Lines are read afresh, because captions may have changed since the plan was made. The
        // null that a release answers becomes an empty list, so lookIds holds only layers.
        const lookIds = linesOf(args).flatMap((target) => applyLook(look, target, scene) ?? [])
        return { captionIds: lines.map(({ captionId }) => captionId), lookIds, lineCount }
      }),
  }
}

function linesOf({ itemIds, cueIds }: ToolArgs<'set_caption_look'>): LookLines[] {
  const captions = findClips(itemIds).map(({ id }) => {
    const caption = findCaption(id)
    if (!caption) refuseInvalid(`${clipName(id)} has no captions. Add them with add_captions first.`)
    return caption
  })
  const lines = findEditableClips(captions.map(({ id }) => id)).map((caption) => {
    if (!isTranscriptCaption(caption)) {
      return refuseInvalid(
        'Only captions that follow a clip can take a look. Imported subtitles keep their own style.',
      )
    }
    const own = caption.transcript.cues.map(({ id }) => id)
    // Cues keep the caption's order, not that of the request: with own lines a, b, c and cueIds c,
    // a the result is a, c. Omitting cueIds takes all lines, while an empty list takes none.
    return { captionId: caption.id, cueIds: cueIds ? own.filter((id) => cueIds.includes(id)) : own }
  })
  // A cue ID is known if any of the named captions has it, so one request can pick lines across
  // several.
  const known = new Set(lines.flatMap((target) => target.cueIds))
  if (cueIds?.some((id) => !known.has(id))) {
    refuseInvalid('A caption line no longer exists. Read list_captions for the current cue IDs.')
  }
  return lines.filter((target) => target.cueIds.length > 0)
}

function lookOf({ look, graphicId }: ToolArgs<'set_caption_look'>, lines: readonly LookLines[]): Look {
  if (look === 'native') return { kind: 'native' }
  if (look !== 'graphic') {
    const template = captionLookTemplates.find(({ id }) => id === look)
    return template
      ? { kind: 'html', ...template }
      : refuseInvalid('Choose native, graphic or a look from htmlLooks of list_caption_styles.')
  }
  if (graphicId === undefined)
    return refuseInvalid('Name the code layer that draws the lines with graphicId.')
  // linesOf has already dropped captions without a chosen line, so several clips may be named as
  // long as lines of just one remain.
  if (lines.length !== 1)
    refuseInvalid('A code layer draws the lines of one caption clip. Name one at a time.')
  const graphic = findEditableClip(graphicId)
  if (graphic.type === 'graphic' && graphic.scene?.kind === 'html')
    return { kind: 'graphic', graphicId: graphic.id }
  return refuseInvalid('graphicId must name an HTML code layer of this timeline.')
}

/** Answers the id of the layer that draws the lines now. */
function applyLook(
  look: Look,
  { captionId, cueIds }: LookLines,
  scene?: GraphicSceneReference,
): string | null {
  if (look.kind === 'native') {
    releaseCaptionLook(captionId, cueIds)
    return null
  }
  const lookId =
    look.kind === 'graphic'
      ? attachCaptionLook({ captionId, cueIds, graphicId: look.graphicId })
      : scene && attachCaptionLook({ captionId, cueIds, look: look.id, scene, label: look.label })
  // An ID alone is not enough, the layer must also be in the store. An HTML look without a stored
  // scene has no ID and ends in the refusal too.
  if (lookId && ItemsStore.getState().itemById.has(lookId)) return lookId
  return refuseInvalid('The caption look could not be set. The batch was rolled back.')
}
