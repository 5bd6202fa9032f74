/*
 * Answers each peak request with progress in percent and then the sound, whose buffer is
 * transferred and so can't be read here afterwards; without a sound there is no last answer.
 */
import { wholePercents } from '@/base/whole-percents'
import { answerRequests } from '@/storage/workers/answer-requests'
import { decodePeaks } from './decode-peaks'
import type { PeakAnswer, PeakRequest } from './peak-messages'

answerRequests<PeakRequest, PeakAnswer>('WaveformWorker', async (request, { isWanted, answer }) => {
  const report = wholePercents((percent) => answer({ percent }))
  const sound = await decodePeaks(request, isWanted, report)
  if (sound) answer({ sound }, [sound.peaks.buffer])
})
