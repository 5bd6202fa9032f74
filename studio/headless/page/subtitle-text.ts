/*
 * Loads the project, then writes the captions of the chosen range as subtitle text, refusing when
 * none are visible.
 */
import { writeTimelineSubtitles } from '@/media/export/subtitle-export'
import type { HarnessApi } from '../records'
import { loadHarnessProject } from './load-project'

export const subtitleText: HarnessApi['subtitleText'] = async ({ format, source, range, ...input }) => {
  await loadHarnessProject(input)
  // A bound left out becomes null, so each end can be given alone.
  const { fromFrame = null, toFrame = null } = range
  const written = writeTimelineSubtitles({ format, source, inPoint: fromFrame, outPoint: toFrame })
  if (written.captionCount > 0) return written
  return { ok: false, code: 'invalid_input', message: 'No captions are visible in this part of the film.' }
}
