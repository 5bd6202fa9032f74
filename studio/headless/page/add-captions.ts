/*
 * Adds captions to the named clips from stored transcripts and answers with the edited project.
 * The clips are looked up once the project is loaded, and every medium's transcript is checked
 * before the first captions are made, so one without speech stops the call with none added.
 */
import { updateCaptionPresentation } from '@/text/captions/commands'
import { findCaptionRecipe } from '@/text/captions/recipes'
import { enablePreparedTranscriptCaptions } from '@/text/speech/transcript-attachment'
import type { HarnessApi } from '../records'
import { editedProject, loadHarnessProject } from './load-project'
import { RequestError } from './request-error'
import { requireCoveringTranscript, speechClips } from './speech-clips'

/** Captions that follow the named clips, timed by the stored transcripts of their media. */
export const addCaptions: HarnessApi['addCaptions'] = async ({ itemIds, recipeId, trackId, ...input }) => {
  if (recipeId !== undefined && !findCaptionRecipe(recipeId)) {
    throw new RequestError(`No caption style is called “${recipeId}”; take one from quobrix caption styles.`)
  }
  const { project } = await loadHarnessProject(input)
  const clips = speechClips(itemIds)
  // One entry for each medium: three clips of the same recording share one transcript check and
  // one call with three clip ids.
  const prepared = [...new Set(clips.map(({ mediaId }) => mediaId))].map((mediaId) => {
    const group = clips.filter((clip) => clip.mediaId === mediaId)
    const transcript = requireCoveringTranscript(mediaId, group, input.media ?? [])
    if (transcript.segments.length > 0) return { mediaId, transcript, clipIds: group.map(({ id }) => id) }
    throw new RequestError('No speech was recognised in the named clips. No captions were added.')
  })
  const captionIds = prepared.flatMap(
    ({ mediaId, transcript, clipIds }) =>
      enablePreparedTranscriptCaptions(mediaId, transcript, { clipIds, trackId, selectUpdatedClips: false })
        .captionIds,
  )
  // The style comes last because it needs the ids of the captions just made.
  if (recipeId !== undefined) updateCaptionPresentation(captionIds, { recipeId, recipeVersion: 1 })
  return { ok: true, project: editedProject(project), updatedClipCount: captionIds.length, captionIds }
}
