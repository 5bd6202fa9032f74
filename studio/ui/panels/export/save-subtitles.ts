/*
 * Writes the captions within the export's in and out points to a text file and passes it to
 * saveFileCopy, which downloads it or asks for a place.
 */
import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { type SubtitleRequest, writeTimelineSubtitles } from '@/media/export/subtitle-export'
import type { JobRequest } from './prepared-export'
import { saveFileCopy } from './save-copy'

export type SubtitleChoice = Pick<SubtitleRequest, 'format' | 'language'>

export const SUBTITLE_FORMATS: readonly { format: SubtitleRequest['format']; label: string }[] = [
  { format: 'srt', label: 'SRT' },
  { format: 'vtt', label: 'WebVTT' },
]

/** The captions of the film that is being exported, beside it as a file of their own. */
export async function saveSubtitles(
  { format, language }: SubtitleChoice,
  { fileName, inPoint, outPoint }: Pick<JobRequest, 'fileName' | 'inPoint' | 'outPoint'>,
): Promise<void> {
  const { text, captionCount } = writeTimelineSubtitles({
    format,
    language,
    source: 'captions',
    inPoint,
    outPoint,
  })
  // A range without captions ends in a warning instead of an empty file.
  if (captionCount === 0) {
    notices.warning(translate('export.dialog.noCaptions'))
    return
  }
  // The fileName "film" with the format "srt" gives film.srt. The returned boolean is not needed,
  // as saveFileCopy reports failures itself.
  await saveFileCopy(new File([text], `${fileName}.${format}`, { type: 'text/plain' }))
}
