/*
 * Answers two read-only questions about captions: which lines a clip shows, and which styles and
 * looks can be chosen. A line is joined from two sources, since the caption's own cues tell what
 * is on screen and when, while its transcript, if there is one, supplies the text, words and
 * seconds.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { useTimelineStore } from '@/document/core/timeline-store'
import { frameOfCueTime } from '@/document/values/cue-times'
import { captionLookTemplates } from '@/text/captions/look-templates'
import { captionRecipes } from '@/text/captions/recipes'
import { findClip } from '../core/edit-transaction'
import { refuseInvalid } from '../core/errors'
import { findCaption } from '../edits/caption-styles'
import type { HandlerContext, ToolResult } from '../records'
import { pageOf } from './list-page'

/** The lines that a clip shows, with the ids and words that caption edits name. */
export async function listCaptions(
  { args: { itemId, ...request } }: ToolCall<'list_captions'>,
  { revision }: HandlerContext,
): Promise<ToolResult> {
  const clip = findClip(itemId)
  const caption =
    findCaption(clip.id) ??
    refuseInvalid(
      `${quoteOutside(clip.label || clip.type)} has no captions. Add them with add_captions first.`,
    )
  const { fps } = useTimelineStore.getState()
  // Without a transcript this map is empty, and each line falls back to the shown cue.
  const sourceCues = new Map(caption.transcript?.cues.map((cue) => [cue.id, cue]))
  const { page, total, nextOffset } = pageOf(caption.cues, request)
  // Cue times count from the start of the caption, so its timeline position is added: a caption at
  // frame 90 with a cue 60 frames in gives 150.
  const frameOf = (seconds: number) => caption.from + frameOfCueTime(seconds, fps)
  return {
    summary: `Read ${page.length} of ${total} caption lines.`,
    data: {
      revision,
      captionId: caption.id,
      clipId: caption.source.clipId ?? null,
      enabled: !caption.hidden,
      recipeId: caption.captionPresentation?.recipeId ?? null,
      times: caption.transcript ? 'source-seconds' : 'caption-seconds',
      cues: page.map((shown) => {
        // The seconds may come from the transcript, but the frames below must come from `shown`,
        // as only its times run on the caption's clock. `times` tells the reader which clock the
        // seconds follow.
        const { id, text, startSeconds, endSeconds, words = [] } = sourceCues.get(shown.id) ?? shown
        return {
          cueId: id,
          text,
          startSeconds,
          endSeconds,
          fromFrame: frameOf(shown.startSeconds),
          toFrame: frameOf(shown.endSeconds),
          words: words.map((word) => ({
            wordId: word.id,
            text: word.text,
            startSeconds: word.startSeconds,
            endSeconds: word.endSeconds,
          })),
          ...(shown.hidden && { hidden: true }),
          ...(shown.drawnBy && { lookId: shown.drawnBy }),
        }
      }),
      total,
      nextOffset,
    },
  }
}

/**
 * Recipes are cut down to the fields needed to choose one; the HTML looks are passed on as they
 * are.
 */
export async function listCaptionStyles(): Promise<ToolResult> {
  const styles = captionRecipes.map(({ id, label, description, family }) => ({
    id,
    label,
    description,
    family,
  }))
  return {
    summary: `${styles.length} caption styles and ${captionLookTemplates.length} HTML looks.`,
    data: { styles, htmlLooks: captionLookTemplates },
  }
}
